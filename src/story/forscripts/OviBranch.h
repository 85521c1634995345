#pragma once

#include "story/stage/choices/OviBranchOptionWidget.h"

// A set of option buttons.
class OviBranch : public engine::Component {
    CLASS_TYPE(OviBranch)

public:
    std::vector<engine::Ref<engine::RectTransform>> parents;
    engine::Ref<OviBranchOptionWidget> optionTemplate;
    core::Delegate<void(int index)> select;
    std::vector<engine::Ref<OviBranchOptionWidget>> options;

    void HideOptions(int index);  // all but this one
    void UnLock();
    void ClearOptions(float time);  // after so many seconds

private:
    engine::RoutineId clearing = 0;
};
