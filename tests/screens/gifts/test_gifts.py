"""A reader's gifts, by real touches in the real app beside the local server."""
import json
import pathlib
import sys
import unittest

sys.path.append(str(pathlib.Path(__file__).resolve().parents[2] / "story/reading"))
from world import CLAIM, RICH, SIGN_IN, ReadingTest, enter  # noqa: E402

HOME = "server answer 1021 {}\nshow no-pop-ups\nwait UIMain 120\nwait gone UIInitDownLoad\nsleep 1\n"


def shown(target):
    return f"wait {target}\n"


def tap(target):
    return f"{shown(target)}tap {target}\n"


def tap_twice(target, message):
    """The reply is late, so that the second tap finds the button as the first one did."""
    return f"{shown(target)}server delay {message} 1\ntap {target}\ntap {target}\n"


def activity(row):
    return tap("UIMain/btn_activity") + "wait UIActivity\nwait gone UIActivity/obj_waiting\n" + (
        "drag 498 1700 498 500\nsleep 2\n" * (row > 4)) + f"tap UIActivity/items[{row}]\n"


def quick_menu(button):
    return tap("UIMain/btn_quick") + tap(f"UIQuickBag/{button}")


def reward(first_amount):
    return (f'wait UIReward/txt_number\nexpect UIReward/txt_number "{first_amount}"\n'
            "tap UIReward/btn_close\nwait gone UIReward\n")


DAILY, INVITE, SURVEY, FILM, CODE = 0, 1, 3, 4, 6  # rows of a new reader's activities


def diamonds(world):
    return [each for each, in world.ask("SELECT freeDiamond + paidDiamond FROM accounts ORDER BY id")]


