#!/usr/bin/env python3
"""Prints the results of several benchmark programs as one table: table.py RESULT.json...

A file is named like its room. Where a benchmark has a limit, its processor time is what counts, or its real time if it
measures that. A benchmark that takes its own time has only that one, and may say in its label what it means.
"""
import json
import pathlib
import re
import sys

from figures import ROW

NANOSECONDS = {"ns": 1, "us": 1e3, "ms": 1e6, "s": 1e9}


def text(time, unit):
    time *= NANOSECONDS[unit]
    unit = next((u for u in ("s", "ms", "us") if time >= NANOSECONDS[u]), "ns")
    return f"{time / NANOSECONDS[unit]:.3g} {unit}" if time < 1e12 else f"{time / 1e9:.0f} s"


def title(name):
    name = re.sub(r"/(iterations|repeats):\d+|/manual_time", "", name).removeprefix("BM_")
    words = re.sub(r"(?<=[a-z0-9])(?=[A-Z])", " ", name).replace("_", " ").lower()
    return "  " + words[:1].upper() + words[1:]


print(ROW.format("", "processor", "real time", "").rstrip())
for path in map(pathlib.Path, sys.argv[1:]):
    print(path.stem)
    for run in json.loads(path.read_text())["benchmarks"]:
        repeated = run.get("repetitions", 1) > 1
        if repeated and run.get("aggregate_name") != "median":
            continue
        if run.get("error_occurred"):
            print(ROW.format(title(run["run_name"]), "failed", "", run.get("error_message", "")))
            continue
        unit, note = run["time_unit"], run.get("label", "")
        own = "/manual_time" in run["run_name"]
        if "limit" in run:
            time = run["real_time" if own or "/real_time" in run["run_name"] else "cpu_time"]
            verdict = ("under " if time < run["limit"] else "MISSED, should be under ") + text(run["limit"], unit)
            note = f"{verdict}; {note}" if note else verdict
        print(ROW.format(title(run["run_name"]), "" if own else text(run["cpu_time"], unit), text(run["real_time"], unit), note).rstrip())
