"""What the server keeps, in one SQLite file, and one account as the handlers see it."""
import contextlib
import fcntl
import json
import os
import pathlib
import secrets
import sqlite3
import sys
import time

from messages import Refused, TOO_EXPENSIVE

HOUR = 3600 * 1000
DAY = 24 * HOUR
TICKETS_THAT_RETURN = 3
TICKET_RETURNS_AFTER = 2 * HOUR
BANK = ("freeDiamond", "paidDiamond", "freeTicket", "paidTicket", "ticketRecoveryEndTime")
MOST_IN_PURSE = 1_000_000_000  # of each kind; both kinds together are still a number for the app
LOCK_PATIENCE = 3  # seconds
# When something happened, where that is compared with other times.
HAPPENED = {"accounts": ["created", "interactionsSeen"], "reading": ["openedAt", "collectedAt"], "comments": ["time"],
            "votes": ["time"], "done": ["time"]}

TABLES = """
CREATE TABLE accounts (
    id INTEGER PRIMARY KEY AUTOINCREMENT, created INTEGER, inviteCode TEXT UNIQUE, invitedBy INTEGER,
    nickName TEXT DEFAULT '', locationName TEXT DEFAULT '', brief TEXT DEFAULT '', avatarUrl TEXT DEFAULT '',
    fontName TEXT DEFAULT '', lineSpace INTEGER DEFAULT 0, fontSpeed INTEGER DEFAULT 0,
    freeDiamond INTEGER DEFAULT 30, paidDiamond INTEGER DEFAULT 0,
    freeTicket INTEGER DEFAULT 5, paidTicket INTEGER DEFAULT 0, ticketRecoveryEndTime INTEGER DEFAULT 0,
    interactionsSeen INTEGER DEFAULT 0, hasEvaluated INTEGER DEFAULT 0);
CREATE TABLE devices (id TEXT PRIMARY KEY, account INTEGER, current INTEGER, pushCode TEXT);
CREATE TABLE bindings (
    platform INTEGER, uid TEXT, account INTEGER, device TEXT, PRIMARY KEY (platform, uid, device));
CREATE TABLE reading (
    account INTEGER, book TEXT, chapter INTEGER DEFAULT 1, row TEXT DEFAULT '0', percentage INTEGER DEFAULT 0,
    bookDone INTEGER DEFAULT 0, openedAt INTEGER DEFAULT 0, savedAt INTEGER DEFAULT 0,
    collectedAt INTEGER DEFAULT 0, dayTicketEnd INTEGER DEFAULT 0, voted INTEGER DEFAULT 0,
    selected INTEGER DEFAULT 0, terms TEXT DEFAULT '',
    PRIMARY KEY (account, book));
CREATE TABLE finished (account INTEGER, book TEXT, chapter INTEGER, PRIMARY KEY (account, book, chapter));
CREATE TABLE unlocked (
    account INTEGER, book TEXT, chapter INTEGER, tickets INTEGER, PRIMARY KEY (account, book, chapter));
CREATE TABLE chapterPrices (
    account INTEGER, book TEXT, chapter INTEGER, tickets INTEGER, PRIMARY KEY (account, book, chapter));
CREATE TABLE choicePrices (
    book TEXT, chapter INTEGER, choice TEXT, diamonds INTEGER, PRIMARY KEY (book, chapter, choice, diamonds));
CREATE TABLE choices (
    account INTEGER, book TEXT, chapter INTEGER, row TEXT, key TEXT, diamond INTEGER, info TEXT,
    PRIMARY KEY (account, book, chapter, row, key));
CREATE TABLE variables (
    account INTEGER, book TEXT, chapter INTEGER, kind INTEGER, name TEXT, value TEXT,
    PRIMARY KEY (account, book, chapter, kind, name));
CREATE TABLE since (
    account INTEGER, book TEXT, chapter INTEGER, kind INTEGER, name TEXT, value TEXT,
    PRIMARY KEY (account, book, chapter, kind, name));
CREATE TABLE comments (
    id INTEGER PRIMARY KEY AUTOINCREMENT, book TEXT, parent INTEGER DEFAULT 0, answered INTEGER DEFAULT 0,
    account INTEGER, nickName TEXT DEFAULT '', avatarUrl TEXT DEFAULT '', text TEXT, time INTEGER,
    likes INTEGER DEFAULT 0, dislikes INTEGER DEFAULT 0);
CREATE INDEX comments_of_book ON comments (book, parent);
CREATE INDEX comments_of_account ON comments (account);
CREATE TABLE votes (
    comment INTEGER, account INTEGER, attitude INTEGER, time INTEGER, PRIMARY KEY (comment, account));
CREATE TABLE reports (comment INTEGER, account INTEGER, PRIMARY KEY (comment, account));
CREATE TABLE mails (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER, title TEXT, sender TEXT, content TEXT,
    time INTEGER, expires INTEGER, props TEXT, received INTEGER DEFAULT 0, status INTEGER DEFAULT 0);
CREATE INDEX mails_of_account ON mails (account);
CREATE TABLE arrivals (mail INTEGER, device TEXT, PRIMARY KEY (mail, device));
CREATE TABLE bag (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER, prop INTEGER, expires INTEGER DEFAULT 0);
CREATE INDEX bag_of_account ON bag (account);
CREATE TABLE done (
    account INTEGER, what TEXT, key TEXT, time INTEGER, PRIMARY KEY (account, what, key));
CREATE TABLE records (time INTEGER, source TEXT, record TEXT);
CREATE TABLE unmarked (book TEXT PRIMARY KEY);
"""
# What brings the tables of each earlier version to the next one. A step that has been released stays as it is.
STEPS = {
    # The books whose stories may have led past chapters that nobody has noted.
    6: """
DROP TABLE soundRecords;
ALTER TABLE reading ADD COLUMN ahead TEXT DEFAULT '[]';
CREATE TABLE unmarked (book TEXT PRIMARY KEY);
INSERT INTO unmarked SELECT DISTINCT book FROM reading;
""",
    7: """
CREATE TABLE IF NOT EXISTS unmarked (book TEXT PRIMARY KEY);
ALTER TABLE reading DROP COLUMN ahead;
DROP TABLE counted;
DROP TABLE chapters;
DROP TABLE unplaced;
""",
    8: "ALTER TABLE reading DROP COLUMN chapterDone;",
    # It was a list: the text, its time, and the prices, which the first ones lack.
    9: """
ALTER TABLE reading RENAME COLUMN version TO terms;
UPDATE reading SET terms = json_patch('{}', json_object('text', terms ->> 0, 'prices', terms -> 2)) WHERE terms != '';
"""}
VERSION = max(STEPS) + 1  # of the tables


