/*
 * Dresses one small test figure, Ann, with lines and commands, and checks which picture layers end
 * up enabled, what is saved and what is logged. The book maps her name to her art, the art gives
 * the layers their order, and the installed bundles supply the pictures. A test usually puts her
 * on the stage with OnStage, changes her through Do or the static calls of the character logic,
 * and reads the result with Speak. That logic keeps its state in statics, so an outfit set earlier
 * reaches a figure made later until Exit clears it.
 */
#include "SceneFixture.h"
#include "engine/layout/Layout.h"
#include "story/forscripts/UIUserHead.h"
#include "story/player/characters/CharacterABExt.h"
#include "story/player/session/Session.h"
#include "story/stage/characters/OviCharacter.h"

namespace {

using Characters = ZelGameCharacterLogic;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Ann's art is not named like her, and her gown comes in a bundle of its own.
constexpr const char* kBook = R"({
    "characters": [{"name": "Ann", "displayName": "Annie", "path": "ann_art", "characterLeft": "Right", "characterHair": "long"}],
    "characterModelList": [{"name": "ann_gown", "characterName": "ann_art", "partValue": ["Part_Clothes_gown.png"]}]})";
// A picture is named after its part, its name and, where there is one, its param, so the second
// "long" is Part_Hair_long_back; faces also carry their body, as in Face_base_calm. Layers are
// stacked by order: long hair has one at 5 and one at 1, so it lies both above the face (4) and
// below the body (2).
constexpr const char* kArt = R"({"size": [4, 4],
    "bodies": [{"body": {"name": "base", "part": "Body", "order": 2}, "faces": [
        {"name": "calm", "part": "Face", "body": "base", "order": 4}, {"name": "sad", "part": "Face", "body": "base", "order": 4}]}],
    "partCollections": [
        {"name": "Hair", "parts": [{"name": "bob", "part": "Hair", "order": 5}, {"name": "long", "part": "Hair", "order": 5},
                                   {"name": "long", "part": "Hair", "param": "back", "order": 1}]},
        {"name": "Clothes", "parts": [{"name": "coat", "part": "Clothes", "order": 3}, {"name": "gown", "part": "Clothes", "order": 3}]},
        {"name": "Charm", "parts": [{"name": "ring", "part": "Charm", "order": 7}, {"name": "pin", "part": "Charm", "order": 6}]},
        {"name": "Glasses", "parts": [{"name": "round", "part": "Glasses"}, {"name": "square", "part": "Glasses", "order": 5}]}]})";

class CharacterTest : public SceneFixture {
protected:
    CharacterTest() {
        std::vector<Asset> main{{"ann_art", Resource::AssetType::Data, kArt}};
        for (const char* name :
             {"Body_base", "Face_base_calm", "Face_base_sad", "Part_Hair_bob", "Part_Hair_long", "Part_Hair_long_back",
              "Part_Clothes_coat", "Part_Charm_ring", "Part_Charm_pin", "Part_Glasses_round", "Part_Glasses_square"})
            main.push_back(Picture(name));
        Install(DownLoadType::character, "ann_art", main);
        Install(DownLoadType::character, "ann_gown", {Picture("Part_Clothes_gown")});
        ZelResourceManager::bookInfoObject = std::make_shared<BookInfoObject>(core::Json::Parse(kBook));
    }

    OviCharacter& OnStage(const std::string& name) {
        Characters::LoadCharacterExt(name, 1);
        const auto layout = engine::LayoutFile::Parse(R"(<Object><Use template="stage-character"/></Object>)", "test");
        OviCharacter& character = *layout->Make(nullptr).GetAll<OviCharacter>().at(0);
        character.Initialize(name);
        return character;
    }
    static ZelCharacterRef Look(const std::string& json) {
        const auto look = std::make_shared<ZelCharacter>();
        look->ParseByStr(json);
        return look;
    }
    // The layers of Ann's next line, from the lowest.
    static std::string Speak(OviCharacter& ann, const std::string& face = "calm") {
        Characters::SetCurrentCharacterAndSave(ann, Look(R"({"n": "Ann", "f": ")" + face + "\"}"));
        std::string layers;
        // What follows the last underscore stands for the layer: Part_Hair_long_back adds "back",
        // Face_base_calm adds "calm". The images come in the order of their objects, so wrong
        // stacking shows up as a wrong order of words.
        for (const engine::Image* each : ann.art->Owner().GetAll<engine::Image>())
            if (each->Enabled()) layers += each->SpriteName().substr(each->SpriteName().rfind('_') + 1) + " ";
        return layers;
    }
};

