/*
 * Logs the cell's record as it stands when the click comes.
 */
#include "ui/forscripts/ItemRender.h"

#include "core/Log.h"

void ItemRender::OnStart() {
    m_Btn->onClick.Add(this, [this] { core::Log::Info("Click {}", source.ToText()); });
}

CLASS_MEMBERS(ItemRender, DynamicInfinityItem)
