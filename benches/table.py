#!/usr/bin/env python3
"""Prints the results of several benchmark programs as one table: table.py RESULT.json...

A file is named like its room. Times are of the main thread's processor unless a benchmark counts real time.
"""
import json
import pathlib
import sys

ROW = "{:<60} {:>12} {:>12}  {}"


def text(value, unit):
    return f"{value:.3g} {unit}" if value < 1000 else f"{value:.0f} {unit}"


print(ROW.format("", "processor", "real time", "").rstrip())
for path in map(pathlib.Path, sys.argv[1:]):
    print(path.stem)
    for run in json.loads(path.read_text())["benchmarks"]:
        if run["run_type"] == "aggregate" and run["aggregate_name"] != "median":
            continue
        if run["run_type"] == "iteration" and run.get("repetitions", 1) > 1:
            continue
        name = "  " + run["run_name"].removeprefix("BM_").replace("_", " ")
        if run.get("error_occurred"):
            print(ROW.format(name, "failed", "", run.get("error_message", "")))
            continue
        unit, note = run["time_unit"], ""
        if "limit" in run:
            measured = run["real_time" if run["run_name"].endswith("/real_time") else "cpu_time"]
            note = ("under " if measured < run["limit"] else "MISSED: should be under ") + text(run["limit"], unit)
        print(ROW.format(name, text(run["cpu_time"], unit), text(run["real_time"], unit), note).rstrip())
