"""For benches that drive the real app: the frames that it has logged, and the lines of their tables."""
import collections

ROW = "{:<52} {:>12} {:>12}  {}"
Frame = collections.namedtuple("Frame", "app real milliseconds resident heap state node all drawn card")


def frames(world, name):
    rows = [line.split("\t") for line in (world.folder / f"{name}.tsv").read_text().splitlines()]
    return [Frame(*map(float, row[:5]), *row[5:7], *map(float, row[7:])) for row in rows]


def report(what, figure, unit, limit=None):
    verdict = "" if limit is None else f"{'' if figure <= limit else 'MISSED, should be '}at most {limit} {unit}"
    print(ROW.format("  " + what, "", f"{figure:.1f} {unit}", verdict).rstrip())
