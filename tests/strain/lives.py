"""The life of one reader with a small made-up book, through all that can happen between two lines.

Five promises hold. A book that opened once opens again and can be read to its end. A line on which the reader rested a
second is found again. Texts and variables from there on are what the choices give. A priced option is paid once. What
was read reaches the server by itself, and counts for nobody else.
"""
import collections
import concurrent.futures
import functools
import json
import random
import re
import shutil
import time

from lasting import FurtherDevice, LastingWorld
from tales import Tale
from world import CLAIM, LEAVE, PLAY, SIGN_IN

OPENS, FOUND, GIVEN, PAID, TOLD = (
    "The book opens again and can be read to its end", "A line is found again",
    "Texts and variables are what the choices give", "A priced option is paid once",
    "What was read reaches the server by itself, and counts for nobody else")
DIAMONDS, TICKETS, CHAPTER_REWARD = 200, 50, 2
STARTS = 5  # of the app, with all kinds of trouble, before the book is read to its end in peace

OPEN = f"open tale\n{PLAY}"
BEGIN_ANEW = "open tale\ntap UIBookCover/btn_reset\n"
WHOLE_STORY = "wait UIReset\ntap UIReset/btn_reset\n"  # a book of text alone does not ask
CONFIRM = "wait UIMessageBox\ntap UIMessageBox/btn_confirm[1]\nwait gone UIMessageBox\nsleep 1\n"
# Whatever the app has to say goes out just now.
BACK_AT_ONCE = "server heal\nserver delay 1006 1.5\nserver drop\nsleep 0.5\nconnected\nsleep 0.3\n"
ME = "tap UIMain/menu[3]\nwait UIMain/btn_signin\n"
SIGN_OUT = ("wait UIMain/menu[3]\ntap UIMain/menu[3]\nwait UIMain/btn_edit\ntap UIMain/btn_edit\n"
            f"wait UIViewEdit/btn_logOut\n{BACK_AT_ONCE}tap UIViewEdit/btn_logOut\nwait gone UIMain/btn_edit\nsleep 1\n")
CONTINUE = "wait UIChapterCompleted/btnContinue\ntap UIChapterCompleted/btnContinue\n"
MESSAGES = 1005, 1006, 1010, 1027, 1030, 1061, 1130  # places, entering, ends, values, choices, logins, prices
FAULTS = ["drop", *(f"{what} {message}{code}" for message in MESSAGES
                    for what, code in (("refuse", " 500"), ("lose", ""), ("break", "")))]
FAULTS += [f"refuse {message} 500 0" for message in (1005, 1027)]  # for a while
FAULTS.remove("lose 1061")  # 15 s go by before the app gives up such a connection, and covers only say "Try again"


class Broken(Exception):
    """A promise, and what was there instead."""


class Memory:
    """What the reader has seen since the story's beginning, and of it what they must find again."""

    def __init__(self, tale):
        self.tale, self.seen = tale, []
        self.rested = self.known = 0  # how much was seen at the last rest, and at the last of which the server knows
        self.is_at_line = False  # which is shown again

    def rest(self, stretch):
        """At a line, or in a pop-up behind it, or at the end of a chapter, whose last line is never shown again."""
        is_over = stretch.until == "end" and stretch.is_calm
        self.rested = len(self.seen) + is_over
        self.is_at_line = bool(self.seen) and self.seen[-1].key == stretch.until
        if not is_over and not self.tale.is_plain:
            # An option that the server may not have stored leads back to its choice, and so does one without a line.
            stored = self.known if stretch.may_lose_choices else len(self.seen) - 1
            for place in range(max(stored, 0), len(self.seen)):
                if self.seen[place].speaker == ">":
                    self.rested, self.is_at_line = place, False
                    break
        if stretch.is_calm:
            self.known = self.rested

    def settle(self):
        """The server has accepted everything."""
        self.known = self.rested

    def change_device(self):
        self.is_at_line &= self.known == self.rested
        self.rested = self.known

    def see(self, line, returns):
        """A line as the transcript has it. Who returns sees one again, or the next."""
        places = [place for place, shown in enumerate(self.seen, 1) if shown.key == line[0]] if returns else []
        if places[-1] < self.rested if places else returns and self.is_at_line:
            last = self.seen[min(self.rested, len(self.seen)) - 1].key
            raise Broken(FOUND, f"They rested at {last}, or behind it, and are back at {line}.")
        if places:
            del self.seen[places[-1]:]
            right = self.seen.pop()
        else:
            right = self.tale.behind(self.seen[-1], line[0]) if self.seen else self.tale.begin()
        if not right or right[:3] != line:
            raise Broken(GIVEN, f"Shown is {line}, right is {right and right[:3]}.")
        self.seen.append(right)
        self.is_at_line = False

    def chapter_may_be_over(self):
        if not self.seen or self.seen[-1].options:
            return False
        following = self.tale.behind(self.seen[-1], "")
        return not following or following.key[0] != self.seen[-1].key[0]


