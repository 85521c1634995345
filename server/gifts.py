"""Mail, the bag and redeem codes: everything that brings items."""
import collections
import json

import reading
from books import BOOKS
from messages import BAD_REQUEST, NOT_ALLOWED, NOT_FOUND, Refused, Reply, message, read_data
from place import Place
from store import DAY

DATA = read_data("gifts")
PROPS = {int(number): prop for number, prop in DATA["props"].items()}
DAY_TICKET = 3
GIVEN_WITH_A_WORD = 258  # the app shows what was given, and then the message
CLAIMED, DELETED = 2, 3  # states of a letter that has nothing left to give
MINUTE = 60 * 1000
NO_BOOK = "Opens every chapter of a book for a day. First begin one that has chapters to pay for."


def grant(reader, props):
    """Diamonds and tickets go to the balance, everything else into the bag."""
    for number, quantity in props:
        prop = PROPS[number]
        if "diamonds" in prop or "tickets" in prop:
            reader.give(prop.get("diamonds", 0) * quantity, prop.get("tickets", 0) * quantity)
            continue
        expires = reader.store.now() + prop["limitMinute"] * MINUTE if "limitMinute" in prop else 0
        for _ in range(quantity):
            reader.store.run("INSERT INTO bag (account, prop, expires) VALUES (?, ?, ?)", reader.id, number, expires)
        reader.bag_changed = True


def together(props):
    """One row for each item, however many letters or boxes have brought it."""
    sums = collections.Counter()
    for number, quantity in props:
        sums[number] += quantity
    return list(sums.items())


def prop_rows(props):
    return [{"propId": number, "icon": PROPS[number]["icon"], "qty": quantity} for number, quantity in props]


def _usable(prop):
    return "holds" in prop or prop["propType"] == DAY_TICKET


