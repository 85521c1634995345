"""The library, the home screen, search and categories."""
from messages import NOT_FOUND, Refused, message, read_data
from store import DAY

DATA = read_data("books")
COMPLETE, PREVIEW = 1, 3
SENT = ("bookId", "bookName", "score", "updateStatus", "categorys", "tags", "updateWeekday", "brief")
BOOKS = {}
CONTENT = []  # the folder of the content server, when there is one


def _complete(seq, book):
    """Titles without a text of their own get numbered chapters."""
    count = book.get("chapterCount", 0)
    book["seq"] = seq
    book["readable"] = "chapters" in book
    book.setdefault("chapters", [
        {"chapterId": 100 * seq + n, "name": f"Chapter {n}", "brief": book["brief"]} for n in range(1, count + 1)])
    for number, chapter in enumerate(book["chapters"], 1):
        chapter["number"] = number
    BOOKS[book["bookId"]] = book


def fill(extra=0):
    """Loads the titles, and as many made-up ones as a test of long lists wants."""
    BOOKS.clear()
    for seq, book in enumerate(DATA["books"], 1):
        _complete(seq, dict(book))
    pattern = DATA["books"][1]
    for number in range(1, extra + 1):
        _complete(len(BOOKS) + 1, {**pattern, "bookId": f"shelf-copy-{number}", "bookName": f"Shelf copy {number}",
                                   "chapterCount": 3})


fill()


def book_of(bookId):
    if bookId not in BOOKS:
        raise Refused("This book is not in the library.", NOT_FOUND)
    return BOOKS[bookId]


def picture_of(bookId):
    """The cover as a plain picture on the content server, for articles and adverts."""
    return f"covers/{bookId}.jpg"


def has_content(name):
    return any((folder / name).is_file() for folder in CONTENT)


def chapter_version(bookId, number):
    """Version and time of the newest file of a chapter, both parts of its name: BOOK_CHAPTER_0_VERSION_TIME."""
    found = [path.name.rsplit("_", 2)[1:] for folder in CONTENT
             for path in folder.glob(f"chapters/{bookId}_{number}_0_*_*")]
    return max(found, key=lambda parts: (parts[1].zfill(20), parts[0].zfill(20)), default=["1", "1"])


def free_period(book, now):
    """The chapters in which no choice costs diamonds. That time always ends with the third day from today."""
    if "free" not in book:
        return {}
    begin, end = book["free"]
    today = now - now % DAY
    return {"limitFreeBeginMainChptNo": begin, "limitFreeEndMainChptNo": end,
            "limitFreeBeginTime": today, "limitFreeEndTime": today + 3 * DAY}


def book_row(reader, bookId, reading=None):
    book, now = BOOKS[bookId], reader.store.now()
    row = {name: book[name] for name in SENT}
    row.update(seq=book["seq"], updateTime=now - now % DAY, **free_period(book, now))
    if reading:
        row.update(percentage=reading["percentage"], updateTime=reading["collectedAt"] or reading["openedAt"])
    return row


def book_rows(reader, ids):
    return [book_row(reader, bookId) for bookId in ids if bookId in BOOKS]


def _read(reader, order, limit=-1):
    return reader.store.all(f"SELECT * FROM reading WHERE account = ? AND {order} > 0 ORDER BY {order} DESC LIMIT ?",
                            reader.id, limit)


@message(900)
def all_books(reader):
    read = {row["book"]: row for row in reader.store.all("SELECT * FROM reading WHERE account = ?", reader.id)}
    return {"bookList": [book_row(reader, bookId, read.get(bookId)) for bookId in BOOKS]}


@message(1002)
def shelf(reader):
    columns = []
    for seq, column in enumerate(DATA["columns"], 1):
        books = book_rows(reader, column["books"])
        if column["columnType"] == 1:
            books = [book_row(reader, row["book"], row) for row in _read(reader, "collectedAt") if row["book"] in BOOKS]
        columns.append({**{name: value for name, value in column.items() if name != "books"},
                        "columnSeq": seq, "bookList": books})
    return {
        "shelf": columns,
        "lastThreeBooks": [book_row(reader, row["book"], row) for row in _read(reader, "openedAt", 3)
                           if row["book"] in BOOKS],
        "carouselBook": book_rows(reader, DATA["carousel"]),
        "today": DATA["characters"]}


@message(1021)
def first_recommendations(reader):
    return {"firstRecommend": book_rows(reader, DATA["firstRecommend"])}


@message(1092)
def today(reader):
    hidden = {"books", "content", "image"}
    return {"todaySpecList": [{name: value for name, value in package.items() if name not in hidden}
                              for package in DATA["packages"]]}


@message(1093)
def package_content(reader, specId: int):
    for package in DATA["packages"]:
        if package["id"] == specId:
            return {"todaySpecContent": {
                "id": specId, "bookList": [{"bookId": bookId} for bookId in package["books"]],
                **{f"content{n}": text for n, text in enumerate(package["content"], 1)},
                **{f"image{n}": picture_of(bookId) for n, bookId in enumerate(package["image"], 1)}}}
    raise Refused("These picks are over.", NOT_FOUND)


@message(1080)
def search_page(reader):
    by_readers = sorted(BOOKS.values(), key=lambda book: -book["readers"])[:10]
    return {
        "allBookHeat": [{"bookId": book["bookId"], "bookName": book["bookName"], "minHeat": book["readers"],
                         "maxHeat": book["readers"] + 100, "heatStatus": place % 3, "new": book["updateStatus"] == 0,
                         "hot": place < 3} for place, book in enumerate(by_readers)],
        "allSearchKeywordBook": [{"keyword": row["keyword"], "weight": row["weight"],
                                  "bookList": book_rows(reader, row["books"])} for row in DATA["keywords"]]}


@message(1081, answered=False)
def searched(reader, searchContent: str):
    reader.store.record("search", {"account": reader.id, "text": searchContent})


@message(1090)
def categories(reader):
    return {"categoryList": [{**row, "catId": seq, "catSeq": seq} for seq, row in enumerate(DATA["categories"], 1)]}


@message(1091)
def books_of_category(reader, catName: str):
    return {"catName": catName, "bookList": [book_row(reader, bookId) for bookId, book in BOOKS.items()
                                             if catName in book["categorys"].split(",")]}


@message(1094)
def history(reader):
    return {"historyReadBooks": [{"bookId": row["book"]} for row in _read(reader, "openedAt")]}