# From one rest to the next. It has a transcript of its own, and a further one for what is shown while they leave.
Stretch = collections.namedtuple("Stretch", "number until opens is_anew is_calm may_lose_choices")


class Plan:
    """The steps of one start of the app, and the stretches in them."""

    def __init__(self, life):
        self.life, self.dice, self.tale = life, life.dice, life.tale
        self.may_sign_out = life.device is not life.world  # whose own reader is another one
        self.picks = " ".join(self.dice.sample(self.tale.options, len(self.tale.options)))
        self.faults = self.dice.sample(FAULTS, len(FAULTS))  # each comes once at most
        self.steps, self.stretches = "", []
        self.is_open = self.is_offline = False
        self.is_calm, self.may_lose_choices, self.is_refused_long = True, False, False
        self.rewarded = life.rewards()  # so many chapters

    def read(self, until, fault="", fault_from=None, is_anew=False):
        number = self.life.count = self.life.count + 1
        if is_anew:
            self.steps += BEGIN_ANEW + WHOLE_STORY * (not self.tale.is_plain)
            self.steps += BACK_AT_ONCE * (self.dice.random() < 0.5) + CONFIRM
        self.steps += f"transcript read{number}\n" + OPEN * (not self.is_open)
        if fault_from:
            self.steps += f"read {self.picks} until {fault_from}\n"
        if fault:
            self.steps += f"server {fault}\n"
            self.is_calm, self.is_offline = False, self.is_offline or fault == "stop"
            self.may_lose_choices |= fault == "refuse 1030 500"
            self.is_refused_long |= fault == "refuse 1027 500 0"
        self.steps += f"read {self.picks}" + f" until {until}" * (until != "end") + "\n"
        self.steps += f"sleep 1.1\ntranscript rested{number}\n"
        self.stretches.append(Stretch(number, until, not self.is_open, is_anew, self.is_calm, self.may_lose_choices))
        self.is_open = True

    def leave(self):
        if self.is_offline:
            self.steps += LEAVE * (self.dice.random() < 0.5) + "server start\n"
        self.steps += "home\n"
        if self.may_sign_out and self.dice.random() < 0.3:
            self.steps += SIGN_OUT + ME + SIGN_IN
        self.is_open = self.is_offline = False

    def go_on(self, chapter):
        """From a chapter's end. Its reward comes once."""
        self.steps += CLAIM * (chapter > self.rewarded) + CONTINUE
        self.rewarded = max(self.rewarded, chapter)

    def trouble(self):
        """A few stretches, from where the reader stands."""
        stops, at = self.tale.stops, self.life.place()
        for _ in range(self.dice.randint(1, 4)):
            is_anew = not self.is_open and (at == len(stops) or self.life.count and self.dice.random() < 0.05)
            at = 0 if is_anew else at
            to = at + self.dice.randint(0, 3)
            chapter = stops[at][0]
            is_end = to >= len(stops) or stops[to][0] != chapter
            fault = ""
            if not self.is_offline and self.dice.random() < 0.4:
                fault = "stop" if self.dice.random() < 0.3 else self.faults.pop()
            # Trouble while a chapter loads mostly ends there, so most of it comes later.
            fault_from = stops[at] if fault and not self.is_open and self.dice.random() < 0.8 else None
            self.read("end" if is_end else stops[to], fault, fault_from, is_anew)
            at = next((place for place, key in enumerate(stops) if key[0] > chapter), len(stops)) if is_end else to
            if is_end and self.is_calm and not self.tale.is_plain and at < len(stops) and self.dice.random() < 0.5:
                self.go_on(int(chapter))
            elif is_end or self.dice.random() < 0.4:
                self.leave()
        return self

    def rest(self):
        """In peace, to the end of the book."""
        for _ in range(self.life.ask("chapter", 1), len(self.tale.chapters) + 1):
            self.read("end")
            self.leave()
        return self


