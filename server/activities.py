"""Sign-in, surveys, rewarded adverts, invitations, and the recommendations that the app shows by itself."""
from gifts import grant, prop_rows
from books import BOOKS, SHELVES, picture_of
from library import book_rows
from messages import NOT_ALLOWED, NOT_FOUND, Refused, message, read_data
from store import DAY

DATA = read_data("activities")
LOGIN_DAYS, CHAPTERS = 2, 3  # kinds of tasks
NEW_FOR = 7 * DAY  # so long a reader may enter a friend's code


def _entry(rows, name, value):
    for row in rows:
        if row[name] == value:
            return row
    raise Refused("This activity is over.", NOT_FOUND)


def _days(reader, account=None):
    return reader.store.value("SELECT COUNT(*) FROM done WHERE account = ? AND what = 'day'", account or reader.id)


def note_day(reader):
    today = reader.store.now() // DAY
    if not reader.did("day", today):
        reader.once("day", today)


@message(1031)
def activities(reader):
    def row(kind, source, name, **more):
        return {"activityType": kind, "activityId": f"{kind}{source[name]}", "picUrl": "", **source, **more}

    adverts = []
    for advert in DATA["adverts"]:
        left, next_view = _views(reader, advert)
        adverts.append(row("Advertisement", advert, "advId", viewTimes=left, nextTimestamp=next_view))
    return {
        "activityQuestionnaireList": [row("Survey", survey, "questionId", doStatus=_survey_status(reader, survey))
                                      for survey in DATA["surveys"]],
        "activityFivestarPraiseList": [row("FiveComment", rating, "praiseId") for rating in DATA["ratings"]],
        "activityAdvList": adverts, "activitySimpleList": [],
        "activityLogin": {"activityType": "SignIn", "activityId": "SignIn", "activitySeq": -1, "picUrl": ""},
        "invitationCodeActivity": True}


def _survey_status(reader, survey):
    number = survey["questionId"]
    return 2 if reader.did("survey claimed", number) else 1 if reader.did("survey", number) else 0


@message(1034)
def open_survey(reader, questionId: str):
    if not _survey_status(reader, _entry(DATA["surveys"], "questionId", questionId)):
        reader.once("survey", questionId)


@message(1035)
def claim_survey(reader, questionId: str):
    survey = _entry(DATA["surveys"], "questionId", questionId)
    if not _survey_status(reader, survey):
        raise Refused("Please answer the questions first.", NOT_ALLOWED)
    reader.once("survey claimed", questionId)
    reader.give(diamonds=survey["freeDiamond"])