TEST_F(CharacterTest, CommandsDressHerAndTheLookComesBack) {
    OviCharacter& ann = OnStage("Ann");
    EXPECT_EQ(Speak(ann), "back base coat calm long ");
    EXPECT_EQ(ann.side, OviCharacterSide::Right);
    Characters::SetCharacterSuit("ball", Look(R"({"n": "Ann", "c": "gown"})"));
    // Setting bob removes both layers of the long hair, while charms are worn together, pin (6)
    // below ring (7). Unsetting a charm takes it off, but unsetting the hair leaves bob in place.
    // dress_ball is looked up among the suits and gives the gown; dress_never finds no suit and
    // brings back the coat. The last step changes no layer; its effect, the side, is checked after
    // the reload.
    const std::tuple<const char*, std::string, const char*> steps[] = {
        {"part.set", R"("part": "Hair", "value": "bob")", "base coat calm bob "},
        {"part.set", R"("part": "clothes", "value": "dress_ball")", "base gown calm bob "},
        {"part.set", R"("part": "Charm", "value": "ring")", "base gown calm bob ring "},
        {"part.set", R"("part": "charm", "value": "pin")", "base gown calm bob pin ring "},
        {"part.unset", R"("part": "hair", "value": "bob")", "base gown calm bob pin ring "},
        {"part.unset", R"("part": "charm", "value": "ring")", "base gown calm bob pin "},
        {"part.set", R"("part": "clothes", "value": "dress_never")", "base coat calm bob pin "},
        {"side.set", R"("l": true)", "base coat calm bob pin "},
    };
    for (const auto& [command, parameters, layers] : steps) {
        Do(std::string("character.") + command, R"("n": "Ann", )" + parameters);
        EXPECT_EQ(Speak(ann), layers) << parameters;
    }

    // Taken before Exit, the reference keeps the data alive after the logic has let go of it.
    // "ANN" finds Ann, so the case of the name does not matter here.
    const CharacterDataRef left = Characters::GetCharacterDataByName("ANN", true);
    Characters::Exit();
    Characters::ParseServerCharacter("character_Ann", left->currentCharacter->ToJson());
    Characters::ParseServerCharacterWardrobe("wardrobe_Ann", left->ToJson());
    Characters::ParseServerCharacterBinding("characterBinding_Ann", core::Json::Parse(R"({"dn": "Nan", "un": 1})"));
    Characters::UpdateCharacterShowName();
    OviCharacter& again = OnStage("Ann");
    EXPECT_EQ(Speak(again, "sad"), "base coat sad bob pin ");
    EXPECT_EQ(again.side, OviCharacterSide::Left);
    EXPECT_EQ(again.dialog->nameText->PlainText(), "Nan");
    EXPECT_EQ(Characters::displayName, "Nan");
    EXPECT_EQ(Characters::GetCharacterByPartAndSuit("Ann", "Clothes", "ball"), "gown");

    const auto definition = std::make_shared<OviCharacterDef>();
    definition->displayName = "Old Ann";
    again.side = OviCharacterSide::Right;
    again.InitializeDef(definition);
    EXPECT_EQ(again.think->nameText->PlainText(), "Old Ann");
    EXPECT_EQ(again.side, OviCharacterSide::Right);
    EXPECT_THAT(log, IsEmpty());
}

// Names have to be matched as a whole. old_mira begins with old and ends with mira, so matching a
// part would give old the tea suit, or give mira a wardrobe although no record is hers. The tea
// entry inside the record of old still belongs to old_mira.
TEST_F(CharacterTest, EachHasTheirOwnOutfitsWhateverTheyAreCalled) {
    const auto outfits = [](const char* record, const char* value) {
        Characters::ParseServerCharacterWardrobe(record, core::Json::Parse(value));
    };
    outfits("wardrobe_old_mira", R"([{"key": "tea", "n": "old_mira", "c": "gown"}])");
    outfits("wardrobe_old",
            R"([{"key": "tea", "n": "old_mira", "c": "gown"}, {"key": "ball", "n": "old", "c": "coat"}])");
    outfits("wardrobe_teo", R"([{"key": "tea", "n": "", "c": "gown"}])");
    for (const auto& [name, suits] : {std::pair("old_mira", "tea"), {"old", "ball"}, {"mira", ""}, {"teo", "tea"}}) {
        std::string has;
        for (const char* suit : {"tea", "ball"})
            if (Characters::IsGetSuit(name, suit)) has += suit;
        EXPECT_EQ(has, suits) << name;
    }
}