class Life:
    def __init__(self, folder, seed):
        self.dice = random.Random(seed)
        self.tale = Tale(self.dice)
        folder.mkdir(parents=True)
        self.tale.save(folder / "books/tale")
        self.world = self.device = LastingWorld(folder, folder / "books")
        self.devices = [self.world]
        if self.dice.random() < 0.3:
            self.devices.append(FurtherDevice(folder / "second", self.world))
        self.memory = Memory(self.tale)
        self.story = []  # what was done, to be repeated by hand
        self.count = 0  # of stretches
        self.is_only_here = False  # what a chapter's end did not wait for any longer: values that were refused

    def live(self):
        with self.world:
            for _ in range(STARTS):
                self.choose_device()
                self.start(Plan(self).trouble(), self.dice.choice(["close", "kill", "kill between lines", "settle"]))
            for _ in range(2):
                if not self.ask("row = 'end'", 0):
                    self.choose_device()
                    self.start(Plan(self).rest(), "close")
            if not self.ask("row = 'end'", 0):
                raise Broken(OPENS, "All was read, and the book is not over.")
            self.check_payments(self.memory.seen)

    def ask(self, what, otherwise):
        rows = self.world.ask(f"SELECT {what} FROM reading WHERE book = 'tale' AND openedAt > 0")
        return rows[0][0] if rows else otherwise

    def rewards(self):
        return len(self.world.ask("SELECT key FROM done WHERE what = 'finished'")) if self.story else 0

    def place(self):
        """The first stop that may be ahead."""
        if self.ask("row = 'end'", 0):
            return len(self.tale.stops)
        last = max(f"{self.ask('chapter', 1)}01", self.memory.seen[-1].key if self.memory.seen else "")
        return next(place for place, key in enumerate(self.tale.stops) if key >= last)

    def choose_device(self):
        device = self.dice.choice(self.devices)
        if device is not self.device and not self.is_only_here:
            self.memory.change_device()
            self.device = device

    def start(self, plan, end):
        device = self.device
        steps = "show no-pop-ups\nshow quick-retries\nserver answer 1021 {}\nwait UIMain 60\n"
        if len(self.devices) > 1 and not (device.folder / "data/files").exists():
            steps += ME + SIGN_IN
        if not self.story:
            steps += f"server bank freeDiamond {DIAMONDS}\nserver bank freeTicket {TICKETS}\n"
        if end == "settle" and plan.is_open:
            plan.leave()
        steps += plan.steps
        if end == "settle":
            (device.folder / "left.json").unlink(missing_ok=True)
            steps += "server heal\nserver drop\nreceived left\n"
        steps += "stay\n" * (end != "close")
        self.story.append(f"--- With the device {device.folder}; in the end: {end}\n{steps}")
        status = self.run(device, steps, end, plan.stretches[-1].number)
        self.is_only_here = plan.is_refused_long or (self.is_only_here and end != "settle")
        for stretch in plan.stretches:
            self.look_back(stretch)
        if status == 1:
            self.judge(device, plan.is_calm)
        elif end == "settle":
            self.memory.settle()
        self.check_payments()

    def run(self, device, steps, end, last):
        read, rested = (device.folder / f"{name}{last}.txt" for name in ("read", "rested"))
        app = device.start(steps)
        if end == "settle":
            self.wait_until_told(device, app)
        while app.poll() is None and (end == "close" or not rested.exists()):
            if end == "kill between lines" and read.exists() and read.read_text().count("\n") > 1:
                time.sleep(self.dice.uniform(0, 0.2))
                break
            time.sleep(0.005)
        if end != "close":
            app.kill()
        status = app.wait()
        while self.world.tell("connections"):  # what it sent last is still being done
            self.world.tell("drop")
        self.world.tell("start\nheal")
        return status

    @staticmethod
    def wait_until_told(device, app):
        """What the server has not accepted lies in the device's files."""
        until = None
        while app.poll() is None:
            time.sleep(0.05)
            if not (device.folder / "left.json").exists():
                continue
            until = until or time.monotonic() + 60
            stories = [story for file in device.folder.glob("data/files/reading/*.json") for story in stories_in(file)]
            untold = [entry["body"] for story in stories for entry in story["told"] if not entry.get("accepted")]
            if not untold:
                return
            if time.monotonic() > until:
                app.kill()
                app.wait()
                raise Broken(TOLD, f"After a minute on a good line the server has not accepted {untold}.")

    # --- The promises

    def look_back(self, stretch):
        read, rested = (self.device.folder / f"{name}{stretch.number}.txt" for name in ("read", "rested"))
        if not read.exists():
            return
        if stretch.is_anew:
            self.memory = Memory(self.tale)
        self.remember(read, stretch.opens)
        if rested.exists():
            self.memory.rest(stretch)
            # `home` says yes to "Please choose again", so a refused choice is shown once more before they leave.
            self.remember(rested, stretch.may_lose_choices)

    def remember(self, transcript, returns):
        for number, line in enumerate(self.device.transcript(transcript.stem)):
            try:
                self.memory.see(line, returns and number == 0)
            except Broken as broken:
                promise, reason = broken.args
                raise Broken(promise, f"{transcript.name}: {reason}") from None

    def judge(self, device, is_calm):
        """The app has ended where a step did not hold, as if the reader had closed it there."""
        reason = re.split(r"steps\.txt:\d+: ", (device.folder / "log.txt").read_text(errors="replace"))[-1].strip()
        was_told = not is_calm and re.search("a box says|a notice said|UIMessageBox", reason)
        is_over = "the chapter ended before" in reason and self.memory.chapter_may_be_over()
        if not was_told and not is_over:
            raise Broken(OPENS, reason)

    def check_payments(self, passed=()):
        readers = self.world.ask("SELECT account FROM reading WHERE row != '0' UNION SELECT account FROM choices")
        if len(readers) > 1:
            raise Broken(TOLD, f"It counts for the accounts {readers}.")
        prices = self.tale.prices
        paid = dict(self.world.ask("SELECT row, diamond FROM choices WHERE diamond > 0"))
        taken = {shown.key for shown in passed if shown.key in prices and not self.tale.is_plain}
        for option in taken | set(paid):
            if paid.get(option) != prices[option]:
                raise Broken(PAID, f"{paid.get(option)} diamonds were paid for {option}, which costs {prices[option]}.")
        chapters = len(self.world.ask("SELECT chapter FROM unlocked WHERE tickets"))
        right = (DIAMONDS + CHAPTER_REWARD * self.rewards() - sum(paid.values()),
                 TICKETS - self.tale.tickets * chapters)
        for balance in self.world.ask("SELECT freeDiamond + paidDiamond, freeTicket + paidTicket FROM accounts "
                                      "WHERE id IN (SELECT account FROM reading WHERE openedAt > 0)"):
            if balance != right:
                raise Broken(PAID, f"There are {balance} diamonds and tickets, not {right}.")


def stories_in(file):
    try:
        return json.loads(file.read_text())
    except FileNotFoundError:  # all of it was accepted just now
        return []


def play(folder, seed):
    """Returns what broke, with all that led to it; nothing when all went well."""
    life = Life(folder / f"life-{seed}", seed)
    try:
        life.live()
    except Broken as broken:
        promise, reason = broken.args
        return f"Life {seed} broke a promise: {promise}.\n    {reason}\n{''.join(life.story)}"
    shutil.rmtree(life.world.folder)
    return None


def play_lives(folder, seeds, jobs):
    """Returns the seeds of those that broke a promise."""
    failed = []
    with concurrent.futures.ThreadPoolExecutor(jobs) as pool:
        for count, (seed, report) in enumerate(zip(seeds, pool.map(functools.partial(play, folder), seeds)), 1):
            if report:
                failed.append(seed)
                print(report, flush=True)
            if count % 10 == 0:
                print(f"{count} lives, {len(failed)} of them broke a promise", flush=True)
    return failed
