"""The reader's place and the values that hold there are one, whatever happens in between."""
import itertools
import json
import time
import unittest

from test_rules import SmallBooks, add, call, chapter, choice, command, line, logic, option, value
from world import CLAIM, HOME, LEAVE, NEXT_CHAPTER, PLAY, enter

LATER = command("open.typeText", openTypeTextC="Later")
START_AGAIN = ("open tale\nwait UIBookCover/btn_reset\nwait gone UIBookCover/obj_default\ntap UIBookCover/btn_reset\nwait UIReset\n"
               "tap UIReset/btn_reset\nwait UIMessageBox\ntap UIMessageBox/btn_confirm[1]\nwait gone UIReset\n")


class LivesTest(SmallBooks):
    def lives(self, cases, *book, prices={}):
        """Each way until the app ends, and the texts from there on."""
        self.write("tale", chapter(*book), prices=prices)
        for name, (steps, texts) in cases.items():
            with self.subTest(name):
                world = self.world(name.replace(" ", "-"), self.folder / "books")
                world.run_and_kill(f"{enter('tale')}{steps}")
                world.run(f"transcript read\n{enter('tale')}read 2\n")
                self.assertEqual(world.texts(), texts)


class Places(LivesTest):
    def test_consequences_count_once(self):
        behind_it = ["1 and 1", "End"]
        self.lives({
            "connection lost behind a choice": ("read until 1\nserver delay 1030 1\nread 2 until 2\nserver drop\nread until 4\n" + LEAVE, ["Trust 1.", *behind_it]),
            "place refused": ("server refuse 1005 500 2\nread 2 until 5\n" + LEAVE, behind_it),
            "value refused": ("server refuse 1027 500\nread 2 until 5\n" + LEAVE, behind_it),
            "killed while the server hears no places": ("read 2 until 2\nserver swallow 1005 0\nread until 4\n", ["Trust 1.", *behind_it]),
        }, choice("Which?", 2), option("On"), logic(add("coins")), line("Trust {0}.", value("coins")),
            line("{0} and {1}", value("coins"), value("coins")), line("End"))

    def test_a_slow_answer_is_not_taken_for_a_lost_one(self):
        self.write("tale", chapter(*[line(f"{number}", add("coins")) for number in range(1, 5)]))
        world = self.read(f"{enter('tale')}read until 1\nsleep 1\nserver delay 1027 3 0\nshow real-time\nread\n"
                          "wait UIChapterReward 60\n")
        self.assertEqual([len(world.received(message)) for message in (1006, 1027, 1005)], [1, 4, 5])

    def test_a_server_that_answers_no_values_has_the_place_soon(self):
        self.write("tale", chapter(*[line(f"{number}", add("coins")) for number in range(1, 9)]))
        world = self.read(f"{enter('tale')}server lose 1027 0\nread until 1\nsleep 12\nread until 7\nsleep 1\n")
        self.assertEqual(world.saved()["place"], [("tale", 1, "7", 0)])
        self.assertEqual(len(world.received(1027)), 8)
        self.assertLess(len(world.received(1006)), 5, "one question ends the wait for all; a slow answer has it asked again")

    def test_a_value_between_two_stays_at_the_same_line_is_not_lost(self):
        self.write("tale", chapter(line("One"), line("Two", add("coins"), ne="1")))
        world = self.read(f"{enter('tale')}read until 1\nsleep 1\nserver swallow 1005 0\nread until 2\nread until 1\nsleep 1\n"
                          f"server heal\nserver drop\nsleep 1\nconnected\nsleep 1\n{LEAVE}")
        self.assertEqual(world.saved()["state"], [("tale", 1, 0, "coins", '"1"')])

    def test_what_is_read_without_a_server_stays_read(self):
        book = [line("One", add("coins")), line("Two", add("coins")), LATER, line("{0}", value("coins")), line("End")]
        offline = "read until 1\nserver stop\nread until 4\nsleep 1\n"
        self.lives({"left": (offline + LEAVE, ["2", "End"]), "killed": (offline, ["2", "End"])}, *book)

    def test_what_is_read_without_a_server_is_kept_as_soon_as_it_can_be(self):
        self.write("tale", chapter(*[line(text) for text in ("One", "Two", "Three", "Four")]))
        world = self.world(books=self.folder / "books")
        kept = world.folder / "data/files/reading"
        kept.parent.mkdir(parents=True)
        kept.write_text("in the way")
        app = world.start(f"{enter('tale')}read until 1\nserver stop\nread until 3\nsleep 2\nkey back\nkey back\n"
                          'wait "UIMessageBox/=Your place cannot be kept on this device, and is lost if the app closes before '
                          'there is a connection. Is the device full?"\ntap "UIMessageBox/=Leave"\nwait gone StageMono\n'
                          'wait UIMain\nkey back\nkey back\nwait "UIMessageBox/=What you read last cannot be kept on this '
                          'device. It is lost if you close the app before there is a connection. Is the device full?"\n'
                          'received read\nstay\n')
        self.addCleanup(app.wait)
        self.addCleanup(app.kill)
        world.wait_for(app, "read.connections.json")
        kept.unlink()
        self.wait(app, lambda: any('"3"' in file.read_text() for file in kept.glob("*.json")))
        app.kill()
        app.wait()
        self.assertEqual(world.run(f"transcript read\n{enter('tale')}read\n").texts(), ["Three", "Four"])

    def test_a_damaged_file_loses_no_other_book(self):
        for name in "tale", "fable":
            self.write(name, chapter(*[line(f"{name} {number}") for number in (1, 2, 3)]))
        world = self.world(books=self.folder / "books")
        world.run_and_kill(f"{enter('tale')}read until 1\n{LEAVE}{enter('fable')}read until 1\nserver swallow 1005 0\n"
                           f"read until 2\n{LEAVE}{enter('tale')}read until 2\nsleep 1\n")
        kept, = (world.folder / "data/files/reading").glob("*.json")
        damaged = kept.read_bytes().replace(b'"book":"fable"', b'"book";"fable"')
        kept.write_bytes(damaged)
        world.run(f"transcript read\n{enter('tale')}read\n{CLAIM}")
        self.assertEqual(world.texts(), ["tale 2", "tale 3"])
        self.assertEqual(kept.with_name(kept.name + ".broken").read_bytes(), damaged)

    def wait(self, app, holds):
        end = time.monotonic() + 60
        while not holds():
            self.assertIsNone(app.poll())
            self.assertLess(time.monotonic(), end)
            time.sleep(0.05)

    def test_a_book_that_is_begun_anew_opens(self):
        self.write("tale", chapter(line("One", add("coins")), LATER, line("{0}", value("coins"))))
        world = self.read(f"{enter('tale')}read until 2\n{LEAVE}{START_AGAIN}{PLAY}read\n")
        self.assertEqual(world.texts(), ["One", "One", "1"])

    def test_a_place_in_an_old_text_is_none_in_the_new_one(self):
        world = self.world(books=self.folder / "books")
        self.write("tale", chapter(line("One"), line("Two"), line("Three")))
        world.run(f"open tale\nserver refuse 1005 500 0\n{PLAY}read until 3\n{LEAVE}")
        self.write("tale", chapter(line("New"), line("End")))
        self.assertEqual(world.run(f"transcript read\n{enter('tale')}read\n").texts(), ["New", "End"])

    def test_a_book_that_was_left_is_told_until_the_server_has_heard_it(self):
        self.write("tale", chapter(*[line(f"{number}", add("coins")) for number in range(1, 7)]))
        for trouble in "refuse 1006 500", "lose 1006":
            with self.subTest(trouble):
                world = self.world(trouble, self.folder / "books")
                app = world.start(f"{enter('tale')}read until 2\nserver swallow 1005 0\nread until 5\n{LEAVE}"
                                  f"server heal\nserver {trouble}\nserver drop\nreceived left\nstay\n")
                self.addCleanup(app.kill)
                world.wait_for(app, "left.connections.json")
                self.wait(app, lambda: world.saved()["place"] == [("tale", 1, "5", 0)])
                self.assertEqual(world.saved()["state"], [("tale", 1, 0, "coins", '"5"')])

    def test_a_new_connection_does_not_wait_for_the_failures_of_the_old_one(self):
        self.write("tale", chapter(*[line(f"{number}", add("coins")) for number in range(1, 7)]))
        world = self.read(f"{enter('tale')}read until 2\nserver refuse 1005 500 0\nread until 5\nsleep 300\n{LEAVE}server heal\n"
                          "server refuse 1006 500\nserver drop\nsleep 1\nconnected\nsleep 15\n")
        self.assertEqual(world.saved()["place"], [("tale", 1, "5", 0)])

    def test_what_a_server_refuses_for_a_while_is_kept_and_seldom_told(self):
        self.write("tale", chapter(*[line(f"{number} is {{1}}", add("coins"), value("coins")) for number in range(1, 24)]))
        world = self.read(f"{enter('tale')}read until 2\nserver refuse 1005 500 0\nread until 20\n{LEAVE}"
                          f"{enter('tale')}read until 21\n{LEAVE}server heal\n{enter('tale')}read until 22\n")
        texts = [f"{number} is {number}" for number in range(1, 23)]
        self.assertEqual(world.texts(), [*texts[:20], *texts[19:21], *texts[20:]])
        self.assertLess(len(world.received(1005)) + len(world.received(1006)) + len(world.received(1027)), 150)

    def test_a_chapter_that_begins_anew_while_the_line_is_bad_stays_at_its_beginning(self):
        self.write("tale", chapter(line("One")), chapter(line("Two"), line("Three"), line("Four"), line("Five")))
        world = self.read(f"{enter('tale')}server bank freeTicket 5\nread\n{NEXT_CHAPTER}read until 2\nserver swallow 1005 0\nread until 4\n{LEAVE}"
                          "open tale\nwait UIBookCover/btn_reset\ntap UIBookCover/btn_reset\nwait UIReset\n"
                          "tap UIReset/btn_resetChapter\nwait UIMessageBox\nserver heal\nserver delay 1006 1.5\n"
                          "server drop\nsleep 0.5\nconnected\nsleep 0.3\ntap UIMessageBox/btn_confirm[1]\nwait gone UIReset\n"
                          f"{PLAY}read until 1\n")
        self.assertEqual(world.texts(), ["One", "Two", "Three", "Four", "Five", "Two"])