class Mail(ReadingTest):
    def test_it_survives_a_kill_and_a_damaged_file_and_gives_once(self):
        world = self.world()
        world.run_and_kill(HOME)
        self.assertEqual(world.ask("SELECT COUNT(*), MIN(received) FROM mails"), [(4, 1)])
        before, = diamonds(world)

        world.run(HOME + quick_menu("btn_mail") + shown("UIMail") + 'expect UIMail/txt_title "Mailbox 4/50"\n' +
                  "tap mails/items[0]\n" + tap_twice("mailDetail/btn_award", 1112) + reward(10) +
                  tap("mailDetail/btn_delete") + tap("UIMessageBox/btn_confirm[1]") +
                  'received sent\nexpect UIMail/txt_title "Mailbox 3/50"\ntap UIMail/btn_close\n' +
                  tap("UIQuickBag/btn_myBag") + tap("UIMyBag/items[0]") + shown("UIItemInfo") +
                  'expect UIItemInfo/nameText "Gift box"\nserver lose 1087\ntap UIItemInfo/useBtn\n' + reward(5) +
                  "wait UIMyBag/empty\n")
        self.assertEqual((len(world.received(1112)), len(world.received(1087))), (1, 2))
        self.assertEqual(diamonds(world), [before + 15])
        self.assertEqual(world.complaints(), [])

        file, = world.folder.glob("data/files/mail/mail*")
        self.assertEqual(len(json.loads(file.read_text())), 3)
        file.write_text(file.read_text()[:100])
        world.run(HOME + quick_menu("btn_mail") + 'wait "UIMail/=Mailbox 3/50"\n')
        self.assertTrue(world.received(1067) and world.received(1086))
        self.assertEqual(len(file.with_suffix(".broken").read_text()), 100)

    def test_a_letter_that_is_opened_while_the_read_ones_are_deleted_stays(self):
        self.world().run(
            HOME + quick_menu("btn_mail") + shown("UIMail") + "tap mails/items[0]\n" + tap("mailDetail/btn_award") +
            reward(10) + tap("mailDetail/btn_close") + "server delay 1113 2\n" + tap("mails/btn_clear") +
            tap("UIMessageBox/btn_confirm[1]") + tap('"UIMail/=How choices are kept"') + tap("mailDetail/btn_close") +
            'wait "UIMail/=Mailbox 3/50"\nwait "UIMail/=How choices are kept"\n')

    def test_letters_that_come_after_a_sign_out_without_an_answer_come_again(self):
        me = "server swallow 1114 0\n" + HOME + tap("UIMain/menu[3]")
        world = self.world().run(me + shown("UIMain/btn_signin") + SIGN_IN + 'wait "UINotice/=You are signed in"\n')
        world.run(me + tap("UIMain/btn_edit") + shown("UIViewEdit/btn_logOut") + "server heal\nserver lose 1001\n"
                  "show real-time\ntap UIViewEdit/btn_logOut\nsleep 1\n" + quick_menu("btn_mail") +
                  'wait "UIMail/=Mailbox 4/50" 60\nsleep 1\n')
        world.run(HOME + quick_menu("btn_mail") + shown("UIMail") + 'expect UIMail/txt_title "Mailbox 4/50"\n')

    def test_a_letter_comes_to_both_devices_of_a_reader_and_gives_once_though_the_answer_is_lost(self):
        sign_in = (tap("UIMain/menu[3]") + tap("UIMain/btn_signin") + tap("UILogin/toggle_Agree") +
                   tap("UILogin/btn_Google") + "wait gone UILogin\n")
        open_letter = quick_menu("btn_mail") + shown("UIMail") + "tap mails/items[0]\n" + shown("mailDetail/btn_award")
        first = self.world("first").run(HOME + sign_in)
        before, = diamonds(first)
        self.world("second").join(first).run(
            HOME + sign_in + 'wait "UINotice/=You are signed in"\nwait gone UINotice\n' + open_letter +
            'expect UIMail/txt_title "Mailbox 3/50"\nserver break 1112\ntap mailDetail/btn_award\n' +
            reward(10) + "wait mailDetail/btn_delete\n")
        first.run(HOME + open_letter + "tap mailDetail/btn_award\nwait mailDetail/btn_delete\nexpect UIReward off\n"
                  'wait "UINotice/=You have taken these gifts already."\n')
        self.assertEqual(diamonds(first)[0], before + 10)

    def test_what_is_open_of_one_reader_closes_for_the_next(self):
        sign_in = tap("UIMain/menu[3]") + shown("UIMain/btn_signin") + SIGN_IN + 'wait "UINotice/=You are signed in"\n'
        go_on_here = ('server push 9001 9001\nwait UIMessageBox/txt_title "Signed in on another device" 60\n'
                      "tap UIMessageBox/btn_confirm[1]\nwait gone UIMessageBox\n")
        letter = quick_menu("btn_mail") + shown("UIMail") + "tap mails/items[0]\n" + shown("mailDetail/btn_award")
        item = ("tap mailDetail/btn_award\n" + reward(10) + "tap mailDetail/btn_close\ntap UIMail/btn_close\n" +
                tap("UIQuickBag/btn_myBag") + tap("UIMyBag/items[0]") + shown("UIItemInfo"))
        for name, steps, page in ("letter", letter, "mailDetail/btn_award"), ("item", letter + item, "UIItemInfo"):
            with self.subTest(name):
                first = self.world(f"first {name}").run(HOME + sign_in)
                self.world(name).join(first).run(HOME + sign_in + steps + go_on_here + f"wait gone {page}\n")


