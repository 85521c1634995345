#!/usr/bin/python3 -B
"""The app is killed at random moments: kills.py [--kills N] [--lives N] [--seed N] [--jobs N]

Kills: on one data folder it dies while it starts, enters a book, downloads, reads and pays. Every next start works and
shows the server's balance, nothing is paid twice, and every book that was begun can be read to its end.

Lives: each reader has a small made-up book, and leaves, closes, kills, begins anew, reads without a server, loses
answers and changes the device between its lines. lives.py names the promises that hold. A life that breaks one
prints its seed and its steps.
"""
import argparse
import collections
import json
import pathlib
import random
import shutil
import sys
import tempfile
import time

from lasting import BOOKS, LastingWorld, prepare
from lives import play_lives
from test_books import LANTERN, nodes_of
from world import NEXT_CHAPTER, PLAY, ROOT

DIAMONDS, TICKETS = 200, 50
CHAPTER_REWARD, BOOK_REWARD = 2, 5
PAID_WAY = ["34 45 82 112", "15 48 74 111", "32 98"]
CHOICE, CHAPTER = "1030", "1024"  # the messages that pay


def chapters_of(book):
    return json.loads((ROOT / "books" / book / "book.json").read_text())["chapters"]


def picks(book, chapter):
    """What costs something comes first."""
    if book == LANTERN:
        return PAID_WAY[chapter - 1]
    options = [node["k"] for node in nodes_of(book, chapter) if node["t"] == "bo"]
    return " ".join([*chapters_of(book)[chapter - 1].get("prices", []), *options])


def index_of(book, chapterId):
    return [each["chapterId"] for each in chapters_of(book)].index(chapterId)


