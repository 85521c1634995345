#pragma once

// A thing that a story hands to the reader, and waits for: a letter, a newspaper, a box. ZelGameUILogic makes each from
// the layout of its name, once for a book, and then calls Init and Show for every use.
//
// While it arrives and while it leaves it takes all touches and does nothing with them: those were meant for the line
// before, or are one too many. So the completion runs once, and only for a reader who has seen it.

#include "core/Delegate.h"
#include "engine/scene/SceneObject.h"

class StoryPopUp : public engine::Component {
    CLASS_TYPE(StoryPopUp)

public:
    using Callback = core::Delegate<void()>;
    Callback m_Action;  // the completion

    virtual void Init() { m_Action = {}; }
    virtual void Hide();

protected:
    void Open(Callback completion);  // above all that lies on its layer
    void Finish();                   // it fades, is hidden, and then the completion runs
    bool IsOpen() const { return Owner().ActiveSelf() && !leaving; }

private:
    void KeepDark();
    void Shield(float seconds, Callback then);

    bool leaving = false;
    engine::Ref<engine::SceneObject> shield;
    engine::RoutineId shielding = 0;
};