class Activities(ReadingTest):
    def test_the_daily_gift_a_survey_without_a_page_a_film_and_a_code(self):
        world = self.world().run(
            HOME + "server bank freeDiamond 0\n" + activity(SURVEY) + tap("survey/btn_go") +
            'wait "UINotice/=This page has no address yet"\nexpect survey/btn_get off\ntap survey/btn_close\n'
            f'sleep 4\ntap UIActivity/items[{FILM}]\nwait UINotice\n'
            'expect UINotice/txt_notice "Films are not available in this version"\nsleep 4\n' +
            tap("UIActivity/btn_close") + activity(CODE) + tap("UIConversionCode/inputField_Code") +
            'type "vorelle"\nhold UIConversionCode/inputField_Code 1.3\nexpect UIConversionCode/btn_Paste on\n' +
            tap_twice("UIConversionCode/btn_Send", 1096) + "expect UIMessageBox off\n" + reward(20) +
            tap("UIConversionCode/btn_close") + tap("UIActivity/btn_close") + activity(DAILY) +
            tap_twice("UISignIn/btn_award", 1068) + "wait UIRewardWithEffect\nexpect UISignIn/btn_completed on\n")
        self.assertEqual([len(world.received(each)) for each in (1034, 1096, 1068, 1038)], [0, 1, 1, 0])
        self.assertEqual(diamonds(world), [20 + 5])
        self.assertEqual(world.complaints(), [])

    def test_a_code_whose_answer_was_lost_shows_what_it_gave(self):
        self.world().run(HOME + activity(CODE) + tap("UIConversionCode/inputField_Code") + 'type "ferry"\n'
                         "server break 1096\ntap UIConversionCode/btn_Send\n" + reward(5) + "expect UIMessageBox off\n")

    def test_two_gifts_whose_answers_were_lost_are_each_seen_once(self):
        self.world().run(
            HOME + "show quick-retries\n" + activity(CODE) + tap("UIConversionCode/inputField_Code") + 'type "vorelle"\n'
            "server lose 1096\ntap UIConversionCode/btn_Send\n" + tap("UIConversionCode/btn_close") +
            tap("UIActivity/btn_close") + "wait gone UIActivity\n" + quick_menu("btn_mail") + tap("mails/items[0]") +
            shown("mailDetail/btn_award") + "server break 1112\ntap mailDetail/btn_award\n"
            'wait UIReward/txt_number "10" 60\ntap UIReward/btn_close\nwait UIReward/txt_number "20"\n' + reward(20) +
            "sleep 3\nexpect UIReward off\n")


class Invitation(ReadingTest):
    def test_between_two_readers(self):
        host, guest = self.world("host").run(HOME), self.world("guest")
        (code,), = host.ask("SELECT inviteCode FROM accounts")
        before, = diamonds(host)

        guest.join(host).run(
            HOME + activity(INVITE) + tap("UIInvite/input_invite") + f'type "{code}"\n' +
            tap_twice("UIInvite/btn_confirm", 1115) + "wait gone UIInvite/btn_confirm\n" +
            tap_twice("ownTasks/btn_available", 1117) + reward(5) + "wait ownTasks/btn_received\n")
        self.assertEqual((len(guest.received(1115)), len(guest.received(1117))), (1, 1))

        host.run(HOME + activity(INVITE) + tap("UIInvite/tab_inviter") + 'expect UIInvite/txt_inviteNumber "1"\n' +
                 tap_twice("UIInvite/progress[0]", 1119) + reward(5))
        self.assertEqual(len(host.received(1119)), 1)
        self.assertEqual(diamonds(host), [before + 5, before + 5])

    def test_what_was_done_although_the_answer_was_lost_is_shown_as_done(self):
        host, guest = self.world("host").run(HOME), self.world("guest")
        (code,), = host.ask("SELECT inviteCode FROM accounts")
        guest.join(host).run(
            HOME + activity(INVITE) + tap("UIInvite/input_invite") + f'type "{code}"\nserver break 1115\n'
            "tap UIInvite/btn_confirm\nwait gone UIInvite/btn_confirm\nexpect UINotice off\nserver break 1117\n" +
            tap("ownTasks/btn_available") + reward(5) + "wait ownTasks/btn_received\n")
        host.run(HOME + activity(INVITE) + tap("UIInvite/tab_inviter") + "server break 1119\n" +
                 tap("UIInvite/progress[0]") + reward(5))


class Achievements(ReadingTest):
    def test_a_poster_and_a_deed_are_earned_by_reading_and_claimed(self):
        achievements = CLAIM + tap("UIChapterCompleted/btn_achievement")
        world = self.world().run(
            HOME + RICH + enter("lantern-quarter") + "read 34 45 82 112\n" + achievements +
            tap("posters/btn_unlock") + shown("posterBox/view_poster") + "shot poster\n"
            "tap posterBox/btn_close\nwait gone posters/btn_unlock\n" + tap("UIAchievement/btn_close") +
            tap("UIChapterCompleted/btnContinue") + "read 15 48 74 111\n" + achievements +
            tap_twice("deeds/btn_get", 1055) + "wait deeds/btn_completed\n")
        self.assertEqual(world.ask("SELECT key FROM done WHERE what = 'achievement claimed' ORDER BY key"),
                         [("lantern-quarter/1",), ("lantern-quarter/2",)])
        self.assertEqual(len(world.received(1055)), 2)
