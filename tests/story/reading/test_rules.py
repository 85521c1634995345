"""The rules of reading, each with a book of a few nodes."""
import json
import re
import time
import unittest

from world import CLAIM, HOME, LEAVE, NEXT_CHAPTER, PLAY, RICH, ReadingTest, enter

# --- Writing chapters. A node's key is its place, from 1, and the next node is the one behind it.


def call(name, *arguments):
    return {"fn": name, "p": list(arguments)}


def add(variable, amount=1):
    return {"n": "+=", "p": [variable, amount]}


def value(variable):
    return {"n": variable, "p": [], "o": True}


def line(text, *statements, **more):
    return {"t": "n", "n": {"m": text}, "l": list(statements), "delay": "0", **more}


def choice(text, *options):
    return {"t": "b", "b": {"m": text, "bo": [str(each) for each in options]}}


def option(text, *statements, price="", **more):
    return {"t": "bo", "bo": {"m": text, "p": price}, "l": list(statements), **more}


def logic(*statements, **more):
    return {"t": "l", "l": list(statements), **more}


def command(name, more={}, **parameters):
    module, action = name.split(".", 1)
    return {"t": "cmd", "cmd": {"m": module, "a": action, "p": parameters}, **more}


def chapter(*nodes, script="common"):
    content = [{"k": str(key), "li": key, "ne": str(key + 1) if key < len(nodes) else "end", **node}
               for key, node in enumerate(nodes, 1)]
    return json.dumps({"info": {"script": ["common", script], "start": "1"}, "content": content})


COMMON = """
tab = { coins = 0, keys = 0, price = 3, word = "tide" }
function never() { return false }
function one() { return 1 }
function counts(name) { tab[name] = toNumber(tab[name]) + 1 return true }
function below(name, limit) { return toNumber(tab[name]) < toNumber(limit) }
"""
DOT = '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><circle r="8"/></svg>'
NEVER = {"pre": [call("never")]}
FAULTY = 'wait "UIMessageBox/=This chapter has a mistake" 60\n'
BOX = "wait UIMessageBox 60\ntap UIMessageBox/btn_confirm[0]\n" + HOME


class SmallBooks(ReadingTest):
    def write(self, name, *chapters, scripts={}, prices={}, files={}, **record):
        folder = self.folder / "books" / name
        files = {"book.json": json.dumps({"chapters": [{"prices": prices}] * len(chapters), **record}),
                 "info.json": "{}", "pictures/cover.svg": DOT, "scripts/common.txt": COMMON,
                 **{f"scripts/{script}.txt": text for script, text in scripts.items()},
                 **{f"chapters/{number}.json": text for number, text in enumerate(chapters, 1)}, **files}
        for path, text in files.items():
            (folder / path).parent.mkdir(parents=True, exist_ok=True)
            (folder / path).write_text(text)

    def read(self, steps):
        return self.world(books=self.folder / "books").run("transcript read\n" + steps)


