#!/usr/bin/python3 -B
"""Books are edited for months while they are read: months.py PACK [--months N] [--seed N] [--jobs N] [--editions N]

A writer makes several edits at once, slips, saves without packing, and mends what the packer refuses. The server starts again,
readers open chapters while the packer is at work, and sometimes another computer packs the books anew. Three promises hold.
Who has begun a chapter finds its text again. Nobody reads a chapter twice, or misses the next one. Nobody pays for a chapter
twice.

A month that breaks one prints its seed and all that was done.
"""
import argparse
import asyncio
import collections
import concurrent.futures
import gzip
import itertools
import json
import os
import pathlib
import random
import re
import shutil
import sys
import tempfile

import aiohttp

sys.path.append(str(pathlib.Path(__file__).resolve().parents[1] / "server"))
from client import App, Server  # noqa: E402

LINES, TICKETS = 8, 100_000
WORDS = "Red Blue Green Gold Ebb Flood Storm Harbour Letter Lamp Ferry Moon Salt Quay Tower Bridge Garden Winter".split()
HEROINES = (f"Mira{n}" for n in itertools.count())


class Chapter:
    def __init__(self, file, title, lines):
        self.file, self.title, self.lines = file, title, lines

    def __repr__(self):
        return self.file


class Writer:
    def __init__(self, dice, folder):
        self.dice, self.folder = dice, folder
        self.words = (f"{word}{n or ''}" for n in itertools.count() for word in WORDS)
        self.numbers = itertools.count(1)
        self.files = dice.choice(("by words", "by numbers"))
        # What "chapters" in book.json says. The last two are enough until a chapter stands out of its number's turn.
        self.lists = "files" if self.files == "by words" else dice.choice(("files", "titles", "nothing"))
        self.heroine = next(HEROINES)
        self.owner = {(): None}  # which chapter had this text
        self.out = Edition()
        self.chapters, self.drafts = [], []  # those that have a file, and are not in the list
        for _ in range(dice.randint(1, 5)):
            self.insert(self.new_chapter())

    def sentence(self):
        words = ["".join(self.dice.choices("abdeiklmnorstu", k=5)) for _ in range(9)]
        return " ".join([*words[:4], self.heroine, *words[4:]])

    def new_chapter(self, lines=None):
        title = next(self.words)
        return Chapter(title.lower() if self.files == "by words" else str(next(self.numbers)), title,
                       lines or [self.sentence() for _ in range(LINES)])

    def insert(self, chapter):
        place = self.dice.choice((len(self.chapters), self.dice.randint(0, len(self.chapters))))
        self.chapters.insert(place, chapter)
        if chapter is not self.chapters[-1]:
            self.lists = "files"

    # --- Edits

    def add(self):
        self.insert(self.new_chapter())

    def draft(self):
        self.drafts.append(self.new_chapter())
        self.lists = "files"

    def take_out(self):
        if len(self.chapters) > 1:
            self.drafts.append(self.chapters.pop(self.dice.randrange(len(self.chapters))))
            self.lists = "files"

    def bring_in(self):
        if self.drafts:
            self.insert(self.drafts.pop(self.dice.randrange(len(self.drafts))))

    def move(self):
        self.insert(self.chapters.pop(self.dice.randrange(len(self.chapters))))
        self.lists = "files"

    def split(self):
        chapter = self.dice.choice(self.chapters)
        half = (len(chapter.lines) + 1) // 2
        if half < len(chapter.lines):
            rest = self.new_chapter(chapter.lines[half:])
            chapter.lines = chapter.lines[:half]
            self.chapters.insert(self.chapters.index(chapter) + 1, rest)
            self.lists = "files"

    def rename(self):
        self.dice.choice(self.chapters).title = next(self.words)

    def revise(self):
        """Most of it stays."""
        lines = self.dice.choice(self.chapters).lines
        for place in self.dice.sample(range(len(lines)), len(lines) // 3):
            lines[place] = self.sentence()
        lines += [self.sentence() for _ in range(self.dice.choice((0, 0, 1, 9)))]

    def rewrite(self):
        self.dice.choice(self.chapters).lines = [self.sentence() for _ in range(LINES)]

    def christen(self):
        """Somebody who is in every line gets another name."""
        before, self.heroine = self.heroine, next(HEROINES)
        for chapter in self.chapters:
            chapter.lines = [line.replace(before, self.heroine) for line in chapter.lines]

    def edit(self):
        edits = {self.add: 4, self.draft: 1, self.take_out: 2, self.bring_in: 2, self.move: 2, self.split: 1, self.rename: 1,
                 self.revise: 3, self.rewrite: 1, self.christen: 1}
        chosen = self.dice.choices(list(edits), edits.values(), k=self.dice.choice((1, 1, 2, 3, 4)))
        for each in chosen:
            each()
        return " ".join(each.__name__ for each in chosen)

    # --- Files

    def save(self, slip=None):
        """Returns the chapters whose text can be packed."""
        files, names = self.folder / "chapters", {each: each.file for each in self.chapters}
        shutil.rmtree(files, ignore_errors=True)
        files.mkdir(parents=True)
        if slip == RENAMED:
            names[self.dice.choice(self.known())] = "another"
        elif slip == COUNTED_ANEW:
            names = {each: str(number) for number, each in enumerate(self.chapters, 1)}
        for chapter in self.drafts + self.chapters:
            nodes = [{"k": str(key), "li": key, "t": "n", "ne": str(key + 1) if key < len(chapter.lines) else "end", "n": {"m": line}}
                     for key, line in enumerate(chapter.lines, 1)]
            self.owner[tuple(chapter.lines)] = chapter
            (files / f"{names.get(chapter, chapter.file)}.json").write_text(json.dumps({"info": {"start": "1"}, "content": nodes}))
        entries = [{"name": each.title, **({"file": names[each]} if self.lists == "files" else {})} for each in self.chapters]
        entries += [{"file": each.file, "withdrawn": True} for each in self.drafts if each in self.out.texts]
        record = json.dumps({"bookName": "Tale", "tickets": 1, "chapters": entries if self.lists != "nothing" else []})
        sound = list(self.chapters)
        if slip == "a wrong value":
            record = record.replace('"tickets": 1', self.dice.choice(('"tickets": "3"', '"tickets": -1', '"tickets": 1, "score": "9"')))
        elif slip == "a comma too many":
            record = record.replace("]", ",]")
        elif slip == BROKEN:
            place = self.dice.randrange(len(sound))
            file = files / f"{sound[place].file}.json"
            file.write_text(file.read_text().replace('"li": 1', '"li" 1', 1))
            is_new = [each not in self.out.texts for each in sound]
            end = place + 1
            while is_new[place] and end < len(sound) and is_new[end]:  # they wait for it
                end += 1
            del sound[place:end]
        (self.folder / "book.json").write_text(record)
        return sound

    def known(self):
        """Those that are out, and still have most of their lines."""
        return [each for each in self.chapters if 2 * len(set(self.out.texts.get(each, ())).intersection(each.lines)) >
                len(self.out.texts.get(each, ()))]

    def slips(self):
        """Those that can happen, and are to be noticed."""
        known = self.known()
        is_out_of_turn = self.files == "by numbers" and any(self.chapters[int(each.file) - 1:][:1] != [each] for each in known)
        return ["a wrong value", "a comma too many", BROKEN, *[RENAMED] * (self.lists == "files" and bool(known)),
                *[COUNTED_ANEW] * is_out_of_turn]


BROKEN, RENAMED, COUNTED_ANEW = "a broken chapter", "a renamed file", "files that were counted anew"


class Edition:
    """Its chapters, and the newest text of each that was ever out."""

    def __init__(self, chapters=(), texts=()):
        self.chapters, self.texts = list(chapters), dict(texts)


class Broken(Exception):
    """A promise."""


class Reader:
    def __init__(self, month, name):
        self.month, self.name = month, name
        self.finished, self.paid = [], []
        self.begun, self.text = None, None  # the latter once there is a place in it

    def __repr__(self):
        return self.name

    async def connect(self):
        self.app = await App(self.month.http, self.month.server.urls).login(self.name)

    def next(self, edition):
        if self.begun in edition.chapters:
            return self.begun
        return next((each for each in edition.chapters if each in edition.texts and each not in self.finished), None)

    async def read_on(self):
        """Opens the next chapter as the app does. The edition may change between two messages: then it asks once more."""
        for _ in range(20):
            possible = self.month.possible()
            text = await self.open()
            if text is not None:
                break
            await asyncio.sleep(0.01)
        else:
            raise Broken(f"{self} cannot open the next chapter")
        chapter = self.month.writer.owner[text]
        expected = [self.next(edition) for edition in (*possible, *self.month.possible())]
        if chapter not in expected:
            raise Broken(f"{self} gets {chapter}, and not {expected[-1]}, having finished {self.finished}")
        if not chapter:
            return
        if self.has_paid:
            if chapter in self.paid:
                raise Broken(f"{self} pays for {chapter} again")
            self.paid.append(chapter)
        if chapter is not self.begun:
            self.begun, self.text = chapter, None
        if self.text in self.month.kept and text != self.text:
            raise Broken(f"{self} has begun another text of {chapter}")
        data = {"bookId": "tale", "chapterId": self.chapterId}
        if self.month.dice.random() < 0.5:
            await self.save(text, **data, rowNo="3", percentage=40)
        if self.month.dice.random() < 0.6 and (await self.app.ask(1010, **data))["code"] == 0:
            self.finished.append(chapter)
            self.begun = None
        else:
            await self.save(text, **data, rowNo="5", percentage=60)

    async def save(self, text, **place):
        if (await self.app.ask(1005, **place))["code"] == 0:  # else it was taken out in this moment
            self.text = text

    async def open(self):
        """The lines of the chapter; none when all is read, and None when the edition has changed meanwhile."""
        details = await self.app.get(1003, bookId="tale")
        if details["isChapterComplete"] or not details["enterable"]:
            return ()
        self.app.take_pushes()
        if not details["purchased"]:
            await self.app.ask(1024, bookId="tale", chapterId=details["readChapterId"])
        self.has_paid = "1009" in self.app.take_pushes()
        game = await self.app.ask(1006, bookId="tale")
        if game["code"]:
            return None
        game, self.chapterId = game["data"], game["data"]["chapterId"]
        if game["rowNo"] == "end":  # what came next was taken out in this moment
            return ()
        name = f"chapters/tale_{game['mainChptNo']}_0_{game['chapterVer']}_{game['contentUpdateTime']}"
        async with self.month.http.get(self.month.server.urls["content"] + name) as answer:
            if answer.status != 200:
                raise Broken(f"{self} is told of {name}, and it is not there")
            packed = bytearray(await answer.read())
        packed[0], packed[-1] = packed[-1], packed[0]
        return tuple(node["n"]["m"] for node in json.loads(gzip.decompress(packed))["content"])


class Month:
    def __init__(self, pack, seed, folder):
        self.pack_program, self.dice, self.folder = pack, random.Random(seed), pathlib.Path(folder)
        self.writer = Writer(self.dice, self.folder / "shelf/tale")
        self.editions, self.is_packing, self.done = [Edition()], False, []
        self.kept = set()  # the texts that the content server has
        self.counts = collections.Counter()

    def note(self, what):
        self.done.append(what)

    def possible(self):
        """While the packer is at work, both are."""
        return self.editions[-2:] if self.is_packing else self.editions[-1:]

    def start(self):
        self.server = Server("--data", self.folder / "data", "--content", self.folder / "content")

    async def publish(self, slip=None):
        writer, before = self.writer, self.editions[-1]
        after = Edition(writer.chapters, {**before.texts, **{each: tuple(each.lines) for each in writer.save(slip)}})
        self.note(f"publish{f', with {slip}' if slip else ''}: {writer.chapters}")
        self.editions.append(after if slip in (None, BROKEN) else before)
        self.is_packing = True
        packer = await asyncio.create_subprocess_exec(
            self.pack_program, "books", *(self.folder / each for each in ("content", "keys", "drawn", "shelf")),
            stdout=asyncio.subprocess.DEVNULL, stderr=asyncio.subprocess.PIPE)
        _, told = await packer.communicate()
        if bool(packer.returncode) != bool(slip):
            raise Broken(f"The packer {'refuses' if packer.returncode else 'takes'} this: {told.decode()}")
        if slip in (RENAMED, COUNTED_ANEW) and 'let "chapters" ' not in told.decode():
            raise Broken(f"The packer does not tell how to mend this: {told.decode()}")
        self.is_packing = False
        self.kept.update(self.editions[-1].texts.values())
        writer.out = self.editions[-1]
        self.counts["editions"] += 1
        self.counts["slips"] += bool(slip)

    async def run(self, editions):
        (self.folder / "content").mkdir()
        async with aiohttp.ClientSession() as self.http:
            await self.publish()
            self.start()
            self.readers = [Reader(self, name) for name in ("Ann", "Bo", "Cy", "Di")]
            try:
                await self.connect()
                for _ in range(editions):
                    await self.live()
                for reader in self.readers:
                    for _ in range(99):
                        await reader.read_on()
            finally:
                self.server.stop()

    async def connect(self):
        for reader in self.readers:
            await reader.connect()
            await reader.app.control(f"bank freeTicket {TICKETS}")

    async def live(self):
        self.note(self.writer.edit())
        if self.dice.random() < 0.2:
            self.note("save without packing")
            self.writer.save(self.dice.choice((None, *self.writer.slips())))
            await self.read_a_little()
        if self.dice.random() < 0.2:
            self.note("start the server again")
            self.server.stop()
            if self.dice.random() < 0.3:
                self.note("on another computer")
                shutil.rmtree(self.folder / "content")
                self.editions, self.kept = [Edition()], set()
                await self.publish()
            self.start()
            await self.connect()
        slip = self.dice.choice(self.writer.slips()) if self.dice.random() < 0.3 else None
        done = await asyncio.gather(self.publish(slip), *(self.read_while_packing(each) for each in self.readers),
                                    return_exceptions=True)  # so the packer is not left behind
        for fault in filter(None, done):
            raise fault
        await self.read_a_little()

    async def read_while_packing(self, reader):
        await asyncio.sleep(self.dice.random() * 0.05)
        if self.dice.random() < 0.5:
            await reader.read_on()

    async def read_a_little(self):
        for reader in self.readers:
            if self.dice.random() < 0.4:
                self.note(f"{reader} reads on")
                await reader.read_on()


def play(pack, seed, editions):
    with tempfile.TemporaryDirectory() as folder:
        month = Month(pack, seed, folder)
        try:
            asyncio.run(month.run(editions))
        except Exception as error:
            return month.counts, f"Seed {seed}: {type(error).__name__}: {error}\n    " + "\n    ".join(month.done[-12:])
        return month.counts, None


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("pack", type=os.path.abspath, help="the program: build/release/pack")
    parser.add_argument("--months", type=int, default=8, help="240 is the full count")
    parser.add_argument("--editions", type=int, default=20, help="of each month")
    parser.add_argument("--seed", type=int, default=1, help="of the first month; each further one takes the next")
    parser.add_argument("--jobs", type=int, default=4, help="months side by side")
    options = parser.parse_args()
    counts, broken = collections.Counter(), 0
    with concurrent.futures.ProcessPoolExecutor(options.jobs) as pool:
        months = [pool.submit(play, options.pack, seed, options.editions)
                  for seed in range(options.seed, options.seed + options.months)]
        for month in concurrent.futures.as_completed(months):
            counted, fault = month.result()
            counts += counted
            if fault:
                broken += 1
                print(fault, flush=True)
    print(f"{options.months - broken} of {options.months} months held; {counts['editions']} editions, "
          f"{counts['slips']} with a slip")
    return bool(broken)


if __name__ == "__main__":
    sys.exit(main())