class Values(SmallBooks):
    COMMON = """
class Thing { constructor(name) { this.name = name }  called() { return this.name } }
class Bill { constructor() { this.sum = 0  this.kind = Thing  this.add = (price) => { this.sum += price } } }
tab = { coins = 0, trust = 0, packed = false, bag = [], bill = Bill(), purse = { spent = 0, pay(price) { this.spent += price } } }
function pays(price) {
    if (toNumber(tab.coins) < price) { return false }
    tab.coins = toNumber(tab.coins) - price
    tab.purse.pay(price)
    tab.bill.add(price)
    return true
}
function packs(name) { tab.packed = true tab.bag.add(tab.bill.kind(name)) return "" }
function bag() { return tab.packed == true ? String.join("-", tab.bag.map((thing) => { return thing.called() })) : "" }
function spent() { return toString(math.min(tab.purse.spent, tab.bill.sum)) }
"""
    OWN = """
tab.friend = toNumber(tab.trust) > 2 ? "yes" : "no"
tab.tries = 0
tab.coins = 0
var friend = tab.friend
function greets() { return friend }
function tries() { tab.tries += 1 return toString(tab.tries) }
"""

    def test_who_leaves_at_any_line_reads_the_same(self):
        self.write("tale",
                   chapter(line("Five{0}", add("coins", 5)), line("{0} left", value("coins"), pre=[call("pays", 3)]),
                           line("{0}{1}", call("packs", "rope"), call("bag")), line("Trust{0}", add("trust", 3)),
                           logic(call("packs", "map"))),
                   chapter(line("{0} {1} {2}", value("coins"), value("friend"), call("bag")), line("{0}{1}", call("tries"), add("trust", -3)),
                           line("{0} {1} {2}", call("tries"), call("greets"), value("friend")), script="own"),
                   chapter(line("{0} {1} {2}", call("spent"), value("friend"), value("tries")),
                           line("{0} {1}", value("coins"), call("bag"), pre=[call("pays", 2)])),
                   files={"scripts/common.txt": self.COMMON, "scripts/own.txt": self.OWN})
        leave = LEAVE + enter("tale")
        ways = {"stays": 3 * ["read\n"],
                "leaves": ["".join(f"read until {key}\n{leave}" for key in range(1, last)) + "read\n" for last in (5, 4, 3)]}
        for name, (first, second, third) in ways.items():
            with self.subTest(name):
                world = self.world(name, self.folder / "books").run(
                    f"transcript read\n{enter('tale')}{first}{NEXT_CHAPTER}{second}{NEXT_CHAPTER}{third}")
                texts = [text for text, _ in itertools.groupby(world.texts())]
                self.assertEqual(texts, ["Five", "2 left", "rope", "Trust", "2 yes rope-map", "1", "2 yes yes", "3 yes 2", "0 rope-map"])

    def test_a_new_edition_reaches_what_functions_have_changed(self):
        common = """
class Purse { constructor() { this.spent = 0 this.name = "prse" } pays() { this.spent += 1 } }
tab = { purse = Purse(), people = { ann = { name = "An", met = 0 } }, bag = { rope = 1, lamp = 1 }, seen = ["here"] }
function changes() { tab.purse.pays() tab.people.ann.met += 1 tab.bag.remove("rope") tab.seen.add("there") }
"""
        second = common.replace("prse", "purse").replace("Purse", "Wallet").replace("this.spent = 0", "this.spent = 0 this.debts = 0").replace('"An"', '"Ann"') \
            .replace("} }, bag", '}, bo = { name = "Bo", met = 0 } }, bag').replace("lamp = 1", "lamp = 2, key = 1").replace('["here"]', '["Here"]')
        says = "function says() { tab.purse.pays() return json.encode(tab) }\n"
        for script in "common", "own":
            with self.subTest(script):
                world = self.world(script, self.folder / "books")
                for edition, last in (common, 3), (common + "}", 4), (second, 5):
                    self.write("tale", chapter(line("One"), logic(call("changes")), line("Three"), line("Four"), line("{0}", call("says")), script=script),
                               files={"scripts/common.txt": says + edition, "scripts/own.txt": "tab.own = 1"})
                    world.run(f"transcript read\n{enter('tale')}read until {last}\n{LEAVE}")
                told = json.loads(world.texts()[-1])
                told.pop("own", None)
                self.assertEqual(told, {"purse": {"spent": 2, "name": "purse", "debts": 0},
                                        "people": {"ann": {"name": "Ann", "met": 1}, "bo": {"name": "Bo", "met": 0}},
                                        "bag": {"lamp": 2, "key": 1}, "seen": ["here", "there"]})

    def test_what_was_typed_is_not_asked_for_again(self):
        typed = command("open.inputVar", n="word", title="A word?", defaultStr="wave", length=20, inputType=0)
        self.write("tale", chapter(line("One"), typed, logic(add("coins")), LATER, line("{0} {1}", value("word"), value("coins"))))
        world = self.world(books=self.folder / "books")
        world.run_and_kill(f"{enter('tale')}read until 4\n")
        world.run(f"transcript read\n{enter('tale')}wait BlackTypeWrite\nread\n")
        self.assertEqual(world.texts(), ["wave 1"])