class Statements(SmallBooks):
    def test_they_count_once_also_for_a_reader_who_returns(self):
        self.write("tale", chapter(
            line("Coins\\: {0}{1} to {2}<br>{{{3}}}", value("coins"), add("coins"), value("coins"), value("word")),
            choice("Which?", 3, 4, 5),
            option("Keys{0} {1}", add("keys"), value("keys"), pre=[call("below", "keys", 1)], ne="6"),
            option("Only true counts", pre=[call("one")]),
            option("Priced", price="price"),
            line("{0} {1} {2} {oops", value("coins"), value("keys"), value("price")),
            line("{0} {1} {2}", value("coins"), value("keys"), value("price"))))
        again = LEAVE + enter("tale")
        world = self.read(f"{enter('tale')}read until 1\n{again}read until 2\n{again}read 4 3\n")
        self.assertEqual(world.texts(), 2 * ["Coins: 0 to 1\\n{tide}"] + 2 * ["Which?"] + ["Keys 1", "{0} {1} {2} {oops", "1 1 3"])
        self.assertEqual([each["varName"] for each in world.received(1027)], ["coins", "keys"])

    def test_a_mended_script_speaks_also_on_the_line_where_its_reader_stopped(self):
        world = self.world(books=self.folder / "books")
        for greeting in "Helo", "Hello":
            script = f"{COMMON}function greet() {{ return '{greeting}' }}"
            self.write("tale", chapter(line("{0}!", call("greet"), add("coins")), line("{0}", value("coins"))),
                       files={"scripts/common.txt": script})
            world.run(f"transcript {greeting}\n{enter('tale')}read until 1\n{LEAVE}")
        self.assertEqual(world.texts("Helo") + world.texts("Hello"), ["Helo!", "Hello!"])

    def test_what_was_counted_behind_the_saved_place_is_taken_back(self):
        self.write("tale", chapter(line("Before"), logic(add("coins")), command("open.typeText", openTypeTextC="Later"),
                                   line("{0}", value("coins"))))
        world = self.world(books=self.folder / "books")
        world.run_and_kill(f"{enter('tale')}read until 3\n")
        world.run(f"transcript read\n{enter('tale')}read\n")
        self.assertEqual(world.texts(), ["Before", "1"])

    def test_the_next_chapter_has_its_own_script_and_the_readers_variables(self):
        self.write("Long-Tale", chapter(line("One", add("coins", 2))),
                   chapter(line("Two {0} {1}", value("coins"), value("extra"), pre=[call("second")], elne="end", ne="end"),
                           script="second"),
                   scripts={"second": "tab.coins = 0\ntab.extra = 7\nfunction second() { return true }"}, tickets=1)
        self.write("other", chapter(line("{0}", value("coins"))))
        world = self.read(f"{enter('long-tale')}read\n{NEXT_CHAPTER}read until 1\n{LEAVE}{enter('other')}read\n")
        self.assertEqual(world.texts(), ["One", "Two 2 7", "0"])

    def test_a_chat_has_no_font_of_another_book(self):
        self.write("chat", chapter(command("stage.phone", stagePhoneT="Sms"), line("The first"), line("The last")))
        self.write("tale", chapter(line("Once", font="EB Garamond"), line("More")))
        again = f"{LEAVE}{enter('chat')}read until 3\nsleep 2\nshot "
        world = self.read(f"{enter('chat')}read until 3\n{again}before\n{LEAVE}{enter('tale')}read until 1\n{again}behind\n")
        before, behind = ((world.folder / f"{name}.png").read_bytes() for name in ("before", "behind"))
        self.assertTrue(before == behind)

    def test_a_paid_option_stays_bought(self):
        self.write("tale", chapter(choice("Pay?", 2), option("Yes", price="price"), logic(add("coins")),
                                   line("Again"), command("game.jumpKey", {"pre": [call("below", "coins", 2)], "elne": "end"}, key="1")),
                   prices={"2": "3"})
        world = self.read(f"{enter('tale')}read 2\n")
        self.assertEqual(world.texts(), 2 * ["Pay?", "Yes", "Again"])
        self.assertEqual([(each["rowNo"], each["diamond"]) for each in world.received(1030)], [("2", 3)])
        self.assertEqual(len(world.received(1130)), 1)

    def test_a_letter_holds_the_story_and_skips_nothing(self):
        self.write("tale", chapter(line("Before"), command("open.letter", c=["Dear you,", "Come.", "Me"]),
                                   line("Behind", add("coins")), line("Last")))
        world = self.read(f"{enter('tale')}read until 2\nsleep 5\ntranscript later\nread\n")
        self.assertEqual((world.texts(), world.texts("later")), (["Before"], ["Behind", "Last"]))

    def test_a_letter_waits_for_settings_that_were_tapped_with_it(self):
        self.write("tale", chapter(line("Before"), command("open.letter", c=["Dear you,", "Come.", "Me"]), line("Behind")))
        world = self.read(f"{enter('tale')}read until 1\nshow reading-bar\nsleep 0.6\ntap 498 1300\ntap 920 144\nwait UISetInGame\nsleep 3\n"
                          "shot settings\ntap UISetInGame/btn_close\nwait Letter\nread\n")
        self.assertEqual(world.texts(), ["Before", "Behind"])


