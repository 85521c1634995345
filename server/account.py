"""Version check, login, profile and server settings."""
from activities import gift_waits, note_day
from gifts import add_first_mails
from messages import LOGIN_ELSEWHERE, Refused, message, read_data
from store import DAY, new_invite_code

SETTINGS = read_data("settings")
VERSIONS = read_data("versions")
AGAIN_BY_DEVICE = 201  # the app forgets its social account and logs in as the device
BOUND_ELSEWHERE = 220  # the app signs out of the social account when it reads this code
FREE_BOOKS = "TLfreediamond"  # a setting, by which their pop-up opens
PROFILE = ("nickName", "locationName", "brief", "avatarUrl", "fontName", "lineSpace", "fontSpeed")


@message(1040, needs_login=False)
def check_version(reader, platform: int = 0, deviceId: str = ""):
    return {"appVersionList": [{**version, "platform": platform} for version in VERSIONS]}


@message(1141, needs_login=False)
def settings(reader, infoKeys: str):
    keys = [key for key in infoKeys.split(",") if key in SETTINGS]
    return {"infoList": [{"infoKey": key, "infoValue": "0" if key == FREE_BOOKS and not _greet(reader) else SETTINGS[key]}
                         for key in keys]}


def _greet(reader):
    """One pop-up greets a reader: the free books open by themselves once a day, and not while a gift waits."""
    today = reader.store.now() // DAY
    if not reader.id or gift_waits(reader) or reader.did(FREE_BOOKS, today):
        return False
    reader.once(FREE_BOOKS, today)
    return True


@message(1001, needs_login=False)
def login(reader, deviceId: str, thirdPlatform: int = 0, thirdUid: str = ""):
    """The request proves nothing about a social account, so only a device that once signed in to it may name it."""
    store = reader.store
    first = _know_device(reader, deviceId)
    if thirdPlatform:
        account = store.value("SELECT account FROM bindings WHERE platform = ? AND uid = ? AND device = ?",
                              thirdPlatform, thirdUid, deviceId)
        if account is None:
            raise Refused("Please sign in to this account again.", AGAIN_BY_DEVICE)
    else:
        account = store.value("SELECT account FROM devices WHERE id = ?", deviceId)
    _take_over(reader, deviceId, account)
    return _login_data(reader, first)


@message(1004)
def login_by_social_account(reader, thirdPlatform: int, thirdUid: str, thirdAccount: str = "", thirdToken: str = "",
                            thirdAvatar: str = ""):
    """Binds the social account to the reader, or brings the reader back to the account it was bound to before."""
    if not thirdUid or not thirdToken:
        raise Refused("The sign-in gave no proof.")
    store, device = reader.store, reader.session.device
    account = store.value("SELECT account FROM bindings WHERE platform = ? AND uid = ?", thirdPlatform, thirdUid)
    if account is None:
        if store.one("SELECT 1 FROM bindings WHERE account = ? AND platform = ?", reader.id, thirdPlatform):
            raise Refused("This reader is bound to another account already.", BOUND_ELSEWHERE)
        account = reader.id
        for column, value in ("nickName", thirdAccount), ("avatarUrl", thirdAvatar):
            store.run(f"UPDATE accounts SET {column} = ? WHERE id = ? AND {column} = ''", value, account)
    store.run("INSERT OR IGNORE INTO bindings VALUES (?, ?, ?, ?)", thirdPlatform, thirdUid, account, device)
    _take_over(reader, device, account)
    return _login_data(reader, False)


@message(1061, needs_login=False)
def login_after_lost_connection(reader, deviceId: str):
    """Pushes may have been lost with the connection, so the balances and the bag are told again. Whoever comes back does
    not throw out a device that has logged in since, and is there."""
    reader.bag_changed = True
    _know_device(reader, deviceId)
    account = reader.store.value("SELECT current FROM devices WHERE id = ?", deviceId)
    newest = reader.store.value("SELECT key FROM done WHERE account = ? AND what = 'login' ORDER BY rowid DESC", account)
    if newest != deviceId and any(each.account == account and each.device == newest for each in reader.session.others):
        reader.session.kicked = True
        raise Refused("This account is open on another device.", LOGIN_ELSEWHERE)
    _enter(reader, deviceId, account)


@message(1060)
def bind_push_code(reader, pushCode: str):
    reader.store.run("UPDATE devices SET pushCode = ? WHERE id = ?", pushCode, reader.session.device)


@message(1008)
def change_profile(reader, avatarUrl: str = None, locationName: str = None, nickName: str = None, brief: str = None):
    changes = {"avatarUrl": avatarUrl, "locationName": locationName, "nickName": nickName, "brief": brief}
    for name, value in changes.items():
        if value is not None:
            if len(value) > 500:
                raise Refused("This text is too long.")
            reader.store.run(f"UPDATE accounts SET {name} = ? WHERE id = ?", value, reader.id)


@message(1121, answered=False)
def change_font(reader, fontName: str = None, lineSpace: int = None, fontSpeed: int = None):
    for name, value in {"fontName": fontName, "lineSpace": lineSpace, "fontSpeed": fontSpeed}.items():
        if value is not None:
            reader.store.run(f"UPDATE accounts SET {name} = ? WHERE id = ?", value, reader.id)


@message(1032)
def rating_rules(reader):
    return {"hasEvaluated": bool(reader.account["hasEvaluated"]), "timesN": 3, "chapterN": 3, "dayN": 7}


@message(1033, answered=False)
def rated(reader):
    reader.store.run("UPDATE accounts SET hasEvaluated = 1 WHERE id = ?", reader.id)


@message(1105, 1095, needs_login=False, answered=False)
def keep_record(reader, record: dict):
    reader.store.record("socket", record)


def _know_device(reader, device):
    """Returns whether the device was new."""
    if not device:
        raise Refused("\"deviceId\" is empty.")
    store = reader.store
    if store.one("SELECT 1 FROM devices WHERE id = ?", device):
        return False
    account = store.run("INSERT INTO accounts (created, inviteCode) VALUES (?, ?)",
                        store.now(), new_invite_code()).lastrowid
    store.run("INSERT INTO devices VALUES (?, ?, ?, '')", device, account, account)
    add_first_mails(store, account)
    return True


def _take_over(reader, device, account):
    """The device is the account's newest from now on."""
    _enter(reader, device, account)
    reader.store.run("INSERT OR REPLACE INTO done VALUES (?, 'login', ?, ?)", account, device, reader.store.now())


def _enter(reader, device, account):
    reader.store.run("UPDATE devices SET current = ? WHERE id = ?", account, device)
    reader.session.device = device
    reader.login(account)
    note_day(reader)


def _login_data(reader, first):
    account, value = reader.account, reader.store.value
    reader.session.bank = reader.bank()
    return {
        "isFirst": first, "hasActivity": True, **{name: account[name] for name in PROFILE},
        "favouriteCnt": value("SELECT COUNT(*) FROM reading WHERE account = ? AND collectedAt > 0", reader.id),
        "commentCnt": value("SELECT COUNT(*) FROM comments WHERE account = ?", reader.id),
        "likesCnt": value("SELECT COUNT(*) FROM votes WHERE account = ? AND attitude = 1", reader.id),
        **reader.session.bank}
