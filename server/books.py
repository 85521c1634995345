"""The books of the library, each from the book.json of its folder, and what the content server has of them."""
import collections
import itertools
import json
import os
import pathlib
import re
import sys
from time import time_ns

from messages import NOT_FOUND, Refused, read_data

OWN = pathlib.Path(__file__).resolve().parent.parent / "books"
SHELVES = read_data("shelves")
BOOKS = {}
ADDED = []  # further folders of books
TOLD = {}  # what was wrong with each book.json when it was last read
SOUND = {}  # what each book.json said when it could last be used, by its folder
CHAPTERS = {}  # by book, the id of each chapter that it ever had, with its name and, unless it is gone, its last number
REWRITTEN = {}  # the names of chapter files that only pretend to be new versions, and the files behind them
CONTENT = []  # the folders of the content server; the first one that has a file counts
LISTED = {}  # when each of them had changed last, and what _texts found there
SETTLED = 10**8  # nanoseconds; the clock of a folder is coarse, and another file may come within the same tick

# What a record may say, each with what it says when it is left out, and the most that it may be or hold. Only this reaches
# readers, and the records of them.
NUMBER, GIFT, TEXT, LONG_TEXT, ENTRIES = 2_000_000_000, 10_000, 500, 5000, 10_000
BOOK = {"bookId": ("", 100), "bookName": ("", TEXT), "score": (0, NUMBER), "updateStatus": (0, 3), "categorys": ("", TEXT),
        "tags": ("", TEXT), "updateWeekday": ("", TEXT), "brief": ("", LONG_TEXT), "outline": ("", LONG_TEXT),
        "tips": ("", LONG_TEXT), "bgm": ("", TEXT), "tickets": (0, NUMBER), "minutes": (0, NUMBER), "readers": (0, NUMBER),
        "favourites": (0, NUMBER), "votes": (0, NUMBER), "readType": (0, 1), "chapterCount": (1, ENTRIES), "free": ([], 2),
        "chapters": ([], ENTRIES), "achievements": ([], ENTRIES)}
CHAPTER = {"chapterId": (0, NUMBER), "name": ("", TEXT), "brief": ("", LONG_TEXT), "prices": ({}, ENTRIES)}
ACHIEVEMENT = {"achieveId": (0, NUMBER), "kind": ("otherList", TEXT), "description": ("", LONG_TEXT), "picUrl": ("", TEXT),
               "chapterName": ("", TEXT), "brief": ("", LONG_TEXT), "freeDiamond": (0, GIFT), "freeTicket": (0, GIFT)}
LARGEST_RECORD = 16 << 20
LARGEST_LIBRARY = 4 << 20  # the app takes messages of 16 MB, and a shelf shows a book up to three times
READ_TYPES = ("Common", "TextRead")
ACHIEVEMENTS = ("otherList", "posterList", "extraList")  # by their number in replies


def _value(name, value, like, most):
    value = int(value) if isinstance(value, bool) else value
    if type(value) is not type(like) and not (name == "score" and type(value) is float):
        raise ValueError(f'"{name}" must be like {json.dumps(like)}, not {json.dumps(value)[:40]}')
    size = value if type(value) in (int, float) else len(value)
    if not 0 <= size <= most:
        raise ValueError(f'"{name}" {"has a length of" if size is not value else "is"} {size}, and may have 0 to {most}')
    if isinstance(value, str) and re.search("[\ud800-\udfff]", value):
        raise ValueError(f'"{name}" has a part of a sign in it, as of an emoji that was cut: {json.dumps(value)[-40:]}')
    return value


def _filled(record, form):
    if not isinstance(record, dict):
        raise ValueError(f"{json.dumps(record)[:40]} must be an object, between {{ and }}")
    return {name: _value(name, record.get(name, like), like, most) for name, (like, most) in form.items()}


def _entries(name, entries, form):
    for number, entry in enumerate(entries, 1):
        try:
            yield _filled(entry, form)
        except ValueError as error:
            raise ValueError(f'entry {number} of "{name}": {error}') from None


def _prices(prices):
    """By option. A chapter file writes them as text, and who writes a book may do so here too."""
    for option, price in prices.items():
        _value("the key of a price", option, "", TEXT)
        if not re.fullmatch(r"\d{1,9}", str(price)):
            raise ValueError(f'the price of "{option}" must be a number of diamonds, not {json.dumps(price)[:40]}')
    return {option: int(price) for option, price in prices.items()}


