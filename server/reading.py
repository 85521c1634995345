"""Books as their readers play them: details, rights and prices, progress, choices, story state and achievements."""
import datetime
import itertools
import json

import books
import library
from books import BOOKS, book_of, chapter_at
from library import ENDED_EARLY
from messages import NOT_ALLOWED, NOT_FOUND, Refused, as_text, message
from store import DAY

RESET_CHAPTER_TICKETS = 1
CHOSEN = -1  # in place of the chapter that the story has selected: it, or the reader, wants to be in this one
PAUSE = 10 * 60 * 1000  # after a longer one the chapter is entered anew
CHAPTER_REWARD = 2  # diamonds, the first time a chapter is finished
BOOK_REWARD = 5
NO_MORE_VIDEOS = 213  # the app stops offering videos in place of diamonds when it reads this code
TEXT_KINDS = (0, 1)
VIDEOS = {"open": False, "viewTimes": 3, "intervalSeconds": 120}


class Place:
    """Where an account stands in a book, and what it may open there."""

    def __init__(self, reader, bookId):
        self.reader, self.store = reader, reader.store
        self.book = book_of(bookId)
        self.id = self.book["bookId"]
        self.key = reader.id, self.id
        self.store.run("INSERT OR IGNORE INTO reading (account, book, chapter) VALUES (?, ?, ?)",
                       *self.key, self.book["chapters"][0]["chapterId"])
        self.load()
        if self.row["chapter"] != self.chapter["chapterId"]:  # it was taken away
            self.go_on_behind_finished()
        elif self.row["chapterDone"] and self.row["bookDone"] != ENDED_EARLY and self.following():  # it came later
            self.go_to(self.following())
        elif not self.has_begun() and self.row["row"] == "0" and self.row["selected"] != CHOSEN:
            self.go_to_what_was_put_in_front()

    def load(self):
        self.row = self.store.one("SELECT * FROM reading WHERE account = ? AND book = ?", *self.key)
        self.chapter = chapter_at(self.book, self.row["chapter"])

    def set(self, **values):
        for name, value in values.items():
            self.store.run(f"UPDATE reading SET {name} = ? WHERE account = ? AND book = ?", value, *self.key)
        self.load()

    def go_to(self, chapter, selected=0):
        self.set(chapter=chapter["chapterId"], row="0", percentage=0, chapterDone=0, bookDone=0, selected=selected,
                 version="")

    def go_on(self):
        """To the next chapter, or it is left as finished until there is one."""
        if self.following():
            self.go_to(self.following(), CHOSEN if self.row["selected"] else 0)
        else:
            is_last = self.book["updateStatus"] == library.COMPLETE and self.chapter is self.book["chapters"][-1]
            self.set(row="end", chapterDone=1, percentage=100, bookDone=is_last)

    def why_not(self, chapterId):
        """What a reader is told who acts in a chapter other than this one."""
        if all(each["chapterId"] != chapterId for each in self.book["chapters"]):
            return "This chapter has been taken out of the book."
        return "This is not the chapter that you are reading."

    def go_on_behind_finished(self):
        chapters = self.book["chapters"]
        finished = [each for each in chapters if self.has_finished(each)]
        self.go_to(finished[-1] if finished else chapters[0])
        if finished:
            self.go_on()

    def go_to_what_was_put_in_front(self):
        before = self.book["chapters"][:self.chapter["number"] - 1]
        new = list(itertools.takewhile(lambda each: not self.has_finished(each), reversed(before)))
        if new and self.has(new[-1]):
            self.go_to(new[-1])

    def has_finished(self, chapter):
        return self.reader.did("finished", f"{self.id}/{chapter['chapterId']}")

    def following(self):
        """None when it is not out yet."""
        number = self.row["selected"] if self.row["selected"] > 0 else self.chapter["number"] + 1
        return next((each for each in self.book["chapters"] if each["number"] == number and self.has(each)), None)

    def is_free(self, chapter):
        begin, end = self.book.get("free", (0, 0))
        return begin <= chapter["number"] <= end

    def price(self, chapter):
        """In tickets. The first chapter costs nothing."""
        return 0 if chapter["number"] == 1 or self.is_free(chapter) else self.book["tickets"]

    def tell_price(self, chapter):
        """A reader never pays more than this, whatever the price becomes before the tap."""
        price = self.price(chapter)
        self.store.run("INSERT OR REPLACE INTO chapterPrices VALUES (?, ?, ?, ?)", *self.key, chapter["chapterId"], price)
        return price

    def owed(self, chapter):
        told = self.store.value("SELECT tickets FROM chapterPrices WHERE account = ? AND book = ? AND chapter = ?",
                                *self.key, chapter["chapterId"])
        return self.price(chapter) if told is None else min(told, self.price(chapter))

    def reset_price(self):
        """A chapter that stands at its start costs nothing, so an app that lost the answer may ask again. Nor does the
        first one, with which the whole book begins anew."""
        begun = self.row["row"] != "0" or self.row["chapterDone"]
        return RESET_CHAPTER_TICKETS if begun and self.chapter["number"] > 1 else 0

    def purchased(self, chapter):
        """Who has come to the end of a chapter and missed the answer owes nothing for it."""
        is_read = chapter is self.chapter and self.has_begun() and self.row["row"] == "end"
        return not self.owed(chapter) or is_read or self.store.one(
            "SELECT 1 FROM unlocked WHERE account = ? AND book = ? AND chapter = ?",
            *self.key, chapter["chapterId"]) is not None

    def day_ticket_left(self):
        return max(0, self.row["dayTicketEnd"] - self.store.now()) // 1000

    def has(self, chapter):
        return self.book["readable"] and not books.lacks_chapter(self.id, chapter["number"])

    def needs_ticket(self):
        """Whether there is a chapter to read from here on that is not the reader's yet."""
        rest = self.book["chapters"][self.chapter["number"] - 1:]
        return not self.row["chapterDone"] and any(self.has(each) and not self.purchased(each) for each in rest)

    def may_open(self, chapter):
        return self.has(chapter) and (self.purchased(chapter) or self.day_ticket_left() > 0)

    def has_begun(self):
        return bool(self.row["version"])

    def may_read_on(self):
        """Who has begun a chapter may finish it, also when the day ticket has ended meanwhile."""
        return self.may_open(self.chapter) or self.has_begun()

    def may_come_back(self):
        """An app that lost its connection asks where the story stands, and has not left the chapter."""
        is_recent = self.store.now() - self.row["savedAt"] < PAUSE
        return self.may_open(self.chapter) or self.has_begun() and is_recent

    def prices(self):
        """Of the choices. A rewritten chapter keeps those with which it was begun."""
        begun, newest = self.version()
        kept = json.loads(self.row["version"] or "[]")[2:]
        return kept[0] if kept and begun != newest else self.chapter["prices"]

    def version(self):
        """The version in which the current chapter was begun, and the newest that the content server has."""
        published = books.chapter_versions(self.id, self.chapter["number"]) or [["1", "1"]]
        if not self.row["version"] or self.row["row"] == "0":
            return published[0], published[0]
        begun = json.loads(self.row["version"])[0]
        # The same text may have been published again, at another time. One that is gone cannot be finished.
        return next((each for each in published if each[0] == begun), published[0]), published[0]

    def changed_version(self):
        begun, newest = self.version()
        if begun == newest:
            return {"verChanged": False}
        return {"verChanged": True, "newMainChapterNo": self.chapter["number"], "newSubChapterNo": 0,
                "newChapterId": self.chapter["chapterId"], "revisionId": 1, "newVer": newest[0]}

    def achievements(self):
        for entry in self.book["achievements"]:
            key = f"{self.id}/{entry['achieveId']}"
            yield entry, self.reader.did("achievement", key), self.reader.did("achievement claimed", key)

    def new_achievement(self):
        return any(got and not claimed for _, got, claimed in self.achievements())

    def chapter_of(self, chapterId):
        for chapter in self.book["chapters"]:
            if chapter["chapterId"] == chapterId:
                return chapter
        raise Refused("This book has no such chapter.", NOT_FOUND)

    def accept_values(self):
        """What was told since the last place begins to count, now that another one follows it."""
        self.store.run("INSERT OR REPLACE INTO variables SELECT * FROM since WHERE account = ? AND book = ? ORDER BY rowid",
                       *self.key)
        self.forget_values()

    def forget_values(self):
        """The story is played again from its place, and tells them again."""
        self.store.run("DELETE FROM since WHERE account = ? AND book = ?", *self.key)

    def forget_since(self, chapter):
        """Choices that were paid for stay bought."""
        self.forget_values()
        before = json.dumps([each["chapterId"] for each in self.book["chapters"][:chapter["number"] - 1]])
        for table, condition in ("variables", ""), ("choices", "AND diamond <= 0"):
            self.store.run(f"DELETE FROM {table} WHERE account = ? AND book = ? {condition} "
                           "AND chapter NOT IN (SELECT value FROM json_each(?))", *self.key, before)


