"""What ./run promises a writer: the book of docs/books.md, and worlds that keep apart."""
import json
import re
import unittest

from world import CLAIM, LEAVE, ROOT, ReadingTest


class Writer(ReadingTest):
    def test_the_book_of_the_manual_is_read_as_it_says(self):
        manual = (ROOT / "docs/books.md").read_text()
        for name, text in re.findall(r"^`(shelf/[^`]+)`.*?```\w*\n(.*?)```", manual, re.S | re.M):
            (self.folder / name).parent.mkdir(parents=True, exist_ok=True)
            (self.folder / name).write_text(text)
        steps = re.search(r"```\n(wait .*?)```", manual, re.S)[1]
        steps += f"{CLAIM}wait UIBookCompleted\n{LEAVE}open night-bus\npictures\nwait UIBookCover/txt_completed \"To be continued\"\n"
        world = self.world(books=self.folder / "shelf").run(steps)
        self.assertEqual(world.texts("night")[3:], [
            "Step out", "The grass is warm, as if somebody had just got up.",
            "Far off, a second bus switches on its lights.", "Brave things done tonight: 1.", "The night is young."])

    def test_a_data_folder_has_one_reader_and_one_program_at_a_time(self):
        def device(world):
            return json.loads((world.folder / "data/settings.json").read_text())["deviceId"]

        home, other = self.world("home"), self.world("other")
        app = home.start("wait UIMain 60\nreceived received\nstay\n")
        self.addCleanup(app.wait)
        self.addCleanup(app.kill)
        other.run("wait UIMain 60")
        home.wait_for(app, "received.connections.json")
        reader = device(home)
        self.assertNotEqual(device(other), reader)
        self.assertRaisesRegex(AssertionError, "running already", home.run, "sleep 0.1")
        self.assertIsNone(app.poll())

        app.kill()
        app.wait()
        self.assertEqual(device(home.run("wait UIMain 60")), reader)
        self.assertEqual(home.ask("SELECT id FROM devices"), [(reader,)])


if __name__ == "__main__":
    unittest.main()