class BrokenChapters(SmallBooks):
    def test_none_counts_as_read(self):
        broken = {
            "conditions": chapter(logic(), line("No", elne="3", **NEVER), line("No", elne="2", **NEVER)),
            "jumps": chapter(command("game.jumpKey", key="2"), command("game.jumpKey", key="1")),
            "counting": chapter(logic(), logic(ne="1")),
            "empty": chapter()}
        for name, text in broken.items():
            self.write(name, text)
        world = self.read("".join(enter(name) + FAULTY + BOX for name in broken))
        self.assertEqual(world.received(1010) + world.received(1005), [])
        self.assertEqual(list((world.folder / "data").rglob("_temp_sercet2/*")), [])

    def test_a_slip_in_one_node_or_unit_leaves_the_others(self):
        units = [{"l": [0, 9]}, {"n": "a"}, {"n": "a"}, {"n": "b", "l": [0, "all"]}]
        self.write("tale", json.dumps({**json.loads(chapter(line("One", ne="3"), line("Copy", k="1"), line("Three"))),
                                       "download": units}))
        self.assertEqual(self.read(f"{enter('tale')}read\n").texts(), ["One", "Three"])

    def test_a_loop_that_ends_is_no_circle(self):
        again = {"pre": [call("below", "coins", 100)], "elne": "3"}
        self.write("tale", chapter(logic(add("coins")), command("game.jumpKey", again, key="1"), logic(call("step")),
                                   command("game.jumpKey", {"pre": [call("walks")], "elne": "5"}, key="3"),
                                   line("{0}", value("coins"))),
                   files={"scripts/common.txt": COMMON + "steps = 0\nfunction step() { steps += 1 }\n"
                                                         "function walks() { return steps < 100 }"})
        self.assertEqual(self.read(f"{enter('tale')}read\n").texts(), ["100"])

    def test_a_damaged_file_on_the_device_is_fetched_again(self):
        self.write("tale", chapter(line("One"), line("Two")))
        world = self.read(f"{enter('tale')}read until 2\n")
        [file] = (world.folder / "data").rglob("_temp_sercet2/*")
        file.write_bytes(file.read_bytes()[:20])
        self.assertEqual(self.read(f"{enter('tale')}read\n").texts(), ["Two"])


class Missing(SmallBooks):
    def test_the_story_goes_on_and_the_log_names_it(self):
        def says(speaker, face):
            return {"t": "cd", "cd": {"m": "Hello", "c": {"n": speaker, "f": face}}, "delay": "0"}

        def layer(part, name):
            return {"part": part, "name": name, "body": "base"}

        art = {"size": [8, 8], "bodies": [{"body": layer("Body", "base"), "faces": [layer("Face", "calm")]}],
               "partCollections": [{"name": "Hair", "parts": [layer("Hair", "lost_hair")]}]}
        pictures = {"t": "b", "b": {"m": "Which?", "type": "selectImage", "bo": ["14", "15"]}}
        self.write("tale", chapter(
            command("background.set", n="lost_place"), command("effect.weather", n="lost_weather"),
            command("bgm.set", n="lost_music"), command("sound.play", n="lost_sound"),
            says("lost_person", "calm"), says("lost_person", "calm"), says("ann", "lost_face"), says("ann", "lost_face"),
            says("lost_art", "calm"), says("lost_art", "calm"), says("ann", "calm"),
            line("{0}", call("lost_number"), add("lost_truth")), pictures,
            {"t": "bo", "bo": {"m": "One", "inagepath": "lost_sprite"}}, {"t": "bo", "bo": {"m": "Two", "inagepath": "dot"}},
            line("The end")), files={
                "info.json": json.dumps({"characters": [{"name": each, "path": each} for each in ("ann", "lost_art")]}),
                "scripts/common.txt": "tab = { lost_truth = false }\nfunction lost_number() { return 1 }",
                "characters/ann/art.json": json.dumps(art), "characters/ann/Body_base.svg": DOT,
                "characters/ann/Face_base_calm.svg": DOT, "atlases/imageselect/dot.svg": DOT})
        world = self.read(f"{enter('tale')}read 15\n")
        self.assertEqual(world.texts()[-1], "The end")
        named = re.findall(r"lost_([a-z]+).*", world.log)
        self.assertEqual(sorted(named), "art face hair hair music music number person place sound sprite truth weather".split(),
                         "once each, and once more by the bundle in which it should be")
        self.assertEqual(len(world.complaints()), len(named))


