/*
 * Ends the app on request and registers LoginLogic's members by name.
 */
#include "net/LoginLogic.h"

#include "engine/Engine.h"

void LoginLogic::QuitGame() { engine::Engine::Get().Quit(); }

CLASS_MEMBERS(LoginLogic, HotFix::ScriptBase, PROPERTY(instance), isResourcesReady, Init, Breathe, QuitGame)
