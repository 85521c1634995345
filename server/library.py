"""The library, the home screen, search and categories."""
from books import BOOKS, SHELVES, picture_of
from messages import NOT_FOUND, Refused, message
from place import Place
from store import DAY

SENT = ("bookId", "bookName", "score", "updateStatus", "categorys", "tags", "updateWeekday", "brief")


def free_period(chapters, now):
    """In these no choice costs diamonds. That time always ends with the third day from today."""
    if not chapters:
        return {}
    begin, end = chapters
    today = now - now % DAY
    return {"limitFreeBeginMainChptNo": begin, "limitFreeEndMainChptNo": end,
            "limitFreeBeginTime": today, "limitFreeEndTime": today + 3 * DAY}


def book_row(reader, bookId, reading=None):
    book, now = BOOKS[bookId], reader.store.now()
    row = {name: book[name] for name in SENT}
    row.update(seq=book["seq"], updateTime=now - now % DAY, **free_period(book["free"], now))
    if reading:
        row.update(percentage=Place(reader, bookId).share_read(), updateTime=reading["collectedAt"] or reading["openedAt"])
    return row


def book_rows(reader, ids):
    return [book_row(reader, bookId) for bookId in ids if bookId in BOOKS]


def _read(reader, order):
    rows = reader.store.all(f"SELECT * FROM reading WHERE account = ? AND {order} > 0 ORDER BY {order} DESC", reader.id)
    return [row for row in rows if row["book"] in BOOKS]


@message(900)
def all_books(reader):
    read = {row["book"]: row for row in reader.store.all("SELECT * FROM reading WHERE account = ?", reader.id)}
    return {"bookList": [book_row(reader, bookId, read.get(bookId)) for bookId in BOOKS]}


@message(1002)
def shelf(reader):
    columns = []
    added = [bookId for bookId, book in BOOKS.items() if book["added"]]
    first = [{**SHELVES["added"], "books": added}] if added else []
    for seq, column in enumerate(first + SHELVES["columns"], 1):
        books = book_rows(reader, BOOKS if column["books"] == "all" else column["books"])
        if column["columnType"] == 1:
            books = [book_row(reader, row["book"], row) for row in _read(reader, "collectedAt")]
        columns.append({**{name: value for name, value in column.items() if name != "books"},
                        "columnSeq": seq, "bookList": books})
    recent = sorted(_read(reader, "openedAt"), key=lambda row: Place(reader, row["book"]).is_complete())  # in hand first
    return {
        "shelf": columns,
        "lastThreeBooks": [book_row(reader, row["book"], row) for row in recent[:3]],
        "carouselBook": book_rows(reader, SHELVES["carousel"]),
        "today": [each for each in SHELVES["characters"] if each["bookId"] in BOOKS]}


@message(1021)
def first_recommendations(reader):
    return {"firstRecommend": book_rows(reader, SHELVES["firstRecommend"])}


def _packages():
    """An article tells of all its books."""
    return [each for each in SHELVES["packages"] if all(bookId in BOOKS for bookId in each["books"])]


@message(1092)
def today(reader):
    hidden = {"books", "content", "image"}
    return {"todaySpecList": [{name: value for name, value in package.items() if name not in hidden}
                              for package in _packages()]}


@message(1093)
def package_content(reader, specId: int):
    for package in _packages():
        if package["id"] == specId:
            return {"todaySpecContent": {
                "id": specId, "bookList": [{"bookId": bookId} for bookId in package["books"]],
                **{f"content{n}": text for n, text in enumerate(package["content"], 1)},
                **{f"image{n}": picture_of(bookId) for n, bookId in enumerate(package["image"], 1)}}}
    raise Refused("These picks are over.", NOT_FOUND)


@message(1080)
def search_page(reader):
    by_readers = sorted(BOOKS.values(), key=lambda book: -book["readers"])[:10]
    categories = [{"keyword": row["catName"], "weight": 0, "books": _of_category(row["catName"])}  # not suggested in the box
                  for row in SHELVES["categories"]]
    keywords = [(row, book_rows(reader, dict.fromkeys(row["books"] + _called(row["keyword"]))))
                for row in SHELVES["keywords"] + categories]
    return {
        "allBookHeat": [{"bookId": book["bookId"], "bookName": book["bookName"], "minHeat": book["readers"],
                         "maxHeat": book["readers"] + 100, "heatStatus": place % 3, "new": book["updateStatus"] == 0,
                         "hot": place < 3} for place, book in enumerate(by_readers)],
        "allSearchKeywordBook": [{"keyword": row["keyword"], "weight": row["weight"], "bookList": books}
                                 for row, books in keywords if books]}


def _called(words):
    """The app shows a keyword's books in place of those that have it in their title or tags, and be it within a word."""
    return [bookId for bookId, book in BOOKS.items() if words.lower() in f"{book['bookName']},{book['tags']}".lower()]


@message(1081, answered=False)
def searched(reader, searchContent: str):
    reader.store.record("search", {"account": reader.id, "text": searchContent})


@message(1090)
def categories(reader):
    return {"categoryList": [{**row, "catId": seq, "catSeq": seq} for seq, row in enumerate(SHELVES["categories"], 1)
                             if _of_category(row["catName"])]}


def _of_category(name):
    return [bookId for bookId, book in BOOKS.items() if name in book["categorys"].split(",")]


@message(1091)
def books_of_category(reader, catName: str):
    return {"catName": catName, "bookList": book_rows(reader, _of_category(catName))}


@message(1094)
def history(reader):
    return {"historyReadBooks": [{"bookId": row["book"]} for row in _read(reader, "openedAt")]}
