"""A book is published again while somebody reads it, as ./run --books does it."""
import json
import math
import os
import pathlib
import shutil
import struct
import subprocess
import sys
import unittest
import wave

sys.path.append(str(pathlib.Path(__file__).resolve().parents[1] / "stage"))
import rehearsal  # noqa: E402
from rehearsal import says  # noqa: E402
from test_rules import DOT, SmallBooks, add, call, chapter, choice, command, line, logic, option, value  # noqa: E402
from world import CLAIM, HOME, LEAVE, NEXT_CHAPTER, ROOT, enter  # noqa: E402

PACK = ROOT / "build" / os.environ.get("PRESET", "release") / "pack"


def with_units(text, *units):
    """Each is its first and last line, and what it brings."""
    download = [{"n": f"unit {lines}", "l": lines, "down": [{"t": kind, "n": name} for kind, name in needs]}
                for lines, needs in units]
    return json.dumps({**json.loads(text), "download": download})


class Editions(SmallBooks):
    def publish(self):
        """Packs the books as they are now. Returns the step that publishes them."""
        build, content = ROOT / "build", self.folder / f"edition-{len(list(self.folder.glob('edition-*')))}"
        packed = subprocess.run([PACK, "add", build / "content", content, build / "keys", build / "drawings",
                                 self.folder / "books"], capture_output=True, text=True)
        self.assertIn(packed.returncode, (0, 3), packed.stderr)
        return f"server publish {content}\n"

    def write_sounds(self, *names):
        for name in names:
            path = self.folder / f"books/tale/audio/{name}.wav"
            path.parent.mkdir(exist_ok=True)
            with wave.open(str(path), "wb") as sound:
                sound.setparams((1, 2, 8000, 0, "NONE", ""))
                sound.writeframes(b"".join(struct.pack("<h", int(9000 * math.sin(i / 5))) for i in range(16000)))


class DroppedPictures(Editions):
    def test_the_story_goes_on_without_them(self):
        self.write("tale", with_units(
            chapter(line("One"), line("Two"), command("game.down"), command("background.set", n="quay"), line("Three")),
            ([0, 1], []), ([2, 2], []), ([3, 9], [("background", "quay")])), files={"backgrounds/quay.svg": DOT})
        first, quay = self.publish(), self.folder / "books/tale/backgrounds/quay.svg"
        quay.unlink()
        second = self.publish()
        quay.write_text(DOT)
        cases = {"on the device": ("", f"sleep 5\n{LEAVE}{second}{enter('tale')}"),
                 "only listed": ("server http 503 quay\n", f"{second}server http off\n")}
        for name, (before, between) in cases.items():
            with self.subTest(name):
                world = self.world(name, self.folder / "books")
                world.run(f"transcript read\n{first}{before}{enter('tale')}read until 2\n{between}read\n")
                self.assertEqual(world.texts()[-1], "Three")

    def test_one_that_did_not_come_is_there_for_who_returns(self):
        self.write("tale", chapter(command("background.set", n="quay"), line("One"), line("Two")), files={"backgrounds/quay.svg": DOT})
        world = self.read(f"server http 404 background/quay 0\n{enter('tale')}read until 2\nstage before\nserver heal\n"
                          f"{LEAVE}{enter('tale')}read until 2\nstage behind\n")
        self.assertEqual(["quay" in (world.folder / f"{name}.tsv").read_text() for name in ("before", "behind")], [False, True])


class LateSound(Editions):
    def test_it_is_heard_as_soon_as_it_is_there(self):
        self.write("tale", with_units(
            chapter(command("bgm.set", n="waltz"), line("One"), command("game.down"), line("Two")),
            ([0, 2], [("audio", "audio")]), ([3, 9], [("audio", "audio")])))
        self.write_sounds("waltz")
        world = self.read(f"server http 404 tale/audio\n{enter('tale')}read until 2\nserver heal\nread until 4\nrecord heard\nsleep 1\n")
        with wave.open(str(world.folder / "heard.wav")) as heard:
            self.assertTrue(any(heard.readframes(heard.getnframes())))