class Trouble(SmallBooks):
    def test_leaving_during_a_load_and_opening_another_book(self):
        faults = {"late": "delay 1006 0.5", "slow": "slow 100", "missing": "http 404 info.xml 0"}
        for name, fault in faults.items():
            with self.subTest(name):
                self.write("first", chapter(line("First", add("coins")), line("Its second line")))
                self.write("second", chapter(line("Second {0}", value("coins")), line("On", add("keys"))))
                world = self.world(name, self.folder / "books").run(
                    f"{enter('first')}read until 2\n{LEAVE}server forget\ntranscript read\nopen first\nserver {fault}\n{PLAY}wait UILoadingBook\n"
                    f"swap second\nserver heal\nread\n")
                self.assertEqual(world.texts(), ["Second 0", "On"])
                self.assertEqual({each["bookId"] for each in world.received(1005) + world.received(1027)}, {"second"})

    def test_a_new_connection_is_told_what_the_server_has_not_answered(self):
        self.write("tale", chapter(line("One", add("coins")), line("Two", add("keys")), line("Three", add("keys")), line("Four")))
        world = self.read(f"show quick-retries\n{enter('tale')}read until 1\nreceived before\nserver swallow 1027 0\n"
                          "server swallow 1005 0\nread until 3\nserver heal\nserver forget\nserver drop\nsleep 1\n")
        order = [each["mid"] for each in json.loads((world.folder / "received.json").read_text())]
        self.assertEqual([each for each in order if each in ("1027", "1005")], ["1027", "1005"])  # the newest of each
        self.assertEqual((world.saved()["state"], world.saved()["place"]),
                         ([("tale", 1, 0, "coins", '"1"'), ("tale", 1, 0, "keys", '"2"')], [("tale", 1, "3", 0)]))

    def test_a_choice_without_an_answer_reaches_the_server_once(self):
        self.write("tale", chapter(choice("Pay?", 2), option("Yes", price="3"), choice("More?", 4),
                                   option("Yes", price="4"), line("Paid"), line("On")), prices={"2": 3, "4": 4})
        answer_is_lost = "server lose 1030\nread 2 until 3\nserver drop\nsleep 1\n"
        choice_is_lost = "server swallow 1030\nread 4 until 5\nserver drop\nsleep 12\n"
        world = self.read(f"show quick-retries\n{enter('tale')}{answer_is_lost}{choice_is_lost}read\n")
        self.assertEqual([each["rowNo"] for each in world.received(1030)], ["2", "4"])
        self.assertEqual(world.saved()["choices"], [("tale", 1, "2", "p", 3), ("tale", 1, "4", "p", 4)])

    def test_the_clock_of_a_choice_begins_anew_with_the_connection(self):
        timed = choice("Well?", 2, 3)
        timed["b"]["dt"] = "8"
        self.write("tale", chapter(timed, option("Run"), option("Hide")))
        self.read(f'{enter("tale")}wait StageMono/CountText "6"\nserver drop\nwait StageMono/CountText "8"\n')

    def test_a_choice_stands_below_a_gift_that_comes_late(self):
        timed = choice("Well?", 2, 3)
        timed["b"] |= {"dt": "8", "di": "1"}
        self.write("tale", chapter(timed, option("Pay", price="5"), option("Walk"), line("On")), prices={"2": 5})
        claim = ("wait UIMain/btn_quick\ntap UIMain/btn_quick\nwait UIQuickBag/btn_mail\ntap UIQuickBag/btn_mail\nwait mails/items[0]\n"
                 "tap mails/items[0]\nwait mailDetail/btn_award\nserver lose 1112 0\ntap mailDetail/btn_award\n")
        world = self.read(f"server answer 1021 {{}}\nshow no-pop-ups\nshow quick-retries\nwait UIMain 60\nsleep 1\n{claim}{enter('tale')}wait StageMono/CountText\nserver heal\nserver drop\nwait UIReward\n"
                          "sleep 20\ntap UIReward/btn_close\nwait gone UIReward\nread 3\n")
        self.assertEqual(world.texts(), ["Well?", "Walk", "On"])

    def test_who_leaves_with_a_choice_that_was_not_stored_chooses_again(self):
        self.write("tale", chapter(choice("Pay?", 2), option("Yes", add("keys"), pre=[call("below", "keys", 1)], price="3"),
                                   line("Paid{0} {1}", add("coins"), value("coins")), line("On")), prices={"2": 3})
        leave = f"wait UIMessageBox 30\ntap UIMessageBox/btn_cancel[0]\n{HOME}"
        steps = "".join(f"{enter('tale')}server {trouble}\nread 2 until 2\n{leave}" for trouble in ("refuse 1030 7", "swallow 1030"))
        world = self.read(f"{steps}{enter('tale')}read 2\n")
        self.assertEqual(world.texts(), 3 * ["Pay?", "Yes", "Paid 1"] + ["On"])
        self.assertEqual(world.saved()["choices"], [("tale", 1, "2", "p", 3)])

    def test_a_lost_end_is_asked_for_again_and_a_chosen_chapter_is_not(self):
        self.write("tale", chapter(line("One"), command("game.jumpChapter", gameJumpChapterCi=3, gameJumpChapterSi=0)),
                   chapter(line("Two")), chapter(line("Three")), chapter(line("Four")))
        world = self.read(f"show quick-retries\n{enter('tale')}server lose 1010\nread\nwait UIMessageBox\nserver drop\n"
                          f"{NEXT_CHAPTER}read\n{NEXT_CHAPTER}read\n")
        self.assertEqual(world.texts(), ["One", "Three", "Four"])

    def test_a_lost_end_of_a_book_brings_its_last_page_or_what_follows_by_now(self):
        self.write("tale", chapter(line("One"), command("game.bookReadEnd")), chapter(line("Two")))
        follows = 'server answer 1006 {"chapterId":2,"mainChptNo":2,"rowNo":"0"}\n'
        for page, between, told in ("UIBookCompleted", "", 2), ("UIChapterCompleted", follows, 1):
            with self.subTest(page):
                world = self.world(page, self.folder / "books").run(f"{enter('tale')}read until 1\n{between}server break 1110\nread\n{CLAIM}wait {page}\n")
                self.assertEqual(len(world.received(1110)), told)  # once more, it would end the next chapter

    def test_a_reader_who_leaves_without_a_connection_returns_to_their_line(self):
        self.write("tale", chapter(line("One"), line("Two", add("coins")), line("{0}", value("coins"))))
        world = self.read(f"{enter('tale')}read until 1\nserver stop\nread until 2\n{LEAVE}server start\nconnected\n"
                          f"sleep 1\n{enter('tale')}read\n")
        self.assertEqual(world.texts(), ["One", "Two", "Two", "1"])

    def test_a_reader_who_left_before_the_end_was_confirmed_gets_it_on_entering(self):
        self.write("tale", chapter(line("One", li=0)), chapter(line("Two")))  # no line to count a percentage by
        world = self.read(f"{enter('tale')}read until 1\nserver swallow 1010\nread\nswap tale\nwait UIChapterCompleted\n")
        self.assertEqual([(each["rowNo"], each["percentage"]) for each in world.received(1005)],
                         [("1", 0), ("end", 100), ("end", 100)])

    def test_a_refused_end_is_asked_for_on_entering_again(self):
        self.write("tale", chapter(line("One")), chapter(line("Two")))
        leave = f"wait UIMessageBox 60\ntap UIMessageBox/btn_cancel[0]\n{HOME}"
        self.read(f"{enter('tale')}server refuse 1010 500\nread\n{leave}{enter('tale')}wait UIChapterCompleted\n")

    def test_a_price_that_is_never_confirmed_can_be_asked_again(self):
        self.write("tale", chapter(choice("Pay?", 2), option("Yes", price="3")), prices={"2": 3})
        world = self.read(f"show quick-retries\n{enter('tale')}server lose 1130\nread 2\n")
        self.assertEqual((len(world.received(1130)), len(world.received(1030))), (2, 1))


