"""Answers that come late, twice or not at all, and logins that go wrong: the real app beside the local server."""
import pathlib
import sys

sys.path.append(str(pathlib.Path(__file__).resolve().parents[1] / "story/reading"))
from test_rules import SmallBooks, add, chapter, choice, line, option  # noqa: E402
from world import HOME, LEAVE, SIGN_IN, ReadingTest, enter  # noqa: E402

START = "show no-pop-ups\nshow quick-retries\nserver answer 1021 {}\nwait UIMain 60\nwait gone UIInitDownLoad\n"
ME = "wait UIMain/menu[3]\ntap UIMain/menu[3]\nwait UIMain/btn_signin\n"
ELSEWHERE = 'wait UIMessageBox/txt_title "Signed in on another device" 60\n'


class Answers(ReadingTest):
    def test_the_name_that_was_saved_last_stays(self):
        def save(old, new):
            return "tap UIViewEdit/input_name\n" + "key backspace\n" * len(old) + f'type "{new}"\nkey enter\n'

        # A sign-in brings the shelf anew, and with it the first tab, so the name is changed at the next start.
        world = self.world().run(START + ME + SIGN_IN + 'wait "UINotice/=You are signed in"\n')
        world.run(START + "wait UIMain/menu[3]\ntap UIMain/menu[3]\nwait UIMain/btn_edit\ntap UIMain/btn_edit\n"
                  "wait UIViewEdit\nserver delay 1061 3\nserver break 1008\n" + save("Sample Reader", "Ann A") +
                  "sleep 1\nconnected\n" + save("Ann A", "Ann AB") +
                  'wait "UINotice/=Saved"\nwait UIMainUser/txt_name "Ann AB"\n')
        self.assertEqual([each["nickName"] for each in world.received(1008)], ["Ann A", "Ann A", "Ann AB"])
        self.assertIn(("Ann AB",), world.ask("SELECT nickName FROM accounts"))

    def test_the_comment_that_is_deleted_is_the_one_that_was_chosen(self):
        def send(text):
            return ("tap UIComment/btn_submit\nwait UICommentSubmit\ntap UICommentSubmit/input_comment\n"
                    f'type "{text}"\ntap UICommentSubmit/btn_submit\n')

        world = self.world().run(
            START + "show real-time\nopen lantern-quarter\nwait UIBookCover/btn_message\ntap UIBookCover/btn_message\n"
            'wait "UIComment/=Odile R."\ntap UIComment/tab_new\nserver delay 1042 20\n' + send("First words") +
            "sleep 10\ntap UICommentSubmit/btn_close\nwait gone UICommentSubmit\n" + send("Second words") +
            'wait "UIComment/=Second words" 60\nwait gone UICommentSubmit\ntap 890 1066\nwait "UIComment/=Delete"\n'
            'tap "UIComment/=Delete"\ntap 400 1924\nwait gone "UIComment/=First words"\n')
        self.assertEqual(world.ask("SELECT text FROM comments WHERE account > 0"), [("Second words",)])

    def test_a_refusal_is_no_gift(self):
        world = self.world().run(
            START + "tap UIMain/btn_activity\nwait UIActivity\nwait gone UIActivity/obj_waiting\n"
            "tap UIActivity/items[0]\nwait UISignIn/btn_award\n"
            "server swallow 1068\nserver refuse 1068 403 1 The gift is not ready.\ntap UISignIn/btn_award\n"
            'wait "UINotice/=The gift is not ready." 30\nexpect UIRewardWithEffect off\nwait UISignIn/btn_award\n'
            "tap UISignIn/btn_award\nwait UIRewardWithEffect\nwait UISignIn/btn_completed\n")
        self.assertEqual(len(world.received(1068)), 2)  # without the one that was lost


