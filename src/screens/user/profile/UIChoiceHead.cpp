/*
 * Lets the reader try on a face and requests it when the screen closes. The atlas is split into
 * two lists by name, one set of face buttons is filled from the list whose toggle is on, and
 * currentChoice holds the sprite name of the pick. A change of list or choice ends in MarkChoice,
 * which moves the mark. Init must load the sprites and attach the toggles before Refresh draws.
 */
#include "screens/user/profile/UIChoiceHead.h"

#include "app/helpers/Extensions.h"
#include "net/account/PlayerLogic.h"
#include "net/account/ProfileLogic.h"
#include "resource/ResourceManager.h"
#include "ui/touch/ButtonAnim.h"

namespace {
// Its name in the atlas, without the folder that it shipped in.
std::string NameOfFace(const engine::Image& face) {
    const std::string path = face.SpriteName();
    // "heads/w_3" gives "w_3". Without a slash rfind returns npos, and npos + 1 wraps to 0, which
    // keeps the whole name.
    return path.substr(path.rfind('/') + 1);
}
}  // namespace

bool UIChoiceHead::Init() {
    UIBase::Init();
    LoadSprite();
    womanToggle->onChange.Add(this, &UIChoiceHead::OnWomanToggleClick);
    manToggle->onChange.Add(this, &UIChoiceHead::OnManToggleClick);
    Refresh();
    return true;
}

void UIChoiceHead::OnStart() {
    UIBase::OnStart();
    btn_back->onClick.Add(this, [this] { OnClickClose(); });
    btn_rest->onClick.Add(this, &UIChoiceHead::OnClick_Rest);
    Extensions::AddButtonAnim(*btn_rest, ButtonAnimType::Scale);
}

void UIChoiceHead::LoadSprite() {
    womanSpritesList.clear();
    manSpritesList.clear();
    if (const auto& atlas = PlayerLogic::instance->headAtlas) {
        for (const std::string& name : atlas->Names()) {
            // The test for 'w' comes first, so a name with both letters goes to the women's list;
            // one with neither is left out.
            if (name.find('w') != name.npos)
                womanSpritesList.push_back(atlas->GetSprite(name));
            else if (name.find('m') != name.npos)
                manSpritesList.push_back(atlas->GetSprite(name));
        }
    }
    womanCount = static_cast<int>(womanSpritesList.size());
    manCount = static_cast<int>(manSpritesList.size());
}

void UIChoiceHead::Refresh() {
    const engine::SpriteRef& head = PlayerLogic::instance->headSprite;
    oldSprite = head ? head : img_head->GetSprite();
    OnClick_Rest();
    // Turning the toggle on draws the faces through its listener; if it is on already nothing
    // would change, so they are drawn directly.
    womanToggle->On() ? LoadHeadBySex(0) : womanToggle->SetOn(true);
}

void UIChoiceHead::OnWomanToggleClick(bool on) {
    if (on) LoadHeadBySex(0);
}

void UIChoiceHead::OnManToggleClick(bool on) {
    if (on) LoadHeadBySex(1);
}

void UIChoiceHead::LoadHeadBySex(int index) {
    const std::vector<engine::SpriteRef>& sprites = index == 0 ? womanSpritesList : manSpritesList;
    while (faces.size() < sprites.size()) AddFace();
    for (std::size_t i = 0; i < sprites.size(); ++i) {
        faces[i]->Owner().SetActive(true);
        faces[i]->SetSprite(sprites[i]);
    }
    // The faces only grow in number: after 12 of one list, 8 of the other leave 8 to 11 to hide.
    headItem.HideFrom(faces, sprites.size());
    MarkChoice();
}

void UIChoiceHead::AddFace() {
    auto& button = headItem.Make<engine::Button>();
    // Taken before push_back, so the size is the index this face is about to get.
    button.onClick.Add(this, [this, place = static_cast<int>(faces.size())] {
        choiceIndex = place;
        OnChoiceHead();
    });
    Extensions::AddButtonAnim(button, ButtonAnimType::Scale);
    faces.push_back(button.Get<engine::Image>());
}

void UIChoiceHead::MarkChoice() {
    // Stays -1 when the choice lies in the other list.
    lastIndex = -1;
    for (int i = 0; i < std::ssize(faces); ++i) {
        const engine::SceneObject& face = faces[i]->Owner();
        // Hidden faces keep their old sprite, so the name alone could mark one.
        const bool chosen = face.ActiveSelf() && NameOfFace(*faces[i]) == currentChoice;
        const float scale = chosen ? 1.1f : 1;
        face.Transform().SetLocalScale({scale, scale, scale});
        if (!face.Children().empty()) face.Children().front()->SetActive(chosen);
        if (chosen) lastIndex = i;
    }
}

void UIChoiceHead::OnChoiceHead() {
    const auto face = Extensions::GetValueByIndex(faces, choiceIndex);
    if (!face || choiceIndex == lastIndex) return;
    currentChoice = NameOfFace(*face);
    img_head->SetSprite(face->GetSprite());
    MarkChoice();
}

void UIChoiceHead::OnClick_Rest() {
    img_head->SetSprite(oldSprite);
    // Picture and name go back together, or closing would request a face other than the one shown.
    currentChoice = ProfileLogic::instance->Expected(ChangeUserInfoType::Head);
    MarkChoice();
}

void UIChoiceHead::OnClickClose() {
    ProfileLogic::instance->Request(ChangeUserInfoType::Head, currentChoice);
    EventManager::SendEvent(EEvent::UI_Remove, {"UIChoiceHead"});
}

CLASS_MEMBERS(UIChoiceHead, UIBase, oldSprite, womanSpritesList, manSpritesList, womanCount, manCount, currentChoice,
              choiceIndex, lastIndex, LoadSprite, Refresh, LoadHeadBySex, OnWomanToggleClick, OnManToggleClick,
              OnChoiceHead, OnClick_Rest)