class LatePictures(Editions):
    def test_they_are_seen_as_soon_as_they_are_there(self):
        rehearsal.write(self.folder / "books", "tale", rehearsal.place("canal_night"), says("mira", "One"),
                        command("game.down"), says("mira", "Two"))
        text, needs = self.folder / "books/tale/chapters/1.json", [("background", "canal_night"), ("character", "mira")]
        text.write_text(with_units(text.read_text(), ([0, 2], needs), ([3, 9], needs)))
        for missing, picture in ("background", "canal_night"), ("character", "Body_"):
            with self.subTest(missing):
                world = self.world(missing, self.folder / "books").run(
                    f"server http 404 {missing}/ 0\n{enter('tale')}read until 2\nstage before\nserver heal\n"
                    "read until 4\nsleep 1\nstage behind\n")
                self.assertEqual([picture in (world.folder / f"{name}.tsv").read_text() for name in ("before", "behind")],
                                 [False, True])

    def test_what_the_opening_lacked_comes_once_the_story_has_begun(self):
        world = self.world("cards").run(f"server http 404 atlas 0\n{enter('table-for-one-twice')}wait gone UILoadingBook 60\n"
                                        "server heal\nread until 14\nsleep 1\nstage cards\n")
        self.assertIn("spoon", (world.folder / "cards.tsv").read_text())


class NextChapter(Editions):
    INFO = {"characters": [{"name": "mira", "displayName": "Mira", "path": "mira", "type": "mira"}],
            "characterTypes": [{"name": "mira", "pos": [0.5, 0.4], "scale": [1, 1]}]}
    FIGURE = '<svg xmlns="http://www.w3.org/2000/svg" width="1000" height="1800"><rect x="300" width="400" height="900"/></svg>'
    COMMON = "tab = { isNew = false, coins = 0, today = 0, looks = 0 }\n" \
             "class Friend { constructor() { this.met = 1 } greet() { return 'Ada' } }\n" \
             "tab.friends = [Friend()]\nfunction greet() { return tab.friends[0].greet() }\n" \
             "function look() { tab.looks += 1 tab.today += 1 tab.friends[0].met += 1 }\n"

    def write_edition(self, common, info, hair, *sounds):
        layer = {"characterName": "mira", "order": 20}
        art = {"size": [1000, 1800],
               "bodies": [{"body": {**layer, "name": "base", "part": "Body"}, "faces": [{**layer, "name": "calm", "part": "Face", "body": "base"}]}],
               "partCollections": [{"name": "Hair", "parts": [{**layer, "name": each, "part": "Hair"} for each in hair]}]}
        layers = ["Body_base", "Face_base_calm", *(f"Part_Hair_{each}" for each in hair)]
        self.write("tale",
                   chapter(line("One", add("coins", 2)), logic(call("look")), command("bgm.set", n="waltz"), says("mira", "Hello")),
                   chapter(command("bgm.set", n="bell"), says("mira", "{0} {1} {2} {3}", value("coins"), value("looks"), value("today"), call("greet")),
                           choice("Well?", 4), option("Yes", price="cost"), line("New", pre=[call("isNew")], elne="end"),
                           script="second"),
                   files={"info.json": json.dumps(info), "scripts/common.txt": common, "scripts/second.txt": "tab.today = 0",
                          "characters/mira/art.json": json.dumps(art),
                          **{f"characters/mira/{each}.svg": self.FIGURE for each in layers}},
                   chapters=[{}, {"prices": {"4": 5}}], tickets=1)
        self.write_sounds(*sounds)
        return self.publish()

    def test_it_has_all_that_is_new_and_the_readers_values_also_behind_a_cache(self):
        first = self.write_edition(self.COMMON, self.INFO, [], "waltz")
        info = json.loads(json.dumps(self.INFO).replace("Mira", "Mirabel"))
        second = self.write_edition(self.COMMON.replace("0 }", "0, cost = 5 }").replace("false", "true") + "function isNew() { return tab.isNew }", info, ["bob"], "waltz", "bell")
        world = self.read(f"server cache\nwait UIMain 60\nserver bank freeDiamond 20\n{first}{enter('tale')}read\n"
                          f"{second}{NEXT_CHAPTER}read until 2\nstage seen\nread 4\n")
        self.assertEqual(world.transcript()[2:], [("2", "Mirabel", "2 1 0 Ada"), ("3", "", "Well?"), ("4", ">", "Yes"), ("5", "", "New")])
        for new in "Part_Hair_bob", "nameText\tMirabel":
            self.assertIn(new, (world.folder / "seen.tsv").read_text())
        self.assertEqual([each["diamond"] for each in world.received(1030)], [5])
        self.assertEqual(world.complaints(), [])

    def test_a_text_that_waits_for_its_mend_has_the_scripts_of_then(self):
        two = chapter(line("Two"), line("The door opens", pre=[call("hasKey")], elne="end"))
        common = "tab = { }\nfunction hasKey() { return true }"
        self.write("tale", chapter(line("One")), two, files={"scripts/common.txt": common})
        self.publish()
        (self.folder / "edition-0").rename(self.folder / "edition-1")  # in whose place the next one comes
        broken = two.replace("hasKey", "ownsKey") + "}"
        self.write("tale", chapter(line("One")), broken, files={"scripts/common.txt": common.replace("hasKey", "ownsKey")})
        world = self.read(f"{self.publish()}{enter('tale')}read\n{NEXT_CHAPTER}read\n")
        self.assertEqual(world.texts(), ["One", "Two", "The door opens"])