def prepare(store):
    """Once the books are known: names chapters by id in records that count them, and notes the prices of choices."""
    for book in BOOKS.values():
        if store.run("DELETE FROM counted WHERE book = ?", book["bookId"]).rowcount:
            _name_chapters(store, book)
        for chapter in book["chapters"]:
            for option, price in chapter["prices"].items():
                store.run("INSERT OR IGNORE INTO choicePrices VALUES (?, ?, ?, ?)",
                          book["bookId"], chapter["chapterId"], option, price)


def _name_chapters(store, book):
    renamed = [each for each in book["chapters"] if each["chapterId"] != each["number"]]
    for table in "reading", "choices", "variables", "since":
        for chapter in renamed:
            store.run(f"UPDATE {table} SET chapter = ? WHERE book = ? AND chapter = ?",
                      -chapter["chapterId"], book["bookId"], chapter["number"])
        store.run(f"UPDATE {table} SET chapter = -chapter WHERE book = ? AND chapter < 0", book["bookId"])
    # Whoever is about to begin a chapter without having read the one before it was sent there, or chose it.
    for before, chapter in itertools.pairwise(book["chapters"]):
        store.run("UPDATE reading SET selected = ? WHERE book = ? AND chapter = ? AND row = '0' AND version = '' AND "
                  "NOT EXISTS (SELECT 1 FROM done WHERE account = reading.account AND what = 'finished' AND key = ?)",
                  CHOSEN, book["bookId"], chapter["chapterId"], f"{book['bookId']}/{before['chapterId']}")


