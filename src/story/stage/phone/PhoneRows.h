#pragma once

// The rows of a chat or a feed on the phone, and the list in which they stand.

#include <string>

#include "core/Json.h"
#include "engine/anim/Tween.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Label.h"
#include "story/stage/fitting/OverflowView.h"

// A row shows one of its variants. In each, the label "contentText" lies in its bubble and stretches with it.
class PhoneRow : public engine::Component {
    CLASS_TYPE(PhoneRow)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, self, target))

public:
    engine::Ref<engine::Label> m_Message;
    engine::Ref<engine::RectTransform> m_ImageRect;  // the bubble

protected:
    bool Write(const engine::SceneObject& variant, const std::string& message);  // false when it has no label
    void SetHeight(float height);
};

class StageSmsBox : public PhoneRow {
    CLASS_TYPE(StageSmsBox)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, selfThink, targetThink, narractive))

public:
    void ShowMessage(bool isSelf, bool isThink, bool isNarractive, const std::string& message);
    void ReplaceFont();
    const core::Json& Said() const { return said; }  // what it was shown with

private:
    void FitBubble();
    core::Json said;
};

// The newest row is at its foot, and is brought into view.
class PhoneList : public engine::Component {
    CLASS_TYPE(PhoneList)
    CLASS_FIELDS((engine::Ref<OverflowView>, scroll), (engine::Ref<engine::SceneObject>, content),
                 (engine::Template, messageBox))

public:
    float spaceBelow = 150;

    void Add(const std::string& message, bool isSelf, bool isThink, bool isNarractive);
    void Clear();
    core::Json Rows() const;  // the newest 40
    void Refill(const core::Json& rows);
    void ReplaceFont();
    // A choice covers so much of its foot. The oldest rows go, and the newest move up.
    void MakeWay(float covered);

private:
    void ShowNewest();
    float covered = 0;
    engine::TweenHandle gliding;
};
