#!/usr/bin/python3
"""The real app, driven, while its server makes trouble: trouble.py PROGRAM [--seed N] [--real-pauses]

Its socket is dropped 200 times at random moments, from the version check on; answers are delayed, lost and reordered;
the server is stopped three times, until the reader is asked. In the end the reader is logged in and at home, nothing
covers the screen, and what was lost was asked for again, but only once on each connection. With --real-pauses the app
waits between its attempts as long as it does for a reader, and all takes twelve minutes.
"""
import argparse
import collections
import http.client
import json
import pathlib
import random
import subprocess
import sys
import tempfile
import time
import urllib.parse

ROOT = pathlib.Path(__file__).resolve().parents[2]
DROPS_BEFORE_LOGIN, DROPS_AFTER, STOPS = 20, 180, 3
VERSION, LOGIN, LOGIN_AGAIN = "1040", "1001", "1061"
FIRST_DATA = ["1015", "1032", "1067", "1086", "1097", "1114"]
LIBRARY, SHELF, AFTER_SHELF = ["900", "1002", "1090", "1092"], "1002", "1080"

# What the reader does and sees. A push of 9001 is the sign that the trouble is over: its question can only be seen by
# an app that hears its server.
READER = STOPS * """
wait UIMessageBox/btn_confirm[0] 900
expect UIWaitting off
expect UIMessageBox/txt_title "No connection"
server start
tap UIMessageBox/btn_confirm[0]
wait gone UIMessageBox
""" + """
wait UIMessageBox 900
expect UIMessageBox/txt_title "Signed in on another device"
expect UIWaitting off
expect UIMain on
"""


class Trouble:
    def __init__(self, control, app, seed):
        self.control = http.client.HTTPConnection(urllib.parse.urlsplit(control).netloc)
        self.app = app
        self.random = random.Random(seed)

    def tell(self, words):
        self.control.request("POST", "/control", words)
        answer = self.control.getresponse()
        text = answer.read().decode()
        assert answer.status == 200, text
        return json.loads(text) if text[0] in "[{" else text

    def wait(self, what, holds):
        end = time.monotonic() + 120
        while not (found := holds()):
            assert self.app.poll() is None and time.monotonic() < end, f"The app never {what}."
            time.sleep(0.002)
        return found

    def wait_for_login(self):
        return self.wait("logged in", lambda: [each for each in self.tell("connections") if each["account"]])

    def drop(self, number):
        """Five attempts in a row that fail would bring the question, so every third connection gets its first word."""
        connection = self.wait("connected", lambda: self.tell("connections"))[0]["connection"]
        if number % 3 == 0:
            self.wait("spoke", lambda: self.tell(f"received all {connection}"))
        time.sleep(self.random.choice([0, 0.002, 0.02, 0.1]) * self.random.random())
        self.tell("drop")
        self.wait("was dropped", lambda: all(each["connection"] != connection for each in self.tell("connections")))

    def make(self):
        for number in range(DROPS_BEFORE_LOGIN):
            self.drop(number)
            if number == DROPS_BEFORE_LOGIN // 2:
                self.tell(f"heal\nlose {LOGIN} 0")
        self.tell("heal\ndelay 1141 0.1\nswap 1090\nlose 1092\ndelay 900 0.2\nlose 1002")
        self.wait("asked for the reader's data", lambda: self.tell("received 1032"))

        for number in range(DROPS_AFTER):
            fault = self.random.choice(["heal", "delay all 0.05", "lose all", "swap all"])
            self.tell(f"heal\n{fault}")
            self.drop(number)
            if number % (DROPS_AFTER // STOPS) == 30:
                self.wait_for_login()
                self.tell("stop")
                self.wait("was dropped", lambda: not self.tell("connections"))
        self.tell("heal")
        last = self.wait_for_login()
        # The message that follows the shelf may be lost with its connection; the shelf's pictures are always asked for.
        self.wait("got its shelf", lambda: "/banner/" in json.dumps(self.tell("fetched")))
        self.tell("push 9001 9001")
        return last[0]


def check(received, last):
    asked = [each for each in received if each["mid"] in (VERSION, LOGIN, LOGIN_AGAIN)]
    order = [each["mid"] for each in asked]
    assert order == sorted(order, key=[VERSION, LOGIN, LOGIN_AGAIN].index), "A step was made again after the next one."
    on_each = collections.Counter((each["connection"], each["mid"]) for each in asked)
    assert max(on_each.values()) == 1, "One connection asked the same twice."
    assert on_each[last["connection"], LOGIN_AGAIN] == 1 and last["account"] == 1, "Somebody else is logged in."
    count = collections.Counter(each["mid"] for each in received)
    for mid in FIRST_DATA + LIBRARY:
        connections = [each["connection"] for each in received if each["mid"] == mid]
        assert connections and len(set(connections)) == len(connections), f"{mid} was asked for on {connections}."
    mids = [each["mid"] for each in received]
    later = mids[mids.index(AFTER_SHELF):] if AFTER_SHELF in mids else []
    assert SHELF not in later, "The shelf was asked for after it had come."
    print(f"{last['connection']} connections: {count[VERSION]} version checks, {count[LOGIN]} logins, "
          f"{count[LOGIN_AGAIN]} short logins, {count[SHELF]} requests for the shelf.")


def main(folder):
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("program")
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--real-pauses", action="store_true")
    options = parser.parse_args()

    content = pathlib.Path(options.program).parent / "library/content"
    server = subprocess.Popen(["/usr/bin/python3", ROOT / "server", "--with-parent", "--content", content], stdout=subprocess.PIPE)
    addresses = json.loads(server.stdout.readline())
    steps, log = folder / "steps.txt", folder / "log.txt"
    steps.write_text("show real-time\n" + ("" if options.real_pauses else "show quick-retries\n") + READER)
    trouble = Trouble(addresses["control"], None, options.seed)
    trouble.tell(f"lose {VERSION} 0")
    trouble.app = subprocess.Popen(
        [options.program, "--headless", "--drive", steps, "--data", folder / "data", "--shots", folder,
         "--control", addresses["control"], "--ports", ",".join(3 * [str(addresses["ports"][0])])],
        stderr=log.open("w"))
    try:
        last = trouble.make()
        assert trouble.app.wait(120) == 0, "The reader saw something else."
        check(trouble.tell("received"), last)
    except AssertionError as error:
        sys.exit(f"{log.read_text()[-3000:]}\n{error}")
    finally:
        trouble.app.kill()
        trouble.app.wait()


with tempfile.TemporaryDirectory() as temporary:
    main(pathlib.Path(temporary))