class Choices(LivesTest):
    def test_a_choice_that_was_not_paid_is_chosen_again(self):
        self.lives({"refused": ("server refuse 1030 500\nread 2 until 2\nwait UIMessageBox\nsleep 1\n", ["Pay?", "Yes", "Paid", "End"])},
                   choice("Pay?", 2), option("Yes", price="3"), line("Paid"), line("End"), prices={"2": 3})

    def test_a_choice_that_the_server_never_got_stays_chosen(self):
        self.write("free", chapter(choice("Which?", 2), option("On"), line("Three"), line("End")))
        world = self.read(f"{enter('free')}server swallow 1030 0\nread 2 until 3\nwait UIMessageBox 30\ntap UIMessageBox/btn_cancel[0]\n"
                          f"{HOME}{enter('free')}read\n")
        self.assertEqual(world.texts(), ["Which?", "On", "Three", "Three", "End"])
        self.lives({"left": ("read until 1\nserver lose 1006\nserver drop\nread 3 6 until 8\n" + LEAVE, ["Four", "End"]),
                    "killed": ("read until 2\nserver swallow 1030\nread 3 6 until 8\n", ["Four", "End"])},
                   line("One"), choice("Which?", 3), option("Paid", price="3"), line("Two"), choice("And now?", 6),
                   option("On"), line("Three"), line("Four"), line("End"), prices={"3": 3})

    def test_a_choice_that_is_refused_after_the_reader_has_left_is_chosen_again(self):
        self.write("tale", chapter(choice("Which?", 2), option("On"), line("End")))
        world = self.read(f"{enter('tale')}read until 1\nserver delay 1030 2\nserver refuse 1030 500\nread 2 until 2\n"
                          f"{LEAVE}{enter('tale')}read 2\n")
        self.assertEqual(world.texts(), 2 * ["Which?", "On", "End"])

    def test_a_choice_that_is_refused_at_the_end_of_its_chapter_is_offered_again(self):
        self.write("tale", chapter(choice("Which?", 2), option("On"), line("End")))
        words = "The server did not accept your choice. You can go back to it at once.\\n\\nError Code:500,Error Msg:Not|now, <b>{0}</b>"
        world = self.read(f"{enter('tale')}server refuse 1030 500 1 Not|now, <b>{{0}}</b>\nserver delay 1030 1.5\nread 2\n"
                          f'wait "UIMessageBox/=Please choose again"\nexpect UIMessageBox/txt_content "{words}"\n'
                          "tap UIMessageBox/btn_confirm[1]\nwait UILoadingBook\nread 2\n")
        self.assertEqual(world.texts(), 2 * ["Which?", "On", "End"])

    def test_what_was_offered_is_offered_again_when_the_app_ends_at_once(self):
        poor = {"pre": [call("below", "coins", 1)]}
        self.write("tale", chapter(choice("Which?", 2, 3), option("Poor", **poor), option("Rich", add("coins"))))
        world = self.world(books=self.folder / "books")
        world.run_and_kill(f"show real-time\n{enter('tale')}read until 1\n", "data/**/reading/*.json")
        self.assertEqual(world.run(f"transcript read\n{enter('tale')}read 2\n").texts(), ["Which?", "Poor"])


