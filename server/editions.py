"""What is kept of a book's readers, when its next edition is there."""
import books
from books import EDITIONS

# Under which id a chapter is kept: its new one is ?1, the old one ?2. 0 is no chapter, and what was told there still counts.
COUNTED = [f"UPDATE OR REPLACE {table} SET chapter = ?1 WHERE book = ?3 AND chapter = ?2"
           for table in ("reading", "choices", "variables", "since")]
NAMED = COUNTED + [
    *(f"UPDATE OR REPLACE {table} SET chapter = ?1 WHERE book = ?3 AND chapter = ?2"
      for table in ("finished", "unlocked", "chapterPrices", "choicePrices")),
    "UPDATE reading SET selected = ?1 WHERE book = ?3 AND selected = ?2",
    "UPDATE OR REPLACE done SET key = ?3 || '/' || ?1 WHERE what = 'finished' AND key = ?3 || '/' || ?2"]


def keep_up(store):
    """The packer publishes whenever a writer wants it, also while a book is read."""
    found = books.look()
    if found == EDITIONS:
        return
    with store:
        for path, edition in found.items():
            if edition[1] and EDITIONS.get(path) is not edition:
                _bring_readers(store, edition[1])
    EDITIONS.clear()
    EDITIONS.update(found)
    books.fill()


def _bring_readers(store, book):
    """Earlier servers counted the chapters, or gave them ids of their own. Only the book itself tells which is which, so its
    readers are brought over when it is there for the first time."""
    bookId, chapters = book["bookId"], book["chapters"]
    if store.run("DELETE FROM counted WHERE book = ?", bookId).rowcount:
        _rename(store, bookId, COUNTED, {each["number"]: each["chapterId"] for each in chapters})
    if store.run("DELETE FROM unplaced WHERE book = ?", bookId).rowcount:
        _place_readers(store, book)
    known = {number: (chapter, name) for chapter, name, number in
             store.all("SELECT chapter, name, number FROM chapters WHERE book = ? AND number", bookId)}
    if store.run("DELETE FROM chapters WHERE book = ?", bookId).rowcount:
        _rename(store, bookId, NAMED, {
            known[number][0]: each["chapterId"] for number, each in enumerate(chapters, 1)
            if number in known and _is_same(known[number][1], each, len(known) == len(chapters))})
    for chapter in chapters:
        for option, price in chapter["prices"].items():
            store.run("INSERT OR IGNORE INTO choicePrices VALUES (?, ?, ?, ?)", bookId, chapter["chapterId"], option, price)


def _is_same(name, chapter, has_all):
    """One without a name of its own is known by its place, while none has come or gone."""
    return chapter["name"] == name if name else has_all and chapter["name"] == f"Chapter {chapter['number']}"


def _rename(store, bookId, changes, ids):
    """All at once, since one may get the id that another had. What else has that id is of a chapter that is gone."""
    ids = {old: new for old, new in ids.items() if old != new}
    steps = [(-new, old) for old, new in ids.items()] + [(0, new) for new in ids.values()] + [(new, -new) for new in ids.values()]
    for new, old in steps:
        for change in changes:
            store.run(change, new, old, bookId)


def _place_readers(store, book):
    """Earlier records know where a reader stands, and which chapters were ever finished."""
    numbers = {each["chapterId"]: each["number"] for each in book["chapters"]}
    ids = list(numbers)
    for row in store.all("SELECT * FROM reading WHERE book = ?", book["bookId"]):
        here = numbers.get(row["chapter"], len(ids) + 1)
        rewarded = {key for key, in store.all("SELECT key FROM done WHERE account = ? AND what = 'finished'", row["account"])}
        finished = [each for each in ids[:here - 1] if f"{book['bookId']}/{each}" in rewarded]
        expected = numbers[finished[-1]] + 1 if finished else 1
        if row["chapterDone"]:
            finished.append(row["chapter"])
        for each in finished:
            store.run("INSERT OR IGNORE INTO finished VALUES (?, ?, ?)", row["account"], book["bookId"], each)
        selected = ids[row["selected"] - 1] if 0 < row["selected"] <= len(ids) else 0
        if not row["version"] and not row["chapterDone"] and here != expected:
            selected = row["chapter"]
        store.run("UPDATE reading SET selected = ?, version = ? WHERE account = ? AND book = ?", selected,
                  "" if row["chapterDone"] else row["version"], row["account"], book["bookId"])
