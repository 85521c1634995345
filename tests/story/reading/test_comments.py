"""Two readers on two devices talk about a book, by real touches."""
import json

from world import ReadingTest

HOME = "show no-pop-ups\nserver answer 1021 {}\nwait UIMain 60\nwait gone UIInitDownLoad\n"
ME = "wait UIMain/menu[3]\ntap UIMain/menu[3]\n"
COMMENTS = """
open lantern-quarter
wait UIBookCover/btn_message
tap UIBookCover/btn_message
wait "UIComment/=Odile R."
tap UIComment/tab_new
"""
WORDS, ANSWER = "Count the <size=200>corners.", "I got eight."


def write(text):
    """As phones do, with a blank behind the last word."""
    return f'wait UICommentSubmit\ntap UICommentSubmit/input_comment\ntype "{text} "\n'


# The second tap is by place: the button may be gone by then.
SEND_TWICE = "server delay all 0.4\ntap UICommentSubmit/btn_submit\ntap 740 814\nwait gone UICommentSubmit\n"


class Talk(ReadingTest):
    def test_a_comment_is_written_liked_answered_seen_and_deleted(self):
        author, friend = self.world("author"), self.world("friend")
        author.run(HOME + COMMENTS + "tap UIComment/btn_submit\n" + write(WORDS) + f"""
            server refuse 1042 500
            tap UICommentSubmit/btn_submit
            wait UINotice
            expect UICommentSubmit/text "{WORDS} "
            {SEND_TWICE}
            wait "UIComment/={WORDS}"
        """)
        self.assertEqual([each["commentText"] for each in author.received(1042)], [WORDS, WORDS])

        friend.join(author).run(HOME + COMMENTS + f"""
            wait "UIComment/={WORDS}"
            tap 130 900
            tap 850 900
            {write(ANSWER)}
            {SEND_TWICE}
            wait "UIComment/=1 Replies"
        """)
        self.assertEqual((len(friend.received(1045)), len(friend.received(1101))), (1, 1))

        # A damaged file costs today's likes on the device, and the server still knows them.
        likes, = (friend.folder / "data").rglob("comment/user_*.txt")
        self.assertEqual([each["content"] for each in json.loads(likes.read_text())["list"]], [WORDS])
        likes.write_bytes(b'{"list":[{"na\xff')
        friend.run(HOME + f"""
            {ME}
            tap UIMain/btn_comment
            wait "UIUserComment/={ANSWER}"
            tap UIUserComment/tab_liked
            wait "UIUserComment/={WORDS}"
        """)
        self.assertIn("are damaged", friend.log)

        author.run(HOME + f"""
            {ME}
            tap UIMain/btn_giveLike
            wait "UICommentInteraction/=Liked your comment"
            tap "UICommentInteraction/={WORDS}"
            wait "UICommentAdditional/={ANSWER}"
            tap UICommentAdditional/btn_back
            tap UICommentInteraction/btn_close
            {COMMENTS}
            wait "UIComment/={WORDS}"
            tap 890 734
            wait "UIComment/=Delete"
            tap "UIComment/=Delete"
            tap 400 1924
            wait gone "UIComment/={WORDS}"
        """)
        self.assertEqual(len(author.received(1043)), 1)
        self.assertEqual(author.ask("SELECT text FROM comments WHERE account > 0"), [])

    def test_a_comment_that_comes_again_keeps_its_replies_and_a_like_on_its_way(self):
        self.world().run(HOME + f"""
            open lantern-quarter
            wait UIBookCover/btn_message
            server lose 1044
            tap UIBookCover/btn_message
            wait UIComment
            tap UIComment/tab_new
            wait "UIComment/=4 Replies"
            tap "UIComment/=4 Replies"
            wait "UICommentAdditional/=Ines Marlow"
            server drop
            tap 206 888
            connected
            tap UICommentAdditional/btn_submit
            {write(ANSWER)}
            tap UICommentSubmit/btn_submit
            wait gone UICommentSubmit
            wait "UICommentAdditional/={ANSWER}"
            wait "UICommentAdditional/=Ines Marlow"
            wait "UICommentAdditional/=4"
        """)