class Reader:
    def __init__(self, world, dice):
        self.world, self.dice, self.kills = world, dice, collections.Counter()
        self.transcript = world.folder / "read.txt"

    # --- What the server knows

    def books(self, condition):
        return [book for book, in self.world.ask(f"SELECT book FROM reading WHERE {condition}")]

    def unfinished(self):
        return sorted(set(BOOKS) - set(self.books("row = 'end'")))

    def with_prices(self):
        return [book for book in self.unfinished() if any("prices" in each for each in chapters_of(book))]

    def balance(self):
        return self.world.ask("SELECT freeDiamond + paidDiamond, freeTicket + paidTicket FROM accounts")[0]

    def check_balance(self):
        """From the books' own prices: each choice and chapter once, and each reward."""
        diamonds, tickets = DIAMONDS, TICKETS
        for book, chapter, row, key, paid in self.world.ask("SELECT book, chapter, row, key, diamond FROM choices"):
            price = chapters_of(book)[index_of(book, chapter)].get("prices", {}).get(row if key == "p" else f"{row}/{key}", 0)
            assert paid in (0, price), f"{paid} diamonds were paid for {row} of {book}."
            diamonds -= paid
        for key, in self.world.ask("SELECT key FROM done WHERE what = 'finished'"):
            diamonds += CHAPTER_REWARD if "/" in key else BOOK_REWARD
        for book, in self.world.ask("SELECT book FROM unlocked WHERE tickets"):
            tickets -= json.loads((ROOT / "books" / book / "book.json").read_text())["tickets"]
        assert self.balance() == (diamonds, tickets), f"The balance is {self.balance()}, not {diamonds, tickets}."

    # --- Lives

    def begin(self):
        """As a new account on the same device, which has all books to fetch again."""
        shutil.rmtree(self.world.folder / "data/files/bookdata", ignore_errors=True)
        self.world.tell("reset")
        self.world.run(f"open {LANTERN}\nserver bank freeDiamond {DIAMONDS}\nserver bank freeTicket {TICKETS}")

    def way_to_the_end(self, book):
        """The transcript is begun just before the tap on Play."""
        at = self.world.ask(f"SELECT chapter FROM reading WHERE book = '{book}'")
        chapters = range(index_of(book, at[0][0]) + 1 if at else 1, len(chapters_of(book)) + 1)
        diamonds, tickets = self.balance()
        return (f'show no-pop-ups\nopen {book}\nwait UIBookCover/diamonds "{diamonds}"\n'
                f'expect UIBookCover/tickets "{tickets}"\ntranscript read\n{PLAY}' +
                NEXT_CHAPTER.join(f"read {picks(book, each)}\n" for each in chapters) + "wait UIBookCompleted\n")

    def lines(self):
        return self.transcript.read_text().count("\n") if self.transcript.exists() else 0

    def plan(self, moment):
        """The book, the server's pace, what the killer waits for, and for how many seconds more at most."""
        unfinished, tell = self.unfinished(), self.world.tell
        first = self.with_prices()[0]
        if moment == "starting":
            return first, "", lambda: True, 1.5
        if moment == "entering":
            return first, "", self.transcript.exists, 0.5
        if moment == "downloading":
            book = self.dice.choice(unfinished) if self.kills[moment] else first
            return book, "slow 400000", lambda: self.lines() or (self.transcript.exists() and tell("fetched")), 1
        if moment == "reading":
            count = self.dice.randint(1, 12)
            return first, "", lambda: self.lines() >= count, 0.05
        # Before the answer comes, or just after.
        return (first, f"delay {CHOICE} 0.04 0\ndelay {CHAPTER} 0.04 0",
                lambda: any(each["mid"] == CHAPTER or (each["mid"] == CHOICE and each["data"].get("diamond"))
                            for each in tell("received")), 0.08)

    def die(self, moment):
        book, pace, has_come, seconds = self.plan(moment)
        self.transcript.unlink(missing_ok=True)
        self.world.tell("heal\nforget")
        steps = self.way_to_the_end(book)
        faults = "".join(f"server {each}\n" for each in ["forget", *pace.splitlines()])
        app = self.world.start(steps.replace("transcript read\n", faults + "transcript read\n"))
        while app.poll() is None and not has_come():
            time.sleep(0.005)
        time.sleep(self.dice.uniform(0, seconds))
        app.kill()
        status = app.wait()
        assert status in (0, -9), self.world.last_words()
        self.kills[moment] += status != 0
        while self.world.tell("connections"):  # what it sent last is still being done
            self.world.tell("drop")
        self.check_balance()

    def finish(self):
        self.world.tell("heal")
        for book in self.books("openedAt > 0 AND row != 'end'"):
            self.world.run(self.way_to_the_end(book))
        assert not self.books("openedAt > 0 AND row != 'end'"), "A book was not read to its end."
        self.check_balance()


def die_often(folder, kills, seed):
    with LastingWorld(folder) as world:
        reader = Reader(world, random.Random(seed))
        try:
            reader.begin()
            while reader.kills.total() < kills:
                for moment in "downloading", "entering", "reading", "paying", "starting":
                    if not reader.with_prices():
                        reader.finish()
                        reader.begin()
                    reader.die(moment)
                print(f"{reader.kills.total()} kills", flush=True)
            reader.finish()
        except AssertionError as error:
            sys.exit(f"{error}\nSeed {seed} failed after {reader.kills.total()} kills; see {folder}")
    print(f"{reader.kills.total()} kills:", ", ".join(f"{count} {moment}" for moment, count in reader.kills.items()))


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("--kills", type=int, default=10, help="300 is the full count")
    parser.add_argument("--lives", type=int, default=0, help="500 is the full count")
    parser.add_argument("--seed", type=int, default=1, help="of the kills, and of the first life; each further life "
                        "takes the next, so --kills 0 --lives 1 --seed N is life N alone")
    parser.add_argument("--jobs", type=int, default=1, help="lives side by side")
    options = parser.parse_args()
    folder = pathlib.Path(tempfile.mkdtemp(prefix="kills-"))
    prepare(folder)
    if options.kills:
        die_often(folder / "kills", options.kills, options.seed)
    failed = play_lives(folder, range(options.seed, options.seed + options.lives), options.jobs)
    if failed:
        sys.exit(f"{len(failed)} of {options.lives} lives broke a promise: {failed}; see {folder}")
    shutil.rmtree(folder)


if __name__ == "__main__":
    main()