def book_for_day_ticket(reader, books):
    """The first of these in which a day ticket opens something, or None."""
    return next((each for each in books if each in BOOKS and Place(reader, each).needs_ticket()), None)


def name_day_ticket(reader):
    """The bag says which book it opens, and that may be another one now."""
    if reader.store.one("SELECT 1 FROM bag WHERE account = ?", reader.id):
        reader.bag_changed = True


def give_day_ticket(reader, bookId):
    """Returns the seconds that the book stays open."""
    place = Place(reader, bookId)
    if not place.book["readable"]:
        raise Refused("This book cannot be read yet.", NOT_ALLOWED)
    place.set(dayTicketEnd=max(place.row["dayTicketEnd"], reader.store.now()) + DAY)
    return place.day_ticket_left()


@message(1003)
def book_details(reader, bookId: str, isFirst: bool = False, enter: bool = False):
    place = Place(reader, bookId)
    book, chapter, row = place.book, place.chapter, place.row
    count = reader.store.value
    out = books.last_chapter(book)
    announced = max(len(book["chapters"]), out + (book["updateStatus"] != library.COMPLETE))
    details = {
        "bookId": bookId, "enterable": place.has(chapter), "readChapterId": chapter["chapterId"],
        "readMainChptNo": chapter["number"], "chapterMax": out, "chapterCnt": announced,
        "chapterName": chapter["name"], "chapterBrief": chapter["brief"], "brief": book["brief"], "enter": enter,
        "coinCnt": place.tell_price(chapter), "purchased": place.purchased(chapter),
        "isChapterComplete": bool(row["chapterDone"]), "isBookComplete": bool(row["bookDone"]),
        "dayTicketRemain": place.day_ticket_left(), "isDayTicket": place.day_ticket_left() > 0,
        "resetChapterTicket": place.reset_price(), "readType": book["readType"], "readingLong": book["minutes"],
        "readingCnt": book["readers"], "newAchievement": place.new_achievement(),
        "favouriteCnt": book["favourites"] + count(
            "SELECT COUNT(*) FROM reading WHERE book = ? AND collectedAt > 0", bookId),
        "commentCnt": count("SELECT COUNT(*) FROM comments WHERE book = ?", bookId), **place.changed_version()}
    if isFirst:
        details["tips"] = book["tips"]
    if books.has_content("audio/cover/" + book["bgm"]):
        details["bgm"] = book["bgm"]
    return details


