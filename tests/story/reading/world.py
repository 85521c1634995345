"""A reader with a device and a server of their own, and the steps that all ways through a book share."""
import contextlib
import json
import os
import pathlib
import re
import sqlite3
import subprocess
import tempfile
import time
import unittest

ROOT = pathlib.Path(__file__).resolve().parents[3]

RICH = "wait UIMain 60\nserver bank freeTicket 50\n"
# The button is grey until the server has told what the cover must know.
PLAY = "wait UIBookCover/btn_play\nwait gone UIBookCover/obj_default\ntap UIBookCover/btn_play\n"
HOME = "wait gone StageMono\nwait UIMain\n"
# The box may be one that asks about a lost answer, where another button is the large one.
LEAVE = 'key back\nkey back\nwait UIMessageBox\ntap "UIMessageBox/=Leave"\n' + HOME
# While the bar leaves or is away, the first touches bring it. "Leave" has one place, with a recommended book and without.
MENU = 3 * "tap 76 144\nsleep 0.4\n" + "wait UIPauseAndRecommend\ntap 700 1562\n" + HOME
CLAIM = "wait UIChapterReward/btn_claim\ntap UIChapterReward/btn_claim\nwait gone UIChapterReward\n"
NEXT_CHAPTER = CLAIM + "wait UIChapterCompleted/btnContinue\ntap UIChapterCompleted/btnContinue\n"

# On the reader's own page.
SIGN_IN = ("tap UIMain/btn_signin\nwait UILogin\n"
           "tap UILogin/toggle_Agree\ntap UILogin/btn_Google\nwait gone UILogin\n")


def enter(book):
    return f"open {book}\n{PLAY}"


class World:
    def __init__(self, folder, books=None):
        self.folder, self.books, self.log = pathlib.Path(folder), books, ""
        self.folder.mkdir(exist_ok=True)

    def join(self, other):
        """Two devices, one server; it runs with the app that is running."""
        (self.folder / "data").mkdir()
        (self.folder / "data/server").symlink_to(other.folder / "data/server")
        return self

    def command(self):
        return [ROOT / "run", *(["--books", self.books] if self.books else [])]

    def start(self, steps):
        (self.folder / "steps.txt").write_text(steps)
        with (self.folder / "log.txt").open("w") as log:
            return subprocess.Popen([*self.command(), "--headless", "--drive", self.folder / "steps.txt", "--shots",
                                     self.folder, "--data", self.folder / "data"],
                                    stdout=subprocess.DEVNULL, stderr=log)

    def run(self, steps):
        """What was sent until the end has reached the server, and is in `received`."""
        status = self.start(steps + "\nreceived received\n").wait()
        # What the packer says of a test's own books is not the app's.
        self.log = re.sub("(?m)^Mistake: .*\n", "", (self.folder / "log.txt").read_text(errors="replace"))
        assert status == 0, self.log[-3000:]
        return self

    def wait_for(self, app, sign):
        """Until it has written such a file. Of what it has `received`, that is the one with the connections."""
        while not any(self.folder.glob(sign)):
            assert app.poll() is None, (self.folder / "log.txt").read_text(errors="replace")[-3000:]
            time.sleep(0.01)

    def run_and_kill(self, steps, sign="received.json"):
        """As soon as there is such a file; without a name of one, when the steps are done."""
        (self.folder / "received.json").unlink(missing_ok=True)
        app = self.start(steps + "\nreceived received\nstay\n")
        try:
            self.wait_for(app, sign)
        finally:
            app.kill()
            app.wait()

    def complaints(self):
        return self.log.splitlines()

    def transcript(self, name="read"):
        return [tuple(line.split("\t")) for line in (self.folder / f"{name}.txt").read_text().splitlines()]

    def texts(self, name="read"):
        return [text for _, _, text in self.transcript(name)]

    def received(self, message):
        return [each["data"] for each in json.loads((self.folder / "received.json").read_text())
                if each["mid"] == str(message)]

    def records(self):
        return contextlib.closing(sqlite3.connect(next(self.folder.glob("data/server/server.*.sqlite"))))

    def ask(self, query):
        with self.records() as store:
            return store.execute(query).fetchall()

    def change(self, statement):
        """Between two runs."""
        with self.records() as store, store:
            store.execute(statement)

    def saved(self):
        """All that the server knows of the reader's way through the books."""
        return {"place": self.ask("SELECT book, chapter, row, bookDone FROM reading WHERE openedAt > 0"),
                "state": self.ask("SELECT book, chapter, kind, name, value FROM variables ORDER BY 1, 2, 3, 4"),
                "choices": self.ask("SELECT book, chapter, row, key, diamond FROM choices ORDER BY 1, 2, 3, 4"),
                "done": self.ask("SELECT what, key FROM done WHERE what IN ('achievement', 'ending', 'finished') "
                                 "ORDER BY 1, 2"),
                "diamonds": self.ask("SELECT freeDiamond + paidDiamond FROM accounts")}


class ReadingTest(unittest.TestCase):
    maxDiff = None

    def setUp(self):
        kept = os.environ.get("KEEP_IN")  # a folder in which pictures and logs stay
        if kept:
            os.makedirs(kept, exist_ok=True)
        self.folder = pathlib.Path(tempfile.mkdtemp(dir=kept) if kept else self.enterContext(tempfile.TemporaryDirectory()))

    def world(self, name="world", books=None):
        return World(self.folder / name, books)
