"""Books as their readers play them: details, rights and prices, progress, choices, story state and achievements."""
import datetime
import json

import books
import library
from books import ACHIEVEMENTS, BOOKS, book_of
from messages import NOT_ALLOWED, NOT_FOUND, Refused, as_text, message
from place import COMPLETE, Place
from store import DAY

CHAPTER_REWARD = 2  # diamonds, the first time a chapter is finished
BOOK_REWARD = 5
NO_MORE_VIDEOS = 213  # the app stops offering videos in place of diamonds when it reads this code
TEXT_KINDS = (0, 1)
VIDEOS = {"open": False, "viewTimes": 3, "intervalSeconds": 120}
PREVIEW = 3  # a book for which readers vote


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
    book, chapter = place.book, place.chapter
    count = reader.store.value
    out = books.last_chapter(book)
    announced = max(len(book["chapters"]), out + (book["updateStatus"] != COMPLETE))
    details = {
        "bookId": bookId, "enterable": place.is_out(chapter), "readChapterId": chapter["chapterId"],
        "readMainChptNo": chapter["number"], "chapterMax": out, "chapterCnt": announced,
        "chapterName": chapter["name"], "chapterBrief": chapter["brief"], "brief": book["brief"], "enter": enter,
        "coinCnt": place.tell_price(chapter), "purchased": place.purchased(chapter),
        "isChapterComplete": place.is_over, "isBookComplete": place.is_complete(),
        "dayTicketRemain": place.day_ticket_left(), "isDayTicket": place.day_ticket_left() > 0,
        "resetChapterTicket": place.reset_price(), "readType": book["readType"], "readingLong": book["minutes"],
        "readingCnt": book["readers"], "newAchievement": place.new_achievement(),
        "bgm": book["bgm"], "favouriteCnt": book["favourites"] + count(
            "SELECT COUNT(*) FROM reading WHERE book = ? AND collectedAt > 0", bookId),
        "commentCnt": count("SELECT COUNT(*) FROM comments WHERE book = ?", bookId), **place.changed_version()}
    if isFirst:
        details["tips"] = book["tips"]
    return details


@message(1014)
def collect(reader, bookId: str, favourite: bool):
    now = reader.store.now()
    Place(reader, bookId).set(collectedAt=now if favourite else 0)
    return {"bookId": bookId, "favourite": favourite, "updateTime": now}


@message(1024)
def buy_chapter(reader, bookId: str, chapterId: int):
    """The next one. The app names the one that it has shown as such, and the book may have another since: readers get what
    comes next now, and pay no more than they were told. Where nothing does, the app finds the end."""
    place = Place(reader, bookId)
    chapter = place.chapter
    if not place.is_out(chapter):
        raise Refused("This book cannot be read yet.", NOT_ALLOWED)
    price = min(place.owed(chapter), place.owed(chapter, chapterId))  # 0: what was shown as free opens no other
    if price and not place.is_over and not place.purchased(chapter) and not place.is_unlocked(chapterId):
        reader.pay(tickets=price)
        place.unlock(chapter, price)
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
    bookId = book_for_day_ticket(reader, [each for each in BOOKS if not Place(reader, each).day_ticket_left()])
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
    place.restart_chapter()
    place.open()
    if spent:
        reader.give(diamonds=spent)
    return {"refundDiamond": spent} if spent else {}


@message(1085)
def progress(reader, bookId: str):
    return {"bookId": bookId, "percentage": Place(reader, bookId).share_read()}


@message(1019)
def reset_book(reader, bookId: str):
    Place(reader, bookId).restart_book()
    name_day_ticket(reader)
    return {"bookId": bookId}


@message(1020)
def reset_chapter(reader, bookId: str):
    place = Place(reader, bookId)
    if place.has_begun or place.is_over:  # else it stands at its start, and may have to be bought first
        reader.pay(tickets=place.reset_price())
        place.restart_chapter()
    return {"bookId": bookId}


@message(1036)
def preview(reader, bookId: str):
    place = Place(reader, bookId)
    return {"bookId": bookId, "bookName": place.book["bookName"], "voted": bool(place.row["voted"]),
            "voteCnt": _votes(place), "outlineContent": place.book["outline"] or place.book["brief"]}


@message(1037)
def vote(reader, bookId: str):
    place = Place(reader, bookId)
    if place.book["updateStatus"] != PREVIEW:
        raise Refused("This book needs no votes any more.")
    place.set(voted=1)
    return {"bookId": bookId, "voteCnt": _votes(place)}


def _votes(place):
    return place.book["votes"] + place.store.value("SELECT COUNT(*) FROM reading WHERE book = ? AND voted", place.id)