@message(1014)
def collect(reader, bookId: str, favourite: bool):
    now = reader.store.now()
    Place(reader, bookId).set(collectedAt=now if favourite else 0)
    return {"bookId": bookId, "favourite": favourite, "updateTime": now}


@message(1024)
def buy_chapter(reader, bookId: str, chapterId: int):
    place = Place(reader, bookId)
    chapter = place.chapter_of(chapterId)
    if not place.has(chapter):
        raise Refused("This book cannot be read yet.", NOT_ALLOWED)
    if not place.purchased(chapter):
        reader.pay(tickets=place.owed(chapter))
        reader.store.run("INSERT INTO unlocked VALUES (?, ?, ?)", *place.key, chapterId)
        if not place.has_begun():
            place.go_to(chapter, CHOSEN)
    return {"bookId": bookId}


@message(1057)
def day_tickets(reader):
    rows = reader.store.all("SELECT book, dayTicketEnd FROM reading WHERE account = ? AND dayTicketEnd > ?",
                            reader.id, reader.store.now())
    return {"dayTicketList": [{"bookId": row["book"], "endTime": row["dayTicketEnd"]} for row in rows]}


@message(1058)
def free_day_tickets(reader):
    """Who comes back on a later day gets one book for a day, once a week."""
    now = reader.store.now()
    week = now // (7 * DAY)
    if now - reader.account["created"] < DAY or reader.did("free day ticket", week):
        return {"dayTicketBooks": []}
    bookId = book_for_day_ticket(reader, BOOKS)
    if not bookId:
        return {"dayTicketBooks": []}
    reader.once("free day ticket", week)
    give_day_ticket(reader, bookId)
    return {"dayTicketBooks": [bookId]}


@message(1025)
def may_enter(reader, bookId: str, chapterId: int):
    place = Place(reader, bookId)
    return {"enterable": place.may_open(place.chapter_of(chapterId))}


@message(1013)
def check_version(reader, bookId: str):
    return {"bookId": bookId, **Place(reader, bookId).changed_version()}


@message(1007)
def begin_new_version(reader, bookId: str, mainChptNo: int = 0, subChptNo: int = 0, chapterVer: str = "",
                      revisionId: int = 0):
    """What was paid for choices of the old version comes back."""
    place = Place(reader, bookId)
    if not place.changed_version()["verChanged"]:
        raise Refused("This chapter has no newer version.")
    here = *place.key, place.chapter["chapterId"]
    spent = reader.store.value("SELECT SUM(diamond) FROM choices WHERE account = ? AND book = ? AND chapter = ?", *here)
    reader.store.run("DELETE FROM choices WHERE account = ? AND book = ? AND chapter = ?", *here)
    place.forget_since(place.chapter)
    place.go_to(place.chapter, CHOSEN)
    if spent:
        reader.give(diamonds=spent)
    return {"refundDiamond": spent} if spent else {}


@message(1085)
def progress(reader, bookId: str):
    return {"bookId": bookId, "percentage": library.share_read(Place(reader, bookId).row)}


