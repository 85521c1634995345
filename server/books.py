"""The books of the library, each from the book.json of its folder, and what the content server has of them."""
import glob
import itertools
import json
import pathlib
import re
import sys

from messages import NOT_FOUND, Refused, read_data

OWN = pathlib.Path(__file__).resolve().parent.parent / "books"
SHELVES = read_data("shelves")
BOOKS = {}
ADDED = []  # further folders of books
REWRITTEN = {}  # the names of chapter files that only pretend to be new versions, and the files behind them
CONTENT = []  # the folders of the content server; the first one that has a file counts

# What a record may say, by a value of its type, which it has when it says nothing.
BOOK = {"bookName": "", "score": 0, "updateStatus": 0, "categorys": "", "tags": "", "updateWeekday": "", "brief": "",
        "tips": "", "bgm": "", "tickets": 0, "minutes": 0, "readers": 0, "favourites": 0, "votes": 0, "readType": 0,
        "chapterCount": 1, "chapters": [], "achievements": []}
CHAPTER = {"chapterId": 0, "name": "", "brief": "", "prices": {}}
ACHIEVEMENT = {"achieveId": 0, "kind": "otherList"}
READ_TYPES = ("Common", "TextRead")
MOST_CHAPTERS = 10_000


def _filled(record, form):
    if not isinstance(record, dict):
        raise ValueError(f"{json.dumps(record)[:40]} must be an object, between {{ and }}")
    for name, value in form.items():
        kind = (int, float) if name == "score" else type(value)
        if not isinstance(record.get(name, value), kind):
            raise ValueError(f'"{name}" must be like {json.dumps(value)}, not {json.dumps(record[name])[:40]}')
    return {**form, **record}


def _prices(prices):
    """By option. A chapter file writes them as text, and who writes a book may do so here too."""
    for option, price in prices.items():
        if not re.fullmatch(r"\d+", str(price)):
            raise ValueError(f'the price of "{option}" must be a number of diamonds, not {json.dumps(price)}')
    return {option: int(price) for option, price in prices.items()}


def _name_chapters(chapters):
    """Those without an id are counted by themselves, so one that is put in between and has an id moves no other."""
    own = [chapter["chapterId"] for chapter in chapters if chapter["chapterId"]]
    taken = set(own)
    if len(own) > len(taken):
        raise ValueError('two chapters have the same "chapterId"')
    free = (number for number in itertools.count(1) if number not in taken)
    for chapter in chapters:
        chapter["chapterId"] = chapter["chapterId"] or next(free)


def _read(folder):
    file = (folder / "book.json").resolve()
    if not file.is_relative_to(folder.resolve()):
        raise ValueError("it is a link that leads out of the book")
    if not file.is_file():  # but a pipe, at which one may wait for ever
        raise ValueError("it is no file")
    record = json.loads(file.read_bytes())
    if isinstance(record, dict) and record.get("readType") in READ_TYPES:
        record["readType"] = READ_TYPES.index(record["readType"])
    book = _filled(record, {**BOOK, "bookId": folder.name, "bookName": folder.name})
    if not re.fullmatch(r"[\w-][\w.-]*", book["bookId"]):
        raise ValueError('"bookId" may only have letters, digits and _ - .')
    book["bookId"] = book["bookId"].lower()  # the player spells every id so
    if "free" in book and not (isinstance(book["free"], list) and list(map(type, book["free"])) == [int, int]):
        raise ValueError('"free" must be like [1, 3]')
    if not 0 <= book["chapterCount"] <= MOST_CHAPTERS:
        raise ValueError(f'"chapterCount" must be 0 to {MOST_CHAPTERS}')
    files = len(list(folder.glob("chapters/[1-9]*.json")))
    book["readable"] = files > 0
    chapters = book["chapters"] or [{}] * max(1, files or book["chapterCount"])
    form = {**CHAPTER, "brief": book["brief"] or " "}  # a cover without any says "loading..." for good
    book["chapters"] = [{**_filled(chapter, {**form, "name": f"Chapter {number}"}), "number": number}
                        for number, chapter in enumerate(chapters, 1)]
    _name_chapters(book["chapters"])
    for chapter in book["chapters"]:
        chapter["prices"] = _prices(chapter["prices"])
    # What a cover says of a book whose record leaves it out.
    book["minutes"] = book["minutes"] or 3 * len(chapters)
    book["updateWeekday"] = book["updateWeekday"] or ("Complete" if book["updateStatus"] == 1 else "More to come")
    book["achievements"] = [_filled(each, ACHIEVEMENT) for each in book["achievements"]]
    return book


