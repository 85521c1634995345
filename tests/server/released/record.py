#!/usr/bin/python3
"""Has the server of an earlier commit keep the records of one reader: tests/server/released/record.py COMMIT PACK > NAME.sql

PACK is the packer of that commit."""
import asyncio
import json
import pathlib
import sqlite3
import subprocess
import sys
import tempfile

import aiohttp

HERE = pathlib.Path(__file__).resolve().parent
sys.path.insert(0, str(HERE.parent))
from client import App, Server  # noqa: E402


async def read(urls):
    async with aiohttp.ClientSession() as http:
        app = await App(http, urls).login("phone")
        await app.get(1111, inId="1,2", statusType=1)
        await app.get(1112, inId=1)
        # A choice is paid for, and the story leads from the first chapter to the third.
        await app.get(1006, bookId="jumps")
        await app.get(1030, bookId="jumps", chapterId=11, rowNo="5", keyName="p", diamond=8)
        await app.get(1005, bookId="jumps", chapterId=11, rowNo="6")
        await app.send(1012, bookId="jumps", mainChptNo=3)
        await app.get(1010, bookId="jumps", chapterId=11)
        # The second chapter is bought and begun.
        await app.get(1006, bookId="plain")
        await app.get(1010, bookId="plain", chapterId=21)
        await app.get(1024, bookId="plain", chapterId=22)
        await app.get(1006, bookId="plain")
        await app.get(1027, bookId="plain", varType=0, varName="trust", varValue="2")
        await app.get(1005, bookId="plain", chapterId=22, rowNo="20", percentage=40)
        await app.close()


with tempfile.TemporaryDirectory() as folder:
    archive = subprocess.run(["git", "archive", sys.argv[1], "server"], check=True, stdout=subprocess.PIPE, cwd=HERE.parents[2])
    subprocess.run(["tar", "x", "-C", folder], check=True, input=archive.stdout)
    subprocess.run([sys.argv[2], "books", *(f"{folder}/{each}" for each in ("content", "keys", "drawings")), HERE / "books"], check=True,
                   stdout=sys.stderr)
    server = Server("--data", f"{folder}/data", "--content", f"{folder}/content", program=f"{folder}/server")
    asyncio.run(read(server.urls))
    server.stop()
    records = sqlite3.connect(next(pathlib.Path(folder, "data").glob("server*.sqlite")))
    records.executescript("DELETE FROM comments; DELETE FROM mails WHERE id > 2; UPDATE mails SET content = '', expires = 9999999999999")
    print(*records.iterdump(), f"PRAGMA user_version = {records.execute('PRAGMA user_version').fetchone()[0]};", sep="\n")