@message(1019)
def reset_book(reader, bookId: str):
    place = Place(reader, bookId)
    place.forget_since(place.book["chapters"][0])
    place.go_to(place.book["chapters"][0])
    name_day_ticket(reader)
    return {"bookId": bookId}


@message(1020)
def reset_chapter(reader, bookId: str):
    place = Place(reader, bookId)
    reader.pay(tickets=place.reset_price())
    place.forget_since(place.chapter)
    place.go_to(place.chapter, CHOSEN)
    return {"bookId": bookId}


@message(1036)
def preview(reader, bookId: str):
    place = Place(reader, bookId)
    return {"bookId": bookId, "bookName": place.book["bookName"], "voted": bool(place.row["voted"]),
            "voteCnt": _votes(place), "outlineContent": place.book.get("outline", place.book["brief"])}


@message(1037)
def vote(reader, bookId: str):
    place = Place(reader, bookId)
    if place.book["updateStatus"] != library.PREVIEW:
        raise Refused("This book needs no votes any more.")
    place.set(voted=1)
    return {"bookId": bookId, "voteCnt": _votes(place)}


def _votes(place):
    return place.book["votes"] + place.store.value("SELECT SUM(voted) FROM reading WHERE book = ?", place.id)


@message(1054)
def achievements(reader, bookId: str):
    lists = {"posterList": [], "extraList": [], "otherList": []}
    for entry, got, claimed in Place(reader, bookId).achievements():
        shown = {name: value for name, value in entry.items() if name != "kind"}
        lists[entry["kind"]].append({**shown, "bookId": bookId, "get": got, "receive": claimed})
    return {"bookId": bookId, **lists}


@message(1055)
def claim_achievement(reader, bookId: str, achieveId: int):
    for entry, got, _ in Place(reader, bookId).achievements():
        if entry["achieveId"] == achieveId:
            if not got:
                raise Refused("You have not reached this yet.", NOT_ALLOWED)
            reader.once("achievement claimed", f"{bookId}/{achieveId}")
            reader.give(entry.get("freeDiamond", 0), entry.get("freeTicket", 0))
            return {"bookId": bookId, "achieveId": achieveId,
                    "rewardType": ("otherList", "posterList", "extraList").index(entry["kind"])}
    raise Refused("This book has no such achievement.", NOT_FOUND)


@message(1056, answered=False)
def reach_achievement(reader, bookId: str, achieveId: int):
    for entry, got, _ in Place(reader, bookId).achievements():
        if entry["achieveId"] == achieveId and not got:
            reader.once("achievement", f"{bookId}/{achieveId}")


@message(1006)
def load_game(reader, bookId: str):
    place = Place(reader, bookId)
    chapter, now = place.chapter, reader.store.now()
    if not place.may_come_back():
        raise Refused("This chapter is not open to you yet.", NOT_ALLOWED)
    begun = place.version()[0]
    place.forget_values()
    place.set(openedAt=now, version=json.dumps([*begun, place.prices()]))
    name_day_ticket(reader)
    variables = reader.store.all("SELECT kind, name, value, MAX(rowid) AS latest FROM variables "
                                 "WHERE account = ? AND book = ? GROUP BY kind, name ORDER BY latest", *place.key)
    choices = reader.store.all("SELECT * FROM choices WHERE account = ? AND book = ? AND chapter = ? ORDER BY rowid",
                               *place.key, chapter["chapterId"])
    free = library.free_period(place.book, now)
    return {
        "bookId": bookId, "rowNo": place.row["row"], "mainChptNo": chapter["number"], "subChptNo": 0,
        "chapterId": chapter["chapterId"], "chapterVer": begun[0], "contentUpdateTime": begun[1],
        "updateTime": _date(place.row["savedAt"]),
        "varList": [{"varType": row["kind"], "varName": row["name"],
                     "varValue" if row["kind"] in TEXT_KINDS else "jsonValue": json.loads(row["value"])}
                    for row in variables],
        "optionList": [{"rowNo": row["row"], "keyName": row["key"], "diamond": row["diamond"],
                        "info": json.loads(row["info"])} for row in choices],
        **({"limitFree": {"limitFreeStatus": place.is_free(place.chapter), **free}} if free else {})}


