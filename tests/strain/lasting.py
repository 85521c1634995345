"""A world whose server outlives the app, and can be asked while the app runs."""
import json
import os
import pathlib
import subprocess
import sys
import urllib.request

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parents[1] / "story/reading"))
from world import ROOT, World

PROGRAM = os.environ.get("PROGRAM") or ROOT / "build" / os.environ.get("PRESET", "release") / "vorelle"
PACK = ROOT / "build" / os.environ.get("PRESET", "release") / "pack"
BOOKS = sorted(each.parent.name for each in (ROOT / "books").glob("*/chapters"))


def prepare(folder):
    """Has the app built and its content packed, unless PROGRAM names one that is ready."""
    if not os.environ.get("PROGRAM"):
        World(folder / "prepared").run("")


class LastingWorld(World):
    def __enter__(self):
        content = ["--content", ROOT / "build/content"]
        if self.books:
            added = self.folder / "content"
            subprocess.run([PACK, "add", ROOT / "build/content", added, ROOT / "build/keys", ROOT / "build/drawings",
                            self.books], check=True, stdout=subprocess.DEVNULL)
            content = ["--content", added, *content]
        self.server = subprocess.Popen(["/usr/bin/python3", ROOT / "server", "--with-parent", *content,
                                        "--data", self.folder / "data/server"], stdout=subprocess.PIPE)
        self.addresses = json.loads(self.server.stdout.readline())
        return self

    def __exit__(self, *error):
        self.server.terminate()
        self.server.communicate()

    def command(self):
        return [PROGRAM, "--size", "166x360", "--control", self.addresses["control"],
                "--ports", ",".join(3 * [str(self.addresses["ports"][0])])]

    def tell(self, words):
        direct = urllib.request.build_opener(urllib.request.ProxyHandler({}))
        text = direct.open(self.addresses["control"], words.encode()).read().decode()
        return json.loads(text) if text[0] in "[{" else text

    def last_words(self):
        return (self.folder / "log.txt").read_text(errors="replace")[-6000:]


class FurtherDevice(World):
    """Another data folder at the same server."""

    def __init__(self, folder, world):
        super().__init__(folder)
        self.command = world.command