def own_name(chapter):
    """Empty when its writer gave it none."""
    return "" if chapter["name"] == f"Chapter {chapter['number']}" else chapter["name"]


def _identify(chapters, known):
    """One without a "chapterId" keeps the id that it had by its name, if no other has that, or else by the chapter before
    it. Any other gets a number that no chapter of the book ever had."""
    own = [chapter["chapterId"] for chapter in chapters if chapter["chapterId"]]
    taken = set(own)
    if len(own) > len(taken):
        raise ValueError('two chapters have the same "chapterId"')
    names = collections.Counter(own_name(chapter) for chapter in chapters)
    names |= collections.Counter(name for name, number in known.values() if number)
    by_name = {name: each for each, (name, _) in known.items() if name and names[name] == 1}
    by_number = {number: each for each, (_, number) in known.items() if number}
    for chapter in chapters:
        before = by_name.get(own_name(chapter))
        if not chapter["chapterId"] and before and before not in taken:
            chapter["chapterId"] = before
            taken.add(before)
    free = (number for number in itertools.count(1) if number not in taken and number not in known)
    last = 0  # the number that the chapter before had
    for chapter in chapters:
        if not chapter["chapterId"]:
            follower = by_number.get(last + 1)
            chapter["chapterId"] = follower if follower and follower not in taken else next(free)
            taken.add(chapter["chapterId"])
        last = known.get(chapter["chapterId"], ("", None))[1] or last


def _load(file):
    if not file.resolve().is_relative_to(file.parent.resolve()):
        raise ValueError("it is a link that leads out of the book")
    if not file.is_file():  # but a pipe, at which one may wait for ever
        raise ValueError("it is missing, or no file")
    if file.stat().st_size > LARGEST_RECORD:
        raise ValueError(f"it has more than {LARGEST_RECORD >> 20} MB")
    return file.read_bytes()


def _read(folder, text):
    record = json.loads(text)
    if isinstance(record, dict):
        record = {"bookId": folder.name, "bookName": folder.name, **record}
        if record.get("readType") in READ_TYPES:
            record["readType"] = READ_TYPES.index(record["readType"])
    book = _filled(record, BOOK)
    if not re.fullmatch(r"[\w-][\w.-]*", book["bookId"]):
        raise ValueError('"bookId" may only have letters, digits and _ - .')
    book.update(bookId=book["bookId"].lower(), folder=folder)  # the player spells every id so
    book["free"] = [_value("free", number, 1, ENTRIES) for number in book["free"]]
    if len(book["free"]) == 1:
        raise ValueError('"free" must be like [1, 3]')
    # One that is missing among them is not out, and those behind it keep their places.
    files = [int(file.stem) for file in folder.glob("chapters/*.json") if re.fullmatch("[1-9][0-9]{0,4}", file.stem)]
    book.update(files=max(files, default=0), readable=bool(files))
    chapters = book["chapters"] or [{}] * min(book["files"] or max(1, book["chapterCount"]), ENTRIES)
    book["chapters"] = list(_entries("chapters", chapters, CHAPTER))
    for number, chapter in enumerate(book["chapters"], 1):
        chapter.update(number=number, name=chapter["name"] or f"Chapter {number}", prices=_prices(chapter["prices"]),
                       brief=chapter["brief"] or book["brief"] or " ")  # a cover without any says "loading..." for good
    _identify(book["chapters"], CHAPTERS.get(book["bookId"], {}))
    # What a cover says of a book whose record leaves it out.
    book["minutes"] = book["minutes"] or 3 * len(chapters)
    book["updateWeekday"] = book["updateWeekday"] or ("Complete" if book["updateStatus"] == 1 else "More to come")
    book["achievements"] = list(_entries("achievements", book["achievements"], ACHIEVEMENT))
    for achievement in book["achievements"]:
        if achievement["kind"] not in ACHIEVEMENTS:
            raise ValueError(f'the "kind" of an achievement must be one of {", ".join(ACHIEVEMENTS)}')
    return book


def _read_last(folder):
    try:
        return _read(folder, SOUND[str(folder)])
    except Exception:  # there was none, or it is no longer sound
        return None