class InUse(Exception):
    """Another server keeps its records in this folder."""


def _version_of(database):
    return database.execute("PRAGMA user_version").fetchone()[0]


def _reading(file):
    return contextlib.closing(sqlite3.connect(f"{file.resolve().as_uri()}?mode=ro", uri=True))


class Store:
    def __init__(self, folder):
        if folder:
            self._lock(folder)
        self.database = sqlite3.connect(self._file(folder) if folder else ":memory:", isolation_level=None)
        self.database.row_factory = sqlite3.Row
        if folder and not _version_of(self.database):
            self._inherit(pathlib.Path(folder))
        self.database.execute("PRAGMA journal_mode = WAL")
        self.database.execute("PRAGMA synchronous = NORMAL")
        version = _version_of(self.database)
        changes = [STEPS[each] for each in range(version, VERSION)] if version else [TABLES]
        self.database.executescript(f"BEGIN; {''.join(changes)} PRAGMA user_version = {VERSION}; COMMIT")
        self.clock_offset = 0  # milliseconds; tests move the days with it
        self.latest = max(self.value(f"SELECT MAX({column}) FROM {table}") or 0
                          for table, columns in HAPPENED.items() for column in columns)  # that the clock has shown

    @staticmethod
    def _lock(folder):
        """Until the program ends. A server whose app has just ended gets the time to follow it."""
        os.makedirs(folder, exist_ok=True)
        descriptor, end = os.open(folder, os.O_RDONLY), time.monotonic() + LOCK_PATIENCE
        while True:
            try:
                return fcntl.flock(descriptor, fcntl.LOCK_EX | fcntl.LOCK_NB)
            except BlockingIOError:
                if time.monotonic() > end:
                    raise InUse(folder) from None
                time.sleep(0.02)

    @staticmethod
    def _file(folder):
        """Each version of the records has a file of its own, so that none meets what another has made of them. Only its
        owner can read it, for a device's id logs its reader in."""
        path = pathlib.Path(folder) / f"server.{VERSION}.sqlite"
        path.touch(0o600)
        for file in path.parent.glob("server*.sqlite*"):
            file.chmod(0o600)
        return path

    def _inherit(self, folder):
        """A version that runs for the first time goes on with a copy of the newest records from before it."""
        found = []
        for file in folder.glob("server*.sqlite"):
            with _reading(file) as records:
                found.append((_version_of(records), file))
        known = [each for each in found if each[0] in STEPS]
        if known:
            with _reading(max(known)[1]) as records:
                records.backup(self.database)
        elif any(version for version, _ in found):
            print(f"The accounts in {folder} were kept by another version of the server. They wait there for it, and "
                  "this one begins anew.", file=sys.stderr)

    def now(self):
        return int(time.time() * 1000) + self.clock_offset

    def run(self, sql, *values):
        return self.database.execute(sql, values)

    def all(self, sql, *values):
        return self.run(sql, *values).fetchall()

    def one(self, sql, *values):
        return self.run(sql, *values).fetchone()

    def value(self, sql, *values):
        row = self.one(sql, *values)
        return row[0] if row else None

    def __enter__(self):
        """All of the block is kept, or nothing when it fails."""
        now = self.now()
        if now < self.latest:
            self._follow_back(now)
        self.latest = now
        self.run("BEGIN IMMEDIATE")

    def __exit__(self, kind, error, trace):
        try:
            self.run("ROLLBACK" if kind else "COMMIT")
        except sqlite3.Error:  # a full disk, for one
            if self.database.in_transaction:
                self.run("ROLLBACK")
            raise

    def _follow_back(self, now):
        """The clock was ahead. What happened meanwhile would be the newest for as long, so it follows back, but not past the rest."""
        times = [(table, each) for table, columns in HAPPENED.items() for each in columns]
        before = max(self.value(f"SELECT MAX({each}) FROM {table} WHERE {each} < ?", now) or 0 for table, each in times)
        for table, each in times:
            self.run(f"UPDATE {table} SET {each} = MAX({each} - ?, ?) WHERE {each} >= ?",
                     self.latest - now + 1, before + 1, now)

    def record(self, source, record):
        self.run("INSERT INTO records VALUES (?, ?, ?)", self.now(), source, json.dumps(record, ensure_ascii=False))

    def empty(self):
        with self:
            for table, in self.all("SELECT name FROM sqlite_master WHERE type = 'table'"):
                self.run(f"DELETE FROM \"{table}\"")


