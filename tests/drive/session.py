"""session.py STEPS FOLDER: drives a new reader's app by a file of steps; the device and the pictures go to FOLDER."""
import os
import pathlib
import shutil
import sys

steps, folder = sys.argv[1:]
shutil.rmtree(folder, ignore_errors=True)
run = pathlib.Path(__file__).resolve().parents[2] / "run"
os.execv(run, [run, "--headless", "--drive", steps, "--data", f"{folder}/data", "--shots", folder])
