/*
 * Lists Show and Hide, which do nothing, as members of the component.
 */
#include "screens/UIInitDownLoad.h"

CLASS_MEMBERS(UIInitDownLoad, engine::Component, Show, Hide)
