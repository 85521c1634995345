#!/usr/bin/python3
"""Book folders as the packer publishes them."""
import base64
import contextlib
import gzip
import hashlib
import json
import os
import pathlib
import re
import resource
import shutil
import signal
import struct
import subprocess
import tempfile
import unittest
import zlib

ROOT = pathlib.Path(__file__).resolve().parents[2]
PACK = ROOT / "build" / os.environ.get("PRESET", "release") / "pack"
SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="60" height="80"><rect x="{}" width="40" height="80"/></svg>'
PLACE = SVG.format(0).replace('"40"', '"60"')


def wave(samples, size=None):
    """A sound, of this size if its header is believed."""
    size = size or len(samples)
    return struct.pack("<4sI4s4sIHHIIHH4sI", b"RIFF", 36 + size, b"WAVE", b"fmt ", 16, 1, 1, 8000, 8000, 1, 8, b"data", size) + samples


def png(rows, held=None, size=None):
    """A picture in grey, of this size if its header is believed, and as a camera that was held so writes it."""
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    head = struct.pack(">IIBBBBB", *(size or (len(rows[0]), len(rows))), 8, 0, 0, 0, 0)
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", head) + (chunk(b"eXIf", exif(held)) if held else b"")
            + chunk(b"IDAT", zlib.compress(b"".join(b"\0" + bytes(row) for row in rows))) + chunk(b"IEND", b""))


def exif(held, order="<"):
    return struct.pack(order + "2sHIHHHIHHI", b"II" if order == "<" else b"MM", 42, 8, 1, 0x112, 3, 1, held, 0, 0)


def within(picture):
    """A drawing with this picture, in lines as drawing programs write them, and of a kind that there is not."""
    lines = base64.encodebytes(picture).decode().replace("\n", "&#10;")
    return PLACE.replace("</svg>", f'<image width="60" height="80" href="data:image/jpg;base64,{lines}"/></svg>')


WAVE = wave(b"waves" * 9)
BOOK = {
    "book.json": '{"bookId": "Tide", "bgm": "waves"}',
    "info.json": json.dumps({"characters": [{"name": "Ann", "path": "Ann"}]}),
    "chapters/1.json": '{"content": []}', "chapters/2.json": '{"content": [1]}', "scripts/common.txt": "tab = { }", "scripts/mine.txt": "// none",
    "backgrounds/Pier.svg": PLACE, "characters/Ann/art.json": "{}", "characters/Ann/Body_base.svg": SVG.format(10),
    "audio/waves.ogg": WAVE, "pictures/cover.svg": PLACE, "pictures/character-ann.svg": SVG.format(10)}

