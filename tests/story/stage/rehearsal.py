"""Books of a few nodes that borrow the art of Lantern Quarter."""
import json
import pathlib
import shutil
import sys

sys.path.append(str(pathlib.Path(__file__).resolve().parents[1] / "reading"))
from test_rules import COMMON, call, chapter, command, line, option, value  # noqa: E402, F401
from world import ROOT  # noqa: E402

LENDER = ROOT / "books/lantern-quarter"
NO_FIGURE = {"name": "caller", "displayName": "The caller"}  # somebody whom that book lacks


def place(name):
    return command("background.set", n=name, p=0.5)


def says(speaker, text, *statements, face="calm", thought=False):
    return {"t": "cd", "cd": {"m": text, "ml": thought, "c": {"n": speaker, "f": face}}, "l": list(statements)}


def asks(speaker, text, *options, **more):
    who = {"c": {"n": speaker, "f": "calm"}} if speaker else {}
    return {"t": "b", "b": {"m": text, "bo": [str(each) for each in options], **who, **more}}


def picture(text, name, price="", **more):
    return {"t": "bo", "bo": {"m": text, "inagepath": name, "p": price}, **more}


def outfits():
    return command("character.dress.select", n="mira", style="hall", dressSelectPart="clothes", dressSelectValue=[
        {"n": "teal_coat", "describe": "Warm, plain, four deep pockets."},
        {"n": "festival_dress", "cost": "12", "h": "tied",
         "describe": "Lantern silk. You sewed it for a customer who never came. It has waited long enough."},
        {"n": "work_apron"}])


def phone(kind, other, **more):
    return command("stage.phone", stagePhoneT=kind, self="mira", tag=other, **more)


def write(shelf, name, *nodes, prices={}, **record):
    folder = pathlib.Path(shelf) / name
    info = json.loads((LENDER / "info.json").read_text())
    info["characters"].append(NO_FIGURE)
    book = {"bookName": "Lantern Quarter", "chapters": [{"prices": prices}], **record}
    files = {"info.json": json.dumps(info), "book.json": json.dumps(book),
             "scripts/common.txt": COMMON, "chapters/1.json": chapter(*({"d": 0, **each} for each in nodes))}
    for path, text in files.items():
        (folder / path).parent.mkdir(parents=True, exist_ok=True)
        (folder / path).write_text(text)
    for art in ("characters", "backgrounds", "atlases/imageselect", "atlases/uicolor", "pictures/cover.svg"):
        (folder / art).parent.mkdir(exist_ok=True)
        if not (folder / art).exists():
            (shutil.copytree if (LENDER / art).is_dir() else shutil.copy)(LENDER / art, folder / art)