class Prices(SmallBooks):
    def test_an_option_that_was_not_chosen_costs_nothing(self):
        self.write("tale", chapter(choice("Which?", 2, 4), option("Walk"), line("The bridge is closed", ne="4"),
                                   option("Take the boat", price="5"), line("There")), prices={"4": 5})
        world = self.read(f"{enter('tale')}read 2\n")
        self.assertEqual(world.texts(), ["Which?", "Walk", "The bridge is closed", "There"])
        self.assertEqual(world.saved()["choices"], [("tale", 1, "2", "p", 0)])

    def test_who_has_begun_a_chapter_on_a_day_ticket_may_finish_it(self):
        self.write("tale", chapter(line("One")), chapter(choice("Pay?", 2), option("Yes", price="3"), choice("Free?", 4),
                                                         option("Yes"), line("Last")), prices={"2": 3}, tickets=2)
        for name, rest, tickets in (("stays", "read 4\n", 5), ("next day", "server clock 26\nserver break 1030\nread 4\n", 5),
                                    ("leaves", f"{LEAVE}{enter('tale')}read 4\n", 3),
                                    ("missed the end", f'server swallow 1010\nread 4\nwait UIMessageBox 30\ntap UIMessageBox/btn_cancel[0]\n{HOME}{enter("tale")}', 5)):
            with self.subTest(name):
                world = self.world(name, self.folder / "books").run(f"{enter('tale')}read\n{CLAIM}")
                world.change(f"UPDATE reading SET dayTicketEnd = {time.time_ns() // 10**6 + 3_600_000} WHERE book = 'tale'")
                world.run(f"{enter('tale')}read until 1\nserver clock 2\nread 2 until 3\n{rest}{CLAIM}")
                self.assertEqual(world.ask("SELECT freeTicket FROM accounts"), [(tickets,)])

    def test_a_chapter_keeps_the_prices_with_which_it_was_begun(self):
        self.write("tale", chapter(line("One"), choice("Pay?", 3), option("Yes", price="3"), choice("Free?", 5), option("Yes"),
                                   choice("By script?", 7), option("Yes", price="price"), line("Last")), prices={"3": 3, "7": 3})
        world = self.read(f"{enter('tale')}read until 1\n")
        self.write("tale", chapter(line("New"), line("One"), choice("Pay?", 4, 5), option("Yes", price="price", ne="6"),
                                   option("No", price="1"), line("Last")),
                   prices={"4": 5, "5": 1}, files={"scripts/common.txt": COMMON.replace("price = 3", "price = 5")})
        for options, diamonds in ("3 until 4", 27), ("5 7 until 8", 24):
            world.run(f"{enter('tale')}wait UIConfirmChapterVersion\ntap UIConfirmChapterVersion/continueBtn\n"
                      f"read {options}\n")
            self.assertEqual(world.saved()["diamonds"], [(diamonds,)])


