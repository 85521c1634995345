"""The reader's place and the values that hold there are one, whatever happens in between."""
import unittest

from test_rules import SmallBooks, add, call, chapter, choice, command, line, logic, option, value
from world import HOME, LEAVE, NEXT_CHAPTER, PLAY, enter

LATER = command("open.typeText", openTypeTextC="Later")
START_AGAIN = ("open tale\nwait UIBookCover/btn_reset\ntap UIBookCover/btn_reset\nwait UIReset\n"
               "tap UIReset/btn_reset\nwait UIMessageBox\ntap UIMessageBox/btn_confirm[1]\nwait gone UIReset\n")


class Places(SmallBooks):
    def lives(self, cases, *book, prices={}):
        """Each way until the app ends, and the texts from there on."""
        self.write("tale", chapter(*book), prices=prices)
        for name, (steps, texts) in cases.items():
            with self.subTest(name):
                world = self.world(name.replace(" ", "-"), self.folder / "books")
                world.run_and_kill(f"{enter('tale')}{steps}")
                world.run(f"transcript read\n{enter('tale')}read 2\n")
                self.assertEqual(world.texts(), texts)

    def test_consequences_count_once(self):
        behind_it = ["1 and 1", "End"]
        self.lives({
            "connection lost behind a choice": ("read until 1\nserver delay 1030 1\nread 2 until 2\nserver drop\nread until 4\n" + LEAVE, ["Trust 1.", *behind_it]),
            "place refused": ("server refuse 1005 500 2\nread 2 until 5\n" + LEAVE, behind_it),
            "value refused": ("server refuse 1027 500\nread 2 until 5\n" + LEAVE, behind_it),
            "killed while the server hears no places": ("read 2 until 2\nserver swallow 1005 0\nread until 4\n", ["Trust 1.", *behind_it]),
        }, choice("Which?", 2), option("On"), logic(add("coins")), line("Trust {0}.", value("coins")),
            line("{0} and {1}", value("coins"), value("coins")), line("End"))

    def test_what_is_read_without_a_server_stays_read(self):
        book = [line("One", add("coins")), line("Two", add("coins")), LATER, line("{0}", value("coins")), line("End")]
        offline = "read until 1\nserver stop\nread until 4\nsleep 1\n"
        self.lives({"left": (offline + LEAVE, ["2", "End"]), "killed": (offline, ["2", "End"])}, *book)

    def test_a_choice_that_was_not_paid_is_chosen_again(self):
        self.lives({"refused": ("server refuse 1030 500\nread 2 until 2\nwait UIMessageBox\nsleep 1\n", ["Pay?", "Yes", "Paid", "End"])},
                   choice("Pay?", 2), option("Yes", price="3"), line("Paid"), line("End"), prices={"2": 3})

    def test_a_choice_that_the_server_never_got_stays_chosen(self):
        self.lives({"left": ("read until 1\nserver lose 1006\nserver drop\nread 3 6 until 8\n" + LEAVE, ["Four", "End"]),
                    "killed": ("read until 2\nserver swallow 1030\nread 3 6 until 8\n", ["Four", "End"])},
                   line("One"), choice("Which?", 3), option("Paid", price="3"), line("Two"), choice("And now?", 6),
                   option("On"), line("Three"), line("Four"), line("End"), prices={"3": 3})

    def test_a_choice_that_is_refused_after_the_reader_has_left_is_chosen_again(self):
        self.write("tale", chapter(choice("Which?", 2), option("On"), line("End")))
        world = self.read(f"{enter('tale')}read until 1\nserver delay 1030 2\nserver refuse 1030 500\nread 2 until 2\n"
                          f"{LEAVE}{enter('tale')}read 2\n")
        self.assertEqual(world.texts(), 2 * ["Which?", "On", "End"])

    def test_what_was_offered_is_offered_again_when_the_app_ends_at_once(self):
        poor = {"pre": [call("below", "coins", 1)]}
        self.write("tale", chapter(choice("Which?", 2, 3), option("Poor", **poor), option("Rich", add("coins"))))
        world = self.world(books=self.folder / "books")
        world.run_and_kill(f"show real-time\n{enter('tale')}read until 1\n", "data/**/reading/*.json")
        self.assertEqual(world.run(f"transcript read\n{enter('tale')}read 2\n").texts(), ["Which?", "Poor"])

    def test_a_book_that_is_begun_anew_opens(self):
        self.write("tale", chapter(line("One", add("coins")), LATER, line("{0}", value("coins"))))
        world = self.read(f"{enter('tale')}read until 2\n{LEAVE}{START_AGAIN}{PLAY}read\n")
        self.assertEqual(world.texts(), ["One", "One", "1"])

    def test_who_gets_no_answer_can_ask_again(self):
        self.write("tale", chapter(choice("Which?", 2), option("On"), line("End"), logic(add("coins"))), chapter(line("Next")))
        end, again = "tap UIMessageBox/btn_confirm[1]\n", "tap UIMessageBox/btn_cancel[0]\n"
        for name, trouble, answers in (
                ("end", "lose 1010", [end]), ("value", "swallow 1027 0", []), ("choice", "lose 1030", [again]), ("late answer", "delay 1030 5", ["show real-time\n"]),
                ("choice, and again", "refuse 1006 500\nserver lose 1030", [again, again])):
            with self.subTest(name):
                boxes = "".join(f"wait UIMessageBox 30\n{answer}wait gone UIMessageBox\n" for answer in answers)
                self.world(name, self.folder / "books").run(
                    f"{enter('tale')}server {trouble}\nread 2\n{boxes}wait UIChapterCompleted\n")

    def test_a_chapter_that_opens_at_its_end_leads_into_the_next(self):
        self.write("tale", chapter(line("One")), chapter(line("Two")))
        world = self.read(f"{enter('tale')}server refuse 1010 500\nread\nwait UIMessageBox\ntap UIMessageBox/btn_confirm[0]\n"
                          f"{HOME}{enter('tale')}read\n{NEXT_CHAPTER}read\n")
        self.assertEqual(world.texts(), ["One", "Two"])

    def test_what_is_refused_just_before_the_end_of_a_chapter_is_there_in_the_next(self):
        self.write("tale", chapter(line("One"), logic(add("coins"))), chapter(line("Two"), line("{0}", value("coins"))))
        world = self.read(f"{enter('tale')}read until 1\nserver refuse 1027 500\nread\n{NEXT_CHAPTER}read until 1\n"
                          f"{LEAVE}{enter('tale')}read\n")
        self.assertEqual(world.texts(), ["One", "Two", "Two", "1"])

    def test_the_end_of_a_chapter_whose_answers_were_lost_is_not_told_again(self):
        self.write("tale", chapter(line("One")), chapter(line("Two")))
        world = self.world(books=self.folder / "books")
        world.run_and_kill(f"{enter('tale')}server lose 1005 0\nserver lose 1010\nread\n")
        world.run("wait UIMain 60\nsleep 1\nreceived received\n")
        self.assertEqual((len(world.received(1006)), world.received(1005)), (1, []))


if __name__ == "__main__":
    unittest.main()
