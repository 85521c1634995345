"""The lines of all tables, and the frames that the real app has logged while a bench drove it."""
import collections
import statistics

ROW = "{:<52} {:>12} {:>12}  {}"
Frame = collections.namedtuple("Frame", "app real milliseconds resident heap state node all drawn card")


def frames(world, name):
    rows = [line.split("\t") for line in (world.folder / f"{name}.tsv").read_text().splitlines()]
    return [Frame(*map(float, row[:5]), *row[5:7], *map(float, row[7:])) for row in rows]


def report(what, figure, unit, limit=None, beside="", least=None):
    """The figure should be `limit` at most, or `least` at least."""
    verdict = ""
    if limit is not None:
        verdict = f"{'' if figure <= limit else 'MISSED, should be '}at most {limit} {unit}"
    elif least is not None:
        verdict = f"{'' if figure >= least else 'MISSED, should be '}at least {least} {unit}"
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
