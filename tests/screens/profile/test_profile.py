"""The reader's profile, settings and cache, by real touches against the local server."""
import pathlib
import sys
import unittest

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parents[2] / "story/reading"))
from world import LEAVE, SIGN_IN, ReadingTest, enter  # noqa: E402

BOOK = "rooftop-season"
START = "show no-pop-ups\nserver answer 1021 {}\nwait UIMain 60\n"
ME = "tap UIMain/menu[3]\nsleep 0.3\n"
LOOK_IN = f"{enter(BOOK)}wait StageMono 60\nwait gone UILoadingBook 60\nsleep 2\n{LEAVE}sleep 1\n"


def go(button, panel):
    return f"tap {button}\nwait {panel}\n"


def back(button):
    return f"tap {button}\nwait gone {button}\n"


def retype(field, old, new):
    return f"tap {field}\n" + "key backspace\n" * len(old) + f'type "{new}"\nkey enter\n'


class Profile(ReadingTest):
    def test_what_is_changed_after_a_book_is_still_there_after_a_restart(self):
        as_changed = ('expect UIMainUser/txt_name "<b>Ines"\nexpect UIMainUser/txt_position "Australia-Queensland"\n'
                      "expect UIMainUser/effectObj off\nexpect UIMainUser/historyGroup on\n")
        world = self.world().run(START + ME + SIGN_IN).run(
            START + ME + 'expect UIMainUser/txt_name "Sample Reader"\n' + LOOK_IN + ME +
            go("UIMain/btn_edit", "UIViewEdit") + "server delay 1008 1\n" +
            retype("UIViewEdit/input_name", "Sample Reader", "<b>Ines") + "tap UIViewEdit/input_name\nkey enter\n" +
            go("UIViewEdit/btn_head", "UIChoiceHead") + "tap UIChoiceHead/manToggle\ntap 498 1230\n" +
            back("UIChoiceHead/btn_back") + go("UIViewEdit/btn_region", "UIViewEditPos") +
            "tap prefab_group/btn_forward\nsleep 0.3\ntap UIViewEditPos/=Queensland\n"
            "wait UIViewEdit/=Australia-Queensland\n" + back("UIViewEdit/brn_back") + as_changed + "shot changed")
        self.assertEqual(world.received(1008),
                         [{"nickName": "<b>Ines"}, {"avatarUrl": "m2"}, {"locationName": "Australia-Queensland"}])

        world.run(START + ME + as_changed + "shot restarted\n" +
                  # The picker opens on the head that the reader has, so leaving it with that one sends nothing.
                  go("UIMain/btn_head", "UIViewEdit") + go("UIViewEdit/btn_head", "UIChoiceHead") +
                  "tap UIChoiceHead/manToggle\ntap 498 1230\n" + back("UIChoiceHead/btn_back") +
                  back("UIViewEdit/btn_logOut") + "connected")
        self.assertEqual(world.received(1008), [])
        world.run(START + ME + "show no-account\n" + go("UIMain/btn_signin", "UILogin") +
                  "tap UILogin/toggle_Agree\ntap UILogin/btn_Google\n"
                  'wait "UINotice/=Signing in did not work. Please try again."')


class Cache(ReadingTest):
    def test_a_book_is_read_again_after_its_files_were_deleted(self):
        def files():
            return sorted(each.name for each in world.folder.glob(f"data/**/bookdata/{BOOK}/**/*") if each.is_file()
                          and "server" not in each.parts)

        world = self.world().run(START + LOOK_IN)
        before = files()
        self.assertTrue(before)
        world.run(START + go("UIMain/btn_quick", "UIQuickBag") +
                  go("UIQuickBag/btn_clearCache", '"UIQuickBag/=Rooftop Season"') +
                  'tap "UIQuickBag/=Rooftop Season"\nshot cache\n' + go("UIQuickBag/btn_delete", "UIMessageBox") +
                  "tap UIMessageBox/btn_confirm[1]\nwait UIQuickBag/obj_empty")
        self.assertEqual(files(), [])
        # Once more, now without a restart between the deleting and the reading.
        world.run(START + LOOK_IN + ME + go("UIMain/btn_setting", "UISet") +
                  go("UISet/btn_clearCache", '"UISet/=Rooftop Season"') + "tap UISet/btn_all\n" +
                  go("UISet/btn_delete", "UIMessageBox") + "tap UIMessageBox/btn_confirm[1]\nwait UISet/obj_empty\n" +
                  back("viewCache/btn_close") + back("UISet/btn_close") +
                  f"transcript read\n{enter(BOOK)}read until 13\n")
        self.assertTrue(world.texts())
        self.assertLessEqual(set(before), set(files()))


class Ways(ReadingTest):
    def test_every_button_leads_somewhere(self):
        legal = "UIUserAgreementAndPrivacyPolicy"
        steps = START + ME
        for button, way_back in (("btn_head", "UILogin/btn_close"), ("pencil", "UILogin/btn_close"),
                                 ("btn_comment", "UIUserComment/btn_close"), ("btn_collect", "UIBookMore/btn_close"),
                                 ("btn_liked", "UIUserComment/btn_close"),
                                 ("btn_giveLike", "UICommentInteraction/btn_close"), ("btn_help", "UIHelp/btn_close"),
                                 ("btn_services", f"{legal}/btn_close"), ("btn_privcy", f"{legal}/btn_close")):
            steps += go(f"UIMain/{button}", way_back) + back(way_back)
        steps += go("UIMain/btn_setting", "UISet")
        for button, way_back in (("btn_help", "viewHelp/btn_close"), ("btn_clearCache", "viewCache/btn_close"),
                                 ("btn_userAgreement", f"{legal}/btn_close"), ("btn_privacyPolicy", f"{legal}/btn_close")):
            steps += go(f"UISet/{button}", way_back) + back(way_back)
        steps += "tap UISet/btn_music\nexpect UISet/go_music on\n" + back("UISet/btn_close")
        steps += go("UIMain/btn_quick", "UIQuickBag")
        for button, way_back in (("btn_mail", "UIMail/btn_close"), ("btn_myBag", "UIMyBag/closeBtn"),
                                 ("btn_help", "UIHelp/btn_close"), ("btn_clearCache", "UIQuickBag/btn_back")):
            steps += go(f"UIQuickBag/{button}", way_back) + back(way_back)
        steps += (go("UIQuickBag/btn_volume", "UIQuickBag/go_music") + "tap 400 400\nwait gone UIQuickBag/obj_soundSet\n"
                  "tap UIQuickBag/btn_Google\nexpect UIQuickBag/obj_toggleShake on\nsleep 1\n"
                  "tap UIQuickBag/toggle_Agree\ntap UIQuickBag/btn_Google\nwait \"UIQuickBag/=Sample Reader\"\n"
                  "expect UIQuickBag/loginPanel off\nsleep 1\ntap 900 1000\nwait gone UIQuickBag\n")
        # Two quick taps on the same spot.
        steps += 'show rating\nwait UIEvaluate\ntap 498 1240\ntap 498 1240\n'
        steps += 'wait "UINotice/=This version of Vorelle is in no store yet"\nexpect UIEvaluate off'
        self.assertEqual(len(self.world().run(steps).received(1033)), 1)
