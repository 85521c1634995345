#!/usr/bin/python3
"""What writers are told of slips that only show while a story runs, and what they are not."""
import json
import os
import pathlib
import re
import subprocess
import tempfile
import time
import unittest

from test_books import PACK

STORY = {
    "book.json": '{"chapters": [{}, {}]}',
    "info.json": '{"characters": [{"name": "Ann", "displayName": "Ann"}]}',
    "audio/rain.ogg": "",
    "scripts/common.txt": "tab = { brave = 0, coins = 2, tone = 'dry', list = [1] }\nfunction isBrave() { return toNumber(tab.brave) > 0 }",
    "scripts/mine.txt": "tab.late = 1",
    "chapters/1.json": """{"info": {"script": ["common", "mine"], "start": "1"}, "content": [
{"k": "1", "li": 1, "t": "l", "ne": "2", "l": [{"n": "+=", "p": ["brave", 1]}, {"n": "=", "p": ["late", 2]}]},
{"k": "2", "li": 2, "t": "cmd", "ne": "end", "cmd": {"m": "bgm", "a": "set", "p": {"n": "rain"}}}]}""",
    "chapters/2.json": """{"info": {"script": ["common"], "start": "1"}, "content": [
{"k": "1", "li": 1, "t": "cd", "ne": "2", "cd": {"m": "{0}", "c": {"n": "Ann", "f": ""}}, "l": [{"n": "late", "p": [], "o": true}]},
{"k": "2", "li": 2, "t": "cmd", "ne": "end", "cmd": {"m": "open", "a": "letter", "p": {"c": ["Dear you"]}}}]}"""}
FUNCTION = ("scripts/common.txt", "\n", "\nfunction f() {{ {} }}\n")
LAST = '"ne": "end", "cmd": {"m": "bgm", "a": "set", "p": {"n": "rain"'
DOWNLOAD = ("chapters/1.json", '"content"', '"download": [{{"n": "a", "l": [0, 9], "down": [{}]}}], "content"')


def within(place, text):
    return (*place[:2], place[2].format(text))


MISTAKES = {
    within(FUNCTION, "return tab.brave > 0"): 'common.txt: line 2: "tab.brave" is a text once a chapter has changed it: write toNumber(tab.brave)',
    within(FUNCTION, "return tab.brave + 1"): 'line 2: "tab.brave" is a text',
    within(FUNCTION, "if (tab.brave == 1) { return 3 }"): 'line 2: "tab.brave" is a text',
    within(FUNCTION, "tab.brave -= 1"): 'line 2: "tab.brave" is a text',
    within(FUNCTION, "return tab[brave] >= 2"): 'line 2: "tab[…]" is a text',
    within(FUNCTION, "return toNumber(tab.brvae) > 0"): 'line 2: nothing gives "tab.brvae" a value',
    ("scripts/common.txt", "\n", "\ntab = { more = 0 }\n"): 'line 2: this new "tab" wipes the one of line 1',
    ("chapters/1.json", '["brave", 1]', '["tone", 1]'): '1.json: line 2: "+=" only counts, and leaves "tone" empty',
    ("chapters/1.json", '["brave", 1]', '["list", 1]'): 'line 2: "list" keeps its value',
    ("chapters/1.json", '"cmd": {', '"l": [{"n": "+=", "p": ["brave", 1]}], "cmd": {'): 'line 3: "l" never runs in a command',
    ("chapters/2.json", "Dear you", "Dear {Ann}"): '2.json: line 3: "{Ann}" is shown as it stands',
    ("chapters/2.json", "Dear you", r"Dear \ud83c"): r'line 3: \ud83c is half a sign',
    ("info.json", '"Ann"}', r'"Ann\udf0a"}'): r'info.json: line 1: \udf0a is half a sign',
    within(DOWNLOAD, ""): '"download" does not bring the sounds, so "rain" is not heard',
    ("chapters/1.json", '"+=", "p": ["brave", 1]', '"soundPlay", "p": ["rian"]'): 'line 2: audio/ has no sound "rian"',
    ("chapters/1.json", LAST, '"ne": "9", "cmd": {"m": "game", "a": "endTag", "p": {"n": "rain"'): 'line 3: "ne" leads to the node "9"',
    ("chapters/1.json", LAST, '"ne": "end", "cmd": {"m": "game", "a": "jumpChapter", "p": {"gameJumpChapterCi": 3'):
        'line 3: "gameJumpChapterCi" leads to the chapter "3", and there is none',
}
SOUND = [
    ("book.json", "", ""),
    within(FUNCTION, "return tab.coins > 1"),  # no chapter changes them
    within(FUNCTION, "return 'Brave: ' + tab.brave"),
    within(FUNCTION, "tab.brave = toNumber(tab.brave) return tab.brave > 1"),
    within(FUNCTION, "return tab.containsKey('late') && tab.late == tab.length()"),
    within(FUNCTION, "each(tab) return tab.made } function each(all) { all['ma' + 'de'] = 1"),
    within(DOWNLOAD, '{"t": "atlas", "n": "headicon"}, {"t": "audio", "n": "audio"}'),
    ("chapters/2.json", "Dear you", r"\ud83c\udf0a \\ud83c"),
    ("chapters/1.json", LAST, '"ne": "9", "cmd": {"m": "game", "a": "jumpKey", "p": {"key": "1"'),
    ("chapters/1.json", LAST, '"ne": "end", "cmd": {"m": "game", "a": "jumpChapter", "p": {"gameJumpChapterCi": "1"'),
    ("chapters/2.json", '"letter", "p": {"c": ["Dear you"]}', '"phoneMail", "p": {"openPhoneMailMsg": "Dear {Ann}"}'),
    # What cannot be read is one fault, and not one for each name that it would have given.
    ("chapters/1.json", "},\n", "}\n"),
    ("info.json", "}]", "}"),
    ("scripts/common.txt", "{ return", "return"),
]


