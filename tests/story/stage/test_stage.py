"""Choosing and paying on the stage, the phone and the text-only view, by real touches against the server."""
import json
import re

import rehearsal
from rehearsal import asks, call, command, line, option, outfits, phone, picture, place, says, value
from world import LEAVE, ReadingTest, enter

# Of three options with one line each, from the top.
FIRST, SECOND, THIRD = (f"tap 498 {y}\n" for y in (1636, 1788, 1940))
FIRST_VIDEO = "tap 800 1636\n"

# A new reader's recommendations may come so late that they cover the book's cover.
NO_FIRST_CHOICE = "server answer 1021 {}\n"


class StageTest(ReadingTest):
    def play(self, nodes, steps, diamonds=20, **record):
        rehearsal.write(self.folder / "books", "tale", *nodes, **record)
        self.played = self.world(books=self.folder / "books").run(
            f"{NO_FIRST_CHOICE}wait UIMain 60\nserver bank freeDiamond {diamonds}\nserver videos on\ntranscript read\n"
            f"{enter('tale')}{steps}")
        self.assertEqual(self.played.complaints(), [])
        return self.played


class Choices(StageTest):
    def assert_taken(self, texts, diamonds):
        self.assertEqual([text for _, who, text in self.played.transcript() if who == ">"], texts)
        self.assertEqual(self.played.saved()["diamonds"], [(diamonds,)])

    def three(self, steps, diamonds=20, free=None, **question):
        nodes = [asks("mira", "Well?", 2, 3, 4, **question), option("A", price="6", ne="5"),
                 option("B", price="8", ne="5"), option("C", ne="5"), line("After"), line("End")]
        return self.play(nodes, f"read until 1\n{steps}", diamonds, prices={"2": 6, "3": 8}, **({"free": free} if free else {}))

    def test_one_answer_buys_one_option(self):
        world = self.three(f"server delay 1130 0.8\n{FIRST}sleep 0.5\n{FIRST}{SECOND}sleep 2\nread until 5\n")
        self.assert_taken(["A"], 14)
        self.assertEqual(len(world.received(1130)), 1)

    def test_a_tap_that_trembles_takes_its_option(self):
        self.three("drag 498 1940 518 1950 0.5\nread until 5\n")
        self.assert_taken(["C"], 20)

    def test_a_swipe_over_an_option_buys_nothing(self):
        self.three("drag 250 1636 750 1646 0.2\nsleep 3\n")
        self.assert_taken([], 20)

    def test_a_free_pick_overtakes_a_price_that_is_still_asked_for(self):
        self.three(f"server delay 1130 0.6\n{FIRST}{THIRD}sleep 2\nread until 5\n")
        self.assert_taken(["C"], 20)

    def test_the_countdown_takes_the_first_free_option(self):
        self.three("sleep 5\nread until 5\n", dt="3")
        self.assert_taken(["C"], 20)

    def test_a_pick_in_the_last_second_is_the_only_one(self):
        self.three(f"{THIRD}sleep 3\nread until 5\n", dt="2.4", di=1)
        self.assert_taken(["C"], 20)

    def test_the_countdown_stands_behind_panels_and_while_the_server_is_asked(self):
        # The panels take longer than the countdown has, and the server longer than what is left of it: in real time, or
        # the app would give its answer up.
        behind = lambda button, panel, close: (f"show reading-bar\nsleep 0.6\ntap UIFrameFront/{button}\nwait {panel}\nsleep 5\n"
                                               f"tap {close}\nwait gone {panel}\n")
        self.three(behind("btn_set", "UISetInGame", "UISetInGame/btn_close") + behind("btn_home", "UIPauseAndRecommend", "300 1562")
                   + f"sleep 0.4\nshow real-time\nserver delay 1130 6\n{FIRST}wait StageMono/=After 30\nread until 5\n", dt="8")
        self.assert_taken(["A"], 14)

    def test_what_ends_behind_a_panel_moves_the_story_when_that_is_closed(self):
        world = self.play([place("canal_night"), line("One"), command("background.act", move={"v": 0.9, "t": 2}), line("Two"), line("End")],
                          "read until 2\nshow reading-bar\nsleep 0.6\ntap 498 1500\nsleep 0.3\ntap UIFrameFront/btn_home\n"
                          "wait UIPauseAndRecommend\nsleep 4\ntranscript later\ntap 300 1562\nwait StageMono/=Two\n")
        self.assertEqual((world.texts(), world.texts("later")), (["One"], ["Two"]))

    def test_who_cannot_pay_is_told_is_offered_a_video_and_may_choose_again(self):
        def close(button):
            return f"wait UIMessageBox\ntap UIMessageBox/{button}\nwait gone UIMessageBox\nsleep 0.5\n"

        world = self.three(f"{FIRST}{close('btn_confirm[0]')}{FIRST_VIDEO}{close('btn_cancel[0]')}read 4 until 5\n",
                           diamonds=2)
        self.assert_taken(["C"], 2)
        self.assertEqual(world.received(1130), [])

    def test_a_watched_video_pays_for_its_option(self):
        world = self.three(f"{FIRST_VIDEO}wait UIMessageBox\ntap UIMessageBox/btn_confirm[1]\nwait gone UIMessageBox\n"
                           "show video-watched\nread until 5\n", diamonds=2)
        self.assert_taken(["A"], 2)
        self.assertEqual([each["viewAdv"] for each in world.received(1030)], [1])

    def test_an_activity_lifts_the_price(self):
        world = self.three(f"expect StageMono/chapterFree on\n{SECOND}sleep 2\nexpect StageMono/chapterFree off\nread until 5\n",
                           diamonds=2, free=[1, 1])
        self.assert_taken(["B"], 2)
        self.assertEqual(world.received(1130), [])

    def test_a_choice_that_offers_nothing_is_no_dead_end(self):
        tap = "wait UIClick/effect_tips\ntap 498 700\n"
        self.play([{**asks("mira", "Well?", 2), "ne": "3"}, option("A", pre=[call("never")]),
                   {**asks(None, "Which one?", 2, type="selectImage"), "ne": "4"}, phone("Sms", "teo"),
                   {**asks("", "And now?", 2), "ne": "6"}, command("stage.main"), line("End")],
                  f"read until 1\n{tap}read until 3\n{tap}read until 5\n{tap}read until 7\n")

    def test_one_picture_choice_after_another(self):
        self.play([asks(None, "First?", 2, 3, type="selectImage"), picture("A", "coin", "6", ne="4"), picture("B", "key", ne="4"),
                   asks(None, "Second?", 5, 6, type="selectImage"), picture("C", "key", ne="7"), picture("D", "coin", ne="7"),
                   line("End")],
                  'read 2 until 4\nsleep 1\nexpect StageMono/DescriptionText "Second?"\nread 6 until 7\n'
                  "expect StageMono/imageSelect off\n", prices={"2": 6})
        self.assert_taken(["A", "D"], 14)

    def test_the_look_that_was_asked_about_is_bought_and_stays_so(self):
        buy = "tap UISelectModel/btn_buy\n"
        to_the_dress = "wait UISelectModel\ntap UISelectModel/btn_right\nsleep 0.6\n"
        again = {**line("Again"), "ne": "2"}
        world = self.play([line("Before"), outfits(), says("mira", "There."), again],
                          f"read until 2\n{to_the_dress}server delay 1130 0.6\n{2 * buy}"
                          "tap UISelectModel/btn_right\ndrag 800 900 200 900 0.1\nwait UITips\nread until 4\nread until 2\n"
                          f"{to_the_dress}expect UISelectModel/imageHaveGet on\n{buy}wait UITips\n"
                          "read until 3\n", prices={"2/festival_dress": 12})
        self.assertEqual(world.saved()["diamonds"], [(8,)])
        self.assertEqual([each["keyName"] for each in world.received(1030)], ["festival_dress"])
        self.assertEqual(len(world.received(1130)), 1)

    def test_a_typed_name_is_no_tag_and_is_that_of_who_spoke_before(self):
        shown = "<\u2060b>Moth"
        self.play([says("mira", "Who am I?"), command("open.inputName", n="mira", openInputNameSn=False),
                   says("mira", "I am <i>{0}</i>.", value("mira")), line("End")],
                  'read until 2\nwait InputChName\ntap InputChName/_input_field\ntype "<b>Moth"\ntap InputChName/_ok_btn\nread until 3\n'
                  f'expect StageMono/mira/dialog/plate/nameText "{shown}"\nexpect StageMono/mira/dialog/textWindow/dialogText "I am {shown}."\nread until 4\n'
                  f'show reading-bar\nsleep 0.5\ntap UIFrameFront/btn_history\nwait UIHistoryBack\n'
                  f'expect "UIHistoryBack/={shown}:" on\nexpect "UIHistoryBack/=I am {shown}." on\n')


