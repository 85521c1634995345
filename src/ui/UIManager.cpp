#include "ui/UIManager.h"

namespace UI {

CLASS_MEMBERS(UIManager, HotFix::ScriptBase, PROPERTY(instance), Init, Breathe, OpenPanel_MessageBox, OpenPanel_Notice)

}  // namespace UI
