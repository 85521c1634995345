"""For benches that drive the real app: the frames that it has logged, and the lines of their tables."""
import collections
import statistics

ROW = "{:<52} {:>12} {:>12}  {}"
Frame = collections.namedtuple("Frame", "app real milliseconds resident heap state node all drawn card")


def frames(world, name):
    rows = [line.split("\t") for line in (world.folder / f"{name}.tsv").read_text().splitlines()]
    return [Frame(*map(float, row[:5]), *row[5:7], *map(float, row[7:])) for row in rows]


def report(what, figure, unit, limit=None, beside=""):
    verdict = "" if limit is None else f"{'' if figure <= limit else 'MISSED, should be '}at most {limit} {unit}"
    print(ROW.format("  " + what, beside, f"{figure:.1f} {unit}", verdict).rstrip())


def both_threads(seen, pick):
    """What `pick` makes of the sorted times of the frames: on the main thread, and on the one that calls OpenGL."""
    return pick(sorted(frame.milliseconds for frame in seen)), pick(sorted(frame.card for frame in seen))


def of_hundred(share):
    return lambda times: times[len(times) * share // 100]


def report_threads(what, runs, limit=None):
    """The median of `both_threads` over the runs. The limit is the main thread's."""
    main, card = map(statistics.median, zip(*runs))
    report(what, main, "ms", limit, f"(GL {card:.1f})")