class ReaderBetweenChapters(Editions):
    def publish_chapters(self, *names):
        self.write("tale", *(chapter(line(each)) for each in names), tickets=1,
                   chapters=[{"name": each, "chapterId": len(each)} for each in names])
        return self.publish()

    def test_goes_on_with_what_comes_next_by_now(self):
        first = self.publish_chapters("I", "Three")
        longer = self.publish_chapters("I", "II", "Three")
        (self.folder / "books/tale/chapters/3.json").unlink()
        shorter = self.publish_chapters("I", "II")
        wait, tap = "wait UIChapterCompleted/btnContinue\n", "tap UIChapterCompleted/btnContinue\n"
        world = self.read(f"{first}{enter('tale')}read\n{CLAIM}{wait}{longer}{tap}read\n{CLAIM}{wait}{shorter}{tap}wait UIBookCompleted\n")
        self.assertEqual(world.texts(), ["I", "II"])
        self.assertEqual(world.received(1025), [])  # with which it would say that they have read on elsewhere


class BooksThatAreTakenOut(Editions):
    def test_nobody_is_asked_to_continue_them(self):
        """One while it is read, the other when it is tapped."""
        for book in "tale", "other":
            self.write(book, chapter(line("One"), line("Two")))
        both, none = self.publish(), self.folder / "none"
        (none / ".editions").mkdir(parents=True)
        self.read(f"show no-pop-ups\n{both}{enter('tale')}read until 1\n{LEAVE}{enter('other')}read until 1\nserver publish {none}\n"
                  f"server drop\n{HOME}show real-time\ntap UIMain/begun-book\nwait gone UIMain/begun-book\n")