def _views(reader, advert):
    """How often the advert still pays today, and from when on."""
    seen = reader.store.all("SELECT time FROM done WHERE account = ? AND what = ? AND time >= ? ORDER BY time",
                            reader.id, f"advert {advert['advId']}", reader.store.now() // DAY * DAY)
    return (max(0, advert["viewTimes"] - len(seen)),
            seen[-1]["time"] + advert["intervalSeconds"] * 1000 if seen else 0)


@message(1038)
def claim_advert(reader, advId: int):
    advert = _entry(DATA["adverts"], "advId", advId)
    left, next_view = _views(reader, advert)
    if not left or next_view > reader.store.now():
        raise Refused("Please come back a little later.", NOT_ALLOWED)
    reader.once(f"advert {advId}", reader.store.now())
    reader.give(advert["freeDiamond"], advert["freeTicket"])


def _sign_in_days(reader):
    """The ten gifts with what each holds, whether its day has come, and whether it was taken."""
    days = _days(reader)
    return [(day, diamonds, tickets, days >= day, reader.did("sign-in", day))
            for day, diamonds, tickets in DATA["signInDays"]]


@message(1067)
def sign_in(reader):
    note_day(reader)
    days, login = _sign_in_days(reader), {}
    for day, diamonds, tickets, _, _ in days:
        login[f"freeDiamond{day}"] = diamonds
        login[f"freeTicket{day}"] = tickets
    return {"activityLogin": login,
            "userLoginPeriodList": [{"got": int(got), "received": int(received)} for *_, got, received in days]}


@message(1068)
def claim_sign_in(reader):
    """Gives nothing to whoever has it already, and may not know because the answer was lost."""
    due = [row for row in _sign_in_days(reader) if row[3] and not row[4]]
    for row in due:
        reader.once("sign-in", row[0])
    diamonds, tickets = sum(row[1] for row in due), sum(row[2] for row in due)
    reader.give(diamonds, tickets)
    return {"freeDiamond": diamonds, "freeTicket": tickets}


def gift_waits(reader):
    return any(got and not received for *_, got, received in _sign_in_days(reader))


@message(1015)
def red_dot(reader):
    return {"userActivityLoginRedPoint": gift_waits(reader)}


def _task(reader, task, done, target):
    received = reader.did("task", task["taskId"])
    return {"taskId": task["taskId"], "taskName": task["taskName"], "taskType": task["taskType"],
            "taskNum": min(done, target) if target else done, "targetNum": target,
            "rewardStatus": done >= max(target, 1), "receiveStatus": received, "propsList": prop_rows(task["props"])}


def _done(reader, task, account):
    """How far an invited account is with one of its tasks."""
    if task["taskType"] == LOGIN_DAYS:
        return _days(reader, account)
    if task["taskType"] == CHAPTERS:  # also those with which a book has ended
        return reader.store.value("SELECT COUNT(*) FROM done WHERE account = ? AND what = 'finished'", account)
    return 1


def _invitations(reader):
    account = reader.account
    friends = [row["id"] for row in reader.store.all("SELECT id FROM accounts WHERE invitedBy = ?", reader.id)]
    own = [_task(reader, task, _done(reader, task, reader.id) if account["invitedBy"] else 0, task["targetNum"])
           for task in DATA["invited"]]
    of_friends = []
    for task in DATA["inviter"]:
        theirs = _entry(DATA["invited"], "taskId", task["each"])
        ready = sum(_done(reader, theirs, friend) >= theirs["targetNum"] for friend in friends)
        of_friends.append(_task(reader, task, ready, 0))
    milestones = [{**row, "rewardStatus": len(friends) >= row["invitedNum"],
                   "receiveStatus": reader.did("task", row["awardId"])} for row in DATA["milestones"]]
    return account, friends, own, of_friends, milestones


def _is_new(reader):
    return reader.store.now() - reader.account["created"] < NEW_FOR


@message(1116)
def invitations(reader):
    account, friends, own, of_friends, milestones = _invitations(reader)
    inviter = reader.store.value("SELECT inviteCode FROM accounts WHERE id = ?", account["invitedBy"]) or ""
    return {"inviterCode": account["inviteCode"], "invitedCode": inviter,
            "invitedStatus": bool(inviter) or _is_new(reader),
            "invitedNumber": len(friends), "countAwardList": milestones, "transmittedTask": of_friends,
            "completedTask": own}


@message(1115)
def enter_code(reader, inviteCode: str):
    friend = reader.store.value("SELECT id FROM accounts WHERE inviteCode = ?", inviteCode.strip().upper())
    account = reader.account
    if friend is None:
        raise Refused("Nobody has this code. Please check its letters.", NOT_FOUND)
    if account["invitedBy"]:
        raise Refused("You have entered a friend's code already.", NOT_ALLOWED)
    if not _is_new(reader):
        raise Refused("A friend's code can be entered in the first week only.", NOT_ALLOWED)
    if friend == reader.id:
        raise Refused("This is your own code. A friend can enter it.", NOT_ALLOWED)
    if reader.store.value("SELECT invitedBy FROM accounts WHERE id = ?", friend) == reader.id:
        raise Refused("You have invited this friend yourself.", NOT_ALLOWED)
    reader.store.run("UPDATE accounts SET invitedBy = ? WHERE id = ?", friend, reader.id)


def _claim(reader, taskId, rows, name, props):
    row = _entry(rows, name, taskId)
    if not row["rewardStatus"]:
        raise Refused("This is not done yet.", NOT_ALLOWED)
    reader.once("task", taskId)
    grant(reader, props)
    return {"taskId": taskId}


@message(1117)
def claim_own_task(reader, taskId: int):
    return _claim(reader, taskId, _invitations(reader)[2], "taskId", _entry(DATA["invited"], "taskId", taskId)["props"])


@message(1118)
def claim_task_of_friends(reader, taskId: int):
    return _claim(reader, taskId, _invitations(reader)[3], "taskId", _entry(DATA["inviter"], "taskId", taskId)["props"])


@message(1119)
def claim_milestone(reader, taskId: int):
    diamonds = _entry(DATA["milestones"], "awardId", taskId)["diamondNum"]
    return _claim(reader, taskId, _invitations(reader)[4], "awardId", [(1, diamonds)])


@message(1120)
def invitations_dot(reader):
    rows = [row for rows in _invitations(reader)[2:] for row in rows]
    return {"receiveStatus": any(row["rewardStatus"] and not row["receiveStatus"] for row in rows)}


@message(1097)
def books_to_go_on_with(reader):
    """What the app offers to a reader who leaves a book: titles that were never opened."""
    opened = {row["book"] for row in reader.store.all("SELECT book FROM reading WHERE account = ? AND openedAt > 0",
                                                      reader.id)}
    ids = [book["bookId"] for book in BOOKS.values() if book["updateStatus"] < 2 and book["bookId"] not in opened]
    return {"leaveRecommendConfig": {"bookPopTimes": 2, "lobbyPopTimes": 2, "continueTimes": 1},
            "recommendBookList": book_rows(reader, ids[:5])}


@message(1122)
def adverts_for_books(reader):
    adverts = [{"bookId": bookId, "txt1": BOOKS[bookId]["brief"].split(". ")[0].rstrip(".") + ".",
                "pic1": picture_of(bookId)} for bookId in SHELVES["carousel"] if bookId in BOOKS]
    return {"popupRecommendation": adverts, "userRegisterDays": (reader.store.now() - reader.account["created"]) // DAY}