class Logins(SmallBooks):
    def test_a_refused_short_login_is_followed_by_a_whole_one(self):
        self.write("tale", chapter(line("One", add("coins")), line("Two", add("coins")), line("Three", add("coins"))))
        world = self.read(f"{START}{enter('tale')}read until 1\nserver refuse 1061 500\nserver drop\nread until 2\n"
                          "sleep 2\nread\nwait UIChapterReward\n")
        self.assertEqual((len(world.received(1061)), len(world.received(1001))), (1, 2))
        self.assertEqual(world.saved()["state"], [("tale", 1, 0, "coins", '"3"')])

    def test_a_login_elsewhere_holds_the_story_until_the_reader_has_answered(self):
        self.write("tale", chapter(*[line(f"{number}") for number in range(1, 9)]))
        for name, sign in ("told at once", "push 9001 9001"), ("told on return", "refuse 1061 9001\nserver drop"):
            with self.subTest(name):
                world = self.world(name, self.folder / "books").run(
                    f"transcript read\n{START}{enter('tale')}read until 2\ntap UIFrameFront/toggle_autoPlay\n"
                    f"server {sign}\n{ELSEWHERE}sleep 20\nserver drop\nkey back\nsleep 2\n{ELSEWHERE}"
                    f"tap UIMessageBox/btn_confirm[1]\n{HOME}open tale\nwait UIBookCover/btn_play\n")
                self.assertEqual(world.texts(), ["1", "2"])

    def test_a_book_that_is_left_with_the_account_is_not_the_next_readers(self):
        self.write("tale", chapter(*[line(f"{number}") for number in range(1, 9)]))
        first = self.world("first", self.folder / "books").run(START + ME + SIGN_IN)
        second = self.world("second", self.folder / "books").join(first).run(
            f"{START}{ME}{SIGN_IN}{enter('tale')}read until 2\nserver stop\nread until 4\nserver refuse 1061 9001\n"
            f"server start\n{ELSEWHERE}tap UIMessageBox/btn_confirm[1]\n{HOME}sleep 2\n")
        self.assertEqual(second.ask("SELECT account, row FROM reading WHERE openedAt > 0"), [(1, "2")])

    def test_what_one_reader_left_unfinished_is_not_the_next_ones(self):
        """A priced choice, and places that the server never heard of."""
        self.write("tale", chapter(line("One"), choice("Pay?", 3), option("Yes", price="3"), *[line(f"{number}") for number in range(4, 9)]),
                   prices={"3": 3})
        account = f"{START}{ME}{SIGN_IN}server bank freeDiamond 9\n{enter('tale')}read until 1\n{LEAVE}"
        sign_out = ("tap UIMain/menu[3]\nwait UIMain/btn_edit\ntap UIMain/btn_edit\nwait UIViewEdit/btn_logOut\n"
                    "server heal\nserver delay 1006 1.5\nserver drop\nsleep 0.5\nconnected\nsleep 0.3\ntap UIViewEdit/btn_logOut\nwait gone UIMain/btn_edit\n")
        for name, steps, owner in (
                ("signed out", f"{ME}{SIGN_IN}{enter('tale')}server swallow 1030 0\nread 3 until 5\n{LEAVE}{sign_out}", 1),
                ("signed in", f"server bank freeDiamond 9\n{enter('tale')}server delay 1030 7\nread 3 until 6\n{LEAVE}{ME}{SIGN_IN}", 2)):
            with self.subTest(name):
                first = self.world(f"first {name}", self.folder / "books").run(account)
                second = self.world(f"second {name}", self.folder / "books").join(first).run(f"{START}{steps}show real-time\nsleep 2\n")
                others = second.ask(f"SELECT account, row FROM choices WHERE account != {owner} UNION "
                                    f"SELECT account, row FROM reading WHERE account != {owner} AND row NOT IN ('0', '1')")
                self.assertEqual(others, [])

    def test_who_signs_in_and_gets_no_answer_stays_who_they_are(self):
        first = self.world("first").run(START + ME + SIGN_IN)
        second = self.world("second").join(first).run(
            START + ME + "server break 1004\n" + SIGN_IN.replace("wait gone UILogin\n", "") +
            'wait "UINotice/=Signing in did not work. Please try again."\nsleep 2\nconnected\n'
            "open lantern-quarter\nwait UIBookCover/btn_play\n")
        self.assertEqual(second.ask("SELECT current FROM devices ORDER BY account"), [(1,), (2,)])
