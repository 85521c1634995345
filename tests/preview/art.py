"""The art preview in the real app: art.py [FOLDER] goes through every look and place of Lantern Quarter, and keeps a
picture of each in FOLDER."""
import json
import pathlib
import subprocess
import sys
import tempfile

ROOT = pathlib.Path(__file__).resolve().parents[2]
BOOK = ROOT / "books/lantern-quarter"
SHOTS = len(sys.argv) > 1


def choose(what, row):
    # Nine names are in view. A slow drag brings six more, and the list stays where it was left.
    scroll = "drag 760 1258 760 770 2\nsleep 2\n" * (row > 8 and row % 6 == 3)
    return f"tap GamePreView/{what}NameBtn\n{scroll}tap {what}NameListPanel/{row}\n"


def looks(art):
    """What each part's menu offers, in its order."""
    yield "face", [face["name"] for face in art["bodies"][0]["faces"]]
    for collection in art["partCollections"]:
        if collection["name"] in ("Hair", "Clothes"):
            yield collection["name"].lower(), list(dict.fromkeys(layer["name"] for layer in collection["parts"]))


def every_look():
    info = json.loads((BOOK / "info.json").read_text())
    steps = "tap GamePreView/readBookBtn\nwait ScenePanel\n"
    for row, character in enumerate(each for each in info["characters"] if each["path"]):
        steps += choose("character", row) + f'sleep 1\nexpect GamePreView/characterNameText "{character["name"]}"\n'
        for part, names in looks(json.loads((BOOK / "characters" / character["path"] / "art.json").read_text())):
            first = names.index(character[f"character{part.title()}"])
            for name in names[first + 1:] + names[:first + 1]:
                steps += f'tap {part}/rightBtn\nexpect {part}/contentText "{name}"\nwait CharacterPanel/{name}\n'
                steps += f"shot {character['name']}-{part}-{name}\n" * SHOTS
            steps += f'tap {part}/leftBtn\nexpect {part}/contentText "{names[first - 1]}"\ntap {part}/rightBtn\n'
    for row, scene in enumerate(info["scenes"]):
        steps += choose("scene", row) + f'sleep 1\nexpect GamePreView/sceneNameText "{scene["name"]}"\n'
        steps += f"shot place-{scene['name']}\n" * SHOTS
    return steps, info


def run(folder, steps):
    (folder / "steps.txt").write_text(steps + "received received\n")
    done = subprocess.run([ROOT / "run", "--preview", "--headless", "--drive", folder / "steps.txt", "--shots", folder,
                           "--data", folder / "data"], capture_output=True, text=True)
    assert done.returncode == 0 and not done.stderr, done.stderr
    for name in ("received.json", "received.connections.json"):
        assert json.loads((folder / name).read_text()) == [], "the preview has talked to the game server"


with tempfile.TemporaryDirectory() as scratch:
    folder = pathlib.Path(sys.argv[1] if SHOTS else scratch)
    steps, info = every_look()
    run(folder, steps + "tap GamePreView/sceneNameBtn\n" + "shot preview\n" * SHOTS)
    assert len(list((folder / "data").rglob("preview/lantern-quarter/background/*.jpg"))) == len(info["scenes"])

    # The next start knows what was chosen; another book comes from the server's list.
    run(folder, f'sleep 0.1\nexpect GamePreView/sceneNameText "{info["scenes"][-1]["name"]}"\n'
        "tap GamePreView/reDownloadBookBtn\nwait ScenePanel\nwait CharacterPanel/base\nsleep 4\n" + choose("book", 0) +
        'expect GamePreView/bookNameText "alder-street-after-dark"\n')

    # That book has neither the character nor the place that were looked at last.
    run(folder, 'wait "GamePreView/=Choose a book and tap Load."\ntap GamePreView/readBookBtn\n'
        'wait "GamePreView/=Choose a character or a background."\n' + "shot nothing-chosen\n" * SHOTS +
        choose("scene", 0) + "wait ScenePanel\nexpect GamePreView/hintText off\n" + "shot other-book\n" * SHOTS)
