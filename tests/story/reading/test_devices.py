"""One reader with two devices, of which one sleeps while the other is read on."""
import pathlib
import signal

from test_places import START_AGAIN
from test_rules import SmallBooks, add, call, chapter, choice, command, line, logic, option, value
from world import CLAIM, LEAVE, NEXT_CHAPTER, PLAY, SIGN_IN, World, enter

START = ("show no-pop-ups\nshow quick-retries\nserver answer 1021 {}\n"
         f"wait UIMain 60\ntap UIMain/menu[3]\nwait UIMain/btn_signin\n{SIGN_IN}")
UNHEARD = f"{enter('tale')}read until 2\nserver swallow 1005 0\nserver swallow 1027 0\nread until 3\n"
AWAKE = "stay 5\nsleep 1\nconnected\n"  # while it stays it is put to sleep
ELSEWHERE = 'wait "UINotice/=You have read on elsewhere" 60\n'


class Beside(World):
    """A device at the server of an app that runs."""

    def __init__(self, folder, app):
        super().__init__(folder)
        program, *addresses = pathlib.Path(f"/proc/{app.pid}/cmdline").read_text().split("\0")[:5]
        self.program = [program, *addresses]

    def command(self):
        return self.program


class Devices(SmallBooks):
    def take_turns(self, first_steps, second_steps, woken):
        """Returns what the first one showed, and what the server knows in the end."""
        first = self.world(f"first-{len(list(self.folder.iterdir()))}", self.folder / "books")
        app = first.start(f"{START}transcript read\n{first_steps}received asleep\nserver drop\n{woken}received received\n")
        self.addCleanup(app.kill)
        first.wait_for(app, "asleep.connections.json")
        app.send_signal(signal.SIGSTOP)
        Beside(first.folder / "second", app).run(f"server heal\nserver drop\n{START}{second_steps}")
        app.send_signal(signal.SIGCONT)
        self.assertEqual(app.wait(), 0, (first.folder / "log.txt").read_text(errors="replace")[-3000:])
        return first.texts(), first.saved()

    def test_none_undoes_what_was_read_on_the_other(self):
        self.write("tale", chapter(*[line(f"{number}", add("coins")) for number in range(1, 9)]))
        for place, asleep, woken in ("book", "", ELSEWHERE), ("home", LEAVE, AWAKE + enter("tale")):
            with self.subTest(place):
                texts, saved = self.take_turns(UNHEARD + asleep, f"{enter('tale')}read until 6\n{LEAVE}", f"{woken}read until 7\n")
                self.assertEqual(texts, ["1", "2", "3", "6", "7"])
                self.assertEqual((saved["place"], saved["state"]), ([("tale", 1, "7", 0)], [("tale", 1, 0, "coins", '"7"')]))

    def test_a_story_that_came_to_the_same_line_on_another_way_is_another(self):
        self.write("tale", chapter(choice("Which?", 2, 3), option("Left", ne="4"), option("Right", ne="5"), logic(add("coins")),
                                   line("{0}", value("coins")), line("Coins: {0}", value("coins"))))
        texts, _ = self.take_turns(f"{enter('tale')}read 2 until 5\nsleep 1\n",
                                   f"{START_AGAIN}{PLAY}read 3 until 5\n{LEAVE}", f"{ELSEWHERE}read until 6\n")
        self.assertEqual(texts, ["Which?", "Left", "1", "0", "Coins: 0"])

    def test_the_next_chapter_opens_where_the_other_has_come(self):
        self.write("tale", chapter(line("One")), chapter(line("Two"), line("Three"), line("Four")))
        texts, _ = self.take_turns(f"{enter('tale')}read\n{CLAIM}", f"{enter('tale')}read until 2\n{LEAVE}",
                                   f"{AWAKE}tap UIChapterCompleted/btnContinue\nread until 3\n")
        self.assertEqual(texts, ["One", "Three", "Four"])

    def test_the_next_chapter_has_the_values_of_one_that_was_read_on_the_other(self):
        self.write("tale", chapter(line("One", add("coins"))), chapter(line("Two", add("coins"))), chapter(line("{0}", value("coins")), line("End")))
        texts, _ = self.take_turns(f"{enter('tale')}read\n{CLAIM}", f"{enter('tale')}read\n{CLAIM}",
                                   f"{AWAKE}tap UIChapterCompleted/btnContinue\nread until 1\n")
        self.assertEqual(texts, ["One", "2"])

    def test_the_next_chapter_has_the_values_of_one_that_was_begun_anew_on_the_other(self):
        self.write("tale", chapter(choice("Which?", 2, 3), option("Left", ne="5"), option("Right", ne="4"), logic(add("coins")),
                                   line("One")), chapter(line("{0}", value("coins")), line("End")))
        texts, _ = self.take_turns(f"{enter('tale')}read 2\n{CLAIM}", f"{START_AGAIN}{PLAY}read 3\n",
                                   f"{AWAKE}tap UIChapterCompleted/btnContinue\nread until 1\n")
        self.assertEqual(texts, ["Which?", "Left", "One", "1"])

    def test_a_next_chapter_that_is_not_bought_waits_on_its_cover(self):
        self.write("tale", chapter(*[line(f"{number}", add("coins")) for number in range(1, 9)]), chapter(line("Two")), tickets=1)
        _, saved = self.take_turns(UNHEARD, f"{enter('tale')}read\n{CLAIM}",
                                   f'{ELSEWHERE}wait "UIBookCover/=Chapter 2"\n')
        self.assertEqual((saved["place"], saved["state"]), ([("tale", 2, "0", 0)], [("tale", 1, 0, "coins", '"8"')]))

    def test_what_was_counted_behind_the_place_counts_once_on_the_other(self):
        self.write("tale", chapter(line("One"), logic(add("coins")), command("open.typeText", openTypeTextC="Later"),
                                   line("{0}", value("coins"))))
        _, saved = self.take_turns(f"{enter('tale')}read until 3\n{LEAVE}", f"{enter('tale')}read until 4\n{LEAVE}", AWAKE)
        self.assertEqual(saved["state"], [("tale", 1, 0, "coins", '"1"')])

    def test_a_line_that_counts_by_a_function_says_the_same_on_the_other(self):
        self.write("tale", chapter(line("Coins: {1}", call("counts", "coins"), value("coins")), line("Coins: {0}", value("coins"))))
        self.take_turns(f"{enter('tale')}read until 1\n{LEAVE}",
                        f'{enter("tale")}wait "StageMono/=Coins: 1"\nread until 2\nwait "StageMono/=Coins: 1"\n{LEAVE}', AWAKE)

    def test_a_value_that_was_refused_once_is_there_on_the_other(self):
        self.write("tale", chapter(line("One"), logic(add("coins")), line("Two"), line("Coins: {0}", value("coins"))))
        self.take_turns(f"{enter('tale')}read until 1\nserver delay 1027 0.3\nserver refuse 1027 500\nread until 3\nsleep 1\n",
                        f'{enter("tale")}read until 4\nwait "StageMono/=Coins: 1"\n{LEAVE}', AWAKE)

    def test_a_book_that_was_begun_anew_on_the_other_is_not_ended_here(self):
        self.write("tale", chapter(line("One")), chapter(line("Two")), chapter(line("Three")))
        second = f"read\n{NEXT_CHAPTER}"
        for lost, chapters, steps in ("1010", ["One"], ""), ("1010", ["One", "Two"], second), ("all", ["One", "Two"], second):
            with self.subTest(lost=lost, chapters=chapters):
                texts, _ = self.take_turns(f"{enter('tale')}{steps}server lose {lost} 0\nread\n", START_AGAIN,
                                           f"{ELSEWHERE}read until 1\n")
                self.assertEqual(texts, [*chapters, "One"])

    def test_a_chapter_that_was_taken_out_was_not_read_on_elsewhere(self):
        self.write("tale", chapter(line("One"), line("Two")), chapter(line("Three")))
        next_one = '{"bookId":"tale","chapterId":2,"mainChptNo":2,"rowNo":"0","updateTime":"later"}'
        world = self.world("reader", self.folder / "books")
        world.run(f"{START}{enter('tale')}read until 1\nserver answer 1006 {next_one}\nserver refuse 1025 404\nserver drop\n"
                  'wait "UINotice/=This chapter has been taken out of the book" 60\n')

    def test_a_question_ends_with_its_page(self):
        self.write("tale", chapter(choice("Which?", 2), option("On"), line("Two"), line("Three"), line("Four")))
        texts, _ = self.take_turns(f"{enter('tale')}server swallow 1030\nread 2 until 3\nwait UIMessageBox 30\n",
                                   f"{enter('tale')}read 2 until 4\n{LEAVE}",
                                   f"{ELSEWHERE}wait gone UIMessageBox\nread until 5\n")
        self.assertEqual(texts, ["Which?", "On", "Two", "Three", "Four"])
