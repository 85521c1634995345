"""What is kept of a book's readers, when its next edition is there."""
from books import BOOKS, CHAPTERS, CONTENT, SOUND, fill, own_name


last = {"extra": 0, "packed": []}


def _when_packed():
    records = (folder / ".books.json" for folder in CONTENT)  # which the packer writes at the end
    return [each.stat().st_mtime_ns if each.is_file() else 0 for each in records]


def keep_up(store):
    """Another run may have packed the books anew, while their readers go on with this one."""
    if last["packed"] != _when_packed():
        read_books(store, last["extra"])


def read_books(store, extra=0):
    """Fills the library, and brings what is kept of each book's readers up to date with it."""
    last.update(extra=extra, packed=_when_packed())
    with store:
        before = dict(store.all("SELECT folder, text FROM soundRecords"))
        SOUND.update(before)
        CHAPTERS.clear()
        for book, chapter, *place in store.all("SELECT book, chapter, name, number FROM chapters ORDER BY number IS NOT NULL"):
            CHAPTERS.setdefault(book, {})[chapter] = tuple(place)
        fill(extra)
        for folder, text in SOUND.items():
            if before.get(folder) != text:
                store.run("INSERT OR REPLACE INTO soundRecords VALUES (?, ?)", folder, text)
        for book in BOOKS.values():
            _prepare(store, book)


def _prepare(store, book):
    for table, bring in ("counted", _name_chapters), ("unplaced", _place_readers):
        if store.run(f"DELETE FROM {table} WHERE book = ?", book["bookId"]).rowcount:
            bring(store, book)
    _follow_new_ids(store, book)
    for chapter in book["chapters"]:
        for option, price in chapter["prices"].items():
            store.run("INSERT OR IGNORE INTO choicePrices VALUES (?, ?, ?, ?)",
                      book["bookId"], chapter["chapterId"], option, price)


def _name_chapters(store, book):
    """Early records count the chapters."""
    renamed = [each for each in book["chapters"] if each["chapterId"] != each["number"]]
    for table in "reading", "choices", "variables", "since":
        for chapter in renamed:
            store.run(f"UPDATE {table} SET chapter = ? WHERE book = ? AND chapter = ?",
                      -chapter["chapterId"], book["bookId"], chapter["number"])
        store.run(f"UPDATE {table} SET chapter = -chapter WHERE book = ? AND chapter < 0", book["bookId"])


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


def _follow_new_ids(store, book):
    """A chapter whose id is gone, and whose name another one has now, has got a new id."""
    before = {each: place for each, place in CHAPTERS.get(book["bookId"], {}).items() if place[1]}
    now = {each["chapterId"]: (own_name(each), each["number"]) for each in book["chapters"]}
    if now == before:
        return
    gone = {name: chapter for chapter, (name, _) in before.items() if name and chapter not in now}
    for chapter, (name, _) in now.items():
        if chapter not in before and name in gone:
            _give_new_id(store, book["bookId"], gone.pop(name), chapter)
    store.run("UPDATE chapters SET number = NULL WHERE book = ?", book["bookId"])
    for chapter, place in now.items():
        store.run("INSERT OR REPLACE INTO chapters VALUES (?, ?, ?, ?)", book["bookId"], chapter, *place)


def _give_new_id(store, bookId, old, new):
    for table in "reading", "finished", "variables", "since", "choices", "unlocked", "chapterPrices", "choicePrices":
        store.run(f"UPDATE OR REPLACE {table} SET chapter = ? WHERE book = ? AND chapter = ?", new, bookId, old)
    store.run("UPDATE reading SET selected = ? WHERE book = ? AND selected = ?", new, bookId, old)
    store.run("UPDATE OR REPLACE done SET key = ? WHERE what = 'finished' AND key = ?", f"{bookId}/{new}", f"{bookId}/{old}")