def _date(milliseconds):
    return datetime.datetime.fromtimestamp(milliseconds / 1000, datetime.timezone.utc).strftime("%Y-%m-%d %H:%M:%S")


@message(1005)
def save_progress(reader, bookId: str, chapterId: int, rowNo: str, percentage: int = 0):
    place = Place(reader, bookId)
    if chapterId != place.chapter["chapterId"]:
        raise Refused(place.why_not(chapterId))
    place.accept_values()
    place.set(row=rowNo, percentage=min(max(percentage, 0), 100), savedAt=reader.store.now())
    return {"updateTime": _date(place.row["savedAt"])}


@message(1012, answered=False)
def choose_next_chapter(reader, bookId: str, mainChptNo: int, subChptNo: int = 0):
    place = Place(reader, bookId)
    if not 1 <= mainChptNo <= len(place.book["chapters"]):
        raise Refused("This book has no such chapter.", NOT_FOUND)
    # An app that lost its connection says it again, perhaps when the reader stands at that chapter's start already.
    if mainChptNo != place.chapter["number"] or place.row["row"] != "0":
        place.set(selected=mainChptNo)


@message(1010)
def finish_chapter(reader, bookId: str, chapterId: int):
    """An app that lost the answer asks again, and learns the same."""
    place = Place(reader, bookId)
    chapter = place.chapter_of(chapterId)
    rewards = {}
    if chapter is place.chapter and not place.row["chapterDone"]:
        if not place.may_read_on():
            raise Refused("This chapter is not open to you yet.", NOT_ALLOWED)
        place.accept_values()
        rewards = _reward(reader, place, f"{bookId}/{chapterId}", "rewardChapterFreeDiamond", CHAPTER_REWARD)
        place.go_on()
        name_day_ticket(reader)
    if place.row["chapterDone"]:
        done = bool(place.row["bookDone"])
        return {"isFinishBook": done, "finishMaxChapter": not done, "nextChapter": False,
                "hasAchievement": place.new_achievement(), **rewards, **_read_next(reader, place)}
    return {"isFinishBook": False, "finishMaxChapter": False, "nextChapter": True,
            "chapterId": place.chapter["chapterId"], "ticketCnt": place.tell_price(place.chapter),
            "purchased": place.purchased(place.chapter), "dayTicketRemain": place.day_ticket_left(),
            "hasAchievement": place.new_achievement(), **rewards}


@message(1110)
def finish_book(reader, bookId: str):
    place = Place(reader, bookId)
    if not place.may_read_on():
        raise Refused("This chapter is not open to you yet.", NOT_ALLOWED)
    place.accept_values()
    rewards = _reward(reader, place, bookId, "rewardBookFreeDiamond", BOOK_REWARD)
    place.set(chapterDone=1, bookDone=ENDED_EARLY if place.following() else 1, percentage=100)
    name_day_ticket(reader)
    return {"isFinishBook": True, "finishMaxChapter": False, "hasAchievement": place.new_achievement(), **rewards,
            **_read_next(reader, place)}


def _read_next(reader, place):
    """A book that the reader has not opened, as alike as there is one."""
    opened = {row["book"] for row in reader.store.all("SELECT book FROM reading WHERE account = ? AND openedAt > 0",
                                                      reader.id)}
    kinds = set(place.book["categorys"].split(","))
    unread = [book for bookId, book in BOOKS.items() if book["readable"] and bookId not in opened | {place.id}]
    if not unread:
        return {}
    bookId = max(unread, key=lambda book: len(kinds & set(book["categorys"].split(","))))["bookId"]
    return {"dayTicketBook": library.book_row(reader, bookId)}


def _reward(reader, place, key, name, diamonds):
    if reader.did("finished", key):
        return {}
    reader.once("finished", key)
    reader.give(diamonds=diamonds)
    return {name: diamonds}


