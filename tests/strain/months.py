#!/usr/bin/python3 -B
"""Books are edited for months while they are read: months.py PACK [--months N] [--seed N] [--jobs N] [--editions N]

A writer makes several edits at once, slips, saves without packing, and does what the packer asks for, or lets it be. The
server starts again, and readers open chapters while the packer is at work. Three promises hold. Who has begun a chapter
finds its text again. Nobody reads a chapter twice, or misses the next one. Nobody pays for a chapter twice.

A month that breaks one prints its seed and all that was done.
"""
import argparse
import asyncio
import collections
import concurrent.futures
import gzip
import itertools
import json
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
NAMES = {  # how a writer calls the chapters: by its place and its own word
    "by words": lambda number, word: word,
    "not at all": lambda number, word: None,
    "by numbers": lambda number, word: f"Night {number}",
    "by both": lambda number, word: f"Night {number}: {word}",
}


HEROINES = (f"Mira{n}" for n in itertools.count())


class Chapter:
    def __init__(self, word, lines):
        self.word, self.lines, self.id = word, lines, None

    def __repr__(self):
        return self.word + (f"={self.id}" if self.id else "")


class Writer:
    def __init__(self, dice, folder):
        self.dice, self.folder, self.style = dice, folder, dice.choice(list(NAMES))
        self.words = (f"{word}{n or ''}" for n in itertools.count() for word in WORDS)
        self.heroine = next(HEROINES)
        self.owner = {}  # which chapter had this text
        self.out = Edition()
        self.first_id = dice.choice((1, 50, 900))
        self.gives_ids = dice.random() < 0.2
        self.broken = []  # chapters that the last edition has with an older text
        self.chapters = []
        for _ in range(dice.randint(1, 5)):
            self.add()

    def sentence(self):
        words = ["".join(self.dice.choices("abdeiklmnorstu", k=5)) for _ in range(9)]
        return " ".join([*words[:4], self.heroine, *words[4:]])

    def new_id(self):
        return max([self.first_id - 1, *(each.id or 0 for each in self.owner.values()), *(each.id or 0 for each in self.chapters)]) + 1

    # --- Edits

    def add(self):
        chapter = Chapter(next(self.words), [self.sentence() for _ in range(LINES)])
        if self.gives_ids:
            chapter.id = self.new_id()
        self.chapters.insert(self.dice.randint(0, len(self.chapters)), chapter)

    def take_out(self):
        if len(self.chapters) > 1:
            self.chapters.remove(self.dice.choice(self.chapters))

    def move(self):
        chapter = self.chapters.pop(self.dice.randrange(len(self.chapters)))
        self.chapters.insert(self.dice.randint(0, len(self.chapters)), chapter)

    def rename(self):
        self.dice.choice(self.chapters).word = next(self.words)

    def revise(self):
        """Most of what is out stays. A file that could not be packed is mended first."""
        chapter = self.dice.choice(self.chapters)
        if chapter in self.broken:
            return
        lines = list(self.out.texts.get(chapter, chapter.lines))
        for place in self.dice.sample(range(len(lines)), len(lines) // 3):
            lines[place] = self.sentence()
        chapter.lines = lines + [self.sentence() for _ in range(self.dice.choice((0, 0, 1, 9)))]

    def christen(self):
        """Somebody who is in every line gets another name."""
        before, self.heroine = self.heroine, next(HEROINES)
        for chapter in self.chapters:
            chapter.lines = [line.replace(before, self.heroine) for line in chapter.lines]

    def rewrite(self):
        """Nothing but its name or its place tells who it was."""
        chapter = self.dice.choice(self.chapters)
        chapter.lines = [self.sentence() for _ in range(LINES)]
        return f"rewrite {chapter}"

    def edit(self):
        edits = self.dice.choices((self.add, self.take_out, self.move, self.rename, self.revise, self.christen), (4, 2, 2, 2, 3, 1),
                                  k=self.dice.choice((1, 1, 2, 3, 4)))
        for each in edits:
            each()
        return " ".join(each.__name__ for each in edits)

    def tell_new_ones(self):
        """Where no name tells that a chapter is another one than that which went, its writer does."""
        gone = any(each not in self.chapters for each in self.out.chapters)
        for chapter in self.chapters:
            if gone and chapter not in self.out.chapters and not chapter.id and "words" not in self.style:
                chapter.id = self.new_id()

    # --- Files

    def save(self, slip=None):
        """Returns the chapters whose text can be packed."""
        files = self.folder / "chapters"
        shutil.rmtree(files, ignore_errors=True)
        files.mkdir(parents=True)
        entries, sound = [], []
        for number, chapter in enumerate(self.chapters, 1):
            name = NAMES[self.style](number, chapter.word)
            entries.append({**({"name": name} if name else {}), **({"chapterId": chapter.id} if chapter.id else {})})
            nodes = [{"k": str(key), "li": key, "t": "n", "ne": str(key + 1) if key < len(chapter.lines) else "end", "n": {"m": line}}
                     for key, line in enumerate(chapter.lines, 1)]
            text = json.dumps({"info": {"start": "1"}, "content": nodes})
            self.owner[tuple(chapter.lines)] = chapter
            (files / f"{number}.json").write_text(text)
            sound.append(chapter)
        record = json.dumps({"bookName": "Tale", "tickets": 1, "chapters": entries})
        if slip == "a wrong value":
            record = record.replace('"tickets": 1', self.dice.choice(('"tickets": "3"', '"tickets": -1', '"tickets": 1, "score": "9"')))
        elif slip == "a comma too many":
            record = record.replace("]", ",]")
        elif slip == "a broken chapter":
            broken = self.dice.randrange(len(self.chapters))
            file = files / f"{broken + 1}.json"
            file.write_text(file.read_text().replace('"li": 2', '"li" 2'))
            del sound[broken]
        (self.folder / "book.json").write_text(record)
        return sound


SLIPS = "a wrong value", "a comma too many", "a broken chapter"
WHOLE = SLIPS[:2]  # those that leave the edition as it was


class Edition:
    """Chapters with the texts that are out."""

    def __init__(self, chapters=(), texts=None):
        self.chapters, self.texts = list(chapters), texts or {}
        self.words = [each.word for each in chapters]

    def ahead(self, finished, known):
        """What is behind the last finished one, and what was there once and has moved."""
        last = max((place for place, each in enumerate(self.chapters, 1) if each in finished), default=0)
        return [each for place, each in enumerate(self.chapters, 1)
                if place > last or each in known and each not in finished]

    def later(self, chapter, finished, known):
        """What is ahead of those who begin this one, also when it comes or comes back only then."""
        place = self.chapters.index(chapter)
        return ([each for each in self.ahead(finished, known)
                 if self.chapters.index(each) > place or each not in self.texts] +
                [each for each in known if each not in self.chapters and each not in finished])


class Broken(Exception):
    """A promise."""


class Reader:
    def __init__(self, month, name):
        self.month, self.name = month, name
        self.finished, self.paid, self.begun = [], [], None
        self.ahead = {()}  # of the chapter that was begun last; while the packer is at work there may be several answers

    def __repr__(self):
        return self.name

    async def connect(self):
        self.app = await App(self.month.http, self.month.server.urls).login(self.name)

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
        possible = [*possible, *self.month.possible()]
        if not text:
            if all(None not in self.expected(edition) for edition in possible):
                raise Broken(f"{self} is told that all is read, and {self.expected(possible[-1])} is not")
            return
        chapter = self.month.writer.owner[text]
        here, lines = self.begun or (None, None)
        if not any(chapter in self.expected(edition) for edition in possible):
            raise Broken(f"{self} gets {chapter}, and not {self.expected(possible[-1])}, having finished {self.finished}")
        if chapter is here and text != lines:
            raise Broken(f"{self} has begun another text of {chapter}")
        if chapter is not here:
            self.ahead = {tuple(edition.later(chapter, self.finished, (*known, here) if here else known))
                          for edition in possible if chapter in edition.chapters for known in self.ahead}
        self.begun = chapter, text
        data = {"bookId": "tale", "chapterId": self.chapterId}
        if self.month.dice.random() < 0.5:
            await self.app.ask(1005, **data, rowNo="3", percentage=40)
        answer = await self.app.ask(1010, **data) if self.month.dice.random() < 0.6 else {"code": -1}
        if answer["code"] == 0:
            self.finished.append(chapter)
            self.begun = None
        else:
            saved = await self.app.ask(1005, **data, rowNo="5", percentage=60)
            if saved["code"]:  # it was taken out in this moment
                self.begun, self.ahead = None, {(*known, chapter) for known in self.ahead}

    def expected(self, edition):
        if self.begun and self.begun[0] in edition.chapters:
            return [self.begun[0]]
        return [next((each for each in edition.ahead(self.finished, known) if each in edition.texts), None)
                for known in self.ahead]

    async def open(self):
        """The lines of the chapter; none when all is read, and None when the edition has changed meanwhile."""
        details = await self.app.get(1003, bookId="tale")
        if details["isChapterComplete"] or not details["enterable"]:
            return ()
        self.app.take_pushes()
        if not details["purchased"]:
            await self.app.ask(1024, bookId="tale", chapterId=details["readChapterId"])
        has_paid = "1009" in self.app.take_pushes()
        game = await self.app.ask(1006, bookId="tale")
        if game["code"]:
            return None
        game, self.chapterId = game["data"], game["data"]["chapterId"]
        if game["rowNo"] == "end":  # what came next was taken out in this moment
            return ()
        if has_paid:
            if self.chapterId in self.paid:
                raise Broken(f"{self} pays for {self.chapterId} again")
            self.paid.append(self.chapterId)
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
        self.asked = collections.Counter()

    @property
    def is_out(self):
        """Whether readers have all that is written."""
        out, written = self.editions[-1], self.writer.chapters
        return out.words == [each.word for each in written] and out.texts == {each: tuple(each.lines) for each in written}

    def note(self, what):
        self.done.append(what)

    def possible(self):
        """While the packer is at work, both are."""
        return self.editions[-2:] if self.is_packing else self.editions[-1:]

    def start(self):
        self.server = Server("--data", self.folder / "data", "--content", self.folder / "content")

    async def publish(self, slip=None):
        writer, before = self.writer, self.editions[-1]
        writer.tell_new_ones()
        sound = writer.save(slip)
        texts = {each: tuple(each.lines) if each in sound else before.texts.get(each) for each in writer.chapters}
        after = Edition(writer.chapters, {each: text for each, text in texts.items() if text})
        if slip in WHOLE:
            after = before
        self.note(f"publish{f', with {slip}' if slip else ''}: {writer.chapters}")
        self.editions.append(after)
        self.is_packing = True
        packer = await asyncio.create_subprocess_exec(
            self.pack_program, "books", *(self.folder / each for each in ("content", "keys", "drawn", "shelf")),
            stdout=asyncio.subprocess.DEVNULL, stderr=asyncio.subprocess.PIPE)
        _, told = await packer.communicate()
        self.told = told.decode()
        question = re.search(r"which chapter is .*", self.told)
        if packer.returncode and not slip or question:
            if not question:
                raise Broken(f"The packer refuses a sound edition: {self.told}")
            self.done += re.findall("which chapter is .*", self.told)
            self.asked["asked"] += 1
            self.editions[-1] = before
        elif slip not in WHOLE:
            writer.broken = [each for each in writer.chapters if each not in sound]
        self.asked["editions"] += 1
        self.is_packing = False
        writer.out = self.editions[-1]
        return question

    def obey(self):
        """Writes what the packer asks for."""
        out = self.editions[-1].texts
        for number, answers in re.findall(r"which chapter is chapters/(\d+)\.json\? (.*)", self.told):
            chapter = self.writer.chapters[int(number) - 1]
            for word, who in re.findall(r'"chapterId": (\d+) if it is (.*?)(?:; |$)', answers):
                if "a new one" in who or chapter in out and out[chapter][0] in who:
                    chapter.id = int(word)
                    break
        self.note(f"as told: {self.writer.chapters}")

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
        is_rewritten = self.is_out and self.dice.random() < 0.15
        self.note(self.writer.rewrite() if is_rewritten else self.writer.edit())
        if self.dice.random() < 0.2:
            self.note("save without packing")
            self.writer.save(self.dice.choice((None, *SLIPS)))
            await self.read_a_little()
        if self.dice.random() < 0.2:
            self.note("start the server again")
            self.server.stop()
            self.start()
            await self.connect()
        slip = self.dice.choice(SLIPS) if self.dice.random() < 0.3 and not is_rewritten else None
        question, *_ = await asyncio.gather(self.publish(slip), *(self.read_while_packing(each) for each in self.readers))
        while question and self.dice.random() < 0.7:
            self.obey()
            question = await self.publish()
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
            return month.asked, f"Seed {seed}: {type(error).__name__}: {error}\n    " + "\n    ".join(month.done[-12:])
        return month.asked, None


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("pack", type=pathlib.Path, help="the program: build/release/pack")
    parser.add_argument("--months", type=int, default=8, help="240 is the full count")
    parser.add_argument("--editions", type=int, default=20, help="of each month")
    parser.add_argument("--seed", type=int, default=1, help="of the first month; each further one takes the next")
    parser.add_argument("--jobs", type=int, default=4, help="months side by side")
    options = parser.parse_args()
    asked, broken = collections.Counter(), 0
    with concurrent.futures.ProcessPoolExecutor(options.jobs) as pool:
        months = [pool.submit(play, options.pack, seed, options.editions)
                  for seed in range(options.seed, options.seed + options.months)]
        for month in concurrent.futures.as_completed(months):
            counts, fault = month.result()
            asked += counts
            if fault:
                broken += 1
                print(fault, flush=True)
    print(f"{options.months - broken} of {options.months} months held; {asked['editions']} editions, "
          f"{asked['asked']} with a question to the writer")
    return bool(broken)


if __name__ == "__main__":
    sys.exit(main())
