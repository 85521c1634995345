"""The books of the library, as the packer has published them.

A book is its record, CONTENT/.editions/ID.json. The packer puts it in place when all that it names is there, so the server
relies on every word of it, and knows nothing else of the book.
"""
import contextlib
import json
import os
import sys

from messages import NOT_FOUND, Refused, read_data

SHELVES = read_data("shelves")
BOOKS = {}
MADE_UP = []  # the numbers of further titles, which a test of long lists wants
CONTENT = []  # the folders of the content server; the first one that has a book counts
EDITIONS = {}  # by the path of its record: which file that was, and the book, or None while it was never whole
REWRITTEN = {}  # the names of chapter files that only pretend to be new versions, and the files behind them
ACHIEVEMENTS = ("otherList", "posterList", "extraList")  # by their number in replies


def keep_up(store):
    """The packer publishes whenever a writer wants it, also while a book is read."""
    found = _look()
    if found == EDITIONS:
        return
    with store:
        for path, edition in found.items():
            if edition[1] and EDITIONS.get(path) is not edition:
                _keep_prices(store, edition[1])
                _mark_passed(store, edition[1])
    EDITIONS.clear()
    EDITIONS.update(found)
    fill()


def _look():
    """What is published now. Each edition takes its place as another file, however soon it comes after the last one."""
    found = {}
    for folder in CONTENT:
        records = folder / ".editions"
        for entry in os.scandir(records) if records.is_dir() else ():
            with contextlib.suppress(FileNotFoundError):  # the book was taken out just now
                if entry.name.endswith(".json"):
                    facts, known = entry.stat(), EDITIONS.get(entry.path)
                    which = facts.st_ino, facts.st_mtime_ns, facts.st_size
                    if not known or known[0] != which:
                        known = which, _read(entry, folder) or (known and known[1])
                    found[entry.path] = known
    return found


def _keep_prices(store, book):
    """All that each choice has ever had."""
    for chapter in book["chapters"]:
        for option, price in chapter["prices"].items():
            store.run("INSERT OR IGNORE INTO choicePrices VALUES (?, ?, ?, ?)", book["bookId"], chapter["chapterId"], option, price)


def _mark_passed(store, book):
    """The server of version 6 did not note what a story had led past. So once, when the book is there, all counts as finished
    that stands in front of its readers."""
    bookId, ids = book["bookId"], [each["chapterId"] for each in book["chapters"]]
    if not store.run("DELETE FROM unmarked WHERE book = ?", bookId).rowcount:
        return
    for row in store.all("SELECT * FROM reading WHERE book = ?", bookId):
        known = {each for each, in store.all("SELECT chapter FROM finished WHERE account = ? AND book = ?", row["account"], bookId)}
        if row["terms"] or row["selected"]:
            known.add(row["chapter"])
        last = max((place for place, each in enumerate(ids) if each in known), default=0)
        for each in {*ids[:last]} - {row["chapter"]}:
            store.run("INSERT OR IGNORE INTO finished VALUES (?, ?, ?)", row["account"], bookId, each)


def _read(entry, folder):
    try:
        with open(entry, encoding="utf-8") as record:
            book = json.load(record)
    except ValueError as error:
        print(f"{entry.path} is damaged: {error}. Until its book is packed again, that stays as it was, or out of the library.",
              file=sys.stderr)
        return None
    for number, chapter in enumerate(book["chapters"], 1):
        chapter["number"] = number
        chapter.setdefault("fileNumber", number)  # earlier packers knew the chapters by their places
    return {**book, "added": folder is not CONTENT[-1], "readable": any(each["texts"] for each in book["chapters"])}


def fill():
    """Those of the last folder, in the order of the shelves, and behind them what others have added."""
    places = {bookId: place for place, bookId in enumerate(SHELVES["order"])}
    first = {}
    for _, book in EDITIONS.values():
        if book:
            first.setdefault(book["bookId"], book)
    BOOKS.clear()
    for bookId in sorted(first, key=lambda each: (first[each]["added"], places.get(each, len(places)), each)):
        BOOKS[bookId] = first[bookId]
    patterns = list(BOOKS.values())[:2]
    for number in MADE_UP if patterns else ():
        bookId = f"shelf-copy-{number}"
        BOOKS[bookId] = {**patterns[-1], "bookId": bookId, "bookName": f"Shelf copy {number}", "readable": False,
                         "chapters": [{**each, "texts": []} for each in patterns[-1]["chapters"]]}
    for seq, book in enumerate(BOOKS.values(), 1):
        book["seq"] = seq


def book_of(bookId):
    if bookId not in BOOKS:
        raise Refused("This book is no longer in the library.", NOT_FOUND)
    return BOOKS[bookId]


def picture_of(bookId):
    """The book's plain picture on the content server, for articles and adverts."""
    return f"covers/{bookId}.jpg"


def last_chapter(book):
    """The number of the last one that is out."""
    return max((each["number"] for each in book["chapters"] if each["texts"]), default=1)


def rewrite(bookId, number):
    """Offers the chapter's newest file as a still newer version. False when there is none."""
    texts = next((each["texts"] for each in BOOKS[bookId]["chapters"] if each["number"] == number), [])
    for version, time in texts[:1]:
        stem = f"chapters/{bookId}_{number}_0_"
        newest, newer = f"{stem}{version}_{time}", [version + "1", str(int(time) + 1)]
        REWRITTEN[stem + "_".join(newer)] = REWRITTEN.get(newest, newest)
        texts.insert(0, newer)
    return bool(texts)
