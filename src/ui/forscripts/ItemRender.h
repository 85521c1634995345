/*
 * Shows a list record as text and logs it on a click. OnRenderer writes the label, while OnStart
 * only hooks up the button, whose listener reads the record anew.
 */
#pragma once

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/lists/DynamicInfinityListRenderer.h"

// The plainest cell: the record as text.
class ItemRender : public DynamicInfinityItem {
    CLASS_TYPE(ItemRender)
    CLASS_FIELDS((engine::Ref<engine::Label>, m_TxtName), (engine::Ref<engine::Button>, m_Btn))

public:
    void OnRenderer() override { m_TxtName->SetLiteral(source.ToText()); }

protected:
    void OnStart() override;
};