class Reader:
    """The account behind a connection, for the length of one message."""

    def __init__(self, store, session):
        self.store = store
        self.session = session
        self.id = session.account
        self.bag_changed = False
        self.pushes = []  # messages that go out before the reply
        self._return_tickets()

    def login(self, account):
        self.id = self.session.account = account
        self._return_tickets()

    @property
    def account(self):
        return self.store.one("SELECT * FROM accounts WHERE id = ?", self.id)

    def bank(self):
        account = self.account
        return {name: account[name] for name in BANK} if account else None

    def push(self, number, data):
        self.pushes.append((number, data))

    def give(self, diamonds=0, tickets=0):
        self.store.run("UPDATE accounts SET freeDiamond = MIN(freeDiamond + ?, ?), freeTicket = MIN(freeTicket + ?, ?) "
                       "WHERE id = ?", diamonds, MOST_IN_PURSE, tickets, MOST_IN_PURSE, self.id)

    def pay(self, diamonds=0, tickets=0):
        """Takes free amounts before paid ones."""
        for price, kind, name in (diamonds, "Diamond", "diamonds"), (tickets, "Ticket", "book tickets"):
            account = self.account
            free, paid = account["free" + kind], account["paid" + kind]
            if price > free + paid:
                raise Refused(f"This costs {price} {name}, and you have {free + paid}.", TOO_EXPENSIVE)
            from_free = min(free, price)
            self.store.run(f"UPDATE accounts SET free{kind} = ?, paid{kind} = ? WHERE id = ?",
                           free - from_free, paid - (price - from_free), self.id)

    def did(self, what, key=""):
        return self.store.one("SELECT 1 FROM done WHERE account = ? AND what = ? AND key = ?",
                              self.id, what, str(key)) is not None

    def once(self, what, key="", refusal="You have this already."):
        """Marks something that an account can do a single time."""
        if self.did(what, key):
            raise Refused(refusal)
        self.store.run("INSERT INTO done VALUES (?, ?, ?, ?)", self.id, what, str(key), self.store.now())

    def _return_tickets(self):
        """While a reader has few tickets, one comes back every two hours."""
        account = self.account
        if not account:
            return
        now = self.store.now()
        due = min(account["ticketRecoveryEndTime"], now + TICKET_RETURNS_AFTER)  # the clock may have been ahead
        free, paid = account["freeTicket"], account["paidTicket"]
        while 0 < due <= now and free + paid < TICKETS_THAT_RETURN:
            free += 1
            due += TICKET_RETURNS_AFTER
        if free + paid >= TICKETS_THAT_RETURN:
            due = 0
        elif not due:
            due = now + TICKET_RETURNS_AFTER
        if (free, due) != (account["freeTicket"], account["ticketRecoveryEndTime"]):
            self.store.run("UPDATE accounts SET freeTicket = ?, ticketRecoveryEndTime = ? WHERE id = ?",
                           free, due, self.id)


def new_invite_code():
    return "".join(secrets.choice("ABCDEFGHJKLMNPQRSTUVWXYZ23456789") for _ in range(8))