class Ends(SmallBooks):
    def test_who_gets_no_answer_can_ask_again(self):
        self.write("tale", chapter(choice("Which?", 2), option("On"), line("End"), logic(add("coins"))), chapter(line("Next")))
        again = "tap UIMessageBox/btn_confirm[1]\n"
        for name, trouble, answers in (
                ("end", "lose 1010", [again]), ("refused end", "refuse 1010 500 2", [again, again]), ("value", "swallow 1027 0", []), ("choice", "lose 1030", [again]),
                ("late answer", "delay 1030 5", ["show real-time\n"]), ("choice, and again", "refuse 1006 500 3\nserver lose 1030", [again, again])):
            with self.subTest(name):
                boxes = "".join(f"wait UIMessageBox 30\n{answer}wait gone UIMessageBox\n" for answer in answers)
                self.world(name, self.folder / "books").run(
                    f"{enter('tale')}server {trouble}\nread 2\n{boxes}wait UIChapterCompleted\n")

    def test_who_ends_a_chapter_on_a_dead_line_is_told_and_asked(self):
        self.write("tale", chapter(line("One"), line("End")))
        self.read(f"{enter('tale')}read until 2\nserver hang\nserver drop\ntap 498 1500\nwait \"UIWaitting/=Connecting again...\" 3\n"
                  "wait \"UIMessageBox/=Not confirmed yet\" 10\nserver heal\nwait UIChapterReward 60\n")

    def test_who_looks_away_at_an_unconfirmed_end_is_told_again_and_leaves_the_overlay_behind(self):
        self.write("tale", chapter(line("One"), line("End")))
        awaits = 'wait "UIWaitting/=One moment..." 3\n'
        self.read(f"{enter('tale')}read until 2\nserver swallow 1010 0\ntap 498 1500\n{awaits}key back\nkey back\nwait UIMessageBox\n"
                  f"sleep 12\ntap UIMessageBox/btn_cancel[0]\n{awaits}{LEAVE}expect UIWaitting off\n")

    def test_the_gift_waits_for_a_reader_in_the_settings(self):
        self.write("tale", chapter(line("One"), line("End"), command("game.complete"), line("Behind the end")))
        world = self.read(
            f"{enter('tale')}read until 2\nserver delay 1010 2\nshow reading-bar\nsleep 0.6\ntap 498 1500\ntap UIFrameFront/btn_set\n"
            "wait UISetInGame\nsleep 4\nexpect UIChapterReward off\ntap UISetInGame/btn_close\ntap 498 1500\nwait UIChapterReward\n")
        self.assertEqual(world.texts(), ["One", "End"])

    def test_a_server_that_refuses_everything_at_the_end_is_no_empty_page(self):
        self.write("tale", chapter(line("One"), line("End")))
        self.read(f"{enter('tale')}read until 1\nserver refuse all 500 0\nread\nwait UIMessageBox 30\nserver heal\n"
                  "tap UIMessageBox/btn_confirm[1]\nwait UIChapterReward\n")

    def test_who_reads_a_book_that_is_taken_out_is_told_so_and_comes_home(self):
        self.write("tale", chapter(line("One"), line("Two"), line("End")))
        gone = "".join(f"server refuse {each} 404 0 This book is gone.\n" for each in (1003, 1005, 1006, 1010))
        for last in "1", "3":
            with self.subTest(last):
                self.world(last, self.folder / "books").run(
                    f'{enter("tale")}read until {last}\n{gone}tap 498 1500\nwait "UINotice/=This book is gone." 30\n{HOME}')

    def test_a_choice_goes_out_soon_after_a_refused_value(self):
        self.write("tale", chapter(logic(add("coins")), choice("Which?", 3), option("On"), line("End")))
        self.read(f"{enter('tale')}server refuse 1027 500 2\nread 3\nwait UIChapterReward\n")

    def test_a_chapter_that_opens_at_its_end_leads_into_the_next(self):
        self.write("tale", chapter(line("One")), chapter(line("Two")))
        world = self.read(f"{enter('tale')}server refuse 1010 500\nread\nwait UIMessageBox\ntap UIMessageBox/btn_cancel[0]\n"
                          f"{HOME}{enter('tale')}read\n{NEXT_CHAPTER}read\n")
        self.assertEqual(world.texts(), ["One", "Two"])

    def test_what_is_refused_just_before_the_end_of_a_chapter_is_there_in_the_next(self):
        self.write("tale", chapter(line("One"), logic(add("coins"))), chapter(line("Two"), line("{0}", value("coins"))))
        for trouble in "refuse 1027 500", "refuse 1005 500 0\nserver refuse 1027 500 2":
            with self.subTest(trouble):
                world = self.world(f"{len(trouble)}", self.folder / "books").run(
                    f"transcript read\n{enter('tale')}read until 1\nserver {trouble}\nread\n{NEXT_CHAPTER}read until 1\n"
                    f"{LEAVE}{enter('tale')}read\n")
                self.assertEqual(world.texts(), ["One", "Two", "Two", "1"])

    def test_a_next_chapter_with_the_values_of_the_last_one_is_not_read_yet(self):
        self.write("tale", chapter(line("One"), logic(add("coins"))), chapter(line("Two"), line("Three")))
        world = self.read(f"{enter('tale')}read until 1\nserver refuse 1027 500 0\nread\n{CLAIM}server heal\nserver drop\n"
                          "sleep 1\nconnected\nsleep 5\n")
        self.assertEqual(world.ask("SELECT chapter, percentage FROM reading WHERE openedAt > 0"), [(2, 0)])
        self.assertEqual(world.saved()["state"], [("tale", 2, 0, "coins", '"1"')])

    def test_the_end_of_a_chapter_whose_answers_were_lost_is_not_told_again(self):
        self.write("tale", chapter(line("One")), chapter(line("Two")))
        world = self.world(books=self.folder / "books")
        world.run_and_kill(f"{enter('tale')}server lose 1005 0\nserver lose 1010\nread\n")
        world.run("wait UIMain 60\nsleep 1\nreceived received\n")
        self.assertEqual((len(world.received(1006)), world.received(1005)), (1, []))

    def test_a_chapter_that_leads_to_itself_ends_once(self):
        self.write("tale", chapter(line("One"), command("game.jumpChapter", gameJumpChapterCi=1, gameJumpChapterSi=0)),
                   chapter(line("Two")))
        for trouble in "wait UIMessageBox 30\ntap UIMessageBox/btn_confirm[1]\n", "server drop\n":
            with self.subTest(trouble):
                world = self.world(f"{len(trouble)}", self.folder / "books").run(
                    f"transcript read\n{enter('tale')}server lose 1010\nread\n{trouble}"
                    f"wait UIChapterReward 30\n{NEXT_CHAPTER}read until 1\n")
                self.assertEqual(world.texts(), ["One", "One"])


if __name__ == "__main__":
    unittest.main()