def item_row(number, bag_id=0, expires=0, now=0):
    prop = PROPS[number]
    row = {"bagItemId": bag_id, "propId": number, "propType": prop["propType"], "propName": prop["propName"],
           "brief": prop["brief"], "icon": prop["icon"], "iconIndex": 0, "limitMinute": prop.get("limitMinute", 0),
           "endTime": expires, "remainSecond": max(0, expires - now) // 1000, "txtAttr1": "1" if _usable(prop) else "0"}
    if "holds" in prop:
        row["propGroupList"] = [{"propList": item_rows(prop["holds"])}]
    return row


def item_rows(props):
    return [{**item_row(number), "quantity": quantity, "remainSecond": PROPS[number].get("limitMinute", 0) * 60}
            for number, quantity in props]


def add_first_mails(store, account):
    now = store.now()
    for mail in DATA["mails"]:
        store.run("INSERT INTO mails (account, title, sender, content, time, expires, props) "
                  "VALUES (?, ?, ?, ?, ?, ?, ?)", account, mail["mailTitle"], mail["creatorName"],
                  mail["content1"], now, now + mail["days"] * DAY, json.dumps(mail["props"]))


def _mails(reader, condition, *values):
    return reader.store.all(f"SELECT * FROM mails WHERE account = ? AND expires > ? AND {condition} ORDER BY id",
                            reader.id, reader.store.now(), *values)


@message(1114)
def new_mails(reader, all: bool = False):
    """A device keeps what it has acknowledged, unless it says that it has lost all. Another one gets the letters that
    still have something to give."""
    return {"mailList": [{
        "inId": mail["id"], "mailTitle": mail["title"], "creatorName": mail["sender"], "content1": mail["content"],
        "rcvTime": mail["time"], "expireTime": mail["expires"],
        "propsToList": prop_rows(json.loads(mail["props"]) if mail["status"] < CLAIMED else [])}
        for mail in _mails(reader, "status < ? AND CASE WHEN id IN (SELECT mail FROM arrivals WHERE device = ?) THEN ? "
                           "ELSE received = 0 OR status < ? AND props != '[]' END",
                           DELETED, reader.session.device, all, CLAIMED)]}


@message(1111)
def mail_status(reader, inId: str, statusType: int):
    """A mail counts as done when nothing is left to claim; its gifts are given by their own message alone."""
    for number in _numbers(inId):
        reader.store.run("UPDATE mails SET received = 1, status = CASE WHEN ?1 < 2 OR props = '[]' "
                         "THEN MAX(status, ?1) ELSE status END WHERE id = ?2 AND account = ?3",
                         statusType, number, reader.id)
        reader.store.run("INSERT OR IGNORE INTO arrivals SELECT id, ? FROM mails WHERE id = ? AND account = ?",
                         reader.session.device, number, reader.id)


@message(1112)
def claim_mail(reader, inId: int = 0):
    """Whoever claims again, because the answer was lost or on another device, learns that nothing is left."""
    mails = _mails(reader, "status < ? AND (id = ? OR ? = 0 AND props != '[]')", CLAIMED, inId, inId)
    if inId and not mails and not reader.store.one("SELECT 1 FROM mails WHERE account = ? AND id = ? AND status >= ?",
                                                   reader.id, inId, CLAIMED):
        raise Refused("This letter is gone.", NOT_FOUND)
    props = together(each for mail in mails for each in json.loads(mail["props"]))
    grant(reader, props)
    for mail in mails:
        reader.store.run("UPDATE mails SET received = 1, status = ? WHERE id = ?", CLAIMED, mail["id"])
    return {"inId": inId, "propsList": prop_rows(props)}


@message(1113)
def delete_mail(reader, inId: int = 0):
    reader.store.run("UPDATE mails SET received = 1, status = ?3 WHERE account = ?1 AND (id = ?2 OR ?2 = 0 AND status = ?4)",
                     reader.id, inId, DELETED, CLAIMED)
    return {"inId": inId}


@message(1086)
def bag(reader):
    now = reader.store.now()
    rows = [item_row(row["prop"], row["id"], row["expires"], now) for row in
            reader.store.all("SELECT * FROM bag WHERE account = ? AND (expires = 0 OR expires > ?) ORDER BY id", reader.id, now)]
    tickets = [row for row in rows if row["propType"] == DAY_TICKET]
    book = _book_in_hand(reader) if tickets else None
    for ticket in tickets:
        ticket.update(brief=f"Opens every chapter of {BOOKS[book]['bookName']} for a day." if book else NO_BOOK,
                      txtAttr1="1" if book else "0")
    return {"bagPropList": rows}


@message(1087)
def use_items(reader, bagItemIds: str, bookId: str = ""):
    """Uses what there is; items that ran out meanwhile are named and do not spoil the rest. While a day ticket runs, the
    reader keeps the next one for that book, if that does not run out before it."""
    given, told, missing, kept = [], [], 0, False
    book = bookId or _book_in_hand(reader)
    for number in _numbers(bagItemIds):
        item = reader.store.one("SELECT * FROM bag WHERE id = ? AND account = ? AND (expires = 0 OR expires > ?)",
                                number, reader.id, reader.store.now())
        if not item:
            missing += 1
            continue
        prop = PROPS[item["prop"]]
        if prop["propType"] == DAY_TICKET and not book:
            told = [NO_BOOK]
            continue
        if prop["propType"] == DAY_TICKET and item["expires"] > Place(reader, book).row["dayTicketEnd"] > reader.store.now():
            told, kept = told or [f"Every chapter of {BOOKS[book]['bookName']} is open already."], True
            continue
        reader.store.run("DELETE FROM bag WHERE id = ?", number)
        reader.bag_changed = True
        if not _usable(prop):
            raise Refused("This is for keeping.", NOT_ALLOWED)
        if prop["propType"] == DAY_TICKET:
            seconds = reading.give_day_ticket(reader, book)
            reader.push(1023, {"bookId": book, "dayTicketRemain": seconds})
            if not bookId:
                told = [f"Every chapter of {BOOKS[book]['bookName']} is open for the next {round(seconds / 3600)} hours."]
        given += prop.get("holds", [])
    if missing and not reader.bag_changed and not told:
        raise Refused("This item has run out.", NOT_FOUND)
    grant(reader, given)
    data = {"propList": item_rows(together(given))}
    words = told + ["Tickets that are not needed now stay in your bag."] * kept
    words += ["Some of these items had run out."] * bool(missing)
    return Reply(data, GIVEN_WITH_A_WORD, " ".join(words)) if words else data


def _book_in_hand(reader):
    """A day ticket that is used from the bag names no book: it opens the one that was read last and has a chapter to pay
    for."""
    read = reader.store.all("SELECT book FROM reading WHERE account = ? AND openedAt > 0 ORDER BY openedAt DESC",
                            reader.id)
    return reading.book_for_day_ticket(reader, [book for book, in read])


@message(1096)
def redeem(reader, redeemCode: str):
    code = redeemCode.strip().upper()
    if code not in DATA["codes"]:
        raise Refused(f"There is no code \"{redeemCode:.30}\".", NOT_FOUND)
    reader.once("code", code, "You have used this code already.")
    grant(reader, DATA["codes"][code])
    return {"propList": item_rows(DATA["codes"][code])}


def _numbers(text):
    try:
        numbers = [int(part) for part in text.split(",") if part.strip()]
    except ValueError:
        numbers = []
    if not numbers or len(numbers) > 1000 or max(map(abs, numbers)) >= 2**31:
        raise Refused("This is not a list of numbers.", BAD_REQUEST)
    return numbers