def _read_all(shelf):
    """A book whose record cannot be used is named, and the others go on."""
    for file in list(shelf.glob("book.json")) or sorted(shelf.glob("[!.]*/book.json")):
        try:
            yield _read(file.parent)
        except (OSError, ValueError, RecursionError) as error:
            reason = "too many values lie inside each other" if isinstance(error, RecursionError) else error
            print(f"Not in the library: {file}: {reason}", file=sys.stderr)


def fill(extra=0):
    """Loads the titles, and as many made-up ones as a test of long lists wants."""
    places = {bookId: place for place, bookId in enumerate(SHELVES["order"])}
    books = sorted(_read_all(OWN), key=lambda book: places.get(book["bookId"], len(places)))
    pattern = books[min(1, len(books) - 1)] if books else None
    books += [{**book, "added": True} for shelf in ADDED for book in _read_all(shelf)]
    books += [{**pattern, "bookId": f"shelf-copy-{number}", "bookName": f"Shelf copy {number}", "readable": False}
              for number in range(1, extra + 1)]
    BOOKS.clear()
    BOOKS.update((book["bookId"], book) for book in books)
    for seq, book in enumerate(BOOKS.values(), 1):
        book["seq"] = seq


def book_of(bookId):
    if bookId not in BOOKS:
        raise Refused("This book is not in the library.", NOT_FOUND)
    return BOOKS[bookId]


def chapter_at(book, chapterId):
    """The first one when there is none with this id."""
    return next((each for each in book["chapters"] if each["chapterId"] == chapterId), book["chapters"][0])


def picture_of(bookId):
    """The book's plain picture on the content server, for articles and adverts."""
    return f"covers/{bookId}.jpg"


def has_content(name):
    return any((folder / name).is_file() for folder in CONTENT)


def chapter_versions(bookId, number):
    """Version and time of each file of a chapter, the newest first: both end its name, BOOK_CHAPTER_0_VERSION_TIME."""
    stem = _chapter_stem(bookId, number)
    for folder in CONTENT:
        names = [path.name for path in folder.glob(f"{glob.escape(stem)}*_*[0-9]")]
        if names:
            found = [name.rsplit("_", 2)[1:] for name in names + [name for name in REWRITTEN if name.startswith(stem)]]
            return sorted(found, key=lambda parts: (parts[1].zfill(20), parts[0].zfill(20)), reverse=True)
    return []


def _chapter_stem(bookId, number):
    return f"chapters/{bookId}_{number}_0_"


def rewrite(bookId, number):
    """Offers the chapter's newest file as a still newer version. False when there is none."""
    stem = _chapter_stem(bookId, number)
    for version, time in chapter_versions(bookId, number)[:1]:
        newest = f"{stem}{version}_{time}"
        REWRITTEN[f"{stem}{version}1_{int(time) + 1}"] = REWRITTEN.get(newest, newest)
        return True
    return False


def lacks_chapter(bookId, number):
    """The book was published without it."""
    return has_content(f"preview/{bookId}/book") and not chapter_versions(bookId, number)


def last_chapter(book):
    """The number of the last one that can be read."""
    numbers = [chapter["number"] for chapter in book["chapters"]]
    return max((number for number in numbers if not lacks_chapter(book["bookId"], number)), default=1)
