/*
 * Holds the CLASS_MEMBERS expansion for AppTicks, kept out of the shared header.
 */
#include "PanelFixture.h"

namespace UI {
CLASS_MEMBERS(AppTicks, engine::Component)
}
