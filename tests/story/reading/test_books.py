"""The library's own books, read in the real app from the tap on Play to their ends."""
import json
import os
import random
import unittest

from world import LEAVE, MENU, NEXT_CHAPTER, RICH, ROOT, ReadingTest, enter

LANTERN = "lantern-quarter"
WARM = ["34 45 82 112", "15 48 71 111", "32 95"]
COLD = ["30 53 85 115", "18 46 80 116", "35 66"]
# The nodes that the writer's notes name for these picks in the first chapter.
WARM_WAY = "1-29 34-48 56-84 89-114 117-118 120-138"
FLEETING = ("123", "125", "128")  # of those, the messages after which a chat goes on by itself
# Other picks, and the lines of the first chapter that only they lead to.
OTHER_WAYS = {"30 49 85 115": "31 51 52 86 116", "32 53 87 115": "33 55 88 119"}


def nodes_of(book, chapter):
    return json.loads((ROOT / "books" / book / f"chapters/{chapter}.json").read_text())["content"]


def warm_lines():
    """The keys of the lines, choices and options on the warm way through the first chapter."""
    kinds = {node["k"]: node["t"] for node in nodes_of(LANTERN, 1)}
    spans = [map(int, span.split("-")) for span in WARM_WAY.split()]
    keys = [str(key) for first, last in spans for key in range(first, last + 1)]
    return [(key, kinds[key]) for key in keys if kinds[key] in ("n", "cd", "b", "bo")]


def read_through(book, picks):
    return RICH + enter(book) + NEXT_CHAPTER.join(f"read {each}\n" for each in picks) + "wait UIBookCompleted\n"


class Endings(ReadingTest):
    def reach(self, ending, picks):
        world = self.world().run("transcript read\n" + read_through(LANTERN, picks))
        self.assertEqual([each["endTag"] for each in world.received(1053)], [ending])
        self.assertEqual(world.saved()["place"][0][-1], 1)
        self.assertEqual(world.complaints(), [])
        return world

    def test_both_banks(self):
        world = self.reach("both_banks", WARM)
        first = [key for key, _ in warm_lines()]
        self.assertEqual([key for key, _, _ in world.transcript()][:len(first)], first)

    def test_one_name(self):
        self.reach("one_name", COLD)

    def test_seven_past(self):
        self.reach("seven_past", COLD[:2] + ["35 83 94"])


class ShortBooks(ReadingTest):
    def test_each_is_read_to_an_end(self):
        books = sorted(each.parent.name for each in (ROOT / "books").glob("*/chapters") if each.parent.name != LANTERN)
        steps = ""
        for book in books:
            chapters = range(1, len(list((ROOT / "books" / book).glob("chapters/*.json"))) + 1)
            picks = [" ".join(node["k"] for node in nodes_of(book, each) if node["t"] == "bo") for each in chapters]
            steps += read_through(book, picks) + LEAVE
        world = self.world().run(steps)
        self.assertEqual(world.ask("SELECT book FROM reading WHERE row = 'end' ORDER BY book"), [(each,) for each in books])
        self.assertEqual(world.complaints(), [])


class FirstChapter(ReadingTest):
    """However a reader gets through it, they have read, paid and saved what an undisturbed one has."""
    START, READ = "transcript read\n" + enter(LANTERN), f"read {WARM[0]}"

    def assert_undisturbed(self, world, transcript, read=READ):
        calm = self.world(f"calm {read}").run(self.START + read)
        self.assertEqual(transcript, calm.transcript())
        self.assertEqual(world.saved(), calm.saved())

    @staticmethod
    def stops(sample):
        """With EVERY_LINE=1 all lines and choices, which takes some minutes."""
        every = [key for key, kind in warm_lines() if kind != "bo" and key not in FLEETING]
        return every if os.environ.get("EVERY_LINE") else sample

    def assert_found_again(self, world, stops):
        for key in stops:
            with self.subTest(key):
                self.assertLess(difference(world.folder / f"left-{key}.png", world.folder / f"found-{key}.png"), 3.5)
                (left, left_places), (found, found_places) = (stage(world, f"{when}-{key}") for when in ("left", "found"))
                self.assertEqual(left, found)
                moved = [part for part, *places in zip(left, left_places, found_places)
                         if max(abs(a - b) for a, b in zip(*places)) > 6]
                self.assertEqual(moved, [])


def stage(world, name):
    """What was seen there, and the rectangles of it."""
    parts = [line.split("\t") for line in (world.folder / f"{name}.tsv").read_text().splitlines()]
    return [tuple(part[:2]) for part in parts], [tuple(map(int, part[2:])) for part in parts]


