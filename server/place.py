"""Where a reader stands in a book, and what they may open there.

A chapter is its id, wherever it stands in the book. Readers stay in the one that they have begun. Else comes next the one to
which the story has sent them, or the first, in today's order, that is out and that they have not finished. What the story
leads past counts as finished. Where it leads back, all from there on is read as if for the first time, with what was told
before. Looking changes nothing, so what is missing today is there tomorrow with all that belongs to it.

The terms on which a chapter is begun hold until it is finished or begun anew, whatever is published meanwhile: that it may be
read, its text, the prices of its choices, whether these are free, and whether it is the last one.
"""
import json

from books import book_of
from messages import NOT_ALLOWED, NOT_FOUND, Refused

RESET_CHAPTER_TICKETS = 1
COMPLETE = 1  # a book that gets no further chapters
ENDED_EARLY = 2  # bookDone of a story that came to its end while there were further chapters; 1: there were none
NOT_OPENED = {"chapter": 0, "row": "0", "percentage": 0, "bookDone": 0, "openedAt": 0, "savedAt": 0, "collectedAt": 0,
              "dayTicketEnd": 0, "voted": 0, "selected": 0, "terms": ""}


class Place:
    def __init__(self, reader, bookId):
        self.reader, self.store, self.book = reader, reader.store, book_of(bookId)
        self.id = self.book["bookId"]
        self.key = reader.id, self.id
        self.look()

    def look(self):
        self.row = self.store.one("SELECT * FROM reading WHERE account = ? AND book = ?", *self.key) or NOT_OPENED
        self.finished = {chapter for chapter, in self.store.all(
            "SELECT chapter FROM finished WHERE account = ? AND book = ?", *self.key)}
        here, rest = self.find(self.row["chapter"]), self.rest()
        read = [each for each in self.book["chapters"] if each["chapterId"] in self.finished]
        has_ended = bool(here and self.row["bookDone"] == ENDED_EARLY)
        self.has_begun = bool(here and self.row["terms"])
        self.terms = json.loads(self.row["terms"]) if self.has_begun else {}  # earlier records lack some of them
        self.is_over = not self.has_begun and (has_ended or bool(read and not rest))
        if self.has_begun:
            self.chapter, self.rowNo, self.percentage = here, self.row["row"], self.row["percentage"]
        elif self.is_over:
            self.chapter, self.rowNo, self.percentage = here if has_ended else read[-1], "end", 100
        else:
            chosen = [each for each in rest if each["chapterId"] == self.row["selected"]]
            self.chapter, self.rowNo, self.percentage = (chosen or rest or self.book["chapters"])[0], "0", 0

    def rest(self):
        """What is out and still to be read."""
        return [each for each in self.book["chapters"] if self.is_out(each) and each["chapterId"] not in self.finished]

    def find(self, chapterId):
        return next((each for each in self.book["chapters"] if each["chapterId"] == chapterId), None)

    def chapter_of(self, chapterId):
        chapter = self.find(chapterId)
        if not chapter:
            raise Refused("This chapter has been taken out of the book.", NOT_FOUND)
        return chapter

    def must_be_in(self, chapterId):
        if self.chapter_of(chapterId) is not self.chapter:
            raise Refused("This is not the chapter that you are reading.", NOT_ALLOWED)

    def set(self, **values):
        self.store.run("INSERT OR IGNORE INTO reading (account, book, chapter) VALUES (?, ?, 0)", *self.key)
        for name, value in values.items():
            self.store.run(f"UPDATE reading SET {name} = ? WHERE account = ? AND book = ?", value, *self.key)
        self.look()

    # --- On the way through the book

    def open(self):
        """What is opened as the reader's own stays so, wherever its chapter moves and whatever that costs."""
        if self.purchased(self.chapter):
            self.unlock(self.chapter, 0)
        terms = json.dumps({"text": self.texts()[0][0], "prices": self.prices(), "free": bool(self.free_chapters()),
                            "last": self.is_last()})
        if self.has_begun:
            return self.set(terms=terms)
        self.store.run("DELETE FROM variables WHERE account = ? AND book = ? AND chapter = ?",
                       *self.key, self.chapter["chapterId"])  # what it told before it was taken out, it tells again
        self.set(chapter=self.chapter["chapterId"], row="0", percentage=0, selected=0, bookDone=0, terms=terms)

    def finish(self, ends_book=False):
        """The story may have named the chapter that comes next, also one that is only announced. One that is gone is no obstacle."""
        here, target = self.chapter["number"], self.find(self.row["selected"])
        done = 0 if not ends_book else 1 if self.is_last() else ENDED_EARLY
        self.note_finished(self.chapter["chapterId"])
        self.set(terms="", bookDone=done)
        if ends_book or not target:
            self.set(selected=0)
        elif target["number"] > here:
            for each in self.book["chapters"][here:target["number"] - 1]:
                self.note_finished(each["chapterId"])
        elif self.is_out(target):
            self.lead_back([each["chapterId"] for each in self.book["chapters"][target["number"] - 1:]])
        self.note_place()

    def note_finished(self, chapterId):
        self.store.run("INSERT OR IGNORE INTO finished VALUES (?, ?, ?)", *self.key, chapterId)

    def lead_back(self, again):
        """Everything told so far stands as if one chapter had told it, whose id is 0 and which nobody reads again."""
        for each in again:
            self.forget_finished(each)
        self.note_finished(0)
        self.store.run("INSERT OR REPLACE INTO variables SELECT account, book, 0, kind, name, value FROM variables "
                       "WHERE account = ? AND book = ? ORDER BY rowid", *self.key)
        self.store.run("DELETE FROM variables WHERE account = ? AND book = ? AND chapter", *self.key)

    def note_place(self):
        """Where that leaves them in today's book. Only the records tell it; the next look finds it anew."""
        self.look()
        self.set(chapter=self.chapter["chapterId"], row=self.rowNo, percentage=self.percentage,
                 bookDone=self.row["bookDone"] or self.is_complete())

    def forget_finished(self, chapterId):
        self.store.run("DELETE FROM finished WHERE account = ? AND book = ? AND chapter = ?", *self.key, chapterId)

    def restart_chapter(self):
        self.forget_finished(self.chapter["chapterId"])
        self.restart(self.chapter["chapterId"])

    def restart_book(self):
        self.store.run("DELETE FROM finished WHERE account = ? AND book = ?", *self.key)
        self.restart(0)

    def restart(self, chapterId):
        """That is a new place, and a device which is still at the old one is to see so."""
        self.set(selected=chapterId, bookDone=0, terms="", savedAt=self.store.now())
        self.forget_unfinished()
        self.note_place()

    def is_complete(self):
        is_last = self.chapter is self.book["chapters"][-1]
        return self.is_over and bool(self.row["bookDone"] or self.book["updateStatus"] == COMPLETE and is_last)

    def share_read(self):
        """Of all the chapters that are out, in per cent. The last line is not the end: that is reached behind it."""
        if self.is_over:
            return 100
        out = [each["chapterId"] for each in self.book["chapters"] if self.is_out(each)]
        return min((100 * len(self.finished.intersection(out)) + self.percentage) // max(1, len(out)), 99)

    # --- Rights and prices

    def is_free(self, chapter):
        begin, end = self.book["free"] or (0, 0)
        return begin <= chapter["number"] <= end

    def free_chapters(self):
        """The first and the last one in which choices cost this reader nothing, when theirs is among them."""
        if self.is_free(self.chapter):
            return self.book["free"]
        return [self.chapter["number"]] * 2 if self.terms.get("free") else None

    def is_last(self):
        """Earlier records do not tell. Where the text has been rewritten since, the next season may have come, so whoever reaches
        an end there reads on."""
        begun, newest = self.texts()
        return (self.rowNo != "0" and self.terms.get("last", begun != newest) or
                all(each["number"] <= self.chapter["number"] for each in self.rest()))

    def price(self, chapter):
        """In tickets. The first chapter costs nothing."""
        return 0 if chapter["number"] == 1 or self.is_free(chapter) else self.book["tickets"]

    def tell_price(self, chapter):
        """A reader never pays more than this, whatever the price becomes before the tap."""
        price = self.price(chapter)
        self.store.run("INSERT OR REPLACE INTO chapterPrices VALUES (?, ?, ?, ?)", *self.key, chapter["chapterId"], price)
        return price

    def owed(self, chapter, told_as=None):
        """What it costs, or less, if that was told of it, or of the chapter that stood in its place."""
        told = self.store.value("SELECT tickets FROM chapterPrices WHERE account = ? AND book = ? AND chapter = ?",
                                *self.key, told_as or chapter["chapterId"])
        return self.price(chapter) if told is None else min(told, self.price(chapter))

    def reset_price(self):
        """A chapter that stands at its start costs nothing, so an app that lost the answer may ask again. Nor does one that
        is free, as the first is, or one that only a day ticket has opened: it is still to be bought."""
        is_own = self.is_unlocked(self.chapter["chapterId"])
        return RESET_CHAPTER_TICKETS if self.rowNo != "0" and is_own and self.owed(self.chapter) else 0

    def unlock(self, chapter, tickets):
        self.store.run("INSERT OR IGNORE INTO unlocked VALUES (?, ?, ?, ?)", *self.key, chapter["chapterId"], tickets)

    def is_unlocked(self, chapterId):
        return self.store.one("SELECT 1 FROM unlocked WHERE account = ? AND book = ? AND chapter = ?",
                              *self.key, chapterId) is not None

    def purchased(self, chapter):
        """Nothing is owed for the chapter in which the reader stands by who has come to its end and missed the answer, and by who
        had begun one of their own that is withdrawn by now."""
        return (not self.owed(chapter) or self.is_unlocked(chapter["chapterId"]) or chapter is self.chapter and
                (self.rowNo == "end" or self.row["terms"] != "" and self.is_unlocked(self.row["chapter"])))

    def day_ticket_left(self):
        return max(0, self.row["dayTicketEnd"] - self.store.now()) // 1000

    def is_out(self, chapter):
        return bool(chapter["texts"])

    def needs_ticket(self):
        """Whether there is a chapter to read from here on that is not the reader's yet."""
        return not self.is_over and not all(self.purchased(each) for each in self.rest())

    def may_open(self, chapter):
        return self.is_out(chapter) and (self.purchased(chapter) or self.day_ticket_left() > 0)

    def may_read_on(self):
        """Also when the day ticket has ended meanwhile. Who has left the chapter is asked for a ticket by its cover."""
        return self.has_begun or self.may_open(self.chapter)

    # --- The chapter's text, which may be rewritten while it is read

    def texts(self):
        """Version and time of the text in which the chapter was begun, and of the newest. The same text may have been
        published again, at another time. One that is gone cannot be finished."""
        published = self.chapter["texts"] or [["1", "1"]]
        begun = self.terms.get("text") if self.rowNo != "0" else None
        return next((each for each in published if each[0] == begun), published[0]), published[0]

    def prices(self):
        """Of the choices in the text that is read."""
        begun, newest = self.texts()
        return self.chapter["prices"] if begun == newest else self.terms.get("prices", self.chapter["prices"])

    def changed_version(self):
        begun, newest = self.texts()
        if begun == newest:
            return {"verChanged": False}
        return {"verChanged": True, "newMainChapterNo": self.chapter["number"], "newSubChapterNo": 0,
                "newChapterId": self.chapter["chapterId"], "revisionId": 1, "newVer": newest[0]}

    # --- What the story has told

    def accept_values(self):
        """What was told since the last place begins to count, now that another one follows it."""
        self.store.run("INSERT OR REPLACE INTO variables SELECT * FROM since WHERE account = ? AND book = ? ORDER BY rowid",
                       *self.key)
        self.forget_values()

    def forget_values(self):
        """The story is played again from its place, and tells them again."""
        self.store.run("DELETE FROM since WHERE account = ? AND book = ?", *self.key)

    def forget_unfinished(self):
        """Only what the finished chapters have told counts. Choices that were paid for stay bought."""
        self.forget_values()
        for table, condition in ("variables", ""), ("choices", "AND diamond <= 0"):
            self.store.run(f"DELETE FROM {table} WHERE account = ?1 AND book = ?2 {condition} AND chapter NOT IN "
                           "(SELECT chapter FROM finished WHERE account = ?1 AND book = ?2)", *self.key)

    def achievements(self):
        for entry in self.book["achievements"]:
            key = f"{self.id}/{entry['achieveId']}"
            yield entry, self.reader.did("achievement", key), self.reader.did("achievement claimed", key)

    def new_achievement(self):
        return any(got and not claimed for _, got, claimed in self.achievements())
