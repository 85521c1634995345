#!/usr/bin/python3
"""The local server as an app meets it, over real sockets, beside the real packer. `@message` in server/ names the numbers."""
import binascii
import contextlib
import json
import logging
import os
import pathlib
import resource
import shutil
import sqlite3
import subprocess
import tempfile
import unittest

import aiohttp
from yarl import URL

from client import ROOT, App, Server
from contract import BANK, CONTRACT, UNANSWERED, faults

BUILD = ROOT / "build" / os.environ.get("PRESET", "release")
PACK, LIBRARY = BUILD / "pack", BUILD / "library/content"
BOOK = "lantern-quarter"
RELEASED = pathlib.Path(__file__).parent / "released"
logging.getLogger("asyncio").setLevel("ERROR")  # it reports the start of each server as slow


class ServerTest(unittest.IsolatedAsyncioTestCase):
    async def asyncSetUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.folder = pathlib.Path(folder.name)
        (self.folder / "content").mkdir()
        self.http = aiohttp.ClientSession()
        self.addAsyncCleanup(self.http.close)
        self.begin()

    def begin(self, *options):
        self.server = Server("--data", self.folder / "data", "--content", self.folder / "content", "--content", LIBRARY, *options)
        self.addCleanup(self.server.stop)

    def publish(self, *chapters, book="b", **record):
        """Packs a book while the server runs. Each chapter is its entry in book.json; one whose "text" is None is not
        written yet, and one that is left out is withdrawn."""
        files, entries = self.folder / "shelf" / book / "chapters", {}
        if files.exists():
            entries = {each["file"]: {**each, "withdrawn": True} for each in json.loads((files.parent / "book.json").read_text())["chapters"]}
        files.mkdir(parents=True, exist_ok=True)
        for number, chapter in enumerate(chapters, 1):
            file = chapter.setdefault("file", str(chapter.get("chapterId", number)))
            text = chapter.pop("text", chapter.get("name", file))
            if text is not None:
                (files / f"{file}.json").write_text(json.dumps({"content": [{"k": "1", "t": "n", "n": {"m": text}}]}))
            entries.pop(file, None)
        (files.parent / "book.json").write_text(json.dumps({"chapters": [*chapters, *entries.values()], **record}))
        self.pack(self.folder / "shelf")

    def pack(self, shelf):
        packed = subprocess.run([PACK, "books", self.folder / "content", self.folder / "keys", self.folder / "drawings", shelf],
                                capture_output=True, text=True)
        self.assertEqual(packed.returncode, 0, packed.stderr)

    def app(self, **options):
        app = App(self.http, self.server.urls, **options)
        self.addAsyncCleanup(app.close)
        return app

    async def test_start_of_the_app(self):
        for packed in True, False:
            app = await self.app(packed=packed).connect()
            await app.get(1040, platform=1, deviceId="phone")
            keys = [row["infoKey"] for row in (await app.get(1141, infoKeys="common,mainIndex,nothing"))["infoList"]]
            self.assertEqual(keys, ["common", "mainIndex"])
            self.assertEqual(await app.ask(1002), {"mId": "1000"})  # not logged in yet
            login = await app.ask(1001, deviceId="phone")
            self.assertEqual(login["data"]["isFirst"], packed)
            self.assertEqual(login["userId"], "1")
            shelf = await app.get(1002)
            self.assertIn(BOOK, [book["bookId"] for book in shelf["carouselBook"]])
            self.assertEqual(len((await app.get(900))["bookList"]), 14)

    async def test_contract(self):
        app = await self.app().connect()
        replies = {}
        for number, request, form in CONTRACT:
            data = request(replies) if callable(request) else request
            if form is UNANSWERED:
                await app.send(number, **data)
            else:
                replies[number] = await app.get(number, **data)
                self.assertEqual(list(faults(replies[number], form, str(number))), [])
        self.assertEqual({push["mId"] for push in app.pushes}, {"1009", "1023", "1086"})
        self.assertEqual(list(faults(app.take_pushes()["1009"], BANK, "1009")), [])

    async def test_all_is_back_after_a_restart(self):
        async def everything(app):
            return [await app.get(number, deviceId="phone") for number in (1002, 1067, 1086, 1106, 1107, 1114, 1001)]

        app = await self.app().login("phone")
        await app.get(1042, bookId=BOOK, commentText="Seven corners.")
        await app.get(1045, bookId=BOOK, commentId=1, attitude=1)
        await app.get(1112, inId=1)
        for number in 1006, 1014, 1068:
            await app.get(number, bookId=BOOK, favourite=True)
        before = await everything(app)
        self.assertEqual([before[-1][name] for name in ("favouriteCnt", "commentCnt", "likesCnt")], [1, 1, 1])
        self.server.process.kill()
        self.begin()
        self.assertEqual(await everything(await self.app().login("phone")), before)

    async def test_every_message_without_data(self):
        """Each message of the table answers or refuses, whatever is missing, and the connection lives on."""
        app = await self.app().login("phone")
        silent = {1012, 1033, 1056, 1081, 1095, 1105, 1121}
        for number in range(900, 1150):
            await app.send(number)
            reply = {}
            while number not in silent and reply.get("mId") != str(number):
                reply = await app.receive()
            self.assertNotEqual(reply.get("code", 0), 500, reply)
        await app.get(1015)

    async def test_play_a_book(self):
        app = await self.app().login("phone")
        details = await app.get(1003, bookId=BOOK, isFirst=True, enter=False)
        self.assertTrue(details["enterable"] and details["purchased"])
        game = await app.get(1006, bookId=BOOK)
        self.assertEqual((game["rowNo"], game["varList"], game["optionList"]), ("0", [], []))
        here = {"bookId": BOOK, "chapterId": str(game["chapterId"])}

        await app.get(1027, bookId=BOOK, varType=0, varName="trust", varValue="1")
        await app.get(1027, bookId=BOOK, varType=7, varName="stage", varValue={"es": "Phone"})
        jump = {**here, "rowNo": "34", "keyName": "p", "viewAdv": 0}
        for question in 1130, 1030:
            self.assertEqual((await app.ask(question, **jump, diamond=1))["msg"], "This choice costs 6 diamonds, not 1.")
        for diamonds, enough in (5, False), (30, True):
            await app.control(f"bank freeDiamond {diamonds}")
            self.assertEqual((await app.get(1130, **jump, diamond=6))["checkResult"], enough)
        app.take_pushes()
        for free_diamonds in 24, None:  # the second time it is bought already
            self.assertEqual(await app.get(1030, **jump, diamond=6), {"viewAdv": 0})
            self.assertEqual(app.take_pushes().get("1009", {}).get("freeDiamond"), free_diamonds)
        await app.get(1005, **here, rowNo="36", percentage=40)
        await app.get(1027, bookId=BOOK, varType=0, varName="trust", varValue="2")  # no place follows it

        self.assertEqual(self.server.stop(), 0)
        self.begin()
        app = await self.app().login("phone")
        game = await app.get(1006, bookId=BOOK)
        self.assertEqual(game["rowNo"], "36")
        self.assertEqual(game["varList"], [{"varType": 0, "varName": "trust", "varValue": "1"},
                                           {"varType": 7, "varName": "stage", "jsonValue": {"es": "Phone"}}])
        self.assertEqual([(row["rowNo"], row["diamond"]) for row in game["optionList"]], [("34", 6)])

        await app.send(1056, bookId=BOOK, achieveId="1")
        end = await app.get(1010, **here)
        self.assertTrue(end["nextChapter"] and end["hasAchievement"])
        self.assertEqual((end["ticketCnt"], end["purchased"]), (1, False))
        again = await app.get(1010, **here)  # as after a lost answer
        self.assertEqual(again, {name: value for name, value in end.items() if name != "rewardChapterFreeDiamond"})

        self.assertNotEqual((await app.ask(1006, bookId=BOOK))["code"], 0)  # not bought
        app.take_pushes()
        for free_tickets in 4, None:
            await app.get(1024, bookId=BOOK, chapterId=end["chapterId"])
            self.assertEqual(app.take_pushes().get("1009", {}).get("freeTicket"), free_tickets)
        self.assertEqual((await app.get(1006, bookId=BOOK))["mainChptNo"], 2)

    async def test_what_a_book_keeps_may_fill_a_message(self):
        app = await self.app().login("phone")
        await app.get(1006, bookId=BOOK)
        most = "[" + "\"\"," * 16_600 + "0]"  # earlier apps keep up to 50,000 bytes of each
        value = {"varType": 0, "varName": "tab.*", "varValue": f"{{\"began\":{most},\"now\":{most},\"texts\":{most}}}"}
        await app.get(1027, bookId=BOOK, **value)
        await app.get(1005, bookId=BOOK, chapterId=101, rowNo="5")
        self.assertEqual((await app.get(1006, bookId=BOOK))["varList"], [value])

    async def test_poor_readers_are_refused(self):
        app = await self.app().login("phone")
        await app.get(1006, bookId=BOOK)
        chapter = (await app.get(1003, bookId=BOOK))["readChapterId"]
        following = (await app.get(1010, bookId=BOOK, chapterId=chapter))["chapterId"]
        await app.control("bank freeTicket 0\nbank freeDiamond 0")
        reply = await app.ask(1024, bookId=BOOK, chapterId=following)
        self.assertNotEqual(reply["code"], 0)
        self.assertFalse((await app.get(1003, bookId=BOOK))["purchased"])

        app.take_pushes()
        await app.control("clock 5")  # two tickets have come back meanwhile
        await app.get(1024, bookId=BOOK, chapterId=following)
        bank = app.take_pushes()["1009"]
        self.assertEqual(bank["freeTicket"], 1)
        self.assertGreater(bank["ticketRecoveryEndTime"], 0)

    async def test_a_clock_that_was_ahead_for_a_while(self):
        """All goes on as if it had never been."""
        host, app = await self.app().login("host"), await self.app().login("phone")
        comment = (await host.get(1042, bookId=BOOK, commentText="Seven corners."))["commentId"]
        await app.get(1096, redeemCode="ferry")
        await app.control("clock 9000\nbank freeTicket 0")
        self.assertEqual((await app.get(1086))["bagPropList"], [])
        for book in "saffron-at-six", "rooftop-season":
            await app.get(1014, bookId=book, favourite=True)
            await app.get(1006, bookId=book)
        await app.get(1038, advId=1)
        await host.get(1108)
        new = await self.app().login("new")

        await app.control("clock 0")
        app.take_pushes()
        for message in 1014, 1006:
            await app.get(message, bookId=BOOK, favourite=True)
        self.assertEqual(len((await app.get(1086))["bagPropList"]), 1)
        shelf = await app.get(1002)
        collection = next(column for column in shelf["shelf"] if column["columnType"] == 1)["bookList"]
        self.assertEqual([books[0]["bookId"] for books in (shelf["lastThreeBooks"], collection)], [BOOK, BOOK])
        await app.get(1045, bookId=BOOK, commentId=comment, attitude=1)
        self.assertTrue((await host.get(1109))["interactStatus"])
        await app.control("clock 25")
        self.assertEqual((await app.get(1031))["activityAdvList"][0]["viewTimes"], 3)
        self.assertEqual(app.take_pushes()["1009"]["freeTicket"], 3)
        self.assertEqual(len((await new.get(1058))["dayTicketBooks"]), 1)

    async def test_a_wrong_clock_leaves_what_was_read_last_in_its_order(self):
        """Whether it is put right while the server runs or while it is off."""
        app = await self.app().login("phone")
        await app.get(1006, bookId="saffron-at-six")
        await app.get(1006, bookId="rooftop-season")
        for hours in -9000, 0, 1, 9000:
            await app.control(f"clock {hours}")
            await app.get(1086)
        await app.get(1006, bookId="saffron-at-six")
        self.server.stop()
        self.begin()
        app = await self.app().login("phone")
        await app.get(1006, bookId=BOOK)
        self.assertEqual([book["bookId"] for book in (await app.get(1002))["lastThreeBooks"]],
                         [BOOK, "saffron-at-six", "rooftop-season"])

    async def test_balances_that_the_app_has_missed(self):
        app = await self.app().login("phone")
        await app.control("bank freeTicket 0\nclock 2.1")
        self.assertEqual((await app.receive())["data"]["freeTicket"], 0)
        await app.socket.ping()  # all that an idle app sends
        await app.socket.receive()
        self.assertEqual((await app.receive())["data"]["freeTicket"], 1)

        app = await self.app().connect()
        await app.get(1061, deviceId="phone")
        self.assertEqual(set(app.take_pushes()), {"1009", "1086"})

    async def test_outfits_and_free_chapters(self):
        """A free chapter takes no ticket. The app names the usual prices of its choices, and nothing is taken."""
        app = await self.app().login("phone")
        for chapter, choice, free, left in ((102, {"rowNo": "58", "keyName": "festival_dress", "diamond": 12}, False, 8),
                                            (103, {"rowNo": "98", "keyName": "p", "diamond": 6}, True, 20)):
            await app.get(1006, bookId=BOOK)
            end = await app.get(1010, bookId=BOOK, chapterId=chapter - 1)
            self.assertEqual((end["ticketCnt"], end["purchased"]), (0, True) if free else (1, False))
            await app.get(1024, bookId=BOOK, chapterId=chapter)
            await app.control("bank freeDiamond 20")
            self.assertEqual("limitFree" in await app.get(1006, bookId=BOOK), free)
            await app.get(1030, bookId=BOOK, chapterId=chapter, **choice)
            self.assertEqual(app.take_pushes()["1009"]["freeDiamond"], left)

    async def test_who_began_in_free_days_pays_for_no_choice_until_the_chapter_is_finished_or_begun_anew(self):
        app = await self.app().login("phone")
        taken = []

        async def take(row):
            """The price of the choice, and the chapters that the app calls free."""
            free = (await app.get(1006, bookId="b")).get("limitFree", {})
            await app.control("bank freeDiamond 9")
            app.take_pushes()
            await app.get(1030, bookId="b", chapterId=1, rowNo=row, keyName="p", diamond=6)
            taken.append([9 - app.take_pushes().get("1009", {"freeDiamond": 9})["freeDiamond"],
                          *(free.get(f"limitFree{end}MainChptNo") for end in ("Begin", "End"))])

        for free, row in ([1, 2], "4"), ([], "5"):
            self.publish({"chapterId": 1, "prices": {"4": 6, "5": 6, "6": 6}}, {"chapterId": 2}, free=free)
            await take(row)
        await app.get(1005, bookId="b", chapterId=1, rowNo="7")
        await app.get(1020, bookId="b")
        await take("6")
        self.assertEqual(taken, [[0, 1, 2], [0, 1, 1], [6, None, None]])

    async def test_who_is_in_the_last_chapter_when_another_follows_goes_on_to_it(self):
        """Though the text that they read ends the book. Who has read nothing of it yet has the new text, which knows better."""
        for row, chapter in ("5", 2), ("0", 1):
            app = await self.app().login(row)
            self.publish({"chapterId": 1})
            await app.get(1006, bookId="b")
            await app.get(1005, bookId="b", chapterId=1, rowNo=row)
            self.publish({"chapterId": 1, "text": "New"}, {"chapterId": 2})
            await app.get(1006, bookId="b")
            await app.get(1110, bookId="b")
            self.assertEqual((await app.get(1006, bookId="b"))["chapterId"], chapter)

    async def test_restarts(self):
        """What was paid for stays bought, and comes back when the chapter itself has changed."""
        def write(text):
            self.publish({"chapterId": 1, "prices": {"34": 6}, "text": text}, {"chapterId": 2}, {"chapterId": 3}, tickets=1, free=[3, 3])

        write("Old")
        app = await self.app().login("phone")
        old = (await app.get(1006, bookId="b"))["chapterVer"]
        here = {"bookId": "b", "chapterId": 1}
        await app.get(1030, **here, rowNo="34", keyName="p", diamond=6, viewAdv=0)
        await app.get(1030, **here, rowNo="82", keyName="p", viewAdv=0)
        await app.get(1027, bookId="b", varType=0, varName="trust", varValue="3")
        for restart in 1020, 1019:
            await app.get(1005, **here, rowNo="90", percentage=60)
            await app.get(restart, bookId="b")
            game = await app.get(1006, bookId="b")
            self.assertEqual((game["rowNo"], game["varList"]), ("0", []))
            self.assertEqual([row["rowNo"] for row in game["optionList"]], ["34"])

        await app.get(1005, **here, rowNo="90", percentage=60)
        write("New")
        new = (await app.get(1003, bookId="b"))["newVer"]
        self.assertEqual((await app.get(1006, bookId="b"))["chapterVer"], old)
        self.assertEqual(await app.get(1007, bookId="b", mainChptNo=1, subChptNo=0, chapterVer=new, revisionId=1),
                         {"refundDiamond": 6})
        game = await app.get(1006, bookId="b")
        self.assertEqual((game["chapterVer"], game["optionList"]), (new, []))

    async def test_what_it_costs_to_start_a_chapter_again(self):
        """Nothing in a free one, nor at its start; and what is not bought stays closed."""
        self.publish({"chapterId": 1}, {"chapterId": 2}, {"chapterId": 3}, tickets=1, free=[3, 3])
        app = await self.app().login("phone")
        for chapter, price in (1, 0), (2, 1), (3, 0):
            await app.get(1020, bookId="b")
            self.assertEqual((await app.ask(1006, bookId="b"))["code"] == 0, price == 0)
            await app.get(1024, bookId="b", chapterId=chapter)
            await app.get(1006, bookId="b")
            for row, costs in ("0", 0), ("20", price):
                await app.get(1005, bookId="b", chapterId=chapter, rowNo=row, percentage=1)
                self.assertEqual((await app.get(1003, bookId="b"))["resetChapterTicket"], costs)
            app.take_pushes()
            await app.get(1020, bookId="b")
            self.assertEqual("1009" in app.take_pushes(), price > 0)
            await app.get(1006, bookId="b")
            await app.get(1010, bookId="b", chapterId=chapter)

    async def test_a_chapter_that_a_day_ticket_has_opened(self):
        """It may be finished when the day is over. Begun anew it has to be bought, for no further ticket. What was read on while
        it was free stays open."""
        for name, free in ("bought", []), ("free", [2, 2]):
            with self.subTest(name):
                self.publish({"chapterId": 1}, {"chapterId": 2}, tickets=1)
                app = await self.app().login(name)
                for message in 1006, 1010, 1112:
                    await app.get(message, bookId="b", chapterId=1)
                ticket, = [item for item in (await app.get(1086))["bagPropList"] if item["propType"] == 3]
                await app.ask(1087, bagItemIds=str(ticket["bagItemId"]), bookId="b")
                await app.get(1006, bookId="b")
                await app.get(1005, bookId="b", chapterId=2, rowNo="20")
                await app.control("clock 25\nbank freeTicket 1")
                for each in free, []:
                    self.publish({"chapterId": 1}, {"chapterId": 2}, tickets=1, free=each)
                    self.assertEqual((await app.get(1006, bookId="b"))["rowNo"], "20")
                details = await app.get(1003, bookId="b")
                self.assertEqual((details["purchased"], details["resetChapterTicket"]), (bool(free), len(free[:1])))
                await app.get(1020, bookId="b")
                self.assertEqual((await app.ask(1006, bookId="b"))["code"] == 0, bool(free))
                await app.get(1024, bookId="b", chapterId=2)
                await app.get(1006, bookId="b")
                await app.control("clock 0")

    async def test_a_finished_book_goes_on_when_it_gets_one_more_chapter(self):
        ways = {"read to the last line": [1010, 1010], "came to an end": [1010, 1110], "came to an end early": [1110]}
        apps = {way: await self.app().login(way) for way in ways}
        for count, reached in (2, [(2, True), (2, True), (1, True)]), (3, [(3, False), (3, False), (1, True)]):
            self.publish(*({"chapterId": number} for number in range(1, count + 1)), updateStatus=1)
            for (way, app), expected in zip(apps.items(), reached):
                for chapter, step in enumerate(ways[way] if count == 2 else [], 1):
                    await app.get(1006, bookId="b")
                    await app.get(step, bookId="b", **({"chapterId": chapter} if step == 1010 else {}))
                details = await app.get(1003, bookId="b")
                self.assertEqual((details["readMainChptNo"], details["isBookComplete"]), expected, way)

    async def test_a_new_edition_takes_nothing_from_its_readers(self):
        """A letter is a chapter. What was read: "a." to its end, "a!" to the book's end, "b" as far as a line, "b$" only
        bought, "R" all from the beginning again."""
        def publish(chapters):
            self.publish(*({"name": letter, "chapterId": ord(letter)} for letter in chapters), tickets=1)

        for before, read, editions, expected in (
                ("ab", "a. b!", ["abc"], "c 0 ab"),  # one more behind the last
                ("ab", "a", ["pab"], "a 5 a"),
                ("ab", "a. b.", ["pab"], "p 0 ab"),  # in front of all that was read
                ("ab", "a. b$", ["axb"], "x 0 a"),
                ("ab", "a. b", ["axb"], "b 5 ab"),
                ("abc", "a. b", ["ac"], "c 0 ab"),
                ("abc", "a. b", ["ac", "abc"], "b 5 ab"),  # forgotten for a day
                ("abc", "a. b. c. R a. b", ["ac"], "c 0 ab"),
                ("abc", "a. b. c", ["cba"], "c 5 abc"),
                ("abc", "a. b.", ["bac"], "c 0 ab"),
                ("abcd", "a. b.", ["acbd"], "c 0 ab"),  # and then "d"
                ("abcd", "a. b", ["cabd"], "b 5 ab")):
            with self.subTest(f"{before}, read {read}, then {editions}"):
                publish(before)
                app = await self.app().login(f"{before} {read} {editions}")
                await app.control("bank freeTicket 9")
                for letter, *end in read.split():
                    here = {"bookId": "b", "chapterId": ord(letter)}
                    if letter == "R":
                        await app.get(1019, bookId="b")
                        continue
                    await app.get(1024, **here)
                    if end != ["$"]:
                        self.assertEqual((await app.get(1006, bookId="b"))["chapterId"], ord(letter))
                        await app.get(1027, bookId="b", varType=0, varName=letter, varValue="1")
                        await app.get(1005, **here, rowNo="5")
                    if end in (["."], ["!"]):
                        await app.get(1010 if end == ["."] else 1110, **here)
                for chapters in editions:
                    publish(chapters)
                    details = [await app.get(1003, bookId="b") for _ in range(2)][1]  # looking changes nothing
                self.assertFalse(details["isChapterComplete"])
                self.assertTrue(details["purchased"] or " 0 " in expected)  # what was begun stays open
                await app.get(1024, bookId="b", chapterId=details["readChapterId"])
                game = await app.get(1006, bookId="b")
                values = "".join(sorted(value["varName"] for value in game["varList"]))
                self.assertEqual(f"{details['chapterName']} {game['rowNo']} {values}", expected)

    async def test_a_chapter_that_is_not_there_when_its_readers_come_by_is_read_later(self):
        def publish(chapters):  # of a capital letter there is no text yet
            self.publish(*({"name": each, "chapterId": ord(each.lower())} | ({"text": None} if each.isupper() else {})
                           for each in chapters), tickets=1)

        for before, begun, meanwhile, after in (
                ("abcd", "b", "acd", "abcd"), ("abcd", "", "acd", "abcd"), ("acd", "", "aXcd", "axcd")):
            with self.subTest(f"{before}, {begun} begun, then {meanwhile}"):
                publish(before)
                app = await self.app().login(f"{before} {begun} {meanwhile}")
                await app.control("bank freeTicket 9")
                read = ""
                for chapters, count in (before, 1 + len(begun)), (meanwhile, 1), (after, 2):
                    publish(chapters)
                    for _ in range(count):
                        here = {"bookId": "b", "chapterId": (await app.get(1003, bookId="b"))["readChapterId"]}
                        await app.get(1024, **here)
                        read += chr((await app.get(1006, bookId="b"))["chapterId"])
                        if read != "ab" or not begun:
                            await app.get(1010, **here)
                self.assertEqual(read, f"a{begun}c{after[1]}d")

    async def test_who_starts_a_chapter_again_still_gets_the_one_that_came_back_in_front_of_it(self):
        """And that one begins without what its first half has told."""
        async def read(chapter):
            game = await app.get(1006, bookId="b")
            self.assertEqual((game["chapterId"], game["varList"]), (chapter, []))
            await app.get(1027, bookId="b", varType=0, varName="trust", varValue="1")
            await app.get(1005, bookId="b", chapterId=chapter, rowNo="5")

        for restart in 1013, 1007, 1020:  # the first only asks for a new text
            with self.subTest(restart):
                self.publish({"chapterId": 1}, {"chapterId": 2}, {"chapterId": 3}, {"chapterId": 4})
                app = await self.app().login(str(restart))
                await app.get(1006, bookId="b")
                await app.get(1010, bookId="b", chapterId=1)
                await read(2)
                self.publish({"chapterId": 1}, {"chapterId": 3}, {"chapterId": 4})
                await app.get(1006, bookId="b")
                await app.get(1005, bookId="b", chapterId=3, rowNo="5")
                self.publish({"chapterId": 1}, {"chapterId": 2}, {"chapterId": 3, "text": "New"}, {"chapterId": 4})
                await app.get(restart, bookId="b")
                await app.get(1006, bookId="b")
                await app.get(1010, bookId="b", chapterId=3)
                await read(2)

    async def test_a_story_that_leads_forth_and_back(self):
        """Each chapter is a letter; one that leads to another does so the first time that it is read."""
        def publish(chapters, text):  # a capital letter is only announced
            self.publish(*({"name": each, "file": each.lower(), "text": None if each.isupper() else each + text} for each in chapters))

        def number(letter):
            return binascii.crc32(letter.encode()) >> 2 | 1 << 30

        letters = {number(letter): letter for letter in "abcdex"}
        for jumps, edition, expected in (
                ({}, "abcde", "abcde"),
                ({"a": "d", "d": "b"}, "abcde", "adbcde"),
                ({"c": "b"}, "abcde", "abcbcde"),
                ({"b": "b"}, "abcde", "abbcde"),
                ({"e": "a"}, "abcde", "abcdeabcde"),
                ({"a": "c"}, "axbcde", "acde"),
                ({"b": "c"}, "acbde", "abcbde"),  # which stands in front by now, and was not read
                ({"c": "a"}, "bcade", "abcde"),  # and this one was, and stands behind
                ({"a": "d"}, "xabce", "axbce"),  # it was taken out, so the first one comes that is there
                ({"a": "d"}, "abc", "abc"),
                ({"a": "Y"}, "abcdYe", "ae"),  # it is only announced
                ({"d": "b"}, "acde", "abcde")):
            with self.subTest(f"{jumps} {edition}"):
                publish("abcde", "old")
                app, read, rest = await self.app().login(f"{jumps} {edition}"), "", dict(jumps)
                over = False
                while not over:
                    chapter = (await app.get(1006, bookId="b"))["chapterId"]
                    read += letters[chapter]
                    await app.get(1005, bookId="b", chapterId=chapter, rowNo="1")
                    if read[-1] in rest:
                        for text in ("old", "new") if edition != "abcde" else ():
                            publish(edition, text)
                            await app.get(1006, bookId="b")
                        await app.send(1012, bookId="b", mainChptNo=number(rest.pop(read[-1]).lower()))
                    over = not (await app.get(1010, bookId="b", chapterId=chapter))["nextChapter"]
                self.assertEqual(read, expected)

    async def test_a_jump_names_a_chapter_or_its_file_as_earlier_packers_wrote_it(self):
        self.publish({"chapterId": 1, "file": "1"}, {"chapterId": 2, "file": "3"}, {"chapterId": 3, "file": "4"})
        for number, isId, chosen in (3, 1, 3), (3, 0, 2), (2, 0, 2):
            app = await self.app().login(f"{number} {isId}")
            await app.get(1006, bookId="b")
            await app.send(1012, bookId="b", mainChptNo=number, subChptNo=isId)
            self.assertEqual((await app.get(1010, bookId="b", chapterId=1))["chapterId"], chosen)

    async def test_a_second_round_that_begins_anew_keeps_what_the_first_has_told(self):
        self.publish({"chapterId": 1}, {"chapterId": 2})
        app = await self.app().login("phone")

        async def read(chapter, value):
            await app.get(1006, bookId="b")
            await app.get(1027, bookId="b", varType=0, varName="round", varValue=value)
            await app.get(1005, bookId="b", chapterId=chapter, rowNo="1")

        async def told():
            return [each["varValue"] for each in (await app.get(1006, bookId="b"))["varList"]]

        for chapter in 1, 2:
            await read(chapter, f"1 of {chapter}")
            if chapter == 2:
                await app.send(1012, bookId="b", mainChptNo=1)
            await app.get(1010, bookId="b", chapterId=chapter)
        await read(1, "2")
        self.assertEqual(await told(), ["2"])
        await app.get(1020, bookId="b")
        self.assertEqual(await told(), ["1 of 2"])
        await app.get(1019, bookId="b")
        self.assertEqual(await told(), [])

    async def test_each_edition_counts_from_the_next_message_on(self):
        """However soon it comes after the last one, and until the book is taken out."""
        self.publish({})
        app, record = await self.app().login("phone"), self.folder / "content/.editions/b.json"
        facts, book = record.stat(), json.loads(record.read_text())
        for name in "One", "Two", "Six":
            other = record.with_name("next")
            other.write_text(json.dumps({**book, "bookName": name}))
            os.utime(other, ns=(facts.st_atime_ns, facts.st_mtime_ns))
            other.replace(record)
            self.assertEqual((await app.get(1036, bookId="b"))["bookName"], name)
        self.assertIn(name, [each["bookName"] for each in (await app.get(1002))["shelf"][0]["bookList"]])
        record.unlink()
        self.assertEqual((await app.ask(1036, bookId="b"))["code"], 404)

    async def test_a_damaged_record_holds_up_its_own_book_alone(self):
        self.publish({}, book="b", bookName="One")
        self.publish({}, book="c", bookName="One")
        app = await self.app().login("phone")
        damaged, other = (self.folder / f"content/.editions/{book}.json" for book in "bc")
        damaged.write_text(damaged.read_text()[:99])
        other.write_text(other.read_text().replace('"One"', '"Two"'))
        self.assertEqual([(await app.get(1036, bookId=book))["bookName"] for book in "bc"], ["One", "Two"])
        self.server.stop()
        self.begin()
        app = await self.app().login("phone")
        self.assertEqual([(await app.ask(1036, bookId=book))["code"] for book in "bc"], [404, 0])

    async def test_readers_go_on_while_the_server_can_open_no_further_file(self):
        """So many others are there."""
        app = await self.app().login("phone")
        resource.prlimit(self.server.process.pid, resource.RLIMIT_NOFILE, (0, 0))
        await app.get(1006, bookId=BOOK)

    async def test_a_keyword_finds_titles_and_tags_too(self):
        """The app shows its books in place of those."""
        self.publish({}, bookName="Schools of Lanterns", categorys="Gothic", tags="fog,by the sea")
        keywords = (await (await self.app().login("phone")).get(1080))["allSearchKeywordBook"]
        found = {row["keyword"]: [book["bookId"] for book in row["bookList"]] for row in keywords}
        self.assertEqual([name for name, books in found.items() if "b" in books],
                         ["Lanterns", "By the sea", "School", "Gothic", "Sea"])
        self.assertEqual(found["School"], ["second-row-third-desk", "b"])

    async def test_nothing_names_a_book_that_is_not_there(self):
        self.server.stop()
        self.publish({}, book="saffron-at-six", categorys="Comedy")
        self.server = Server("--content", self.folder / "content")
        self.addCleanup(self.server.stop)
        app = await self.app().login("phone")
        self.assertEqual([(await app.get(1002))["today"], (await app.get(1092))["todaySpecList"]], [[], []])
        self.assertEqual([row["keyword"] for row in (await app.get(1080))["allSearchKeywordBook"]],
                         ["Under ten minutes", "Enemies who cook", "Comedy"])
        self.assertEqual([row["catName"] for row in (await app.get(1090))["categoryList"]], ["Comedy"])
        self.assertEqual((await app.ask(1093, specId=1))["code"], 404)

    def test_a_slip_in_the_servers_texts_is_told_with_its_place(self):
        shutil.copytree(ROOT / "server", self.folder / "server")
        file = self.folder / "server/data/gifts.json"
        file.write_text(file.read_text().replace(",", "", 1))
        started = subprocess.run(["/usr/bin/python3", self.folder / "server"], capture_output=True, text=True)
        self.assertRegex(started.stderr, rf"^{file} cannot be read: .* line \d+ column \d+ .*\n$")

    async def test_whoever_reads_a_chapter_that_is_taken_out_is_told_so(self):
        self.publish({"chapterId": 1}, {"chapterId": 2})
        app = await self.app().login("phone")
        await app.get(1006, bookId="b")
        await app.get(1010, bookId="b", chapterId=1)
        here = {"bookId": "b", "chapterId": 2, "rowNo": "1"}
        await app.get(1005, **here)
        self.publish({"chapterId": 1})
        for message, more in {1005: {}, 1010: {}, 1030: {"keyName": "4", "diamond": 0}}.items():
            answer = await app.ask(message, **here, **more)
            self.assertEqual((answer["code"], answer["msg"]), (404, "This chapter has been taken out of the book."))

    async def test_only_its_owner_can_read_what_the_server_keeps(self):
        self.server.stop()
        (self.folder / "data/server.sqlite").touch(0o644)  # as an older server left it
        self.begin()
        await self.app().login("phone")
        self.assertEqual([file for file in (self.folder / "data").iterdir() if file.stat().st_mode & 0o77], [])

    def tables(self):
        """Each with its columns."""
        newest = max((self.folder / "data").glob("server.*.sqlite"), key=lambda file: (len(file.name), file.name))
        with contextlib.closing(sqlite3.connect(newest)) as records:
            return records.execute("SELECT master.name, column.name FROM sqlite_master AS master, "
                                   "pragma_table_info(master.name) AS column ORDER BY master.name, cid").fetchall()

    async def test_records_of_earlier_servers(self):
        """A reader has gone from the first chapter of one book to its third, and stands in the second one of the other, which is
        rewritten since. They stay with the old text, but for version 6, which had other marks for texts."""
        tables = self.tables()
        only_text = "UPDATE reading SET version = json_array(version ->> 0) WHERE version != ''"  # as the first servers have kept it
        for version, change, rest in (6, "", [13]), (7, only_text, [13]), (7, "DELETE FROM finished WHERE chapter = 12", [13, 12]):
            with self.subTest(f"{version} {change}"):
                self.server.stop()
                for each in "data", "content":
                    shutil.rmtree(self.folder / each)
                (self.folder / "data").mkdir()
                file = self.folder / f"data/server.{version}.sqlite"
                with contextlib.closing(sqlite3.connect(file)) as records:
                    records.executescript((RELEASED / f"{version}.sql").read_text() + change)
                before = file.read_bytes()
                self.begin()  # without the reader's books, which come later
                self.assertEqual(self.tables(), tables)
                shelf = shutil.copytree(RELEASED / "books", self.folder / "shelf", dirs_exist_ok=True)
                self.pack(shelf)
                rewritten = shelf / "plain/chapters/2.json"
                rewritten.write_text(rewritten.read_text().replace("Two", "New"))
                self.pack(shelf)
                app = await self.app().login("phone")
                bank = {name: app.account["data"][name] for name in ("isFirst", "freeDiamond", "freeTicket")}
                self.assertEqual(bank, {"isFirst": False, "freeDiamond": 36, "freeTicket": 4})
                self.assertEqual([item["propId"] for item in (await app.get(1086))["bagPropList"]], [3])
                self.assertEqual([bool(mail["propsToList"]) for mail in (await app.get(1114, all=True))["mailList"]], [False, True])
                self.assertEqual((await app.get(1003, bookId="plain"))["verChanged"], version > 6)
                game = await app.get(1006, bookId="plain")
                self.assertEqual([game["chapterId"], game["rowNo"], game["varList"]],
                                 [22, "20", [{"varType": 0, "varName": "trust", "varValue": "2"}]])
                if version > 6:  # the old text may end the book, and not know that it goes on
                    await app.get(1110, bookId="plain")
                    self.assertFalse((await app.get(1003, bookId="plain"))["isChapterComplete"])
                read, end = [], {"nextChapter": True}
                while end["nextChapter"]:
                    here = {"bookId": "jumps", "chapterId": (await app.get(1003, bookId="jumps"))["readChapterId"]}
                    await app.get(1024, **here)
                    read += [(await app.get(1006, bookId="jumps"))["chapterId"]]
                    end = await app.get(1010, **here)
                self.assertEqual(read, rest)
                await app.get(1019, bookId="jumps")  # and what was paid for stays bought
                await app.get(1006, bookId="jumps")
                app.take_pushes()
                await app.get(1030, bookId="jumps", chapterId=11, rowNo="5", keyName="p", diamond=8)
                self.assertEqual(app.take_pushes(), {})
                self.assertEqual(file.read_bytes(), before)

    async def test_records_of_other_versions_wait_for_them(self):
        self.server.stop()
        shutil.rmtree(self.folder / "data")
        (self.folder / "data").mkdir()
        others = {}
        for name, version in ("server.sqlite", 85765593), ("server.5.sqlite", 5), ("server.999.sqlite", 999):
            file = self.folder / "data" / name
            with contextlib.closing(sqlite3.connect(file)) as records:
                records.execute(f"PRAGMA user_version = {version}")
            others[file] = file.read_bytes()
        for is_first in True, False:
            self.begin()
            self.assertEqual((await self.app().login("phone")).account["data"]["isFirst"], is_first)
            self.server.stop()
        self.assertEqual({file: file.read_bytes() for file in others}, others)

    async def test_a_book_that_changes_around_its_reader(self):
        """Places, rights and prices stay what the reader knows."""
        here, app = {"bookId": "b"}, await self.app().login("phone")

        def publish(*names, tickets=1, price=8):
            entries = {"One": {"chapterId": 9}, "Two": {"chapterId": 1, "prices": {"5": price}}, "Between": {"chapterId": 50}}
            self.publish(*({"name": name, **entries[name]} for name in names), tickets=tickets)

        async def stand():
            details = await app.get(1003, **here)
            return [details[name] for name in ("chapterName", "readMainChptNo", "purchased", "isChapterComplete")]

        publish("One", "Two")
        await app.get(1006, **here)
        self.assertEqual((await app.get(1010, **here, chapterId=9))["ticketCnt"], 1)

        publish("One", "Between", "Two")
        self.assertEqual(await stand(), ["Between", 2, False, False])
        publish("One", "Two", tickets=3)
        app.take_pushes()
        await app.get(1024, **here, chapterId=1)
        self.assertEqual(app.take_pushes()["1009"]["freeTicket"], 4)  # one was taken, as the button said
        await app.get(1006, **here)
        await app.get(1005, **here, chapterId=1, rowNo="20")

        publish("One", "Between", "Two", price=10)
        self.assertEqual(await stand(), ["Two", 3, True, False])
        self.assertEqual((await app.get(1006, **here))["rowNo"], "20")
        choice = {**here, "chapterId": 1, "rowNo": "5", "keyName": "p", "diamond": 8}  # a variable of the story says so
        self.assertTrue((await app.get(1130, **choice))["checkResult"])
        app.take_pushes()
        await app.get(1030, **choice)
        self.assertEqual(app.take_pushes()["1009"]["freeDiamond"], 24)

        publish("One", "Between")
        self.assertEqual(await stand(), ["Between", 2, True, False])  # in place of the one that was begun
        publish("One")
        self.assertEqual(await stand(), ["One", 1, True, True])
        self.assertEqual((await app.get(1006, **here))["rowNo"], "end")  # and not its beginning once more
        await app.get(1019, **here)
        publish("Between", "One")
        self.assertEqual(await stand(), ["Between", 1, True, False])

    async def test_who_buys_the_next_chapter_gets_the_one_that_comes_next_by_now(self):
        """Each chapter is its id. The reader has finished 1, and was told that 2 comes next, for one ticket."""
        for edition, expected in ((1, 5, 2), (5, 4)), ((1, 3), (3, 4)), ((1,), (1, 5)):
            with self.subTest(edition):
                self.publish({"chapterId": 1}, {"chapterId": 2}, tickets=1)
                app = await self.app().login(str(edition))
                await app.get(1006, bookId="b")
                await app.get(1010, bookId="b", chapterId=1)
                self.publish(*({"chapterId": each, "text": f"of {each}"} for each in edition), tickets=3)
                for _ in range(2):  # as after a lost answer
                    await app.get(1024, bookId="b", chapterId=2)
                tickets = (await app.ask(1001, deviceId=str(edition)))["data"]["freeTicket"]
                self.assertEqual(((await app.get(1006, bookId="b"))["chapterId"], tickets), expected)

    async def test_a_free_chapter_opens_no_other(self):
        self.publish({"chapterId": 1}, {"chapterId": 2}, tickets=1)
        app = await self.app().login("phone")
        await app.get(1003, bookId="b")
        await app.send(1012, bookId="b", mainChptNo=2)
        await app.get(1024, bookId="b", chapterId=1)
        self.assertEqual((await app.ask(1006, bookId="b"))["code"], 403)

    async def test_a_chapter_that_was_bought_is_read_wherever_it_stands_by_then(self):
        self.publish({"chapterId": 1})
        app = await self.app().login("phone")
        await app.get(1006, bookId="b")
        self.publish({"chapterId": 1}, {"chapterId": 2}, tickets=1)
        await app.get(1010, bookId="b", chapterId=1)
        await app.get(1024, bookId="b", chapterId=2)
        self.publish({"chapterId": 2}, {"chapterId": 1}, tickets=1)
        self.assertEqual((await app.get(1006, bookId="b"))["chapterId"], 2)

    async def test_a_book_is_read_as_far_as_it_is_out(self):
        """Three chapters are announced, and two are published."""
        self.publish({"chapterId": 1}, {"chapterId": 2}, {"chapterId": 3, "text": None}, updateStatus=1)
        app = await self.app().login("phone")
        shares = []
        for chapter in 1, 2:
            await app.get(1006, bookId="b")
            await app.get(1005, bookId="b", chapterId=chapter, rowNo="90", percentage=94)
            shares += [(await app.get(1085, bookId="b"))["percentage"]]
            end = await app.get(1010, bookId="b", chapterId=chapter)
            shares += [book["percentage"] for book in (await app.get(1002))["lastThreeBooks"]]
        self.assertEqual(shares, [47, 50, 97, 100])
        self.assertEqual((end["nextChapter"], end["isFinishBook"]), (False, False))
        details = await app.get(1003, bookId="b")
        self.assertEqual([details[name] for name in ("readMainChptNo", "chapterMax", "chapterCnt")], [2, 2, 3])
        self.assertEqual((details["isChapterComplete"], details["isBookComplete"]), (True, False))
        self.publish({"chapterId": 1}, book="short", updateStatus=1)
        await app.get(1006, bookId="short")
        await app.get(1010, bookId="short", chapterId=1)
        self.assertEqual([book["bookId"] for book in (await app.get(1002))["lastThreeBooks"]], ["b", "short"])

    async def test_what_is_over_is_not_opened_for_a_day(self):
        short, other = "do-not-feed-the-moon", "the-23-40-to-norrhaven"
        app = await self.app().login("phone")

        async def finish(book):
            details = await app.get(1003, bookId=book)
            await app.get(1024, bookId=book, chapterId=details["readChapterId"])
            await app.get(1006, bookId=book)
            await app.get(1010, bookId=book, chapterId=details["readChapterId"])

        async def ticket():
            return next(item for item in (await app.get(1086))["bagPropList"] if item["propType"] == 3)

        await app.get(1112)
        await finish(short)
        self.assertEqual((await ticket())["txtAttr1"], "0")
        await app.ask(1087, bagItemIds=str((await ticket())["bagItemId"]))

        await app.get(1006, bookId=BOOK)
        await finish(short)
        self.assertEqual([book["bookId"] for book in (await app.get(1002))["lastThreeBooks"]], [BOOK, short])
        app.take_pushes()
        await app.get(1006, bookId=other)
        named, = [item for item in app.take_pushes()["1086"]["bagPropList"] if item["propType"] == 3]
        self.assertIn("The 23:40 to Norrhaven", named["brief"])
        await app.get(1110, bookId=other)
        self.assertIn("Lantern Quarter", (await ticket())["brief"])
        await app.ask(1087, bagItemIds=str((await ticket())["bagItemId"]))
        self.assertEqual(app.take_pushes()["1023"]["bookId"], BOOK)

        await app.control("bank freeTicket 99\nclock 200")
        self.assertEqual((await app.get(1058))["dayTicketBooks"], [BOOK])
        for _ in range(3):
            await finish(BOOK)
        await app.control("clock 400")
        self.assertEqual((await app.get(1058))["dayTicketBooks"], [])
        await app.get(1019, bookId=other)
        self.assertEqual((await app.get(1058))["dayTicketBooks"], [other])

    async def test_while_a_day_ticket_runs_the_next_one_for_its_book_is_kept(self):
        async def begin(name):
            app = await self.app().login(name)
            await app.get(1112)
            await app.get(1096, redeemCode="ferry")
            await app.get(1006, bookId=BOOK)
            return app

        app = await begin("phone")
        async def use(**more):
            """Whether it opened the book, and which ones are left."""
            tickets = [item for item in (await app.get(1086))["bagPropList"] if item["propType"] == 3]
            app.take_pushes()
            word = await app.ask(1087, bagItemIds=",".join(str(item["bagItemId"]) for item in tickets), **more)
            self.assertTrue(all(item["txtAttr1"] == "1" for item in tickets))
            return "1023" in app.take_pushes(), len(tickets), word["msg"]

        opened = "Every chapter of Lantern Quarter is open "
        kept = " Tickets that are not needed now stay in your bag."
        self.assertEqual(await use(), (True, 2, f"{opened}for the next 24 hours.{kept}"))
        for more in {}, {"bookId": BOOK}:
            self.assertEqual(await use(**more), (False, 1, f"{opened}already.{kept}"))
        await app.control("clock 25")
        self.assertEqual(await use(), (True, 1, f"{opened}for the next 24 hours."))
        free, = (await app.get(1058))["dayTicketBooks"]
        self.assertNotEqual(free, BOOK)
        app = await begin("tablet")
        await app.control("clock 350")  # both run out in the next 24 hours
        self.assertEqual(await use(), (True, 2, f"{opened}for the next 48 hours."))

    async def test_a_letter_without_gifts_is_not_claimed_with_the_others(self):
        app = await self.app().login("phone")
        for message in 1112, 1113:
            await app.get(message)
        self.assertEqual([mail["mailTitle"] for mail in (await app.get(1114))["mailList"]], ["How choices are kept"])

    async def test_comments(self):
        author, friend = await self.app().login("one"), await self.app().login("two")
        number = (await author.get(1042, bookId=BOOK, commentText="Seven corners. Café!"))["commentId"]
        newest = (await friend.get(1044, bookId=BOOK, type=1, currentPage=1))["page"]["rows"][0]
        self.assertEqual((newest["id"], newest["userId"]), (number, "1"))
        self.assertEqual(newest["commentText"], "Seven corners. Café!")

        await friend.get(1045, bookId=BOOK, commentId=number, attitude=1)
        answer = (await friend.get(1101, bookId=BOOK, cmntId=number, commentText="Eight."))["commentId"]
        self.assertTrue((await author.get(1109))["interactStatus"])
        rows = (await author.get(1108, currentPage=1))["page"]["rows"]
        self.assertEqual([(row["interactionType"], row["userId"]) for row in rows], [(1, "2"), (0, "2")])
        self.assertFalse((await author.get(1109))["interactStatus"])
        await author.get(1101, bookId=BOOK, cmntId=number, commentText="Seven.", parentId=answer, beCmntdUserId="2")
        thread = (await friend.get(1100, bookId=BOOK, cmntId=number, currentPage=1))["page"]["datas"]["rows"]
        self.assertEqual([row["beCmntdNickName"] for row in thread], ["UID2", ""])

        self.assertNotEqual((await friend.ask(1043, bookId=BOOK, commentId=number))["code"], 0)  # not the author
        await author.get(1043, bookId=BOOK, commentId=number)
        self.assertEqual((await friend.get(1106, currentPage=1))["page"]["rows"], [])
        self.assertEqual((await friend.get(1107, currentPage=1))["page"]["rows"], [])

    async def test_gifts(self):
        app = await self.app().login("phone")
        mails = (await app.get(1114))["mailList"]
        await app.get(1111, inId=",".join(str(mail["inId"]) for mail in mails), statusType=0)
        self.assertEqual((await app.get(1114))["mailList"], [])
        self.assertEqual((await app.get(1114, all=True))["mailList"], mails)  # the device has lost them
        self.assertEqual((await app.get(1112))["inId"], 0)
        pushes = app.take_pushes()
        self.assertEqual(pushes["1009"]["freeDiamond"], 42)
        items = {item["propId"]: item["bagItemId"] for item in pushes["1086"]["bagPropList"]}
        word = await app.ask(1087, bagItemIds=str(items[4]))  # a day ticket without a book is told about, and kept
        self.assertEqual((word["code"], word["data"], app.take_pushes()), (258, {"propList": []}, {}))
        for again in {}, {"inId": mails[0]["inId"]}:
            self.assertEqual((await app.get(1112, **again))["propsList"], [])  # everything was claimed
        self.assertEqual((await app.ask(1112, inId=99))["code"], 404)

        self.assertEqual((await app.ask(1087, bagItemIds=str(items[5])))["code"], 403)  # a keepsake
        await app.get(1087, bagItemIds=str(items[4]), bookId=BOOK)
        self.assertGreater(app.take_pushes()["1023"]["dayTicketRemain"], 86000)
        some = await app.ask(1087, bagItemIds=f"{items[3]},{items[4]},{items[6]}")  # one of them is used up
        self.assertEqual((some["code"], [(row["propId"], row["quantity"]) for row in some["data"]["propList"]]),
                         (258, [(1, 8), (2, 1)]))

        ticket, _ = (await app.get(1096, redeemCode="ferry"))["propList"]
        self.assertEqual(ticket["remainSecond"], 14 * 24 * 3600)
        await app.get(1096, redeemCode="sevencorners")
        self.assertNotEqual((await app.ask(1096, redeemCode="SEVENCORNERS"))["code"], 0)

        self.assertTrue((await app.get(1015))["userActivityLoginRedPoint"])
        opens = []
        for hours in 0, 0, 0, 24, 24:
            await app.control(f"clock {hours}")
            opens += [(await app.get(1141, infoKeys="TLfreediamond"))["infoList"][0]["infoValue"]]
            if len(opens) == 1:
                self.assertEqual(await app.get(1068), {"freeDiamond": 5, "freeTicket": 0})
        self.assertEqual(opens, ["0", "1", "0", "1", "0"])  # one pop-up at a start, and once a day
        await app.control("clock 0")
        self.assertEqual(await app.get(1068), {"freeDiamond": 0, "freeTicket": 0})  # it was given already
        await app.control("clock 24")
        self.assertEqual([day["got"] for day in (await app.get(1067))["userLoginPeriodList"]], [1, 1] + [0] * 8)

    async def test_invitations(self):
        host, guest = await self.app().login("one"), await self.app().login("two")
        code = (await host.get(1116))["inviterCode"]
        self.assertNotEqual((await host.ask(1115, inviteCode=code))["code"], 0)  # one's own
        await guest.get(1115, inviteCode=code.lower())
        self.assertTrue((await guest.get(1120))["receiveStatus"])
        await guest.get(1117, taskId=11)
        self.assertNotEqual((await guest.ask(1117, taskId=11))["code"], 0)
        self.assertNotEqual((await guest.ask(1117, taskId=13))["code"], 0)
        for book in "saffron-at-six", "rooftop-season":  # each has one chapter, which ends it
            await guest.get(1006, bookId=book)
            await guest.get(1110, bookId=book)
        await guest.get(1117, taskId=13)
        self.assertEqual((await host.get(1116))["invitedNumber"], 1)
        await host.get(1119, taskId=31)
        for hours in 24, 48:
            await guest.control(f"clock {hours}")
            self.assertNotEqual((await host.ask(1118, taskId=21))["code"], 0)
            await guest.get(1061, deviceId="two")
        await host.get(1118, taskId=21)  # the guest has come on three days

    async def test_one_account_on_two_devices(self):
        old, new = await self.app().login("old"), await self.app().login("new")
        sign_in = {"thirdPlatform": "1", "thirdUid": "ines", "thirdAccount": "Ines", "thirdToken": "t"}
        await old.get(1004, **sign_in)
        await old.get(1008, nickName="Ines R.")
        self.assertEqual((await old.get(1004, thirdPlatform="2", thirdUid="i", thirdAccount="Another",
                                        thirdToken="t"))["nickName"], "Ines R.")
        await old.get(1111, inId="1,2,3,4", statusType=0)
        await old.get(1112, inId=1)
        stranger = await self.app().connect()
        self.assertEqual((await stranger.ask(1001, deviceId="x", thirdPlatform=1, thirdUid="ines"))["code"], 201)
        self.assertEqual((await new.ask(1004, **sign_in))["userId"], "1")
        self.assertEqual([mail["inId"] for mail in (await new.get(1114))["mailList"]], [2, 3])  # that still give something
        await new.get(1111, inId="2,3", statusType=0)
        self.assertEqual((await new.get(1114))["mailList"], [])
        push = await old.receive()
        self.assertEqual((push["mId"], push["code"]), ("9001", 9001))
        self.assertEqual((await old.ask(1002))["code"], 9001)

        await new.socket.close()
        new = await self.app().connect()
        self.assertEqual((await new.ask(1061, deviceId="new"))["userId"], "1")
        back = await self.app().connect()
        self.assertEqual((await back.ask(1061, deviceId="old"))["code"], 9001)  # and the newer one is left alone
        self.assertEqual((await back.ask(1002))["code"], 9001)
        await new.get(1002)
        await new.socket.close()
        await back.get(1061, deviceId="old")
        new = await self.app().connect()
        await new.get(1061, deviceId="new")
        self.assertEqual((await back.ask(1002))["code"], 9001)

    async def test_bad_input(self):
        app = await self.app(packed=False).login("phone")
        for frame in ("", "x", "{", "[]", "1", "H4sI", "{\"mid\":\"1\"}", "{\"mid\":null}",
                      "{\"mid\":\"1002\",\"data\":3}", "{\"mid\":\"99999999999\"}",
                      "{\"mid\":\"1042\",\"data\":{\"bookId\":[],\"commentText\":{}}}",
                      "{\"mid\":\"1003\",\"data\":{\"bookId\":\"../x\"}}", "{\"a\":" * 100_000, "x" * 1_000_000,
                      "{\"mid\":\"1042\",\"data\":{\"bookId\":\"lantern-quarter\",\"commentText\":\"\\ud800\"}}"):
            await app.socket.send_str(frame)
            reply = json.loads((await app.socket.receive()).data)
            self.assertNotIn(reply["code"], (500,), frame[:80])
        await app.socket.send_bytes(b"\0")
        self.assertEqual((await app.receive())["mId"], "9000")
        await app.get(1015)
        with self.assertRaises(OSError):
            await app.socket.send_str("x" * 5_000_000)
            await app.receive()
        with self.assertRaises(aiohttp.WSServerHandshakeError):
            await self.http.ws_connect(self.server.urls["socket"], protocols=["other"])
        await self.app().login("phone")

    async def test_trouble_on_request(self):
        app = await self.app().login("phone")
        await app.control("refuse 1015 7 1 Not now.\nswap 1032\nlose 1086")
        refused = await app.ask(1015)
        self.assertEqual((refused["code"], refused["msg"]), (7, "Not now."))
        for number in 1032, 1086, 1015:
            await app.send(number)
        self.assertEqual([(await app.receive())["mId"] for _ in range(2)], ["1015", "1032"])
        self.assertEqual([entry["mid"] for entry in await app.control("received 1086")], ["1086"])
        await app.control("push 1023 0 {\"bookId\": \"x\", \"dayTicketRemain\": 5}")
        self.assertEqual((await app.receive())["data"]["dayTicketRemain"], 5)

        await app.control("stop")
        with self.assertRaises(ConnectionError):
            await app.receive()
        with self.assertRaises(aiohttp.ClientConnectionError):
            await self.app().connect()
        await app.control("start")
        self.assertFalse((await self.app().login("phone")).account["data"]["isFirst"])

    async def test_content(self):
        path = self.folder / "content/android/UI_10013/wwwResourceS.xml"
        path.parent.mkdir(parents=True)
        path.write_bytes(bytes(range(256)) * 40)
        path.with_name("older.xml").write_text("<Root version=\"1\"/>")
        (self.folder / "secret").write_text("secret")
        self.publish({})
        os.symlink(self.folder / "secret", self.folder / "content/link")
        base = self.server.urls["content"]
        url = base + "android/UI_10013/wwwResourceS.xml"

        async def get(address=url, **headers):
            async with self.http.get(URL(address, encoded=True), headers=headers) as answer:
                return answer.status, await answer.read(), answer.headers

        async with self.http.head(url) as head:
            self.assertEqual(head.headers["Content-Length"], "10240")
        status, body, headers = await get(Range="bytes=10000-10240")  # the app asks for one byte too many
        self.assertEqual((status, body), (206, path.read_bytes()[10000:]))
        self.assertEqual(headers["Content-Range"], "bytes 10000-10239/10240")
        self.assertEqual((await get(Range="bytes=10240-10240"))[0], 416)
        self.assertEqual((await get(**{"Range": "bytes=5-", "If-Range": "\"other\""}))[0], 200)
        for name in "nothing", "link", ".editions/b.json", "%2e%2e/secret", "..%2fsecret", "a%00b", "x" * 300:
            self.assertEqual((await get(base + name))[0], 404, name)

        control = self.app().control
        await control("manifest older.xml")
        self.assertIn(b"version=\"1\"", (await get())[1])
        await control("heal\nranges off")
        self.assertEqual((await get(Range="bytes=10000-10240"))[0], 200)
        await control("heal\nhttp 503 UI_10013 1")
        self.assertEqual([(await get())[0], (await get())[0]], [503, 200])
        await control("http 500 /srv/ 1")
        self.assertEqual([(await get(base + "srv/whichsrv"))[0] for _ in range(2)], [500, 200])
        await control("http page")
        self.assertIn(b"<html>", (await get())[1])
        await control("heal\ncut 100")
        with self.assertRaises(aiohttp.ClientPayloadError):
            await get()
        async with self.http.get(base + "srv/whichsrv?appver=1.0.0&platform=1") as answer:
            addresses = await answer.json(content_type=None)
        self.assertEqual(addresses, {"serverWsUrl": self.server.urls["socket"], "cdnUrl": base.rstrip("/")})
