"""What a reader sees of a book's downloads while the content server fails."""
import json
import unittest

from world import HOME, LEAVE, PLAY, RICH, ROOT, ReadingTest, enter

LANTERN = "lantern-quarter"
READ = "read 34 45 82 112"
BOX = "wait UIMessageBox 150\n"
RETRY, GIVE_UP = "tap UIMessageBox/btn_confirm[1]\n", "tap UIMessageBox/btn_cancel[0]\n"


def enter_with(fault):
    return f"open {LANTERN}\nserver {fault}\n{PLAY}"


class Downloads(ReadingTest):
    def read(self, steps):
        """No file may be in place on the device that is not the server's, byte for byte."""
        world = self.world().run(RICH + steps)
        published = next((ROOT / "build/content").glob(f"android/*/bookdata/{LANTERN}"))
        for folder, source in ((f"bookdata/{LANTERN}", published), ("_temp_sercet2", ROOT / "build/content/chapters")):
            cache = world.folder / "data/files" / folder
            for file in cache.rglob("*"):
                if file.is_file():
                    self.assertTrue(file.read_bytes() == (source / file.relative_to(cache)).read_bytes(), file)
        return world

    def assert_read_to_the_end(self, world):
        self.assertEqual(len(world.received(1010)), 1)
        cache = world.folder / "data/files/bookdata" / LANTERN
        for name in ("audio", "background/ferry_fog", "character/serrat", "atlas/imageselect"):
            self.assertTrue((cache / name).exists(), name)


class SecondEntry(Downloads):
    def test_it_asks_only_for_the_list_of_hashes(self):
        self.read(f"{enter(LANTERN)}{READ} until 100\n{LEAVE}")
        world = self.read(f"{enter(LANTERN)}{READ} until 104\nsleep 5\n")
        paths = [each["path"] for each in json.loads((world.folder / "received.files.json").read_text())]
        self.assertEqual([each.split("/")[-1] for each in paths if "/bookdata/" in each or "/chapters/" in each],
                         ["info.xml"])


class Opening(Downloads):
    def test_each_file_that_does_not_come_gives_a_box_and_comes_later(self):
        faults = ["http 404 chapters/", "http page chapters/", "cut 300", "http 404 info.xml", "http page info.xml",
                  f"http 404 {LANTERN}/book", f"http page {LANTERN}/book"]
        steps = enter_with(faults[0]) + BOX + GIVE_UP + HOME + enter_with(faults[1]) + BOX
        for fault in faults[2:]:
            # In one command: the app goes on trying, and would get the file between two.
            steps += f'server "heal\\n{fault}"\n{RETRY}wait gone UIMessageBox\n{BOX}expect UILoadingBook on\n'
        world = self.read(steps + f"server heal\n{RETRY}{READ}\nwait UIChapterReward\n")
        self.assert_read_to_the_end(world)


class BadLine(Downloads):
    def test_what_breaks_off_goes_on(self):
        world = self.read(f"{enter_with('cut 100000')}{READ}\nwait UIChapterReward\n")
        self.assert_read_to_the_end(world)

    def test_a_slow_line(self):
        world = self.read(f"{enter_with('slow 400000')}{READ}\nwait UIChapterReward\n")
        self.assert_read_to_the_end(world)


class WhileReading(Downloads):
    # The story comes to the ferry's section after this line.
    UNTIL_FERRY = f"{READ} until 39\nsleep 4\ntap 498 900\n"

    def test_a_broken_file_holds_nobody_up(self):
        world = self.read(f"{enter_with('http page ferry_fog')}{READ}\nwait UIChapterReward\n")
        self.assertEqual(len(world.received(1010)), 1)
        self.assertFalse(list(world.folder.rglob("files/**/ferry_fog")))

    def test_a_server_in_trouble_over_one_file_is_not_waited_for_for_good(self):
        world = self.read(f"{enter_with('http 500 ferry_fog')}{self.UNTIL_FERRY}{BOX}wait gone UIMessageBox 300\n"
                          f"{READ}\nwait UIChapterReward\n")
        self.assertEqual(len(world.received(1010)), 1)

    def test_a_login_page_is_waited_out(self):
        to_ferry = self.UNTIL_FERRY.replace("tap", "server http page\ntap")
        world = self.read(f"{enter_with('http 403 ferry_fog')}{to_ferry}{BOX}sleep 60\nserver heal\n"
                          f"wait gone UIMessageBox\n{READ}\nwait UIChapterReward\n")
        self.assert_read_to_the_end(world)


if __name__ == "__main__":
    unittest.main()
