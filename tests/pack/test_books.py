#!/usr/bin/python3
"""Book folders as the packer publishes them: test_books.py PACK"""
import json
import pathlib
import shutil
import subprocess
import sys
import tempfile
import unittest

PACK = sys.argv.pop(1)
SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="60" height="80"><rect x="{}" width="40" height="80"/></svg>'
PLACE = SVG.format(0).replace('"40"', '"60"')
BOOK = {
    "book.json": '{"bookId": "Tide", "bgm": "waves"}',
    "info.json": json.dumps({"characters": [{"name": "Ann", "path": "Ann"}]}),
    "chapters/1.json": '{"content": []}', "chapters/2.json": '{"content": [1]}', "scripts/common.txt": "no script {",
    "backgrounds/Pier.svg": PLACE, "characters/Ann/art.json": "{}", "characters/Ann/Body_base.svg": SVG.format(10),
    "audio/waves.ogg": "waves", "pictures/cover.svg": PLACE, "pictures/character-ann.svg": SVG.format(10)}


class Packing(unittest.TestCase):
    def setUp(self):
        self.folder = pathlib.Path(self.enterContext(tempfile.TemporaryDirectory()))
        self.content = self.folder / "content"
        self.write("tide", BOOK)

    def write(self, book, files):
        for name, text in files.items():
            path = self.folder / "shelf" / book / name
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_text(text)

    def pack(self, status=0):
        """Returns when each published file was written, by its name."""
        ended = subprocess.run([PACK, "books", *(self.folder / each for each in ("content", "keys", "drawn", "shelf"))],
                               capture_output=True, text=True)
        self.assertEqual(ended.returncode, status, ended.stderr)
        self.told = ended.stderr
        return {str(path.relative_to(self.content)): path.stat().st_mtime_ns for path in self.content.rglob("*")
                if path.is_file() and not path.name.startswith(".")}

    def test_every_file_lies_where_the_app_and_the_preview_ask_for_it(self):
        files, data = self.pack(), "android/BOOK_10017/bookdata/tide/"
        wanted = [data + name for name in ("info.xml", "book", "audio", "atlas/headicon", "background/pier", "character/ann")]
        wanted += ["preview/tide/" + name for name in ("book", "background/Pier.jpg", "character/ann.ab",
                                                       "character/textures/Ann/Body_base.png")]
        wanted += ["audio/cover/waves", "covers/Tide.jpg", "android/picture/icon/icon_Tide",
                   "android/picture/character/character_Tide-ann"]
        self.assertEqual([name for name in wanted if name not in files], [])
        self.assertEqual(json.loads((self.content / "preview/bookinfo.txt").read_text()), {"booklist": {"tide": {}}})
        self.assertEqual((self.content / "preview/tide/background/Pier.jpg").read_bytes()[:2], b"\xff\xd8")
        layer = (self.content / "preview/tide/character/textures/Ann/Body_base.png").read_bytes()
        self.assertLess(int.from_bytes(layer[16:20], "big"), 50)  # its width: trimmed

    def test_only_what_changed_is_written_and_only_a_changed_chapter_has_a_new_version(self):
        first = self.pack()
        self.write("tide", BOOK)
        self.assertEqual(self.pack(), first)
        self.write("tide", {"chapters/2.json": '{"content": [2]}'})
        second = self.pack()
        (new,) = [name for name in second if second[name] != first.get(name)]
        (old,) = [name for name in first if name.startswith("chapters/tide_2_")]
        self.assertIn(old, second)  # for readers who have begun it
        self.assertNotEqual(new.split("_")[3], old.split("_")[3])
        self.assertGreater(int(new.split("_")[4]), int(old.split("_")[4]))

        shutil.rmtree(self.folder / "shelf/tide")
        self.assertEqual([name for name in self.pack() if "tide" in name.lower()], [])

    def test_what_cannot_be_packed_is_named_each_time_and_the_rest_goes_on(self):
        self.write("torn", {**BOOK, "book.json": "{}", "chapters/1.json": '{\n"content": ]', "backgrounds/Pier.svg": "<svg"})
        self.write("blank", {"book.json": "{"})
        self.write("sly", {"book.json": '{"bookId": "../up"}'})
        for _ in range(2):
            files = self.pack(status=3)
            for told in (r"torn/chapters/1.json: .*line 2", "torn/backgrounds/Pier.svg: ", "blank/book.json: ",
                         "sly/book.json: "):
                self.assertRegex(self.told, told)
        chapters = sorted(name.split("_0_")[0] for name in files if name.startswith("chapters/"))
        self.assertEqual(chapters, ["chapters/tide_1", "chapters/tide_2", "chapters/torn_2"])


unittest.main()