class TextOnly(SmallBooks):
    def test_it_follows_the_choices_own_way_and_returns_to_its_line(self):
        self.write("Tale", chapter(command("bgm.stop"), line("One"), {**choice("Which?", 4, 5), "ne": "5"},
                                   option("Left", ne="6"), option("Right"), command("bgm.stop"), line("Two"),
                                   line("Three")), readType="TextRead")
        world = self.read(f"{enter('tale')}read until 7\n{LEAVE}{enter('tale')}read until 7\nsleep 2\nread\nwait UIBookCover/=Tale\n")
        self.assertEqual(world.texts(), ["One", "Right", "Two", "Two", "Three"])
        self.assertEqual(len(world.received(1010)), 1)

    def test_a_load_that_stands_still_can_be_left_and_tried_again(self):
        self.write("tale", chapter(line("One"), line("Two")), readType="TextRead")
        stalls = f"{enter('tale')}wait UIMessageBox 60\ntap UIMessageBox/"
        world = self.read(f"server http 503 chapters/ 0\n{stalls}btn_cancel[0]\n{HOME}server http off\n"
                          f"server lose 1006\n{stalls}btn_confirm[1]\nread\n")
        self.assertEqual(world.texts(), ["One", "Two"])

    def test_the_cover_shows_what_comes_after_a_bought_chapter(self):
        self.write("tale", *(chapter(line(text)) for text in ("One", "Two", "Three")), readType="TextRead", tickets=2)
        buy = f"wait UIBookCover/obj_costBookCoupons\n{PLAY}read\n"
        world = self.read(f"{RICH}{enter('tale')}read\n{2 * buy}wait UIBookCover/obj_completed\n")
        self.assertEqual(world.texts(), ["One", "Two", "Three"])


if __name__ == "__main__":
    unittest.main()