TEST_F(CharacterTest, WhatIsPutOnBeforeTheFirstLineLiesOnTop) {
    for (const std::string glasses : {"round", "square"}) {  // one names no order, the other that of the hair
        Characters::Exit();
        Do("character.part.set", R"("n": "Ann", "part": "glasses", "value": ")" + glasses + "\"");
        // The glasses must end up above the hair at 5 whether they name no order or the same one,
        // although they were put on before the figure was made.
        EXPECT_EQ(Speak(OnStage("Ann")), "back base coat calm long " + glasses + " ");
    }
}

// The first line changes just the face and writes nothing. The next brings bob and writes one
// entry; the same line again finds bob already in place and writes no second one.
TEST_F(CharacterTest, WhatALineChangesOfHerLookIsSavedButNotHerFace) {
    OviCharacter& ann = OnStage("Ann");
    Speak(ann, "sad");
    EXPECT_THAT(openBook.journal->entries, IsEmpty());
    for (int line = 0; line < 2; ++line)
        Characters::SetCurrentCharacterAndSave(ann, Look(R"({"n": "Ann", "f": "calm", "h": "bob"})"));
    ASSERT_EQ(openBook.journal->entries.size(), 1u);
    EXPECT_EQ(openBook.journal->entries[0].body["varValue"].GetText("h"), "bob");
}

// Before Show, a new face replaces the old one at once. Afterwards it fades in, so for a while
// both pictures are enabled, and 1.1 seconds later calm is off. Asking for sad again must not
// start another fade.
TEST_F(CharacterTest, AFaceThatIsOnTheStageFadesIntoTheNext) {
    OviCharacter& ann = OnStage("Ann");
    EXPECT_EQ(Speak(ann, "calm"), "back base coat calm long ");
    ann.Show({});
    EXPECT_EQ(Speak(ann, "sad"), "back base coat calm sad long ");
    Pass(1.1);
    EXPECT_EQ(Speak(ann, "sad"), "back base coat sad long ");
}

// An unknown face leaves that of the line before, here sad, while an unknown body, hair or piece
// of clothing falls back to the default outfit. Two lines ask for the same missing name, yet one
// message is expected.
TEST_F(CharacterTest, WhatTheArtLacksIsNamedOnceAndSheStaysWhole) {
    OviCharacter& ann = OnStage("Ann");
    Speak(ann, "sad");
    for (int line = 0; line < 2; ++line) EXPECT_EQ(Speak(ann, "smug"), "back base coat sad long ");
    EXPECT_THAT(std::exchange(log, {}), ElementsAre(HasSubstr("smug")));
    for (const std::string part : {"body", "hair", "clothes"}) {
        Characters::SetCharacterByPart("Ann", part, "velvet");
        for (int line = 0; line < 2; ++line) EXPECT_EQ(Speak(ann), "back base coat calm long ");
        EXPECT_THAT(std::exchange(log, {}), ElementsAre(HasSubstr(part + " \"velvet\"")));
    }
    EXPECT_EQ(Speak(OnStage("Ann")), "back base coat calm long ");  // for a reader who returns
    EXPECT_EQ(Speak(ann, ""), "");
}

TEST_F(CharacterTest, AHeadShowsHerInHerLookAndStaysForAStranger) {
    Characters::LoadCharacterExt("Ann", 1);
    const auto layout = engine::LayoutFile::Parse(
        R"(<UIUserHead content="frame" txt_name="name"><Object name="frame"/><Label name="name"/></UIUserHead>)",
        "test");
    UIUserHead& head = *layout->Make(nullptr).Get<UIUserHead>();
    for (const char* name : {"Ann", "Ann", "Nobody"}) head.Init(name, {0, 30});
    EXPECT_EQ(head.txt_name->Text(), "Annie");
    EXPECT_EQ(head.content->Owner().Children().size(), 1u);
    EXPECT_EQ(head.character->Transform().AnchoredPosition(), (engine::Vec2{0, 30}));
    EXPECT_EQ(head.character->Owner().GetAll<OviCharacterPartArt>().size(), 5u);
}