CHAPTER = """{"info": {"script": ["common", "mine"], "start": "1"}, "content": [
{"k": "1", "li": 1, "t": "b", "ne": "2", "b": {"m": "Well?", "bo": ["2", "3"]}},
{"k": "2", "li": 2, "t": "bo", "ne": "4", "bo": {"m": "Yes"}, "l": [{"n": "=", "p": ["said", 1]}]},
{"k": "3", "li": 3, "t": "bo", "ne": "4", "bo": {"m": "No"}},
{"k": "4", "li": 4, "t": "cd", "ne": "5", "elne": "end", "pre": [{"n": "agreed", "p": []}], "cd": {"m": "{0}!", "c": {"n": "Ann", "f": "glad"}}, "l": [{"n": "said", "p": [], "o": true}]},
{"k": "5", "li": 5, "t": "cmd", "ne": "end", "cmd": {"m": "background", "a": "set", "p": {"n": "Pier"}}}]}"""
DRESSING = """{"info": {"start": "1"}, "content": [{"k": "1", "li": 1, "t": "cmd", "ne": "end", "cmd": {"m": "character",
"a": "dress.select", "p": {"n": "Ann", "style": "tea", "dressSelectPart": "clothes", "dressSelectValue": [{"n": "coat"}]}}}]}"""
MISTAKES = {  # what is written in place of what, and what the writer is told
    ('"ne": "5"', '"ne": "50"'): 'line 5: "ne" leads to the node "50"',
    ('"elne": "end", ', ""): 'line 5: "elne" is missing',
    ('"bo": ["2", "3"]', '"bo": ["2", "4"]'): 'line 2: the node "4" is no option',
    ('"bo": ["2", "3"]', '"dt": "20s", "bo": ["2", "3"]'): 'line 2: "20s" is no time limit',
    ('"bo": ["2", "3"]', '"dt": "said", "di": "3", "bo": ["2", "3"]'): 'line 2: "di" is "3", and no option has that place: it may be 1 to 2',
    ('"k": "3"', '"k": "2"'): 'line 4: the key "2" belongs to the node of line 3',
    ('"start": "1"', '"start": "one"'): 'chapters/1.json: "start"',
    ('"m": "Yes"', '"m": "Yes", "p": "5"'): 'line 3: "2" costs 5 diamonds here and 0 in the "prices" of its entry',
    ("{0}!", "{1}!"): "line 5: the braces in its text cannot be filled",
    ('"t": "cd"', '"t": "dc"'): 'line 5: "t" is "dc"',
    ('"li": 5', '"li": 3'): 'line 6: "li" must rise',
    ('["said", 1]', '["siad", 1]'): 'line 3: the scripts have no variable "siad"',
    ('"n": "agreed"', '"n": "argeed"'): 'line 5: the scripts have no function "argeed"',
    ('"n": "agreed", "p": []', '"n": "said", "p": [], "o": true'): "line 5: the condition never holds",
    ('"n": "agreed"', '"n": "said"'): 'line 5: the condition never holds: "said" is no function',
    (', "o": true', ""): 'line 5: "said" is a variable and no function: for its value, add "o": true',
    ('"n": "said", "p": [], "o"', '"n": "agreed", "p": [], "o"'): 'line 5: "agreed" is a function, so the reader sees its name',
    ('"pre"', '"per"'): 'line 5: a node has no "per"; it may have k li d t ne elne pre',
    ('{"m": "Yes"}', "{}"): 'line 3: "m", its text, is missing',
    ('"n": "Ann"', '"n": "Anna"'): 'line 5: info.json has no character "Anna"',
    ('"f": "glad"', '"f": "gald"'): 'line 5: "Ann" has no face "gald"; it may be glad',
    ('"a": "set"', '"a": "sett"'): 'line 6: there is no command "background.sett"',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "character.part", "a": "set", "p": {"n": "Ann", "part": "clothes", "value": "coat"'):
        'line 6: "m" of "character.part.set" must be "character"',
    ('"m": "background", "a": "set", "p": {', '"m": "game", "a": "jumpKey", "p": {"key": "6", '): 'line 6: it jumps to the node "6"',
    ('"n": "Pier"', '"n": "pier"'): 'line 6: backgrounds/ has no picture "pier"',
    ('"ne": "2", "b": {"m": "Well?", "bo": ["2", "3"]}},\n{', '"b": {"m": "Well?", "bo": ["2"]}},\n{"pre": [{"n": "agreed", "p": []}], '):
        'line 2: "ne" is missing, so the chapter ends here when the condition of every option fails',
    ('"m": "background", "a": "set", "p": {', '"m": "stage", "a": "phone", "p": {"stagePhoneT": "SMS", '): 'line 6: "stagePhoneT" is "SMS"',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "effect", "a": "weather", "p": {"n": "rian"'): 'line 6: there is no weather "rian"',
    ('"m": "background", "a": "set", "p": {"n": "Pier"',
     '"m": "effect", "a": "act.colorShake", "p": {"effectActColorShakeBeginColor": "Red", "effectActColorShakeTargetColor": "rde"'):
        'line 6: "rde" is no colour',
    ('"n": "Pier"', '"n": "#C4"'): 'line 6: "#C4" is no colour',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "open", "a": "letter", "p": {"m": ["Dear Ann"]'):
        'line 6: "open.letter" has no "m"; it may have c',
    ('"m": "background", "a": "set", "p": {', '"m": "open", "a": "anim", "p": {"openAnimType": "icon", "openAnimNamepath": "key&7"}, "x": {'):
        'line 6: atlases/uisigniconatlas has no picture "key"',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "open", "a": "eliminate", "p": {"op": true, "paths": ["Ann, his aunt|Bo"]'):
        'line 6: "Ann, his aunt|Bo" becomes two',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "character", "a": "part.set", "p": {"n": "Ann", "part": "clothes", "value": "dress_red"'):
        'line 6: "dress_red" puts on what the reader has chosen in the "style" "red", and no chapter offers that for the clothes of "Ann": '
        'write dress_tea, or call a picture by a name without "dress_"',
    ('{"n": "Pier"', '{"n": "Pier\u200b"'): 'backgrounds/ has no picture "Pier<U+200B, unseen>"',
    ('"m": "Yes"', '"m": "Yes", "p": "four"'): 'line 3: "four" is no price',
    ('[{"n": "agreed", "p": []}]', '{"n": "agreed", "p": []}'): 'line 5: "pre" must be a list, between [ and ]',
    ('"t": "cmd", "ne": "end", "cmd": {"m": "background", "a": "set", "p": {"n": "Pier"}}', '"t": "l", "ne": "end", "l": {"n": "=", "p": []}'):
        'line 6: "l" must be a list, between [ and ]',
    ('"m": "Yes"', '"m": ["Yes"]'): 'line 3: "m" must be a text or a number',
    ('"c": {"n": "Ann", "f": "glad"}', '"c": "Ann"'): 'line 5: "c" holds "Ann", where an object belongs',
    ('"p": {"n": "Pier"}', '"p": "Pier"'): 'line 6: "p" of "background.set" must be an object',
    ('"content": [', '"content": ["Hello", '): '"content" holds "Hello", where an object belongs',
    ('"n": "agreed", "p": []', '"n": "agreed", "p": [0.5]'): 'line 5: 0.5 does not reach "agreed"',
    ('"li": 3, "t": "bo", "ne": "4"', '"li": 3, "t": "bo", "ne": "2"'): 'line 4: "ne" leads to the option "2", which the reader did not choose',
    ('"m": "Yes"', '"m": "Yes", "imagepath": "yes"'): 'line 3: "bo" has no "imagepath"; it may have m p inagepath',
    ('"c": {"n": "Ann", "f": "glad"}}', '"c": {"n": "Ann"}}'): 'line 5: "Ann" is not seen',
    (', "c": {"n": "Ann", "f": "glad"}}', '}, "c": {"n": "Ann", "f": "glad"}'): 'line 5: "c" does nothing beside "cd"',
    ('["said", 1]', '["sure", 1]'): 'line 3: "sure" keeps its value',
    ('["said", 1]', '["said", "yes"]'): 'line 3: "said" begins as a number',
    ('"=", "p": ["said", 1]', '"-=", "p": ["said", "late"]'): 'line 3: "-=" takes "late" as it stands: it calls no function and reads no variable',
    ('["said", 1]', '["tone", "agreed"]'): 'line 3: "=" takes "agreed" as it stands',
    ('"n": "agreed"', '"n": "arrow"'): 'line 5: "var" keeps "arrow" in its script',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "open", "a": "letter", "p": {"c": "Dear Ann"'): 'line 6: "c" must be a list',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "open", "a": "letter", "p": {"c": [{"m": "Dear Ann"}]'):
        'line 6: "c" may list only texts and numbers',
    ('"m": "background", "a": "set", "p": {"n": "Pier"}', '"m": "open", "a": "phoneSocial", "p": [{"role": "Ann", "text": "Hello"}]'):
        'line 6: "p" has no "text"; it may have role nickname content',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "game", "a": "achievement", "p": {"n": "2"'):
        'line 6: nobody gets it: "achievements" of book.json has no "achieveId" 2',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "character", "a": "part.set", "p": {"n": "Ann", "part": "clothes", "value": "caot"'):
        'line 6: "Ann" has no clothes "caot"; it may be coat',
    ('"a": "set", "p": {"n": "Pier"', '"a": "act", "p": {"move": 0.1'): 'line 6: "move" needs a value and its seconds, {"v": 0.1, "t": 1}',
    ('"a": "set", "p": {"n": "Pier"', '"a": "act", "p": {"move": {"v": 0.1, "t": 3000}'): 'line 6: "t" is in seconds, and 3000 are 50 minutes',
    ('"a": "set", "p": {"n": "Pier"', '"a": "set", "p": {"n": "Pier", "backgroundSetFi": "3 s"'): 'line 6: "backgroundSetFi" must be a number of seconds, and not "3 s"',
    ('"content": [', '"download": [{"l": [0, 9]}], "content": ['): 'chapters/1.json: a unit of "download" needs a name',
    ('"content": [', '"download": [{"n": "a", "l": [0, "all"]}], "content": ['): '"l" of the unit "a" in "download" must be two lines',
    ('"content": [', '"download": [{"n": "a", "l": [0, 9], "down": [{"t": "backgrounds", "n": "Pier"}]}], "content": ['):
        '"download" has no kind "backgrounds"',
    ('"content": [', '"download": [{"n": "a", "l": [0, 9], "down": [{"t": "background", "n": "Peer"}]}], "content": ['):
        '"download" lists the background "Peer", and the book has none of that name',
    ('"m": "Yes"', '"inagepath": "yes"'): 'line 3: atlases/imageselect has no picture "yes"',
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "bgm", "a": "stop", "p": {"bgmStopFi": 2.5'):
        'line 6: "bgmStopFi" is "2.5", and may be whole seconds, or a variable of the scripts',
    ('"n": "agreed"', '"n": "elsewhere"'): 'line 5: "elsewhere" stands in the script "other", which this chapter does not load',
    ('["said", 1]', '["far", 1]'): 'line 3: "far" begins in a script that this chapter does not load: let it begin in common',
    ('["common", "mine"]', '["common", "mine", "other"]'): '"other" is never loaded: a chapter has common and one more script',
}
STOCK = """foreach (var ware in pairs(["soap", "comb"])) { tab["stock_" + ware.value] = 4 }
function last(list) { var found = null while (list = list.next) { found = list } if (found = clone(found)) { return found } }"""
# What is no mistake in this story, though it may look like one.
SOUND = [
    ('["said", 1]', '["said", 2.5]'), ('["said", 1]', '["tone", true]'), ('["said", 1]', '["tone", "late"]'), ('"n": "agreed"', '"n": "isRich"'), ('"n": "agreed"', '"n": "own"'),
    ('"mine"], "start": "1"}, "content": [', '"other"], "start": "0"}, "content": [{"k": "0", "li": 0, "t": "n", "ne": "1", '
     '"n": {"m": "{0}"}, "l": [{"n": "stock_comb", "p": [], "o": true}]},'),
    ('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "bgm", "a": "stop", "p": {"bgmStopFi": "said"'), ('"n": "Pier"', '"n": "#C42"'),
    ('"content": [', '"download": [{"n": "a", "l": [0, 9], "down": [{"t": "background", "n": "pier"}, {"t": "character", "n": "Ann"}]}], "content": ['),
]
MISTAKES_ELSEWHERE = {
    ("scripts/common.txt", "tab =", "tab = importType('SystemLogic')\ntab ="): 'line 1: "importType" is the app\'s own',
    ("scripts/common.txt", "tab =", "io.readAll('x')\ntab ="): 'line 1: books have no "io.readAll"',
    ("scripts/common.txt", "tab =", "n = math.random(6)\ntab ="): 'line 1: books have no "math.random"',
    ("scripts/common.txt", "tab =", "String.cap = () => { }\ntab ="): 'line 1: a book cannot change the class "String"',
    ("scripts/mine.txt", "tab.late =", "tab = { late = 0 }\ntab.late ="): 'line 1: this new "tab" wipes the variables of common',
    ("scripts/common.txt", "== 1 }", "== 1\n\nand tab.sure }"): "(line 4: Identifier(and) does nothing. A statement calls a function or sets a variable) (and is written &&)",
    ("scripts/common.txt", "== 1 }", "== 1 }\nfunction f() { if (tab.said == 1 or tab.late) { } }"): "(or is written ||)",
    ("scripts/common.txt", "== 1 }", "== 1\u202f}"): "(the sign U+202F",
    ("scripts/common.txt", "== 1 }", "== 1 }}"): "(the } of line 2 has no {)",
    ("scripts/common.txt", "== 1 }", "== 1 }\nfunction f() { if (tab.said = 1) { return 2 } }"): 'line 3: "=" sets, "==" compares',
    ("scripts/common.txt", "tone =", "\n'said': 3, tone ="): 'line 2: "said" stands in line 1 already, and this one replaces it',
    ("scripts/common.txt", "== 1 }", "== 1 }\nfunction agreed() { }"): 'line 3: "agreed" stands in line 2 already',
    ("scripts/mine.txt", "function own", "function agreed"): 'line 3: "agreed" stands in line 2 of common already',
    ("scripts/common.txt", "tab =", "var tab ="): 'line 1: "var" keeps this "tab" from the story',
    ("scripts/common.txt", "said = 0", 'said = "0'): "Unexpected character [\\n]  Line:1 Column:47 (a quotation mark is missing",
    ("scripts/common.txt", "== 1 }", "== 1\nfunction f() { }\nclass A { }"): "Line:4 Column:12 Token:Finished(\uffff) : 不支持的语法  (the { of line 2 has no })",
    ("book.json", '"achievements"', '"ticket": 3, "achievements"'): 'book.json has no "ticket"; it may have bookId bookName',
    ("book.json", '"achievements"', '"categorys": "Sea,Harvest", "achievements"'): '"categorys": the library has no "Harvest"; it may be Romance, ',
    ("book.json", '"achievements"', '"chapters": [{"file": "1"}, {"file": "quai"}], "achievements"'): "chapters: quai.json is missing, so the chapter is only announced",
    ("book.json", '"achievements"', '"chapters": [{}], "achievements"'): '"chapters" has no entry for 2.json, so it is a draft',
    ("info.json", '"path"', '"characterHair": "bob", "path"'): '"Ann" has no hair in art.json, so no "bob" is drawn',
    ("info.json", '"name": "Ann"', '"name": "Ann", "displayName": ["Ann"]'): '"displayName" must be a text or a number',
    ("characters/Ann/art.json", '{"bodies"', '{"size": [60, 90], "bodies"'):
        'the picture "Body_base" is 60 x 80, and the figure 60 x 90',
    ("characters/Ann/art.json", ', "part": "Body"', ""): '"base" is not drawn: it needs "part": "Body"',
    ("characters/Ann/art.json", ', "body": "base"', ""): '"glad" is not drawn: it needs "part": "Face" and "body": "base"',
    ("characters/Ann/art.json", '"name": "Clothes", ', ""): 'nobody wears "coat": its list needs a "name"',
    ("characters/Ann/art.json", '"name": "Clothes", ', '"name": "clothes", '): 'the list "clothes" must be called "Clothes"',
    ("chapters/2.json", '{"n": "coat"}', '{"name": "coat"}'): 'line 1: "dressSelectValue" has no "name"; it may have n cost describe',
}


def unpacked(chapter):
    packed = bytearray(chapter.read_bytes())
    packed[0], packed[-1] = packed[-1], packed[0]
    return json.loads(gzip.decompress(packed))


class Packing(unittest.TestCase):
    def setUp(self):
        self.folder = pathlib.Path(self.enterContext(tempfile.TemporaryDirectory()))
        self.content = self.folder / "content"
        self.command = [PACK, "books", "--common", self.folder / "gameCommon.script",
                        *(self.folder / each for each in ("content", "keys", "drawn", "shelf"))]
        self.write("tide", BOOK)

    def write(self, book, files):
        for name, text in files.items():
            path = self.folder / "shelf" / book / name
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_bytes(text if isinstance(text, bytes) else text.encode())

    def pack(self, status=0):
        """Returns when each published file was written, by its name."""
        ended = subprocess.run(self.command, capture_output=True, text=True)
        self.assertIn(ended.returncode, (0, 3) if status is None else (status,), ended.stderr)
        self.told = ended.stdout + ended.stderr
        return {str(path.relative_to(self.content)): path.stat().st_mtime_ns for path in self.content.rglob("*")
                if path.is_file() and "/." not in str(path)}

    def test_every_file_lies_where_the_app_and_the_preview_ask_for_it(self):
        files, data = self.pack(), "android/BOOK_10017/bookdata/tide/"
        wanted = [data + name for name in ("info.xml", "book", "audio", "atlas/headicon", "background/pier", "character/ann")]
        wanted += ["preview/tide/" + name for name in ("book", "background/Pier.jpg", "character/ann.ab",
                                                       "character/textures/Ann/Body_base.png")]
        wanted += ["audio/cover/tide", "covers/tide.jpg", "android/picture/icon/icon_tide",
                   "android/picture/character/character_tide-ann"]
        self.assertEqual([name for name in wanted if name not in files], [])
        self.assertEqual(json.loads((self.content / "preview/bookinfo.txt").read_text()), {"booklist": {"tide": {}}})
        self.assertEqual((self.content / "preview/tide/background/Pier.jpg").read_bytes()[:2], b"\xff\xd8")
        layer = (self.content / "preview/tide/character/textures/Ann/Body_base.png").read_bytes()
        self.assertLess(int.from_bytes(layer[16:20], "big"), 50)  # its width: trimmed

    def test_a_chapter_that_lists_nothing_brings_what_it_mentions(self):
        self.write("tide", {"chapters/1.json": CHAPTER, "chapters/2.json": '{"download": [], "content": []}',
                            "backgrounds/Quay.svg": PLACE, "atlases/phonenews/buns.svg": SVG.format(20)})
        self.pack()
        brought = []
        for name in sorted(self.content.glob("chapters/tide_*")):
            units = unpacked(name)["download"]
            brought.append({f"{each['t']} {each['n']}" for unit in units for each in unit["down"]})
        self.assertEqual(brought, [{"audio audio", "background Pier", "character Ann", "atlas phonenews"}, set()])

    def test_only_what_changed_is_written_and_only_a_changed_chapter_has_a_new_version(self):
        story = CHAPTER.replace("Pier", "Pier.2")
        self.write("tide", {"chapters/2.json": story, "backgrounds/Pier.2.svg": PLACE})
        first = self.pack()
        self.write("tide", {**BOOK, "chapters/2.json": story})
        self.assertEqual(self.pack(), first)
        self.write("tide", {"chapters/2.json": '{"content": [2]}'})
        second = self.pack()
        (new,) = [name for name in second if second[name] != first.get(name)]
        (old,) = [name for name in first if name.startswith("chapters/tide_2_")]
        self.assertIn(old, second)  # for readers who have begun it
        self.assertNotEqual(new.split("_")[3], old.split("_")[3])
        self.assertGreater(int(new.split("_")[4]), int(old.split("_")[4]))
        shutil.rmtree(self.folder / "shelf/tide/backgrounds")
        self.pack()
        places = [path for path in self.pack() if "bookdata/tide/background" in path]
        self.assertEqual(places, ["android/BOOK_10017/bookdata/tide/background/pier.2"])  # the old chapter shows it
        self.assertNotIn("info.json: backgrounds/", self.told)  # which names no pictures

        shutil.rmtree(self.folder / "shelf/tide")
        self.assertIn(new, self.pack())  # an app may just have been told of it
        self.assertIn('"tide" has left the library', self.told)
        self.assertEqual([name for name in self.pack() if "tide" in name.lower()], [])

    def test_what_cannot_be_packed_is_named_each_time_and_the_rest_goes_on(self):
        self.write("torn", {**BOOK, "book.json": "{}", "chapters/1.json": '{\n"content": ]', "backgrounds/Pier.svg": "<svg"})
        self.write("blank", {"book.json": "{"})
        self.write("sly", {"book.json": '{"bookId": "../up"}'})
        self.write("lost", {"chapters/1.json": "{}"})
        self.write("ending", {"book.json.txt": "{}"})
        self.write("old drafts", {"1.json": "{"})  # never was a book
        self.write("chapters", {"1.json": "{"})  # nor was this, and the shelf is none by it
        self.write("old", {"book.json": "{}", "chapters/1.json": '{\n"content": []}',
                           "backgrounds/Quay.svg": PLACE, "backgrounds/quay.svg": PLACE})
        self.write("old", {"chapters/3.json": json.dumps({"content": [{"k": 1, "cmd": {"p": {"c": ["Dear Ann"] * 1001}}}]})})
        (self.folder / "shelf/old/chapters/2.json").write_bytes(b'{"content": [],\n"title": "Caf\xe9"}')
        for title in "Torn", "Mended":  # which readers see, whatever lies beside it
            self.write("torn", {"book.json": json.dumps({"bookName": title}), "backgrounds/Thumbs.db": ""})
            files = self.pack(status=3)
            self.assertEqual(self.edition("torn")["bookName"], title)
            for told in (r"torn/chapters/1.json: .*line 2", "torn/backgrounds/Pier.svg: ", "blank/book.json: ",
                         "sly/book.json: ", "old/chapters/2.json: line 2: ", 'old/chapters/3.json: "c" has 1001 items',
                         "old/backgrounds/quay.svg: another file of the folder has the same name",
                         "lost/book.json: it is missing;", "ending/book.json: it is missing; give this name to book.json.txt"):
                self.assertRegex(self.told, told)
        self.assertNotIn("drafts", self.told)
        self.assertIn("android/BOOK_10017/bookdata/old/background/quay", files)
        chapters = sorted(name.split("_0_")[0] for name in files if name.startswith("chapters/"))
        self.assertEqual(chapters, ["chapters/old_1", "chapters/tide_1", "chapters/tide_2"])

    def test_a_text_comes_out_with_all_that_it_needs_and_a_new_one_behind_what_stands_before_it(self):
        plain = CHAPTER.replace(', "mine"', "")
        story = {"chapters/1.json": plain, "chapters/3.json": CHAPTER, "chapters/4.json": plain,
                 "book.json": json.dumps({"chapters": [{"file": each} for each in "1234"]}),
                 "chapters/5-later.json": "{", "scripts/later.txt": "{", "scripts/mine.txt~": ""}  # drafts hold nothing up
        outside = self.folder / "common.txt"
        outside.write_text("tab = { }")
        for name, broken, out, waits in (
                ("chapters/3.json", '{"content": ]', "1", {"4": "chapters/3.json, past"}),
                ("chapters/3.json", None, "1", {"4": "chapters/3.json, past .*: write it"}),
                ("chapters/4.json", b'{"title": "Caf\xe9"}', "13", {}),
                ("chapters/2.json", "{", "134", {}),  # half written, and known
                ("scripts/mine.txt", "function own() {", "1", {"3": 'the script "mine"', "4": "chapters/3.json"}),
                ("scripts/mine.txt", None, "1", {"3": 'the script "mine", which is missing'}),
                ("scripts/common.txt", "tab = {", "", {"1": 'the script "common".*; readers keep', "3": "the script", "4": "chapters/3.json"}),
                ("scripts/common.txt", outside, "", {"1": 'the script "common"'}),
                ("info.json", "{", "", {"1": "info.json", "3": "info.json"}),
                ("info.json", None, "", {"1": "info.json"}),
                ("notes/today", "", "134", {})):
            with self.subTest(name, broken=broken):
                shutil.rmtree(self.content, ignore_errors=True)
                shutil.rmtree(self.folder / "shelf/tide")
                self.write("tide", BOOK)
                self.pack()
                before = self.edition()["chapters"]
                self.write("tide", story)
                file = self.folder / "shelf/tide" / name
                file.unlink(missing_ok=True)
                if isinstance(broken, pathlib.Path):
                    file.symlink_to(broken)
                elif broken is not None:
                    self.write("tide", {name: broken})
                self.pack(status=3)
                known = {each["file"]: each["texts"] for each in before}
                now = {each["file"]: each["texts"] for each in self.edition()["chapters"]}
                self.assertEqual([each for each in now if now[each] != known.get(each, [])], list(out))
                for chapter, reason in waits.items():
                    self.assertRegex(self.told, f"Not packed: .*tide/chapters/{chapter}.json: it waits for {reason}")
        shutil.rmtree(self.content)
        (self.folder / "shelf/tide/scripts/mine.txt").unlink()
        for kind in "TextRead", "Common":  # which runs no scripts; and what a chapter has always lacked, it goes on without
            self.write("tide", {"book.json": json.dumps({"readType": kind}), "chapters/1.json": CHAPTER.replace("Well", kind),
                                "chapters/3.json": plain})
            self.pack(status=3)
        self.assertEqual(len(self.texts(1)), 2)

    def test_who_lacks_nothing_waits_for_nothing(self):
        self.write("new", {"book.json": "{}", "chapters/1.json": CHAPTER, "scripts/.kept": ""})  # its scripts are not begun
        story = CHAPTER.replace('"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "game", "a": "jumpChapter", "p": {"gameJumpChapterCi": "ebb"')
        self.write("tide", {"book.json": '{"chapters": [{"file": "1"}, {"file": "2"}, {"file": "ebb"}]}', "chapters/ebb.json": CHAPTER,
                            "chapters/1.json": story.replace("Well?", "Open teh door!")})
        self.pack()
        self.write("tide", {"chapters/1.json": story.replace("Well?", "Open the door!"), "scripts/common.txt": "{", "info.json": "{",
                            "scripts/mine.txt": "begin()"})
        self.pack(status=3)
        self.assertEqual(len(self.texts(1)), 2)
        self.assertNotIn("it waits", self.told)
        self.assertNotIn(b"begin()", (self.content / "android/BOOK_10017/bookdata/tide/book").read_bytes())  # new in common
        self.write("tide", {"chapters/1.json": story.replace('"ebb"', '"2"')})  # leads elsewhere now
        self.pack(status=3)
        self.assertEqual(len(self.texts(1)), 2)
        for name in "common", "mine":  # which the story no longer needs
            (self.folder / f"shelf/tide/scripts/{name}.txt").unlink()
        self.write("tide", {"chapters/1.json": '{"content": [{"m": "Nobody calls"}]}', "info.json": BOOK["info.json"]})
        self.pack()
        self.assertEqual(len(self.texts(1)), 3)

    def test_a_script_that_cannot_be_read_stays_though_no_chapter_names_it(self):
        self.pack()
        self.write("tide", {"scripts/common.txt": "tab = {"})
        self.pack(status=3)
        self.assertIn(b"common", (self.content / "android/BOOK_10017/bookdata/tide/book").read_bytes())  # which the player always loads

    def test_a_chapter_that_was_saved_over_another_leaves_that_one_as_it_was(self):
        self.save({"1": "a", "2": "b", "3": "c"})
        self.pack()
        chapters = self.folder / "shelf/tide/chapters"
        for other in "13":
            shutil.copy(chapters / f"{other}.json", chapters / "2.json")
            self.pack(status=3)
            self.assertIn(f"tide/chapters/2.json: it has the text of chapters/{other}.json now", self.told)
            self.assertEqual(self.out(), {"1": ["a"], "2": ["b"], "3": ["c"]})

    def test_a_text_that_stays_has_its_scripts_and_prices(self):
        def publish(price, text, **scripts):
            self.write("tide", {"book.json": json.dumps({"chapters": [{"prices": {"2": price}}]}), "chapters/1.json": text,
                                **{f"scripts/{name}.txt": script for name, script in scripts.items()}})
            self.pack(status=None)
            return (self.content / "android/BOOK_10017/bookdata/tide/book").read_bytes(), self.edition()["chapters"][0]
        publish(3, CHAPTER, common="tab = { said = 0 }", mine="old = 1")
        for text, mine in (CHAPTER + "}", "old = 2"), (CHAPTER.replace("Well?", "Hm?"), "old = "):
            bundle, chapter = publish(4, text, common="tab = { said = 1 }", mine=mine)
            (version, _), = chapter["texts"]
            self.assertEqual(chapter["prices"], {"2": 3})
            for script in b"common@%s", b"mine@%s":
                self.assertIn(script % version.encode(), bundle)
        bundle, chapter = publish(4, text, mine="old = 3")
        self.assertEqual((len(chapter["texts"]), chapter["prices"]), (2, {"2": 4}))
        self.assertIn(f"mine@{version}".encode(), bundle)  # for who is in it

    def test_sounds_that_devices_do_not_take_are_named(self):
        for book, size, said, told in (("song", 65 << 20, 45, "for the library it may have 64 MB, and it has 65"),
                                       ("opera", 513 << 20, 45, "with it, the book's sounds have more than"),
                                       ("mass", 10 << 20, 10_000_000, "no device plays more than 20 minutes")):
            self.write(book, {"book.json": json.dumps({"bgm": book}), "info.json": "{}", f"audio/{book}.wav": wave(b"", said)})
            os.truncate(self.folder / f"shelf/{book}/audio/{book}.wav", size)  # takes no room on the disk
            files = self.pack(status=3)
            self.assertIn(f"{book}/audio/{book}.wav: {told}", self.told)
            self.assertNotIn(f"audio/cover/{book}", files)
            self.assertEqual(self.edition(book)["bgm"], "")

    def test_a_link_may_lead_to_the_book_and_within_it_and_not_out_of_it(self):
        shelf = self.folder / "shelf"
        shelf.rename(self.folder / "real")
        (self.folder / "real/tide").rename(self.folder / "tide")
        shelf.symlink_to("real")
        (shelf / "tide").symlink_to("../tide")
        (shelf / "tide/scripts/more.txt").symlink_to("common.txt")
        self.pack()

        outside = self.folder / "outside"
        self.write("../outside", {"art.json": "{}", "Body_base.svg": PLACE, "key.txt": "a = 1", "1.json": CHAPTER})
        links = {"scripts/key.txt": "key.txt", "chapters/3.json": "1.json", "audio/hum.ogg": "key.txt",
                 "backgrounds": "", "atlases/signs": "", "characters/Bea": "", "characters/Ann/art.json": "art.json",
                 "pictures/banner.svg": "Body_base.svg"}
        for name, target in links.items():
            link = shelf / "tide" / name
            if link.is_dir():
                shutil.rmtree(link)
            link.unlink(missing_ok=True)
            link.parent.mkdir(exist_ok=True)
            link.symlink_to(outside / target)
        (shelf / "tide/notes").symlink_to("/")  # never packed, and not walked either
        self.pack(status=3)
        with_links = {name: (self.content / name).read_bytes() for name in self.pack(status=3)}
        for name in links:
            self.assertIn(f"tide/{name}: it is a link that leads out of the book", self.told)
        self.assertEqual(self.told.count("Not packed"), len(links), self.told)
        for name in links:
            (shelf / "tide" / name).unlink()
        self.assertEqual({name: (self.content / name).read_bytes() for name in self.pack(status=3)}, with_links)

    def test_a_picture_is_measured_before_it_is_decoded(self):
        wide = png([b""], size=(60000, 60000))
        self.write("tide", {"backgrounds/wide.png": wide, "backgrounds/within.svg": within(wide)})
        self.pack(status=3)
        for name in "wide.png", "within.svg":
            self.assertIn(f"tide/backgrounds/{name}: it is larger than 8192 pixels", self.told)

    def test_a_photo_stands_as_its_camera_was_held(self):
        rows = [[10 * x + 60 * y for x in range(6)] for y in range(4)]
        mirrored, around = [row[::-1] for row in rows], [row[::-1] for row in rows[::-1]]
        lying = [rows, mirrored, around, rows[::-1], [*zip(*rows)], [*zip(*rows)][::-1], [*zip(*around)], [*zip(*rows[::-1])]]
        for held, photo in enumerate(lying, 1):
            self.write("tide", {f"atlases/maze/photo{held}.png": png(photo, held),
                                f"atlases/maze/drawing{held}.svg": within(png(photo, held))})
        web = base64.b64decode("UklGRh4AAABXRUJQVlA4TBEAAAAvBcABAAfQ//73v/+BiOh/AAA=")  # a white WebP
        one = within(png([os.urandom(2000) for _ in range(2000)]))  # with 4 MB
        self.write("tide", {"atlases/maze/empty.svg": PLACE, "atlases/maze/web1.svg": within(web),
                            "atlases/maze/large1.svg": within(png([os.urandom(3000) for _ in range(3000)])),
                            "atlases/maze/two1.svg": one.replace("</svg>", one[one.index("<image"):])})
        self.pack()
        for kind in "photo", "drawing", "web", "two", "large":
            shown = {path.read_bytes() for path in self.content.glob(f"maze/{kind}?.png")}
            self.assertEqual(len(shown), 1, kind)
            self.assertNotIn((self.content / "maze/empty.png").read_bytes(), shown)

        def size(jpeg):
            return struct.unpack(">HH", jpeg[jpeg.index(b"\xff\xc0") + 5:][:4])
        plain = (self.content / "covers/tide.jpg").read_bytes()  # 60 x 80
        upright, phone = (plain[:2] + b"\xff\xe1" + struct.pack(">H", 34) + b"Exif\0\0" + exif(held, ">") + plain[2:] for held in (1, 6))
        (self.folder / "shelf/tide/pictures/cover.svg").unlink()
        self.write("tide", {"backgrounds/Upright.jpg": upright, "backgrounds/Phone.jpg": phone, "pictures/cover.jpg": phone,
                            "characters/Ann/Body_phone.jpg": phone})
        self.pack()
        preview = self.content / "preview/tide"
        self.assertEqual((preview / "background/Upright.jpg").read_bytes(), upright)
        for path in preview / "background/Phone.jpg", self.content / "covers/tide.jpg":
            self.assertEqual(size(path.read_bytes()), (60, 80))  # its height and width
        layer = (preview / "character/textures/Ann/Body_phone.png").read_bytes()
        self.assertEqual(struct.unpack(">II", layer[16:24]), (80, 60))

    def test_a_picture_that_is_only_linked_is_told(self):
        link = '<image width="60" height="80" xlink:href="photo.jpg"/><use xlink:href="#moon"/></svg>'
        drawing = PLACE.replace("<svg", '<svg xmlns:xlink="http://www.w3.org/1999/xlink"').replace("</svg>", link)
        names = "backgrounds/Pier", "characters/Ann/Body_base", "atlases/phonenews/buns", "pictures/cover"
        for _ in range(2):  # then the drawings were kept
            self.write("tide", {name + ".svg": drawing for name in names})
            self.pack()
            self.assertEqual(self.told.count('it only links the picture "photo.jpg"'), 4, self.told)

    def test_a_wrong_book_hurts_only_itself(self):
        first, shelf = self.pack(), self.folder / "shelf"
        wrong = {"scripts/more/deep.txt": "it is no script", "scripts/self.txt": "it is a link to itself",
                 "scripts/pipe.txt": "it is neither a file nor a folder", "scripts/big.txt": "it has 5120 MB, and may have 16",
                 "atlases/maze/caf\udce9.svg": "a letter in its name is no UTF-8", "audio": "it must be a folder"}
        for name in wrong:
            self.write("wrong", {**BOOK, "book.json": "{}", "chapters/1.json": CHAPTER})
            path = shelf / "wrong" / name
            if path.is_dir():
                shutil.rmtree(path)
            path.parent.mkdir(parents=True, exist_ok=True)
            {"self.txt": lambda: path.symlink_to(path.name), "pipe.txt": lambda: os.mkfifo(path)}.get(path.name, path.touch)()
            if path.name == "big.txt":
                os.truncate(path, 5 << 30)
            (shelf / "wrong").rename(shelf / f"wrong-{len(list(shelf.iterdir()))}")
        (shelf / "loop").symlink_to("loop")
        self.write("bookinfo.txt", {"book.json": "{}"})
        for _ in range(2):
            files = self.pack(status=3)
            for told in *wrong.values(), "loop/book.json: it is a link to itself", "no book can have the id bookinfo.txt":
                self.assertIn(told, self.told)
            self.write("tide", {"notes/today": "another day"})
        self.assertEqual({name: files.get(name) for name in first if "tide" in name}, {
            name: time for name, time in first.items() if "tide" in name})

    def test_a_name_stays_with_the_book_that_has_it(self):
        other = PLACE.replace('"60"', '"50"')
        self.write("tide", {"atlases/maze/quay.svg": PLACE})
        self.write("tide-low", {"book.json": "{}", "pictures/cover.svg": PLACE, "info.json": "{}", "atlases/maze/quay.svg": PLACE})
        self.pack()
        names = "covers/tide.jpg", "covers/tide-low.jpg", "maze/quay.png", "audio/cover/tide", "android/UI_10013/atlas/maze"
        published = {name: (self.content / name).read_bytes() for name in names}
        self.write("a", {**BOOK, "book.json": '{"bookId": "TIDE"}', "pictures/cover.svg": other})
        self.write("b", {"book.json": '{"bgm": "waves"}', "info.json": "{}", "audio/waves.ogg": wave(b"other"), "atlases/maze/quay.svg": other})
        self.write("tide", {"pictures/cover-low.svg": other})
        self.pack(status=3)
        for told in ('a/book.json: "tide" is the id of .*/tide too', 'b/atlases/maze: the book "tide" has another "quay"', 'cover-low.svg: .* like a picture of the book "tide-low"'):
            self.assertRegex(self.told, told)
        self.assertEqual({name: (self.content / name).read_bytes() for name in names}, published)
        self.assertEqual((self.content / "audio/cover/b").read_bytes(), wave(b"other"))
        for book in "tide", "tide-low":  # who share a place change it together
            self.write(book, {"atlases/maze/quay.svg": SVG.format(10)})
        self.pack(status=3)
        self.assertNotIn("tide/atlases/maze", self.told)
        self.assertNotEqual((self.content / "maze/quay.png").read_bytes(), published["maze/quay.png"])
        cover = self.content / "android/picture/cover/cover_tide-low"
        known = cover.read_bytes()
        self.write("tide-low", {"book.json": "{"})
        self.command[-1] = (self.folder / "shelf").rename(self.folder / "moved")
        self.pack(status=3)
        self.assertEqual(cover.read_bytes(), known)

    def test_a_book_may_move_and_leave_an_empty_folder(self):
        shelf = self.folder / "shelf"
        self.pack()
        (shelf / "tide").rename(shelf / "ebb")
        self.write("ebb", {"book.json": '{"bookId": "tide"}'})
        self.write("tide", {".hidden": ""})  # as earlier packers left it
        self.pack()
        self.assertTrue(self.edition()["packed"]["folder"].endswith("ebb"))
        self.assertNotIn("has left", self.told)
        shutil.copytree(shelf / "ebb", shelf / "copy")
        self.pack(status=3)
        self.assertRegex(self.told, 'copy/book.json: "tide" is the id of .*/ebb too')
        shutil.rmtree(shelf / "tide")
        (shelf / "ebb").rename(shelf / "tide")
        self.pack(status=3)
        self.assertRegex(self.told, 'copy/book.json: "tide" is the id of .*/tide too')
        shutil.rmtree(shelf / "copy")
        (shelf / "tide").rename(shelf / "ebb")
        self.pack()
        self.write("tide", {"book.json": "{}"})  # other books under the old name and the new one
        self.write("../more/ebb", {"book.json": '{"bookId": "tide"}'})
        self.command[-1:] = self.folder / "more", shutil.move(shelf, self.folder / "moved/shelf")
        self.pack(status=3)
        self.assertTrue(self.edition()["packed"]["folder"].endswith("moved/shelf/ebb"))

    def test_a_book_that_cannot_tell_its_id_takes_none_away_when_the_shelves_were_copied(self):
        self.write("../other/tide", {"book.json": '{"bookId": "west"}'})
        self.command.append(self.folder / "other")
        self.pack()
        for i in -2, -1:  # the first ones stay, as a backup
            self.command[i] = shutil.copytree(self.command[i], self.folder / "later" / self.command[i].name)
        tide = self.folder / "later/shelf/tide"
        shutil.move(tide, self.folder / "real")
        for slip in lambda: tide.symlink_to("nowhere"), lambda: (tide.unlink(), self.write(tide, {"book.json": "{"})):
            slip()
            self.pack(status=3)
            self.assertIn('"tide" stays in the library', self.told)
            self.assertEqual(self.told.count("Not packed"), 1, self.told)
        self.write(tide, {**BOOK, "chapters/1.json": CHAPTER})
        self.pack()
        self.assertEqual(len(self.texts(1)), 2)

    def test_a_book_with_a_new_id_stays_when_it_cannot_tell_it(self):
        self.pack()
        for draft, book in ("{", '{"bookId": "ebb"}'), ("{}", "{"):  # while the draft is broken, "tide" stays
            self.write("draft", {"book.json": draft})
            self.write("tide", {"book.json": book})
            self.pack(status=3)
        self.assertNotIn("has left", self.told)

    def test_a_renamed_book_keeps_its_readers_while_another_cannot_tell_its_id(self):
        self.pack()
        self.write("draft", {"book.json": "{"})
        (self.folder / "shelf/tide").rename(self.folder / "shelf/ebb")
        for book, advice in ("{}", ['"bookId": "tide"']), ('{"bookId": "tide"}', []):
            self.write("ebb", {"book.json": book})
            self.pack(status=3)
            self.assertEqual(re.findall('stays in the library.* write (.*) into', self.told), advice)

    def test_a_folder_that_is_emptied_to_be_filled_again_keeps_its_book(self):
        self.pack()
        published = self.edition()
        subprocess.run("rm -r shelf/tide/*", shell=True, cwd=self.folder, check=True)
        self.pack(status=3)
        self.assertEqual(self.edition(), published)

    def test_the_map_gets_its_places_also_when_a_run_ended_before_it(self):
        self.pack()
        atlas = self.content / "android/UI_10013/atlas/maze"
        before = atlas.read_bytes()
        atlas.unlink()
        atlas.mkdir()  # so it cannot be written, as on a full disk
        self.write("tide", {"atlases/maze/pier.svg": PLACE})
        self.pack(status=1)
        atlas.rmdir()
        atlas.write_bytes(before)
        self.pack()
        self.assertNotEqual(atlas.read_bytes(), before)

    def test_the_list_of_the_app_names_the_map_that_is_out(self):
        app, assets = self.content / "android/UI_10013", self.folder / "assets"
        self.write("../assets/texts", {"language.json": "[]"})
        self.pack()
        subprocess.run([PACK, "publish", assets, app, self.folder / "keys"], check=True, stdout=subprocess.DEVNULL)
        listed = app / "wwwResourceS.xml"
        published = listed.read_text()
        self.write("tide", {"atlases/maze/pier.svg": PLACE})
        for _ in range(2):
            self.pack()
            self.assertIn(hashlib.md5((app / "atlas/maze").read_bytes()).hexdigest(), listed.read_text())
            self.assertGreater(*(re.search('Root version="(.*?)"', text)[1] for text in (listed.read_text(), published)))
            listed.write_text(published)  # as if the run had ended before it
        foreign = published.replace("text/const", "text/other")
        listed.write_text(foreign)
        self.pack()
        self.assertEqual(listed.read_text(), foreign)  # which the publisher has not signed

    def test_a_platform_whose_link_became_a_copy_is_a_link_again(self):
        self.pack()
        ios = self.content / "ios"
        ios.unlink()
        shutil.copytree(self.content / "android", ios)
        self.pack()
        self.assertTrue(ios.is_symlink())
        ios.unlink()
        ios.mkdir()
        (ios / "project").touch()  # CONTENT is a wrong folder
        self.pack(status=1)
        self.assertTrue((ios / "project").exists())

    def test_a_slip_takes_nothing_away_and_is_told_once(self):
        self.pack()
        story = {**BOOK, "book.json": '{"bgm": "waves", "chapters": [{"name": "Ebb"}, {"name": "Flood"}]}',
                 "info.json": json.dumps({"characters": [{"name": "Ann", "path": "Ann"}], "characterTypes": []}),
                 "chapters/1.json": CHAPTER, "audio/bell.wav": WAVE, "chapters/2.json": CHAPTER.replace(
                     '"m": "background", "a": "set", "p": {"n": "Pier"', '"m": "sound", "a": "play", "p": {"n": "bell"'),
                 "scripts/common.txt": "tab = { said = 0 }\nfunction agreed() { return tab.own == 1 }", "scripts/mine.txt": "tab.own = 1",
                 "backgrounds/unnamed.jpg": (self.content / "preview/tide/background/Pier.jpg").read_bytes() + b"\xff\xdafilm",
                 "atlases/headicon/ann.svg": PLACE, "atlases/uicolor/unnamed.svg": PLACE, "atlases/maze/pier.svg": PLACE, "atlases/maze/unnamed.svg": PLACE, "characters/Ann/Face_base_glad.svg": PLACE,
                 "characters/Ann/art.json": '{"bodies": [{"body": {"name": "base"}, "faces": [{"name": "glad"}]}]}'}
        shutil.rmtree(self.folder / "shelf/tide")
        shutil.rmtree(self.content)
        self.write("tide", story)
        self.pack()
        known = self.told.splitlines()
        def published():
            return {path.relative_to(self.content): path.read_bytes() for path in self.content.rglob("*")
                    if path.is_file() and "/." not in str(path) and "preview/" not in str(path)}
        before = published()
        for name, content in story.items():
            file, content = self.folder / "shelf/tide" / name, content if isinstance(content, bytes) else content.encode()
            damaged = {".ogg": b"no sound", ".txt": content.decode("latin").encode("utf-16"), ".json": content + b"\xe9"}
            for broken in None, b"", damaged.get(file.suffix, content[:-9]):
                if broken is None and "unnamed" in name:
                    continue
                file.unlink() if broken is None else file.write_bytes(broken)
                with self.subTest(name, broken=broken and broken[:9]):
                    self.pack(status=None if broken is None else 3)
                    self.assertEqual([path for path, bytes in before.items() if published().get(path) != bytes], [])
                    told = [line for line in self.told.splitlines() if line not in known and "have changed" not in line]
                    self.assertEqual([line for line in told if file.stem not in line], [])
                    self.assertLessEqual(len(told), 2 if "atlases" in name else 1)
            file.write_bytes(content)
        for name in "chapters/2.json", "audio/bell.wav":
            (self.folder / "shelf/tide" / name).unlink()
        self.pack()
        self.assertEqual([path for path, bytes in before.items() if published().get(path) != bytes], [])

    def test_what_readers_have_bought_and_lose_is_told(self):
        def art(*outfits, param=""):
            shutil.rmtree(self.folder / "shelf/tide/characters")
            self.write("tide", {"characters/Ann/art.json": json.dumps({"partCollections": [{"name": "Clothes", "parts": [
                {"name": each, "part": "Clothes", "param": param} for each in outfits]}]}), **{f"characters/Ann/Part_Clothes_{each}.svg": PLACE for each in outfits}})
        def people(name):
            self.write("tide", {"info.json": json.dumps({"characters": [{"name": name, "path": "Ann"}]})})
        self.write("tide", {"chapters/1.json": DRESSING})
        for change, told in (
                (lambda: art("caot", "plaid"), ""),
                (lambda: art("coat"), ""),  # a typing error is mended, and nobody was offered the other one
                (lambda: art("coat", param="long"), ""),  # drawn in another layer
                (lambda: art("winter_coat"), 'characters/Ann/art.json: "coat" is gone'),
                (lambda: self.write("tide", {"characters/Ann/Part_Clothes_coat.svg": PLACE}), ""),  # offered to nobody
                (lambda: self.write("tide", {"notes/now": ""}), ""),
                (lambda: art("winter_coat", "coat"), ""),
                (lambda: self.write("tide", {"characters/Ann/Part_Clothes_Coat.svg": PLACE}), ""),  # a stray copy
                (lambda: self.write("tide", {"notes/today": ""}), ""),
                (lambda: people("Anne"), 'info.json: "Ann" is gone'),
                (lambda: people("Ann"), "")):
            change()
            self.pack(status=None)
            (self.assertIn if told else self.assertNotIn)(told or "is gone", self.told)

    def test_art_with_another_spelling_is_still_found_by_the_old_one(self):
        self.write("tide", {"chapters/1.json": CHAPTER})
        self.pack()
        bundles = {"backgrounds/Pier.svg": ("background/pier", b"Pier"), "characters/Ann": ("character/ann", b"Ann")}
        for file in bundles:
            (self.folder / "shelf/tide" / file).rename(self.folder / "shelf/tide" / file.lower())
        self.pack()
        for bundle, asset in bundles.values():
            self.assertIn(asset, (self.content / "android/BOOK_10017/bookdata/tide" / bundle).read_bytes())

    def texts(self, number):
        """What the chapter's published files say, the newest first."""
        found = []
        for text in self.edition()["chapters"][number - 1]["texts"]:
            found.append(unpacked(self.content / "chapters" / "_".join(("tide", str(number), "0", *text)))["content"])
        return found

    def edition(self, book="tide"):
        return json.loads((self.content / f".editions/{book}.json").read_text())

    def save(self, chapters, entries=None):
        """Chapters are texts by the names of their files; an entry is such a name, or what book.json says of one."""
        shutil.rmtree(self.folder / "shelf/tide/chapters")
        listed = [{"file": each} if isinstance(each, str) else each for each in entries or ()]
        self.write("tide", {"book.json": json.dumps({"chapters": listed} if listed else {}), **{
            f"chapters/{name}.json": json.dumps({"content": [*({"m": f"{each} says {line}"} for each in text.strip("0123456789")
                                                               for line in range(4)), text]})
            for name, text in chapters.items()}})

    def out(self):
        """The chapters with the texts that each has had, the newest first."""
        return {chapter["file"]: [nodes[-1] for nodes in self.texts(place)]
                for place, chapter in enumerate(self.edition()["chapters"], 1)}

    def test_a_chapter_is_its_file(self):
        self.save({"2": "a", "10": "b", "ebb": "c"}, ["2", "10", "Ebb"])
        self.pack()
        ids = {"2": 2, "10": 10, "ebb": 1_363_850_850}
        self.assertEqual({each["file"]: each["chapterId"] for each in self.edition()["chapters"]}, ids)
        self.save({"2": "a", "10": "b2", "EBB": "c", "flood": "d", "draft": "e"}, ["flood", "ebb", "10", "2", "soon"])
        self.write("tide", {"chapters/next.json": ""})
        self.pack()
        self.assertEqual(self.out(), {"flood": ["d"], "ebb": ["c"], "10": ["b2", "b"], "2": ["a"], "soon": []})
        self.assertNotIn("book.json", self.told)
        out = {"file": "ebb", "withdrawn": True}
        self.save({"2": "a", "flood": "d"}, ["2", "flood", out, {"file": "10", "withdrawn": True}])  # whether their files stay or not
        self.pack()
        self.assertEqual(self.out(), {"2": ["a"], "flood": ["d"]})
        self.save({"2": "a", "river": "b3", "flood": "d"}, ["2", {"file": "river", "chapterId": 10}, "flood", out])  # and one is back
        self.pack()
        self.assertEqual(self.out(), {"2": ["a"], "river": ["b3", "b2", "b"], "flood": ["d"]})
        for entries, shown in ((["2", {"file": "river", "name": "Chapter 7"}, "flood", out], '{"file":"river","chapterId":10,"name":"Chapter 7"}'),
                               (["2", {"file": "river", "chapterId": 10}, "flood"], '{"file":"ebb","chapterId":1363850850,"withdrawn":true}'),
                               (["2", {"file": "river", "chapterId": 10}, "flood", "ebb", out], '{"file":"ebb","chapterId":1734741441}')):
            self.save({"2": "a", "river": "b3", "flood": "d", "ebb": "e"}, entries)
            self.pack(status=3)
            self.assertIn(shown, self.told)
        self.save({"2": "a", "flood": "d"}, ["2", {"file": "river", "chapterId": 10, "withdrawn": True}, out, "flood"])
        self.pack()
        self.save({"2": "a", "river": "b3", "flood": "d"}, ["2", "river", out, "flood"])  # back, and without its number
        self.pack(status=3)
        self.assertRegex(self.told, '{"file":"river","chapterId":10},{"file":"ebb",.*"withdrawn":true},{"file":"flood"')
        shutil.rmtree(self.content)
        self.save({"2": "a", "ebb": "c"}, ["ebb", "2"])
        self.pack()
        self.assertEqual([each["chapterId"] for each in self.edition()["chapters"]], [ids["ebb"], ids["2"]])
        self.save({"2": "a", "Ebb": "x", "ebb": "c2"}, ["ebb", "2"])  # which of the two is it?
        self.pack(status=3)
        self.assertEqual(self.out(), {"ebb": ["c"], "2": ["a"]})
        self.assertNotIn("missing", self.told)

    def test_books_without_a_list_are_counted(self):
        self.save({"10": "c", "1": "a", "2": "b", "1-old": "x", "0": "x"})
        self.pack()
        self.assertEqual(list(self.out()), ["1", "2", "10"])

    def test_who_obeys_the_message_after_a_slip_gives_no_reader_another_chapter(self):
        ab, abc, axb, acb = ({str(number): text for number, text in enumerate(texts, 1)} for texts in ("ab", "abc", "axb", "acb"))
        ids = [{"file": str(each), "chapterId": 100 + each} for each in (1, 2, 3)]
        first, new = 1_255_029_507, 1_074_098_163
        ebb = {"file": "1", "name": "Ebb", "prices": {"4": 5}}
        gone = [{"file": "1"}, {"file": "2"}, {"file": "3", "withdrawn": True}]
        for before, after, shown in (  # a chapter that is shown as withdrawn has a -
                ((ab,), (axb,), f"1=1 2={new} 3=2"),  # room is made
                ((ab, ["1", "2"]), (axb, ["1", "2"]), f"1=1 2={new} 3=2"),  # and the last entry is still to be written
                ((abc, ids), ({**axb, "4": "c"}, [*ids, "4"]), "1=101 2=2 3=102 4=103"),
                ((ab,), ({"1": "x", "2": "a", "finale": "b"},), f"1={first} 2=1 finale=2"),  # and the last file has another name
                ((ab, gone), ({"1": "x", "2": "a", "3": "b"}, gone), f"1={first} 2=1 3=2"),  # or one that a withdrawn chapter had
                ((abc, ["1", "2", "3"]), ({"1": "a", "2": "c", "old": "b"}, ["1", "2"]), "1=1 -2=2 2=3"),  # a gap is closed
                ((abc, ids), (acb, ids), "1=101 2=103 3=102"),
                ((abc, ids), (abc, [{"chapterId": each} for each in (101, 103, 102)]), "1=101 2=102 3=103"),
                ((abc, ids), (abc, ["1", "2", "3"]), "1=101 2=102 3=103"),
                ((abc, ids), ({**abc, "4": "d"}, [*ids, {**ids[1], "file": "4"}]), "1=101 2=102 3=103 4=4"),  # its entry is a copy
                ((abc,), ({**abc, "4": "d"}, ["4"]), "1=1 2=2 3=3"),  # a first list
                ((ab,), ({"ebb": "a", "flood": "b"}, ["ebb", "flood"]), "ebb=1 flood=2"),  # and names in words
                ((ab, ["1", "2"]), ({"1": "a", "tide": "b"}, ["1", "tide"]), "1=1 tide=2"),
                ((abc,), (abc, [{}]), "1=1 2=2 3=3"),
                ((abc,), ({"1": "a", "tide": "b", "3": "c"},), "1=1 tide=2 3=3"),
                ((ab, ["1", "2"]), ({"1": "a", "tide": "b"}, ["1", {"file": "tide", "chapterId": 20}]), "1=1 tide=2"),  # a slip in its number
                ((ab, ["1", "2"]), ({"1": "x", "ebb": "a", "2": "b"}, ["1", "ebb", "2"]), f"1={first} ebb=1 2=2"),  # a name is used again
                ((ab, [ebb, "2"]), ({"1": "b", "2": "a", "20261230": "b"}, ["2", ebb]), "2=1 1=2"),  # two texts change places
                (({"tide": "a", "ebb": "b"}, ["tide", "ebb"]), ({"tide": "a", "ebb": "b"},), "tide=1872070851 ebb=1363850850"),  # its list is lost
                ((ab, ["1", "2"]), ({"2": "b"}, ["2"]), "1=1"),  # file and entry are gone, and nobody has said so
                ((abc,), ({**abc, "2": "x"}, ["1", "2", "3", {"file": "2", "withdrawn": True}]), f"1=1 2={new} 3=3 -2=2"),
                ((abc,), ({"1": "ab", "2": "c"}, ["1", "2"]), "-1=1 1=2 2=3"),  # two are joined, and the gap is closed
                ((ab, ["1", "2"]), ({"1": "ab", "end": "a"}, ["1", "end"]), "1=2 end=1")):  # and a copy is left
            with self.subTest(after):
                shutil.rmtree(self.content, ignore_errors=True)
                self.save(*before)
                self.pack()
                published = self.edition()
                known = {each["chapterId"]: self.texts(place)[0][-1] for place, each in enumerate(published["chapters"], 1)}
                titles = {each["chapterId"]: (each["name"], each["prices"]) for each in published["chapters"] if each["prices"]}
                self.save(*after)
                for _ in range(2):
                    self.pack(status=3)
                    self.assertEqual(self.edition(), published)
                kind, entries = re.search(r'let "chapters" (be|also have) (\[.*?\])', self.told).groups()
                entries = json.loads(entries)
                self.assertEqual(" ".join(f"{'-' * ('withdrawn' in each)}{each['file']}={each['chapterId']}" for each in entries), shown)
                self.save(after[0], entries if kind == "be" else [*after[1], *entries])
                self.pack()
                for place, each in enumerate(self.edition()["chapters"], 1):
                    text = self.texts(place)[0][-1]
                    self.assertIn(known.get(each["chapterId"], text), text)
                    self.assertEqual(titles.get(each["chapterId"], ("Ebb", {})) == (each["name"], each["prices"]), each["chapterId"] in titles)

    def test_a_chapter_that_lacks_a_comma_is_still_the_same(self):
        self.save({"1": "a", "2": "b"})
        self.pack()
        self.save({"1": "x", "2": "a", "3": "b"})
        moved = self.folder / "shelf/tide/chapters/2.json"
        moved.write_text(moved.read_text().replace(",", "", 1))
        self.pack(status=3)
        self.assertIn('{"file":"2","chapterId":1},{"file":"3","chapterId":2}', self.told)

    def test_the_list_that_is_shown_keeps_the_titles(self):
        def titled(**titles):
            return [{"file": file, "name": title} for file, title in titles.items()]

        before = titled(p="Prologue", c1="Chapter 1", c2="Chapter 2")
        for files, entries, titles in (
                ({"p": "p", "c1": "a", "storm": "b"}, titled(c1="Chapter 1", storm="Chapter 2"), ["Prologue", "Chapter 1", "Chapter 2"]),
                ({"p": "p", "c1": "a", "storm": "b"}, [*before[:2], *titled(storm="Storm")], ["Prologue", "Chapter 1", "Storm"]),
                ({"p": "p", "c1": "x", "c2": "a", "c3": "b"}, [*before, *titled(c3="Chapter 3")], ["Prologue", "Chapter 1", "Chapter 2", "Chapter 3"])):
            with self.subTest(entries):
                shutil.rmtree(self.content, ignore_errors=True)
                self.save({"p": "p", "c1": "a", "c2": "b"}, before)
                self.pack()
                self.save(files, entries)
                self.pack(status=3)
                self.save(files, json.loads(re.search(r'let "chapters" be (\[.*?\])', self.told)[1]))
                self.pack()
                self.assertEqual([each["name"] for each in self.edition()["chapters"]], titles)

    def test_a_list_that_cannot_be_used_is_told_with_its_place(self):
        self.save({"1": "a", "2": "b"})
        self.pack()
        for entries, told in (["1", {}], 'entry 2 of "chapters": its "file" is "", and must be like "harbour"'), (
                ["1", "2", "1"], 'entry 3 of "chapters": "1" is listed twice'), (
                ["1", "2.json"], 'its "file" is "2.json", and must be like'), (
                [{"file": each, "withdrawn": True} for each in "12"], "must list one that stays"):
            self.save({"1": "a", "2": "b"}, entries)
            self.pack(status=3)
            self.assertIn(told, self.told)

    def test_what_its_writer_says_of_a_chapter_holds(self):
        first, gone = {"ebb": "a", "2": "b"}, {"file": "2", "withdrawn": True}
        for files, entries, expected in (
                ({"ebb": "x", "2": "b", "20261230": "a"}, ["2", "ebb"], {"2": ["b"], "ebb": ["x", "a"]}),  # its old text is a backup
                ({"ebb": "x", "2": "b", "end": "a"}, ["ebb", "2", {"file": "end", "chapterId": 7}], {"ebb": ["x", "a"], "2": ["b"], "end": ["a"]}),  # is new
                ({"ebb": "a", "2": "b", "new": "b2"}, ["ebb", "2", "new"], {"ebb": ["a"], "2": ["b"], "new": ["b2"]}),
                ({"ebb": "ab"}, ["ebb", gone], {"ebb": ["ab", "a"]}),  # and is a part of the other from now on
                ({"2": "x", "3": "b"}, ["ebb", {"file": "2", "chapterId": 3}, {"file": "3", "chapterId": 2}],
                 {"ebb": ["a"], "2": ["x"], "3": ["b"]}),  # a file is missing, and the others are numbered anew
                ({"ebb": "a", "2": "b"}, ["ebb", "2", {"file": "soon", "chapterId": 2, "withdrawn": True}], {"ebb": ["a"], "2": ["b"]}),
                ({"2": "b"}, None, None)):  # what has a name needs a list
            with self.subTest(files):
                shutil.rmtree(self.content, ignore_errors=True)
                self.save(first, ["ebb", "2"])
                self.pack()
                self.save(files, entries)
                self.pack(0 if entries else 3)
                self.assertEqual(self.out(), expected or {"ebb": ["a"], "2": ["b"]})
                self.assertEqual("ebb.json is missing, so readers keep" in self.told, "ebb" not in files and entries is not None)

    def test_a_jump_goes_by_the_id_of_the_file_that_it_names(self):
        for target, file in ("2", "2"), ('"Ebb"', "ebb"), ("102", "flood"):  # or that it had at first
            self.write("tide", {"book.json": json.dumps({"chapters": [{"file": "1"}, {"file": file, "chapterId": 102}]}),
                                f"chapters/{file}.json": CHAPTER, "chapters/1.json": CHAPTER.replace(
                                    '"m": "background", "a": "set", "p": {"n": "Pier"',
                                    '"m": "game", "a": "jumpChapter", "p": {"gameJumpChapterCi": ' + target)})
            self.pack()
            self.assertNotIn("gameJumpChapterCi", self.told)
            self.assertEqual(self.texts(1)[0][-1]["cmd"]["p"]["gameJumpChapterCi"], 102)
        shutil.rmtree(self.content)
        for entries in [{"file": "1"}], [{"file": "1"}, {"file": "ebb"}]:  # where that is listed later, it brings no new text
            self.write("tide", {"book.json": json.dumps({"chapters": entries})})
            self.pack()
            self.assertEqual(len(self.texts(1)), 1)

    def test_a_jump_that_is_only_written_in_another_way_is_no_new_text(self):
        jump = CHAPTER.replace('"m": "background", "a": "set", "p": {"n": "Pier"',
                               '"m": "game", "a": "jumpChapter", "p": {"gameJumpChapterCi": "2"')
        for earlier, count in ({"gameJumpChapterCi": 102}, 1), ({"gameJumpChapterCi": 2}, 1), ({"gameJumpChapterCi": 3}, 2):
            shutil.rmtree(self.content, ignore_errors=True)
            self.write("tide", {"chapters/1.json": jump, "chapters/3.json": CHAPTER,
                                "book.json": json.dumps({"chapters": [{"chapterId": each} for each in (101, 102, 103)]})})
            self.pack()
            (file,) = self.content.glob("chapters/tide_1_*")
            text = unpacked(file)
            text["content"][-1]["cmd"]["p"] = earlier  # as other packers wrote it
            packed = bytearray(gzip.compress(json.dumps(text).encode()))
            packed[0], packed[-1] = packed[-1], packed[0]
            file.write_bytes(packed)
            self.write("tide", {"notes/today": str(earlier)})
            self.pack()
            texts = [nodes[-1]["cmd"]["p"] for nodes in self.texts(1)]
            self.assertEqual((texts[0], len(texts)), ({"gameJumpChapterCi": 102, "gameJumpChapterSi": 1}, count))

    def test_an_edition_from_before_the_files_had_names_goes_on(self):
        self.save({"1": "a", "2": "b"}, [{"chapterId": 101}, {"chapterId": 102}])
        self.pack()
        record = self.edition()
        for chapter in record["chapters"]:
            del chapter["file"], chapter["fileNumber"]
        record["packed"]["gone"] = [{"chapterId": 5, "name": "Ebb", "texts": []}]
        (self.content / ".editions/tide.json").write_text(json.dumps(record))
        self.save({"1": "a", "new": "c", "2": "b2"}, [{"file": "1", "chapterId": 101}, "new", {"file": "2", "chapterId": 102}])
        self.pack()
        self.assertEqual(self.out(), {"1": ["a"], "new": ["c"], "2": ["b2", "b"]})

    def test_a_run_that_is_killed_leaves_whole_editions(self):
        for number in range(3):
            self.write(f"book-{number}", {**BOOK, "book.json": "{}"})
        self.pack()
        for moment in range(12):
            for number in range(3):
                self.write(f"book-{number}", {"chapters/1.json": CHAPTER.replace("Well", f"Well {moment}")})
            run = subprocess.Popen(self.command, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
            with contextlib.suppress(subprocess.TimeoutExpired):
                run.wait(moment / 100)
            run.kill()
            run.wait()
            for record in (self.content / ".editions").glob("*.json"):
                for name in json.loads(record.read_text())["packed"]["files"]:
                    self.assertTrue((self.content / name).is_file(), name)
        self.pack()
        self.assertEqual(self.pack(), self.pack())
        self.assertFalse((self.content / ".waiting").exists())

    def test_only_what_is_damaged_is_packed_anew(self):
        self.write("tide", {"atlases/phonenews/buns.svg": PLACE})
        self.pack()
        book = self.content / "android/BOOK_10017/bookdata/tide"
        begins = {book / "character/ann": b"{}", book / "atlas/phonenews": b"\x1f\x8b"}  # what tells of their pictures
        whole = {path: path.read_bytes() for path in begins}
        for path, data in whole.items():
            path.write_bytes(data.replace(begins[path], b"!!"))
        self.write("tide", {"chapters/1.json": CHAPTER})
        self.pack()
        self.assertEqual({path: path.read_bytes() for path in whole}, whole)
        record, aside = self.content / ".editions/tide.json", self.folder / "tide.json"
        record.rename(aside)
        record.symlink_to(record)  # so it cannot be read
        self.pack(status=1)
        self.assertIn("tide.json", self.told)
        aside.rename(record)
        record.write_text(record.read_text() + " " * (17 << 20))  # as with the mistakes of a long book
        self.pack()
        self.assertEqual(len(self.texts(1)), 2)

    def test_an_edition_whose_record_has_no_room_is_not_out(self):
        def cannot_write_much():
            signal.signal(signal.SIGXFSZ, signal.SIG_IGN)
            resource.setrlimit(resource.RLIMIT_FSIZE, (1 << 20, 1 << 20))
        self.pack()
        published = {path: path.read_bytes() for path in self.content.rglob("*") if path.is_file()}
        mistakes = json.dumps({"content": [{}] * 20000})  # are in the record
        self.write("tide", {"chapters/1.json": mistakes, "scripts/common.txt": "tab = { said = 0 }"})
        run = subprocess.run(self.command, preexec_fn=cannot_write_much, capture_output=True, text=True)
        self.assertRegex(run.stderr, "Not packed: .*; the whole book stays as it was")
        self.assertEqual({path: path.read_bytes() for path in self.content.rglob("*") if path.is_file()}, published)

    def test_a_record_that_cannot_be_used_keeps_only_its_book_from_the_library(self):
        secret = self.folder / "secret.json"
        secret.write_text('{"bookName": "A secret"}')
        odd = {"deep": "[" * 100_000, "long": '{"chapterCount": 1000000000}', "outside": secret,
               "cut": '{"brief": "\\ud83c"}', "endless": '{"score": 1e999}', "large": '{"brief": "%s"}' % ("x" * 9_000_000),
               "far": '{"chapters": [{"chapterId": 9223372036854775808}]}', "copy": '{"bookId": "good"}',
               "dear": '{"chapters": [{"prices": {"5": 99999999999999999999}}]}', "text": '{"tickets": "3"}',
               "year": '{"bookName": 1984}', "debt": '{"tickets": -1}', "pasted": '{"chapters": [{"file": "1\u200b"}]}',
               "thief": '{"achievements": [{"achieveId": 1, "freeDiamond": -1000}]}'}
        for name, record in {"good": '{"categorys": "mystery, Romance"}', **odd}.items():
            file = self.folder / "shelf" / name / "book.json"
            file.parent.mkdir(parents=True)
            file.symlink_to(record) if record is secret else file.write_text(record)
        self.pack(status=3)
        self.assertEqual({path.stem for path in (self.content / ".editions").iterdir()}, {"good", "tide"})
        for name in odd:
            self.assertRegex(self.told, f"Not packed: .*/{name}/book.json: .*; nothing of it comes out")
        for told in ('"tickets" must be like 0, not "3"', '"bookName" must be a text, between quotation marks, not 1984',
                     '"tickets" is -1, and may be 0 to 2000000000;', '"brief" has a length of 9000000, and may have 5000;',
                     'its "file" is "1<U+200B, unseen>"'):
            self.assertIn(told, self.told)
        self.assertEqual(self.edition("good")["categorys"], "Mystery,Romance")
        (chapter,) = self.edition("good")["chapters"]
        self.assertEqual(chapter, {"chapterId": 1, "withdrawn": 0, "file": "1", "fileNumber": 1, "entry": 1, "name": "Chapter 1", "brief": " ", "prices": {},
                                   "texts": []})

    def test_new_art_is_no_new_version_of_a_chapter(self):
        self.write("tide", {"chapters/1.json": CHAPTER})
        self.pack()
        (old,) = self.content.glob("chapters/tide_1_*")
        self.write("tide", {"atlases/phonenews/buns.svg": PLACE})
        self.pack()
        self.pack()
        (new,) = self.content.glob("chapters/tide_1_*")
        self.assertEqual(old.name.split("_")[:4], new.name.split("_")[:4])
        self.assertNotEqual(old.name, new.name)  # devices fetch its new list

    def test_only_texts_that_are_no_longer_out_have_earlier_scripts(self):
        self.write("tide", {"chapters/1.json": CHAPTER, "chapters/2.json": CHAPTER})  # a beginning
        self.pack()
        for text in "Hello?", "Hm?":
            self.write("tide", {"chapters/2.json": CHAPTER.replace("Well?", text)})
            self.pack()
        self.write("tide", {"scripts/common.txt": "tab = { said = 0 }"})
        self.pack()
        bundle = (self.content / "android/BOOK_10017/bookdata/tide/book").read_bytes()
        (today, _), = self.edition()["chapters"][0]["texts"]
        self.assertEqual([f"common@{version}".encode() in bundle for version, _ in self.edition()["chapters"][1]["texts"]],
                         [False, True, False])
        self.assertEqual(self.edition()["chapters"][1]["texts"][2][0], today)

    def test_of_a_thousand_drafts_those_stay_that_were_out_the_longest(self):
        long, day = [0, 10, 20], 86400
        for draft in range(60):
            self.write("tide", {"chapters/1.json": json.dumps({"content": [draft]})})
            time = 10**9 + draft + day * sum(draft > each for each in long)
            os.utime(self.folder / "shelf/tide/chapters/1.json", (time, time))
            self.pack()
        kept = [text for text, in self.texts(1)]
        self.assertEqual((len(kept), kept[0]), (50, 59))
        self.assertEqual([each for each in long if each not in kept], [])

    def test_a_writers_mistakes_are_told_with_their_place(self):
        story = {**BOOK, "scripts/common.txt": "\ufefftab = { said = 0, sure = false, tone = 'dry' }\nfunction agreed() { return toNumber(tab.said) == 1 }",
                 "scripts/mine.txt": "tab.late = 1\nvar arrow = () => { return true }\nfunction own() { return io.unixNow() > 0 }",
                 "scripts/other.txt": "tab.far = 1\nfunction elsewhere() { return true }\n" + STOCK,
                 "characters/Ann/art.json": json.dumps({
                     "bodies": [{"body": {"name": "base", "part": "Body"}, "faces": [{"name": "glad", "part": "Face", "body": "base"}]}],
                     "partCollections": [{"name": "Clothes", "parts": [{"name": each, "part": "Clothes"} for each in ("coat", "dress_red")]}]}),
                 "book.json": '{"achievements": [{"achieveId": 1}]}', "chapters/1.json": CHAPTER, "chapters/2.json": DRESSING}
        mistakes = {("chapters/1.json", *slip): told for slip, told in MISTAKES.items()} | MISTAKES_ELSEWHERE
        books = {f"book-{number}": slip for number, slip in enumerate([("book.json", "", ""), *mistakes])}
        books |= {f"sound-{number}": ("chapters/1.json", *slip) for number, slip in enumerate(SOUND)}
        for book, (name, old, new) in books.items():
            self.assertIn(old, story[name])
            self.write(book, {**story, name: story[name].replace(old, new, 1)})
        self.write("alone", {"book.json": "{}", "chapters/1.json": CHAPTER})
        (self.folder / "gameCommon.script").write_text("function isRich() { return importType('PlayerLogic').instance.DiamondEnough(100) }")
        self.pack(status=3)
        self.assertRegex(self.told, r'alone/chapters/1.json: line 5: info.json has no character "Ann"')
        self.assertRegex(self.told, r'book-0/info.json: "Ann" has no "displayName"')
        for number, expected in enumerate(mistakes.values(), 1):
            self.assertIn(expected, "\n".join(re.findall(f"(?:Mistake|Not packed): .*/book-{number}/.*", self.told)))
        self.assertNotRegex(self.told, r"(book-0|sound-\d+)/(chapters|scripts)")
        self.assertNotRegex(self.told, r'book-\d+/.* no function "agreed"')  # not even where the script cannot be read
        self.assertRegex(self.told, r'book-0/characters/Ann/art.json: there is no picture "Face_base_glad"')

    def test_what_books_have_in_common_may_be_empty_and_not_unreadable(self):
        for text, status in (b"", 0), ("function isRich() { }".encode("utf-16"), 1):
            (self.folder / "gameCommon.script").write_bytes(text)
            self.pack(status)
        self.assertIn("gameCommon.script: line 1: a letter is not saved as UTF-8", self.told)

    def test_a_book_that_is_no_longer_named_leaves_the_library_aloud(self):
        self.write("ebb", {**BOOK, "book.json": "{}"})
        self.pack()
        self.command[-1] = self.folder / "shelf/ebb"
        self.pack()
        self.assertIn('"tide" has left the library: ', self.told)
        (self.command[-1] / "book.json").rename(self.command[-1] / "book.json.txt")
        self.pack(status=3)
        self.assertNotIn("has left", self.told)

    def test_only_the_keys_of_what_is_out_sign_more(self):
        self.pack()
        shutil.rmtree(self.folder / "keys")
        books = self.command
        added = [PACK, "add", *(self.folder / each for each in ("content", "more", "keys", "drawn", "shelf"))]
        for self.command in added, books:
            self.pack(status=1)
            self.assertIn("keys/publisher.private is missing", self.told)
        shutil.rmtree(self.content / "android/UI_10013")  # as they are told, who have lost them
        self.pack()

    def test_a_picture_comes_out_though_its_drawing_cannot_be_kept(self):
        (self.folder / "drawn").touch()  # where the folder for them should be
        self.assertIn("android/BOOK_10017/bookdata/tide/background/pier", self.pack())

    def test_an_added_book_may_share_places_with_others_and_no_id(self):
        def add():
            return subprocess.run([PACK, "add", *(self.folder / each for each in ("content", "more", "keys", "drawn", "added"))],
                                  capture_output=True, text=True).stderr
        self.write("tide", {"atlases/maze/quay.svg": PLACE})
        self.pack()
        self.write("../added/copy", {"book.json": "{}", "info.json": "{}", "atlases/maze/quay.svg": PLACE})
        self.assertEqual(add(), "")
        self.write("tide", {"atlases/maze/quay.svg": SVG.format(10)})
        self.pack()
        self.write("../added/copy", {"notes/today": ""})
        self.assertIn('/added/copy/atlases/maze: the book "tide" has another "quay"', add())
        self.write("../added/ebb", BOOK)
        self.assertRegex(add(), 'Mistake: .*/added/ebb/book.json: "tide" is the id of .*/shelf/tide too')
        shutil.rmtree(self.folder / "added/ebb")
        (self.folder / "added/ebb").symlink_to(self.folder / "shelf/tide")  # the library's own book, and no copy
        self.assertNotIn("is the id of", add())

    def test_the_commands_figure_and_categories_of_the_manual_are_as_it_says(self):
        manual, nodes = (ROOT / "docs/books.md").read_text(), []
        for names, examples in re.findall(r"(?m)^\| (`\w+\.[^|]*) \| (`\{.*?\}`) \|", manual):
            for name, parameters in zip(re.findall(r"`(.*?)`", names), re.findall(r"`(.*?)`", examples), strict=True):
                module, action = name.split(".", 1)
                nodes.append({"k": str(len(nodes)), "li": len(nodes), "t": "cmd", "ne": "end", "cmd": {
                    "m": module, "a": action, "p": json.loads(parameters.replace("\\|", "|"))}})
        self.assertGreater(len(nodes), 10)
        info, art = (re.search(f"(?s)```json\n([^`]*{word}.*?)```", manual)[1] for word in ("characterTypes", "partCollections"))
        info = json.loads(info)
        info["characters"] += [{"name": name, "displayName": name} for name in ("mira", "teo")]
        categories = re.search(r"categories, which are (.*?)\.", manual)[1].replace(" and ", ", ")
        files = "last-stop", "harbour"
        self.write("manual", {"book.json": json.dumps({"achievements": [{"achieveId": 7}], "categorys": categories,
                                                       "chapters": [{"file": each} for each in files]}),
                              "info.json": json.dumps(info), "characters/olga/art.json": art,
                              **{f"characters/olga/{each}": '<svg xmlns="http://www.w3.org/2000/svg" width="1000" height="1800"/>'
                                 for each in re.findall(r"`((?:Body|Face|Part)_\w+\.svg)`", manual)},
                              **{f"chapters/{each}.json": json.dumps({"info": {"start": "0"}, "content": nodes}) for each in files},
                              "backgrounds/park.svg": PLACE, "audio/rain.ogg": WAVE, "audio/bell.ogg": WAVE})
        self.pack()
        self.assertEqual(re.findall("Mistake: .*/manual/.*", self.told), [])
        offered = json.loads((ROOT / "server/data/shelves.json").read_text())["categories"]
        self.assertEqual(self.edition("manual")["categorys"].split(","), [each["catName"] for each in offered])

    def test_the_books_of_the_project_have_no_mistakes(self):
        shutil.rmtree(self.folder / "shelf/tide")
        shutil.copytree(ROOT / "books", self.folder / "shelf", dirs_exist_ok=True, copy_function=lambda source, copy: (
            shutil.copy(source, copy) if copy.endswith((".json", ".txt")) else pathlib.Path(copy).touch()))
        self.pack(status=3)  # nothing is drawn of empty pictures
        self.assertNotIn("Mistake", self.told)