class Proofreading(unittest.TestCase):
    def pack(self, slips, *options):
        """What is told of each book, by its number."""
        folder = pathlib.Path(self.enterContext(tempfile.TemporaryDirectory()))
        for number, (name, old, new) in enumerate(slips):
            self.assertIn(old, STORY[name])
            for each, text in {**STORY, name: STORY[name].replace(old, new, 1)}.items():
                path = folder / "shelf" / str(number) / each
                path.parent.mkdir(parents=True, exist_ok=True)
                path.write_text(text)
        packed = subprocess.run([PACK, "books", *options, *(folder / each for each in ("content", "keys", "drawn", "shelf"))],
                                capture_output=True, text=True)
        self.assertIn(packed.returncode, (0, 3), packed.stderr)
        return [re.findall(f"Mistake: .*/shelf/{number}/(.*)", packed.stderr) for number in range(len(slips))]

    def test_a_slip_that_only_shows_in_the_story_is_told(self):
        for (slip, expected), told in zip(MISTAKES.items(), self.pack(MISTAKES), strict=True):
            with self.subTest(slip):
                self.assertIn(expected, "\n".join(told))

    def test_what_is_no_slip_is_left_alone(self):
        for slip, told in zip(SOUND, self.pack(SOUND), strict=True):
            with self.subTest(slip):
                self.assertEqual([each for each in told if "scripts/common.txt: common Line" not in each], [])

    def test_a_paid_choice_with_a_new_key_is_told_until_it_has_its_own_again(self):
        folder = pathlib.Path(self.enterContext(tempfile.TemporaryDirectory()))
        chapter = folder / "shelf/tale/chapters/1.json"
        chapter.parent.mkdir(parents=True)

        def pack(lantern, boat, coat, end, time, needs):
            (folder / "shelf/tale/book.json").write_text(json.dumps({"chapters": [{"prices": {lantern: 5, f"{coat}/red": 7}}]}))
            chapter.write_text(json.dumps({"info": {"start": "1"}, "download": [{"n": each, "l": [0, 9], "down": []} for each in needs], "content": [
                {"k": "1", "li": 1, "t": "b", "ne": "9", "b": {"m": "Which?", "bo": [lantern, boat]}},
                {"k": lantern, "li": 2, "t": "bo", "ne": coat, "bo": {"m": "The lantern", "p": "5"}},
                {"k": boat, "li": 3, "t": "bo", "ne": coat, "bo": {"m": "The boat"}},
                {"k": coat, "li": 4, "t": "cmd", "ne": "9", "cmd": {"m": "character", "a": "dress.select", "p": {
                    "n": "Ann", "style": "tea", "dressSelectPart": "clothes", "dressSelectValue": [{"n": "red", "cost": "7"}, {"n": "blue"}]}}},
                {"k": "9", "li": 9, "t": "n", "ne": "end", "n": {"m": end}}]}))
            os.utime(chapter, (time, time))
            packed = subprocess.run([PACK, "books", *(folder / each for each in ("content", "keys", "drawn", "shelf"))],
                                    capture_output=True, text=True)
            return re.findall(r'"(\S+)" had the key "(\S+)"', packed.stderr)

        begin, hour, year = time.time(), 3600, 365 * 86400
        moved, moved_back = [("3", "2"), ("5/red", "4/red")], [("2", "3"), ("4/red", "5/red")]
        for keys, end, age, needs, told in (
                ("325", "Soon", 3 * year, [], []), ("234", "The end", 2 * year, [], moved_back),
                ("234", "The end", 5 * hour, ["new"], []), ("234", "The end", 4 * hour, ["new"], []),  # the same text
                ("325", "The end", 3 * hour, ["new"], moved), ("325", "The end.", 2 * hour, ["new"], moved),
                ("234", "The end", hour, ["new"], []), ("234", "The end", 0, ["new"], [])):
            with self.subTest(keys=keys, end=end, age=age):
                self.assertEqual(pack(*keys, end, begin - age, needs), told)

    def test_an_option_that_the_packer_does_not_have_is_no_folder(self):
        told = subprocess.run([PACK, "books", "--comon", "a", "b", "c", "d", "e"], capture_output=True, text=True)
        self.assertEqual(told.returncode, 2)
        self.assertIn('There is no option "--comon"', told.stderr)