@message(1054)
def achievements(reader, bookId: str):
    lists = {kind: [] for kind in ACHIEVEMENTS}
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
            reader.give(entry["freeDiamond"], entry["freeTicket"])
            return {"bookId": bookId, "achieveId": achieveId, "rewardType": ACHIEVEMENTS.index(entry["kind"])}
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
    if not place.may_read_on():
        raise Refused("This chapter is not open to you yet.", NOT_ALLOWED)
    place.forget_values()
    if not place.is_over:
        place.open()
    place.set(openedAt=now)
    version, time = place.texts()[0]
    name_day_ticket(reader)
    variables = reader.store.all("SELECT kind, name, value, MAX(rowid) AS latest FROM variables "
                                 "WHERE account = ? AND book = ? GROUP BY kind, name ORDER BY latest", *place.key)
    choices = reader.store.all("SELECT * FROM choices WHERE account = ? AND book = ? AND chapter = ? ORDER BY rowid",
                               *place.key, chapter["chapterId"])
    free = place.free_chapters()
    return {
        "bookId": bookId, "rowNo": place.rowNo, "mainChptNo": chapter["number"], "subChptNo": 0,
        "chapterId": chapter["chapterId"], "chapterVer": version, "contentUpdateTime": time,
        "updateTime": _date(place.row["savedAt"]),
        "varList": [{"varType": row["kind"], "varName": row["name"],
                     "varValue" if row["kind"] in TEXT_KINDS else "jsonValue": json.loads(row["value"])}
                    for row in variables],
        "optionList": [{"rowNo": row["row"], "keyName": row["key"], "diamond": row["diamond"],
                        "info": json.loads(row["info"])} for row in choices],
        **({"limitFree": {"limitFreeStatus": True, **library.free_period(free, now)}} if free else {})}


def _date(milliseconds):
    return datetime.datetime.fromtimestamp(milliseconds / 1000, datetime.timezone.utc).strftime("%Y-%m-%d %H:%M:%S")


@message(1005)
def save_progress(reader, bookId: str, chapterId: int, rowNo: str, percentage: int = 0):
    place = Place(reader, bookId)
    place.must_be_in(chapterId)
    if not place.is_over:
        if not place.may_read_on():
            raise Refused("This chapter is not open to you yet.", NOT_ALLOWED)
        if not place.has_begun:
            place.open()
        place.accept_values()
        place.set(row=rowNo, percentage=min(max(percentage, 0), 100), savedAt=reader.store.now())
    return {"updateTime": _date(place.row["savedAt"])}


@message(1012, answered=False)
def choose_next_chapter(reader, bookId: str, mainChptNo: int, subChptNo: int = 0):
    """`subChptNo` is 1 where the number is its id. Texts of earlier packers have 0, and mostly the number of its file."""
    place = Place(reader, bookId)
    names = ["chapterId"] if subChptNo else ["fileNumber", "chapterId"]
    chosen = next((each["chapterId"] for name in names for each in place.book["chapters"] if each[name] == mainChptNo), 0)
    # An app that lost its connection says it again, perhaps when the reader stands at that chapter's start already.
    if chosen != place.chapter["chapterId"] or place.rowNo != "0":
        place.set(selected=chosen)


@message(1010)
def finish_chapter(reader, bookId: str, chapterId: int):
    """An app that lost the answer asks again, and learns the same."""
    place = Place(reader, bookId)
    chapter = place.chapter_of(chapterId)
    rewards = {}
    if chapter is place.chapter and place.has_begun:
        place.accept_values()
        rewards = _reward(reader, f"{bookId}/{chapterId}", "rewardChapterFreeDiamond", CHAPTER_REWARD)
        place.finish()
        name_day_ticket(reader)
    if place.is_over:
        done = place.is_complete()
        return {"isFinishBook": done, "finishMaxChapter": not done, "nextChapter": False,
                "hasAchievement": place.new_achievement(), **rewards, **_read_next(reader, place)}
    return {"isFinishBook": False, "finishMaxChapter": False, "nextChapter": True,
            "chapterId": place.chapter["chapterId"], "ticketCnt": place.tell_price(place.chapter),
            "purchased": place.purchased(place.chapter), "dayTicketRemain": place.day_ticket_left(),
            "hasAchievement": place.new_achievement(), **rewards}


@message(1110)
def finish_book(reader, bookId: str):
    """An app that lost the answer asks again, perhaps when the book has one more chapter already."""
    place, rewards = Place(reader, bookId), {}
    if place.has_begun:
        place.accept_values()
        rewards = _reward(reader, bookId, "rewardBookFreeDiamond", BOOK_REWARD)
        place.finish(ends_book=True)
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


def _reward(reader, key, name, diamonds):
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
    place.must_be_in(chapterId)
    if not place.may_read_on():
        raise Refused("This chapter is not open to you yet.", NOT_ALLOWED)
    if reader.store.one("SELECT 1 FROM choices WHERE account = ? AND book = ? AND chapter = ? AND row = ? AND key = ?",
                        *place.key, place.chapter["chapterId"], rowNo, keyName):
        return place, None
    if by_video:
        return place, 0
    option = rowNo if keyName == "p" else f"{rowNo}/{keyName}"
    prices, newest = place.prices(), place.chapter["prices"]
    price = prices.get(option, 0)
    if price and prices != newest and diamond in newest.values():
        price = diamond  # a script of the book names it, and a text of long ago runs with today's
    if reader.store.one("SELECT 1 FROM choicePrices WHERE book = ? AND chapter = ? AND choice = ? AND diamonds = ?",
                        place.id, chapterId, option, diamond):
        price = diamond  # a variable of the story names it, and keeps the value with which the reader began
    if price != diamond:
        raise Refused(f"This choice costs {price} diamonds, not {diamond}.")
    return place, 0 if place.free_chapters() else price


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
