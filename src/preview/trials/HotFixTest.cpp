#include "preview/trials/HotFixTest.h"

#include "core/Log.h"
#include "ui/UIManager.h"

// --- The service

HotFixTest* HotFixTest::instance() {
    if (_instance) return _instance;
    _instance = new HotFixTest;
    Singletons::OnEnd([] { delete std::exchange(_instance, nullptr); });
    HotFix::BindIfRegistered(*_instance);
    return _instance;
}

engine::SceneObject* HotFixTest::Test1() {
    return Test1_Func ? Test1_Func(this) : &engine::SceneObject::Create("test");
}

std::vector<int> HotFixTest::Test2() {
    if (Test2_Func) return Test2_Func();
    core::Log::Info("HotFixTest Test2");
    return {3};
}

void HotFixTest::Test3() {
    if (const Quelba::ScriptValue function = test3_ScriptValue; !function.IsNull()) function.call({});
    core::Log::Info("HotFixTest Test3");
}

void HotFixTest::Test4(const Dict&) { core::Log::Info("HotFixTest Test4"); }

void HotFixTest::Test5() {
    if (!ScriptStaticCall("HotFixTest", "Test5")) core::Log::Info("HotFixTest Test5");
}

void HotFixTest::Update() { core::Log::Info("HotFixTest Update"); }

// Only tries whether the member can be read.
void HotFixTest::InitStaticScript() {
    if (!test3_ScriptValue.IsNull()) test3_ScriptValue.GetValue(*Quelba::ScriptText::Intern("Test3"));
}

CLASS_MEMBERS(HotFixTest, HotFix::ScriptBase, PROPERTY(instance), InitStaticScript, Test1_Func, Test2_Func,
              test3_ScriptValue, Test1, Test2, Test3, Test4, Test5, Update)

// --- The component and the panel

template <class Base>
HotFixTrial<Base>::HotFixTrial() {
    core::Log::Info("HotFixTestMono ctor");
}

template <class Base>
void HotFixTrial<Base>::OnCreate() {
    if (!this->ScriptCall("Awake")) core::Log::Info("HotFixTestMono awake");
}

template <class Base>
void HotFixTrial<Base>::Test0() {
    core::Log::Error("Test0");
}

template <class Base>
engine::SceneObject* HotFixTrial<Base>::Test1() {
    core::Log::Info("HotFixTestMono Test1");
    return &this->Owner();
}

template <class Base>
std::vector<int> HotFixTrial<Base>::Test2() {
    core::Log::Info("HotFixTestMono Test2");
    return {3};
}

template <class Base>
void HotFixTrial<Base>::Test3() {
    core::Log::Info("HotFixTestMono Test3");
}

template <class Base>
void HotFixTrial<Base>::Test4(const HotFixTest::Dict& dict) {
    const core::Any args[] = {dict};
    this->ScriptCall("Test4", args);
    core::Log::Info("HotFixTestMono Test4");
}

template class HotFixTrial<HotFix::ScriptComponentBase>;
template class HotFixTrial<UIBase>;

void HotFixTestMono::OnCreate() {
    InitScript();
    HotFixTrial::OnCreate();
}

void HotFixTestMono::OnStart() {
    if (!ScriptCall("Start")) core::Log::Info("HotFixTestMono Start");
}

void UIHotFixTestMono::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIHotFixTestMono); }

void CtrlHotFixMono::OnCreated(core::Object* made) {
    auto* const own = core::As<UIHotFixTestMono>(made);
    if (!own) return;
    view = own;
    view->InitScript();
    UICtrlBase::OnCreated(made);
}

void CtrlHotFixMono::ShowAfterUpdate() {
    if (view) view->UpdateUI();
}

CLASS_MEMBERS(HotFixTestMono, HotFix::ScriptComponentBase, ff, Test0, Test1, Test2, Test3, Test4, Test5)
CLASS_MEMBERS(UIHotFixTestMono, UIBase, ff, Test0, Test1, Test2, Test3, Test4, Test5)
CLASS_MEMBERS(CtrlHotFixMono, UI::UICtrlBase, view)