class OtherViews(StageTest):
    def test_a_video_call_with_somebody_who_has_no_figure(self):
        call_of = lambda other: [phone("Video", other, bn="canal_night"), says(other, "Hello."), command("stage.main")]
        self.play([place("canal_night"), *call_of("caller"), *call_of("bram"), line("End")],
                  f"read until 3\n{LEAVE}{enter('tale')}read until 3\n"
                  "expect StageMono/videoDefaultHead on\nexpect BGTel/BlurEffect on\n"
                  "read until 6\nexpect StageMono/videoDefaultHead off\nexpect BGTel/BlurEffect off\n")

    def test_a_driven_reader_does_not_stand_still_at_a_long_line_in_a_call(self):
        world = self.play([phone("Tel", "bram"), says("bram", 60 * "Up or down? "), command("stage.main"), line("End")],
                          "read until 2\nsleep 1\nstage call\nread until 4\n")
        self.assertRegex((world.folder / "call.tsv").read_text(), r"\t00:0\d\t")

    def test_whoever_asks_in_a_call_keeps_their_name(self):
        self.play([phone("Tel", "bram"), asks("bram", "Well?", 3), option("One"), asks("mira", "What now?", 5, ml=True), option("Two"),
                   command("stage.main"), line("End")],
                  'read until 2\nexpect StageMono/phone/question/plate/nameText "Bram"\n'
                  'read 3 until 4\nexpect StageMono/phone/thoughtQuestion/plate/nameText "Mira"\nread 5 until 7\n')

    def test_the_place_behind_a_call_changes_with_the_story_also_for_a_reader_who_returns(self):
        world = self.play([place("canal_night"), phone("Video", "bram", bn="canal_night"), place("guild_hall"), says("bram", "Here."),
                           command("stage.main"), phone("Video", "bram", bn="ferry_fog"), says("bram", "Again."), command("stage.main"),
                           line("End")],
                          f"read until 4\n{LEAVE}{enter('tale')}read until 4\nstage first\nread until 7\n{LEAVE}{enter('tale')}read until 7\n"
                          "stage second\n")
        for name, behind in ("first", "guild_hall"), ("second", "ferry_fog"):
            self.assertIn(f"CustomNode/Image\t{behind}", (world.folder / f"{name}.tsv").read_text())

    def test_who_scrolls_to_the_end_of_a_long_line_may_read_it(self):
        drag = "drag 498 1700 498 1300 0.4\nsleep 1\n"
        world = self.play([phone("Tel", "teo"), says("teo", "word " * 120), line("End")],
                          f"read until 2\nsleep 2\n{drag}transcript behind\n{drag}")
        self.assertEqual((len(world.texts()), world.texts("behind")), (1, ["End"]))

    def test_the_place_behind_a_chat_changes_also_straight_after_a_video_call(self):
        world = self.play([place("canal_night"), phone("Video", "bram", bn="ferry_fog"), says("bram", "Here."), phone("Sms", "teo"),
                           says("mira", "Hello"), place("guild_hall"), command("stage.main"), line("End")], "read until 8\nstage last\n")
        self.assertIn("CustomNode/Image\tguild_hall", (world.folder / "last.tsv").read_text())

    def test_a_shake_moves_the_place_in_a_wide_window_too(self):
        moments = [f"sleep {1 / 60}\nstage moment-{number}\n" for number in range(4)]
        world = self.play([place("canal_night"), line("Hold on."), command("background.act", shake={"v": 60, "t": 2}), line("End")],
                          f"size 1600 1200\nread until 2\nsleep 1\ntap 900 1000\nsleep 0.4\n{''.join(moments)}read until 4\n")
        lists = [(world.folder / f"moment-{number}.tsv").read_text() for number in range(4)]
        lefts = [int(re.search(r"CustomNode/Image\tcanal_night\t(-?\d+)", each)[1]) for each in lists]
        self.assertGreater(max(lefts) - min(lefts), 20)

    def test_the_place_is_out_of_focus_behind_a_chat_also_for_a_reader_who_returns(self):
        self.play([place("canal_night"), phone("Sms", "teo"), says("mira", "Hello?"), command("stage.main"), line("End")],
                  f"read until 3\nexpect BGMain/BlurEffect on\n{LEAVE}{enter('tale')}read until 3\n"
                  "expect BGMain/BlurEffect on\nread until 5\nexpect BGMain/BlurEffect off\n")

    def test_who_returns_to_a_chat_finds_the_messages_of_their_own_way(self):
        self.play([phone("Sms", "teo"), asks("", "Which?", 3, 5), option("One"), {**says("mira", "My way"), "ne": "7"},
                   option("Two"), says("mira", "The other way"), says("mira", "Both"),
                   command("stage.main", {"pre": [call("never")], "elne": "9"}), says("mira", "Still here"),
                   command("stage.main"), line("End")],
                  f'read 3 until 9\n{LEAVE}{enter("tale")}read until 9\nexpect "StageMono/=My way" on\n')

    def test_who_returns_to_a_chat_finds_its_messages_as_they_were(self):
        self.play([phone("Sms", "teo"), line("Keys: {0}", value("keys")), {"t": "l", "l": [call("counts", "keys")]},
                   phone("Sms", "teo"), says("mira", "Done"), command("stage.main"), line("End")],
                  f'read until 5\n{LEAVE}{enter("tale")}read until 5\nexpect "StageMono/=Keys: 0" on\n')

    def test_who_leaves_where_the_same_chat_is_asked_for_again_finds_it_as_it_was(self):
        self.play([phone("Sms", "teo"), says("teo", "One"), phone("Sms", "teo"), command("stage.main"), line("End")],
                  f'read until 2\nsleep 2\n{LEAVE}{enter("tale")}wait "StageMono/=One"\nsleep 2\nexpect "StageMono/=One" on\nread until 5\n')

    def test_what_is_asked_about_the_way_back_has_consequences_once(self):
        once = {"pre": [call("counts", "keys")], "elne": "4"}
        world = self.play([phone("Sms", "teo"), says("mira", "One"), {**says("mira", "Two"), **once}, says("mira", "Three"),
                           command("stage.main"), line("{0}", value("keys"))],
                          f'read until 4\n{LEAVE}{enter("tale")}read until 4\nexpect "StageMono/=Two" on\nread until 6\n')
        self.assertEqual(world.texts()[-1], "1")

    def test_what_a_condition_behind_a_phone_costs_belongs_to_the_next_place(self):
        world = self.play([phone("Sms", "teo"), {**says("mira", "One"), "pre": [call("counts", "keys")], "elne": "3"},
                           command("stage.main"), line("End")], "read until 4\n")
        self.assertEqual([json.loads(each["varValue"])["place"].split()[-1] for each in world.received(1027)
                          if each["varName"] == "tab.*"], ["2"])

    def test_who_returns_to_a_call_finds_the_face_from_before_a_choice(self):
        world = self.play([phone("Tel", "bram"), says("bram", "Hello.", face="angry"), asks("", "Well?", 4), option("One"),
                           line("Silence"), command("stage.main"), line("End")],
                          f"read 4 until 5\n{LEAVE}{enter('tale')}read until 5\nsleep 1\nstage found\n")
        self.assertIn("Face_base_angry", (world.folder / "found.tsv").read_text())

    def test_each_pull_brings_five_earlier_lines(self):
        pull = "drag 498 400 498 2000 0.5\nsleep 1\n"
        seen = lambda number: f'wait "TextRead/=Line {number}" 1\n'
        unseen = lambda number: f'wait gone "TextRead/=Line {number}" 1\n'
        self.play([line(f"Line {number}") for number in range(1, 27)],
                  f"read until 25\n{LEAVE}{enter('tale')}read until 25\nsleep 1\n{seen(25)}{unseen(12)}"
                  f"{pull}{unseen(7)}{pull}{seen(8)}{unseen(2)}{pull}{pull}{pull}{seen(1)}", readType="TextRead")
        self.assertEqual(self.played.texts()[-2:], ["Line 25", "Line 25"])
