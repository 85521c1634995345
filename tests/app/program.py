#!/usr/bin/python3
"""The program as a reader gets it, driven from outside beside a server of its own: program.py BUILD_FOLDER"""
import array
import hashlib
import json
import pathlib
import shutil
import subprocess
import sys
import tempfile
import time
import unittest
import urllib.request
import wave

ROOT = pathlib.Path(__file__).resolve().parents[2]
BUILD = pathlib.Path(sys.argv.pop(1)).resolve()
sys.path.append(str(ROOT / "tests/server"))
from client import Server  # noqa: E402

FRAME = 44100 // 60  # samples

# App time runs fast while nothing is awaited, so this is patience that costs little.
SIGN_IN = "sleep 15\n"
BACK_TWICE = "key back\nkey back\n"
ASKS_TO_QUIT = BACK_TWICE + 'wait UIMessageBox\nexpect UIMessageBox/txt_title "Close Vorelle?"\n'


def first_break(samples):
    """Where a wave is first broken off or a press begins. The eighth difference of neighbouring samples is large there,
    and next to nothing in the two pieces, which have no high tones."""
    for _ in range(8):
        samples = [b - a for a, b in zip(samples, samples[1:])]
    return next((i + 8 for i, each in enumerate(samples) if abs(each) > 600), None)


def first_gap(samples):
    """The first frame in which next to nothing is heard."""
    frames = range(FRAME, len(samples) - FRAME, FRAME)
    return next((i for i in frames if max(samples[i:i + FRAME]) < 300), None)