TEST_F(CharacterTest, ACameraKeepsOnePortraitOfEachKind) {
    Characters::LoadCharacterExt("Ann", 1);
    Characters::RunPre();
    const auto take = [](const std::string& name, bool head) {
        return Characters::GetCharacterArtCapture(Look(R"({"f": "sad", "n": ")" + name + "\"}"), head);
    };
    const engine::TextureRef head = take("Ann", true), half = take("Ann", false);
    ASSERT_TRUE(head && half);
    EXPECT_EQ(std::pair(head->width, half->width), std::pair(300, 800));
    EXPECT_EQ(take("Ann", true), head);
    EXPECT_EQ(take("Nobody", true), nullptr);
}

TEST_F(CharacterTest, ALineBeginsWhenItsSpeakerStands) {
    for (const char* name : {"Ann", "Nobody"}) {
        OviCharacter& speaker = OnStage(name);
        std::string steps;
        speaker.PlayDialog("Good evening", [&] { steps += "speaks "; });
        Pass(0.4);
        EXPECT_EQ(steps, "");
        Pass(0.1);
        EXPECT_TRUE(speaker.playing());
        speaker.PlayThink("Is it?", [&] { steps += "thinks "; });
        EXPECT_FALSE(speaker.dialog->Owner().Active());
        Pass(0.99);  // the end of a round of standing still is not the end of leaving
        speaker.Hide([&] { steps += "left"; });
        Pass(0.2);
        EXPECT_EQ(steps, "speaks thinks ");
        Pass(2);
        EXPECT_EQ(steps, "speaks thinks left");
    }
    EXPECT_THAT(log, ElementsAre(HasSubstr("Nobody")));
}

// Sprites are decoded when the story comes close to the line that shows them. The li numbers
// decide, not the order of the list: far is listed right before hers but is 160 away (200 - 40),
// while near is 120 away (200 - 80) and within reach.
TEST_F(CharacterTest, ArtIsDecodedAheadOfItsLineAndNotTwice) {
    ZelDataManager::ParseJson(R"({"content": [
        {"k": "near", "li": 80, "t": "n", "n": {"m": "…"}}, {"k": "far", "li": 40, "t": "n", "n": {"m": "…"}},
        {"k": "hers", "li": 200, "t": "cd", "cd": {"m": "…", "c": {"n": "Ann", "f": "calm"}}}]})");
    const auto loaded = [] {
        const auto art = Characters::characterDict.find("ann_art");
        return art == Characters::characterDict.end() ? 0 : art->second->spriteDict.size();
    };
    Characters::SetCharacterByPart("Ann", "clothes", "gown");
    int dones = 0;
    GameLogic::currentKey = "far";
    Characters::PreLoadABFile([&] { Characters::PreLoadCharacterMemRes([&] { ++dones; }); });
    Pass(0.1);
    EXPECT_EQ(dones, 1);
    EXPECT_EQ(loaded(), 0u);

    Characters::Run(*ZelDataManager::GetJNodeByKey("near"));
    Pass(0.1);
    EXPECT_EQ(loaded(), 6u);  // a body with both faces, hair in two layers, the gown

    OviCharacter& ann = OnStage("Ann");
    const engine::SpriteRef shown = Characters::GetCharacterSpriteByKey("ann_art", "Body_base");
    // Must be weak, as a strong reference would keep the sprite alive through ReleaseSprite. The
    // sad face has not been shown, so it goes; the body is held by shown and has to come back as
    // the same object, not decoded a second time.
    const std::weak_ptr unseen = Characters::GetCharacterSpriteByKey("ann_art", "Face_base_sad");
    Characters::characterDict["ann_art"]->ReleaseSprite();
    EXPECT_TRUE(unseen.expired());
    EXPECT_EQ(Speak(ann), "back base gown calm long ");
    EXPECT_EQ(Characters::GetCharacterSpriteByKey("ann_art", "Body_base"), shown);

    GameLogic::currentKey = "near";
    Characters::PreLoadCharacterMemRes([&] { ++dones; });
    // Leaving before a single tick has run must cancel the preload just asked for: its callback
    // does not come, and dones stays at 1.
    Characters::Exit();
    Pass(0.1);
    EXPECT_EQ(dones, 1);
    EXPECT_THAT(log, IsEmpty());
}

}  // namespace
