#!/usr/bin/python3 -B
"""Random touches all over the app, while the server drops, delays and refuses: roaming.py [--steps N] [--seed N]

No crash, no error from an object that is gone, and from wherever the touches stop a way leads home. Every second start
is a new reader's. The seed fixes the dice, not when answers come: a failure may need some tries to show again, so its
folder is kept, with every touch that led to it.
"""
import argparse
import concurrent.futures
import functools
import itertools
import math
import pathlib
import shutil
import sys
import tempfile

from lasting import BOOKS, LastingWorld, prepare

STRETCH, STRETCHES = 250, 4  # steps until the way home is tried, and so many times in one start


def steps_of(seed):
    """The first stretch begins with the app's own start, and one begins inside a book."""
    steps = "show quick-retries\n"
    for stretch in range(STRETCHES):
        if stretch == 1:
            book = "lantern-quarter" if seed % 2 else BOOKS[seed // 2 % len(BOOKS)]
            steps += f"server bank freeTicket 20\nswap {book}\n"
        steps += f"roam {STRETCH} {seed * STRETCHES + stretch}\nhome\n"
    return steps


def live(world, seed):
    """Returns how many steps were made, and whether all was well. Some of the server's refusals close the app."""
    world.tell("heal")
    status = world.start(steps_of(seed)).wait()
    trails = [world.folder / f"roam-{seed * STRETCHES + each}.txt" for each in range(STRETCHES)]
    made = sum(len(each.read_text().splitlines()) for each in trails if each.exists())
    return made, status == 0 or (status == 1 and world.last_words().rstrip().endswith("the app has quit"))


def visit(folder, first):
    """Two starts of one reader. Returns the steps made, and the seed that failed."""
    made = 0
    with LastingWorld(folder / str(first)) as world:
        for seed in first, first + 1:
            steps, well = live(world, seed)
            made += steps
            if not well:
                print(f"{world.last_words()}\nSeed {seed} failed; see {world.folder}\n", flush=True)
                return made, seed
    shutil.rmtree(world.folder)
    return made, None


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("--steps", type=int, default=2000, help="200000 is the full count")
    parser.add_argument("--seed", type=int, default=0, help="of the first start; each further one takes the next")
    parser.add_argument("--jobs", type=int, default=1, help="readers side by side")
    options = parser.parse_args()
    folder, total, failed = pathlib.Path(tempfile.mkdtemp(prefix="roaming-")), 0, []
    prepare(folder)
    seeds = itertools.count(options.seed, 2)
    with concurrent.futures.ThreadPoolExecutor(options.jobs) as pool:
        while total < options.steps and not failed:
            readers = itertools.islice(seeds, math.ceil((options.steps - total) / (2 * STRETCHES * STRETCH)))
            for made, seed in pool.map(functools.partial(visit, folder), readers):
                total += made
                failed += [seed] * (seed is not None)
                print(f"{total} steps", flush=True)
    if failed:
        sys.exit(f"These seeds failed: {failed}")
    shutil.rmtree(folder)


if __name__ == "__main__":
    main()