@message(1053)
def save_ending(reader, bookId: str, endTag: str):
    key = f"{book_of(bookId)['bookId']}/{endTag}"
    if not reader.did("ending", key):
        reader.once("ending", key)


@message(1027)
def save_story_state(reader, bookId: str, varType: int, varName: str, varValue: object):
    """It is laid aside until a place follows: whoever opens the book before that runs the same nodes once more, and
    `trust += 1` counts once."""
    place = Place(reader, bookId)
    if varType not in range(10):
        raise Refused("There is no such kind of story state.")
    value = as_text(str(varValue) if varType in TEXT_KINDS else varValue)
    reader.store.run("INSERT OR REPLACE INTO since VALUES (?, ?, ?, ?, ?, ?)", *place.key, place.chapter["chapterId"],
                     varType, varName, value)


@message(1028)
def video_rules(reader):
    left, next_view = _videos(reader)
    return {**VIDEOS, "viewTimes": left, "nextTimestamp": next_view}


def _videos(reader):
    """How many videos may still open a choice today, and from when on."""
    seen = reader.store.all("SELECT time FROM done WHERE account = ? AND what = 'video' AND time >= ? ORDER BY time",
                            reader.id, reader.store.now() // DAY * DAY)
    return max(0, VIDEOS["viewTimes"] - len(seen)), seen[-1]["time"] + VIDEOS["intervalSeconds"] * 1000 if seen else 0


def _choice(reader, bookId, chapterId, rowNo, keyName, diamond, by_video=False):
    """Returns the place, and what the choice costs this reader: nothing when it was taken before."""
    place = Place(reader, bookId)
    if chapterId != place.chapter["chapterId"] or not place.may_read_on():
        raise Refused(place.why_not(chapterId), NOT_ALLOWED)
    if reader.store.one("SELECT 1 FROM choices WHERE account = ? AND book = ? AND chapter = ? AND row = ? AND key = ?",
                        *place.key, place.chapter["chapterId"], rowNo, keyName):
        return place, None
    if by_video:
        return place, 0
    option = rowNo if keyName == "p" else f"{rowNo}/{keyName}"
    prices, newest = place.prices(), place.chapter["prices"]
    price = prices.get(option, 0)
    if price and prices != newest and diamond in newest.values():
        price = diamond  # a script of the book names it, and of those there is only the newest
    if reader.store.one("SELECT 1 FROM choicePrices WHERE book = ? AND chapter = ? AND choice = ? AND diamonds = ?",
                        place.id, chapterId, option, diamond):
        price = diamond  # a variable of the story names it, and keeps the value with which the reader began
    if price != diamond:
        raise Refused(f"This choice costs {price} diamonds, not {diamond}.")
    return place, 0 if place.is_free(place.chapter) else price


@message(1130)
def check_choice(reader, bookId: str, chapterId: int, rowNo: str, keyName: str, diamond: int = 0):
    _, price = _choice(reader, bookId, chapterId, rowNo, keyName, diamond)
    account = reader.account
    return {"checkResult": (price or 0) <= account["freeDiamond"] + account["paidDiamond"]}


@message(1030)
def save_choice(reader, bookId: str, chapterId: int, rowNo: str, keyName: str, info: object = None, diamond: int = 0,
                viewAdv: int = 0, txtDigest: str = ""):
    store = reader.store
    place, price = _choice(reader, bookId, chapterId, rowNo, keyName, diamond, bool(viewAdv))
    if price is not None:
        if viewAdv:
            left, next_view = _videos(reader)
            if not VIDEOS["open"] or not left or next_view > store.now():
                raise Refused("No video can open this choice now.", NO_MORE_VIDEOS)
            reader.once("video", store.now())
        reader.pay(diamonds=price)
        store.run("INSERT OR IGNORE INTO choices VALUES (?, ?, ?, ?, ?, ?, ?)",
                  *place.key, place.chapter["chapterId"], rowNo, keyName, price, as_text(info or {}))
    return {"viewAdv": int(bool(viewAdv))}