def _read_newest(file):
    """Whatever is wrong with a book, it is named, and the others go on. One that was in the library stays as it was."""
    last = _read_last(file.parent)
    try:
        text = _load(file)
        book = _read(file.parent, text)
        listed = len(book["chapters"])
        if last and listed < min(book["files"], len(last["chapters"])):
            raise ValueError(f'"chapters" lists {listed}, and the files go up to {book["files"]}.json: write what is missing, '
                             f"or delete the file of the chapter that is gone and number the others 1 to {listed}")
        SOUND[str(file.parent)] = text
        TOLD.pop(file, None)
        return book
    except Exception as error:
        reason = "too many values lie inside each other" if isinstance(error, RecursionError) else error
    if not last:
        return _leave_out(file, reason)
    _tell(file, f"In the library as it was before: {file}: {reason}")
    return last


def _read_all(shelf):
    known = [folder / "book.json" for folder in map(pathlib.Path, SOUND) if folder.parent == shelf and folder.is_dir()]
    files = list(shelf.glob("book.json")) or sorted({*shelf.glob("[!.]*/book.json"), *known})
    read, owners = [book for book in map(_read_newest, files) if book], {}
    # Whoever learns from a book begins with a copy of it. The book itself has its folder's name.
    for book in sorted(read, key=lambda book: book["folder"].name.lower() != book["bookId"]):
        if owners.setdefault(book["bookId"], book) is not book:
            _leave_out(book["folder"] / "book.json", f'its "bookId" is that of {owners[book["bookId"]]["folder"]}')
    return [book for book in read if owners[book["bookId"]] is book]


def _leave_out(file, reason):
    _tell(file, f"Not in the library: {file}: {reason}")


def _tell(file, fault):
    if TOLD.get(file) != fault:
        print(fault, file=sys.stderr)
        TOLD[file] = fault


def _size(book):
    """In bytes, of its texts in a list."""
    return len(json.dumps([text for text in book.values() if isinstance(text, str)], ensure_ascii=False).encode())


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
    room = LARGEST_LIBRARY
    for size, bookId in sorted((_size(book), bookId) for bookId, book in BOOKS.items()):
        room -= size
        if room < 0:
            _leave_out(BOOKS.pop(bookId)["folder"], "there is no room for so much text; shorten what its book.json says")
    for seq, book in enumerate(BOOKS.values(), 1):
        book["seq"] = seq


def book_of(bookId):
    if bookId not in BOOKS:
        raise Refused("This book is not in the library.", NOT_FOUND)
    return BOOKS[bookId]


def picture_of(bookId):
    """The book's plain picture on the content server, for articles and adverts."""
    return f"covers/{bookId}.jpg"


def has_content(name):
    return any(os.path.isfile(folder / name) for folder in CONTENT)


def _texts(folder):
    """Version and time of each chapter's texts, by book and number: a file's name is BOOK_CHAPTER_0_VERSION_TIME."""
    place, now = folder / "chapters", time_ns()
    try:
        changed = place.stat().st_mtime_ns
        if LISTED.get(folder, (0,))[0] != changed:
            found = {}
            for name in os.listdir(place):
                book, *numbers = name.rsplit("_", 4)
                if len(numbers) == 4 and all(map(str.isdecimal, numbers)):
                    found.setdefault(book, {}).setdefault(int(numbers[0]), []).append(numbers[2:])
            LISTED[folder] = changed if now - changed > SETTLED else 0, found
        return LISTED[folder][1]
    except OSError:
        return {}


def chapter_versions(bookId, number):
    """Version and time of each text of a chapter, the newest first."""
    stem = _chapter_stem(bookId, number)
    for folder in CONTENT:
        found = _texts(folder).get(bookId, {}).get(number)
        if found:
            found = found + [name.rsplit("_", 2)[1:] for name in REWRITTEN if name.startswith(stem)]
            return sorted(found, key=lambda text: (int(text[1]), int(text[0])), reverse=True)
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


def has_chapter(book, number):
    """As far as the content server knows the book, only what is published counts."""
    return bool(chapter_versions(book["bookId"], number)) or book["readable"] and not has_content(f"preview/{book['bookId']}/book")


def last_chapter(book):
    """The number of the last one that can be read."""
    count = len(book["chapters"])
    if not has_content(f"preview/{book['bookId']}/book"):
        return count
    out = (number for folder in CONTENT for number in _texts(folder).get(book["bookId"], ()) if number <= count)
    return max(out, default=1)