class ChapterThatIsTakenOut(Editions):
    def test_whoever_chooses_in_it_or_ends_it_goes_on_with_the_next(self):
        one = chapter(choice("Which?", 2, 3), option("Free", ne="4"), option("Paid", price="price"), line("Two"))
        three = {"name": "Three", "chapterId": 2}
        self.write("tale", one, chapter(line("Three")), chapters=[{"name": "One", "chapterId": 1, "prices": {"3": 3}}, three])
        both = self.publish()
        (self.folder / "books/tale/chapters/2.json").unlink()
        self.write("tale", chapter(line("Three")), chapters=[three])
        second = self.publish()
        again = 'wait UIMessageBox 30\ntap "UIMessageBox/=Try again"\n'
        for name, place, act in (("free", 1, f"{second}tap StageMono/=Free\n"), ("paid", 1, f"{second}tap StageMono/=Paid\n"),
                                 ("end", 4, f"{second}read\n"), ("lost end", 4, f"server lose 1010\nread\n{second}{again}")):
            with self.subTest(name):
                world = self.world(name, self.folder / "books")
                world.run(f"wait UIMain 60\nserver bank freeDiamond 20\n{both}{enter('tale')}read 2 until {place}\n{act}"
                          "wait StageMono/=Three 30\n")
                self.assertEqual(world.received(1025), [{"bookId": "tale", "chapterId": "1"}])  # with which it says why


class RewrittenChapter(SmallBooks):
    def test_its_old_text_keeps_its_scripts_and_prices_and_the_next_chapter_has_todays(self):
        world = self.world(books=self.folder / "books")
        once_more = "wait UIConfirmChapterVersion\ntap UIConfirmChapterVersion/continueBtn\n"
        for edition, function, price, steps in (
                ("First", "isOld", 5, f"wait UIMain 60\nserver bank freeDiamond 20\n{enter('tale')}read until 2\n{LEAVE}"),
                ("Second", "isNew", 12, f"{enter('tale')}{once_more}read 4 until 5\n{LEAVE}"),
                ("Third", "isNewest", 13, f"{enter('tale')}{once_more}read\n{NEXT_CHAPTER}read\n")):
            self.write("tale",
                       chapter(line("One"), line("Two"), choice("Well?", 4), option("Yes", price="cost", pre=[call(function)]),
                               line(edition), line("{0}", call("edition")), script="own"),
                       chapter(line("Then {0}", call("edition"), pre=[call(function)], elne="end"), script="own"),
                       files={"scripts/common.txt": f"tab = {{ cost = {price} }}\nfunction {function}() {{ return true }}",
                              "scripts/own.txt": f"function edition() {{ return '{edition}' }}"},
                       chapters=[{"prices": {"4": price}}, {}])
            world.run(f"transcript {edition}\n{steps}")
        self.assertEqual(world.texts("Second"), ["Two", "Well?", "Yes", "First"])
        self.assertEqual(world.texts("Third"), ["First", "First", "Then Third"])
        self.assertEqual(world.ask("SELECT diamond FROM choices"), [(5,)])


class HalfUploaded(Editions):
    def write_edition(self, name):
        common = f"tab = {{ bag = [] }}\nfunction edition() {{ return '{name}' }}\n" \
                 "function pack() { tab.bag.add('rope') }\nfunction packed() { return toString(tab.bag.length()) }\n"
        self.write("tale", chapter(line("{0}", call("edition")), logic(call("pack"))),
                   chapter(line("{0} {1}", call("edition"), call("packed"))), files={"scripts/common.txt": common}, tickets=1)
        return self.publish()

    def test_new_chapters_wait_for_their_scripts_or_have_them_from_the_next_one_on(self):
        self.write_edition("old")
        whole = self.write_edition("new")
        half = self.folder / "half"
        shutil.copytree(self.folder / "edition-1", half)
        for scripts in half.glob("**/tale/book"):
            shutil.copy(self.folder / "edition-0" / scripts.relative_to(half), scripts)
        begun = f"transcript read\nserver publish {half}\n{enter('tale')}"
        cases = {"soon": (f"wait UILoadingBook\nsleep 3\n{whole}read\n", ["new"]),
                 "late": (f"read\n{whole}{NEXT_CHAPTER}read\n", ["old", "new 1"])}
        for name, (rest, texts) in cases.items():
            with self.subTest(name):
                self.assertEqual(self.world(name, self.folder / "books").run(begun + rest).texts(), texts)


if __name__ == "__main__":
    unittest.main()
