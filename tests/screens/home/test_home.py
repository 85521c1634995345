"""The home screen in the real app, by real touches."""
import json
import os
import pathlib
import sys
import unittest.mock

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parents[2] / "story/reading"))
from world import LEAVE, ROOT, ReadingTest, enter  # noqa: E402

AT_HOME = "show no-pop-ups\nserver answer 1021 {}\nwait UIMain 60\n"


class Home(ReadingTest):
    def test_a_new_reader_looks_around_and_each_step_is_counted(self):
        world = self.world().run((ROOT / "tests/drive/home.txt").read_text())
        self.assertEqual(world.complaints(), [])
        self.assertEqual([each["searchContent"] for each in world.received(1081)], ["dragons", "the"])
        self.assertEqual([each["catName"] for each in world.received(1091)], ["Romance", "Sea"])
        logged = json.dumps(world.received(1105))
        for once in ("firstshowbook1", "firstshowbook3", "firstshowskip", "firstbookcase", "show_bookmain",
                     "click_bookmain", "firsttoday", "click_message", "ShowBookAdAndEnter"):
            self.assertEqual(logged.count(f'"{once}"'), 1, once)
        counted = (world.folder / "data/platform.jsonl").read_text()
        for event in ("start1", "books_page", "today_page", "Category_page", "sou_page", "todayw_1",
                      "todayn_lantern-quarter", "lei_what-the-lighthouse-owes-me",
                      "sou_what-the-lighthouse-owes-me", "book_lb_orchard-of-small-bells"):
            self.assertIn(f'"{event}"', counted)

    def test_a_forced_update_opens_its_address_in_the_browser(self):
        opened, browser = self.folder / "opened", self.folder / "xdg-open"
        browser.write_text(f'#!/bin/sh\necho "$1" >>"{opened}"\n')
        browser.chmod(0o755)
        newest = '{"appVersion":"9.0.0","newest":true,"downUrl":"https://example.test/vorelle"}'
        own = '{"appVersion":"1.0.0","compatible":false}'
        with unittest.mock.patch.dict(os.environ, PATH=f"{self.folder}:{os.environ['PATH']}"):
            self.world().run(f"""
                server answer 1040 {{"appVersionList":[{newest},{own}]}}
                wait UICheckVersion
                tap UICheckVersion/sourceUpdateBtn""")
        self.assertEqual(opened.read_text(), "https://example.test/vorelle\n")

    def test_a_first_recommendation_begins_at_once(self):
        self.world().run("wait UIRecommend 60\ntap 498 1000\nwait gone UIRecommend\nread until 27\n")

    def test_what_was_read_last_comes_first_also_when_it_is_over(self):
        self.world().run(AT_HOME + enter("lantern-quarter") + "read until 29\n" + LEAVE + "wait UIMainBook/txt_progress\n" +
                         enter("do-not-feed-the-moon") + "read 11 33 37 48\nwait UIBookCompleted\nserver lose 1085 0\n" +
                         LEAVE + 'expect UIMainBook/txt_progress "100%"\n')

    def test_a_cover_that_failed_once_comes_by_itself(self):
        for fault in ("500", "page"):
            with self.subTest(fault):
                self.world(fault).run(f"server http {fault} icon_second-row 1\n{AT_HOME}pictures")

    def test_a_picture_that_never_comes_is_asked_for_now_and_then(self):
        world = self.world().run(f"""{AT_HOME}
            server http 404 covers/second-row
            tap UIMain/menu[0]
            wait UIMainRecommend/pick
            tap UIMainRecommend/pick
            wait UIRecommentContent/mainTitleText
            sleep 2""")
        self.assertLess(len(world.complaints()), 5)

    def test_a_book_opens_after_a_change_of_network(self):
        world = self.world().run(AT_HOME + """
            pictures
            sleep 4
            show real-time
            server strand
            open lantern-quarter
            wait UIBookCover/obj_normal 90
            tap UIBookCover/btn_play
            wait StageMono 90""")
        self.assertNotIn("chapters/", world.log)  # no download of one had to end first

    def test_a_category_or_an_article_that_does_not_come_can_be_asked_for_again(self):
        for trouble in ("refuse {} 5", "lose {}"):
            with self.subTest(trouble):
                self.world(trouble[:4]).run(AT_HOME + f"""
                    server {trouble.format(1091)}
                    tap UIMain/menu[2]
                    sleep 0.1
                    wait UIMainCategory/btn_retry
                    shot late
                    tap UIMainCategory/btn_retry
                    wait UIMainCategory/ranked
                    server {trouble.format(1093)}
                    tap UIMain/menu[0]
                    sleep 0.1
                    tap UIMainRecommend/pick
                    wait UIRecommentContent/btn_retry
                    tap UIRecommentContent/btn_retry
                    wait UIRecommentContent/first-book""")

    def test_without_picks_categories_keywords_and_pictures_every_page_says_so(self):
        refusals = "".join(f"server refuse {message} 5 0\n" for message in (1090, 1092, 1080))
        self.world().run(refusals + "server http 500 picture 0\n" + AT_HOME + """
            sleep 8
            shot no-pictures
            tap UIMain/menu[0]
            sleep 0.1
            wait UIMainRecommend/btn_retry
            shot no-picks
            tap UIMain/menu[2]
            sleep 0.1
            wait UIMainCategory/btn_retry
            tap UIMain/menu[1]
            sleep 0.1
            tap UIMainBook/btn_search
            wait UIBookAll/fhistory/none
            shot no-keywords
            tap UIBookAll/input
            type "moon"
            tap UIBookAll/found
            wait UIBookCover""")

    def test_what_the_login_did_not_bring_comes_with_its_tab(self):
        self.world().run("server lose 1090\nserver lose 1092\n" + AT_HOME + """
            tap UIMain/menu[2]
            wait UIMainCategory/ranked
            tap UIMain/menu[0]
            wait UIMainRecommend/pick""")

    def test_the_daily_gift_waits_for_the_home_screen(self):
        self.world().run("wait UIMain 60").run("""
            server lose 1002
            sleep 2
            expect UISignIn off
            server drop
            wait UIMain 60
            wait UISignIn""")

    def test_what_a_lost_connection_took_comes_with_the_next_one(self):
        world = self.world().run("server http 500 picture 0\n" + AT_HOME + """
            server heal
            server break 1091
            tap UIMain/menu[2]
            wait UIMainCategory/ranked
            server break 1003
            tap "UIMain/=Lantern Quarter"
            wait UIBookCover/obj_normal
            tap UIBookCover/btn_close
            pictures
            received now""")
        fetched = (world.folder / "now.files.json").read_text()
        self.assertGreater(fetched.count("/banner/banner_lantern-quarter"), 1)