class Program(unittest.TestCase):
    def setUp(self):
        self.folder = pathlib.Path(self.enterContext(tempfile.TemporaryDirectory()))
        self.data = self.folder / "data"
        self.program = BUILD / "vorelle"
        self.ports = "1,1,1"  # nobody answers there

    def serve(self):
        """With nothing to download, so that the app uses the files that it came with."""
        content = self.folder / "content/android/UI_10013"
        content.mkdir(parents=True)
        (content / "wwwResourceS.xml").write_text('<Root version="2000000000"/>')
        (self.folder / "content/information").mkdir()
        (self.folder / "content/information/md5andfile.txt").touch()
        self.server = Server("--content", self.folder / "content")
        self.addCleanup(self.server.stop)
        self.ports = ",".join([str(self.server.urls["ports"][0])] * 3)

    def tell(self, command):
        direct = urllib.request.build_opener(urllib.request.ProxyHandler({}))
        with direct.open(self.server.urls["control"], command.encode(), timeout=20) as answer:
            return answer.read().decode()

    def install(self):
        """A copy of the app whose settings and texts may be spoilt; returns its folder."""
        home = pathlib.Path(tempfile.mkdtemp(dir=self.folder))
        self.program, self.data = shutil.copy(BUILD / "vorelle", home), home / "data"
        self.data.mkdir()
        shutil.copytree(BUILD / "assets/texts", home / "assets/texts")
        shutil.copy(BUILD / "assets/config.json", home / "assets")
        for each in (BUILD / "assets").iterdir():
            if each.name not in ("texts", "config.json"):
                (home / "assets" / each.name).symlink_to(each)
        return home

    def start(self, *options):
        return subprocess.run([self.program, *options], capture_output=True, text=True, errors="replace", timeout=200)

    def drive(self, steps, *options, status=0):
        """Returns what the app wrote to the terminal."""
        if isinstance(steps, str):
            (self.folder / "steps.txt").write_text(steps)
            steps = self.folder / "steps.txt"
        ended = self.start("--headless", "--drive", steps, "--data", self.data, "--shots", self.folder,
                           "--ports", self.ports, *options)
        self.assertEqual(ended.returncode, status, ended.stderr)
        return ended.stdout + ended.stderr

    def test_music_changes_without_gap_or_click_and_a_press_is_heard_within_a_frame(self):
        self.drive(ROOT / "tests/drive/sound.txt")
        with wave.open(str(self.folder / "music.wav")) as file:
            both = array.array("h", file.readframes(file.getnframes()))
        press = len(both) // 2 - 62 * FRAME  # the finger leaves the button 62 frames before the end
        self.assertGreater(press, 6 * 44100)
        for side in both[0::2], both[1::2]:
            self.assertIn(first_break(side), range(press, press + FRAME))
            self.assertIsNone(first_gap(side[:press]))

        # The two checks do notice: a millisecond is left out, and two frames are silent.
        music = list(both[0::2][44100:88200])
        self.assertIsNotNone(first_break(music[:20000] + music[20044:]))
        self.assertIsNotNone(first_gap(music[:20000] + [0] * 2 * FRAME + music[20000:]))

    def test_a_start_with_an_update_put_off_ends_signed_in_and_logs_nothing(self):
        self.serve()
        # This server has no pictures, so it shows no shelf, no first books and no advert.
        self.tell("answer 1002 {}\nanswer 1021 {}\nanswer 1122 {}")
        self.assertEqual(self.drive(ROOT / "tests/drive/update.txt", "--control", self.server.urls["control"]), "")

    def test_the_back_key_quits_while_the_app_loads_and_asks_afterwards(self):
        stays = "key back\nsleep 1.1\nkey back\nsleep 1.1\n"
        said = self.drive(stays + BACK_TWICE + "sleep 1\nsleep 1\n", status=1)
        self.assertRegex(said, r"steps.txt:7: sleep 1\s+the app has quit")
        self.serve()
        self.drive(SIGN_IN + stays + "expect UIMessageBox off\n" + ASKS_TO_QUIT)

    def test_a_data_folder_has_one_app_at_a_time(self):
        (self.folder / "stay.txt").write_text("stay\n")
        first = subprocess.Popen([self.program, "--headless", "--drive", self.folder / "stay.txt", "--data", self.data,
                                  "--ports", self.ports], stderr=subprocess.DEVNULL)
        self.addCleanup(first.wait)
        self.addCleanup(first.kill)
        while not self.data.exists() or not any(self.data.iterdir()):
            self.assertIsNone(first.poll())
            time.sleep(0.01)
        self.assertIn("Vorelle is running already", self.drive("sleep 0.1\n", status=1))
        first.kill()
        first.wait()
        self.drive("sleep 0.1\n")

    def test_a_hot_fix_is_left_out_when_it_takes_the_home_screen_away_and_not_after_an_outage(self):
        self.serve()
        scripts = self.install() / "assets/scripts"
        scripts.unlink()
        (scripts / "hotfix").mkdir(parents=True)
        closes_home = """
            var T = importType
            var ui = T("UI.UIManager").instance
            T("EventManager").AddStaticHandler(T("GlobalEventHandler")((id, args) => {
                if (args[0] == "UIMain") { ui.HidePanel("UIMain")  ui.OpenPanel_Notice("Away", T("UI.NoticeType").Stay) }
            }), T("EEvent").UI_ShowAfterUpdate)"""
        for text, command, shown in (("fine = true", "swallow 1001 0", 4 * ["UIMessageBox"]),
                                     ("fine = 2", "swallow 1002 0", 4 * ["UIMessageBox"]),
                                     (closes_home, "heal", [*3 * ["UINotice/=Away"], "UIMain"])):
            with self.subTest(command):
                (scripts / "hotfix/main.script").write_text(text)
                self.tell(command)
                said = [self.drive(f"wait {each} 60\n") for each in shown]
                self.assertEqual(["The hot-fix is left out" in each for each in said], [each == "UIMain" for each in shown])

    def test_damaged_files_are_told_and_the_app_has_its_texts(self):
        self.serve()
        cases = [("data/settings.json", '{\n"MusicValue":0.5,\n"Sound', "settings.json are damaged"),
                 ("data/settings.json", "", "settings.json are damaged"),
                 ("assets/texts/language.json", '[{"key": "Mess', "texts of the app cannot be read"),
                 ("assets/texts/language.json", "{}", "texts of the app cannot be read"),
                 ("assets/texts/language.json", None, "texts of the app are missing"),
                 ("assets/texts/blockedtext.json", "no JSON", "blocked words cannot be read"),
                 ("assets/texts/blockedtext.json", "{}", "blocked words cannot be read"),
                 ("assets/texts/blockedtext.json", None, "blocked words is missing"),
                 ("assets/config.json", '{"servers": [', "config.json cannot be used"),
                 ("assets/config.json", None, "config.json cannot be used")]
        for name, content, told in cases:
            with self.subTest(file=name, content=content):
                file = self.install() / name
                file.unlink() if content is None else file.write_text(content)
                # Without its addresses the app can only say that it reaches nobody.
                lost = 'wait UIMessageBox 60\nexpect UIMessageBox/txt_title "Vorelle cannot be reached"\n'
                self.drive(lost if file.name == "config.json" else SIGN_IN + ASKS_TO_QUIT)
                self.assertIn(told, (self.data / "log.txt").read_text())

    def test_the_device_id_reaches_the_server_and_no_log_or_report(self):
        self.serve()
        self.drive("sleep 0.1\n")
        device = json.loads((self.data / "settings.json").read_text())["deviceId"]
        # A server that repeats it in its complaints, and a version that is none.
        self.tell(f"forget\nrefuse 1002 5 1 no shelf for {device}\n"
                  'answer 1040 {"appVersionList": [{"appVersion": "soon", "newest": true}]}')
        said = self.drive(SIGN_IN + "server drop\n" + SIGN_IN,
                          "--log", "--control", self.server.urls["control"])
        self.assertIn(device, self.tell("received 1001"))
        counted = {each["deviceId"] for each in json.loads(self.tell("events"))}
        counted |= {each["data"]["deviceId"] for each in json.loads(self.tell("received 1105"))}
        self.assertEqual(counted, {hashlib.sha256(device.encode()).hexdigest()})
        self.assertIn("crash.setUserId", (self.data / "platform.jsonl").read_text())
        self.assertIn("no shelf for", said)
        self.assertIn('The version "soon"', said)
        self.assertNotIn(device[:12], said)
        holders = [file.name for file in self.data.rglob("*") if file.is_file() and device.encode() in file.read_bytes()]
        self.assertEqual(sorted(holders), ["device-id", "settings.json"])

    def test_the_push_token_reaches_the_server_and_no_log(self):
        self.serve()
        self.data.mkdir()
        (self.data / "settings.json").write_text('{"pushToken": "moth-and-bell"}')
        said = self.drive(SIGN_IN, "--log")
        self.assertIn("moth-and-bell", self.tell("received 1060"))
        self.assertNotIn("moth-and-bell", said + (self.data / "log.txt").read_text())

    def test_a_wrong_command_line_is_explained(self):
        for words, told in [("--colour", 'no option "--colour"'), ("--platform", "--platform needs a value"),
                            ("--size 5x5", '--size cannot be "5x5"'), ("--headless", "add --drive")]:
            ended = self.start(*words.split())
            self.assertEqual(ended.returncode, 2)
            self.assertIn(told, ended.stderr)


unittest.main()