def difference(one, other):
    """Of two pictures, in steps of 0 to 255 on average: below the bar, and too small for rain and sparks to count."""
    from PIL import Image, ImageChops, ImageStat
    small = [Image.open(each).convert("RGB").resize((16, 36), Image.BOX).crop((0, 5, 16, 36)) for each in (one, other)]
    return sum(ImageStat.Stat(ImageChops.difference(*small)).mean) / 3


def joined_transcript(world, stops):
    return world.transcript() + sum((world.transcript(f"after-{key}") for key in stops), [])


def picture(name):
    return f"sleep 0.8\nshot {name}\nstage {name}\n"


class Leaving(FirstChapter):
    def leave_at(self, stops, read):
        steps = self.START
        for key in stops:
            steps += f"{read} until {key}\n{picture(f'left-{key}')}{MENU}transcript away\n{enter(LANTERN)}"
            steps += f"read until {key}\ntranscript after-{key}\n{picture(f'found-{key}')}"
        world = self.world(read).run(steps + read)
        self.assert_undisturbed(world, joined_transcript(world, stops), read)
        self.assert_found_again(world, stops)
        self.assertEqual(world.complaints(), [])

    def test_by_the_menu(self):
        self.leave_at(self.stops(["19", "29", "37", "44", "84", "106", "127", "135"]), self.READ)

    @unittest.skipUnless(os.environ.get("EVERY_LINE"), "only with EVERY_LINE=1")
    def test_on_the_other_ways(self):
        for picks, stops in OTHER_WAYS.items():
            self.leave_at(stops.split(), f"read {picks}")

    @unittest.skipUnless(os.environ.get("EVERY_LINE"), "only with EVERY_LINE=1")
    def test_at_a_message_that_does_not_wait_for_the_menu(self):
        steps = "".join(f"{self.READ} until {int(key) - 1}\nsleep 2\ntap 498 1000\nsleep 0.2\nswap {LANTERN}\n" for key in FLEETING)
        world = self.world().run(self.START + steps + self.READ)
        lines = world.transcript()
        self.assertEqual(tuple(line[0] for line, behind in zip(lines, lines[1:]) if line == behind), FLEETING)
        self.assert_undisturbed(world, list(dict.fromkeys(lines)))


class Killed(FirstChapter):
    def test_at_a_line(self):
        world, stops, steps = self.world(), self.stops(["37", "81", "114"]), self.START
        for key in stops:
            world.run_and_kill(f"{steps}{self.READ} until {key}\n{picture(f'left-{key}')}")
            steps = f"{enter(LANTERN)}read until {key}\ntranscript after-{key}\n{picture(f'found-{key}')}"
        world.run(steps + self.READ)
        self.assert_undisturbed(world, joined_transcript(world, stops))
        self.assert_found_again(world, stops)


class Drops(FirstChapter):
    def test_fifty_in_a_chapter(self):
        dice = random.Random(int(os.environ.get("SEED", 1)))
        keys, steps = [key for key, _ in warm_lines() if key not in FLEETING], self.START
        for count, key in enumerate(sorted(dice.sample(keys, 50), key=keys.index)):
            # At first the story goes on for seconds without a connection; later that would only cost time.
            steps += "show quick-retries\n" * (count == 15) + f"{self.READ} until {key}\nconnected\nserver drop\n"
        world = self.world().run(steps + self.READ + "\nwait UIChapterCompleted\n")
        self.assert_undisturbed(world, world.transcript())
        self.assertEqual(len(world.received(1030)), 4)
        self.assertGreaterEqual(world.log.count("try connect"), 45)  # two drops in one frame are one


class Impatience(ReadingTest):
    def test_a_touch_every_fifty_milliseconds(self):
        for chapter in 1, 2, 3:
            with self.subTest(chapter):
                self.rush_through(chapter)

    def rush_through(self, chapter):
        before = RICH + enter(LANTERN) + "".join(f"read {each}\n{NEXT_CHAPTER}" for each in COLD[:chapter - 1])
        end = "UIChapterReward"
        world = self.world(f"rushed-{chapter}").run(
            f"{before}transcript read\nwait UIFrameFront\nwait gone UIChapterCompleted\nshow impatience\nwait {end} 3000\n")
        taken = [key for key, speaker, _ in world.transcript() if speaker == ">"]
        calm = self.world(f"calm-{chapter}").run(f"{before}transcript read\nread {' '.join(taken)}\n")
        self.assertEqual([line[0] for line in world.transcript()], [line[0] for line in calm.transcript()])
        places = [[(each["chapterId"], each["rowNo"]) for each in side.received(1005)] for side in (world, calm)]
        self.assertEqual(*places)
        choices = [(each["chapterId"], each["rowNo"]) for each in world.received(1030)]
        self.assertEqual(len(choices), len(set(choices)))


if __name__ == "__main__":
    unittest.main()
