#pragma once

// A service, a component and a panel that do nothing but log, on which to try a hot-fix script.

#include <map>
#include <string>
#include <vector>

#include "app/helpers/Singleton.h"
#include "ui/UICtrlBase.h"

class HotFixTest : public HotFix::ScriptBase {
    CLASS_TYPE(HotFixTest)

public:
    using Dict = std::map<std::string, std::string>;

    static HotFixTest* instance();

    // What stands in for Test1 and Test2, and what runs before Test3.
    static inline core::Delegate<engine::SceneObject*(HotFixTest*)> Test1_Func;
    static inline core::Delegate<std::vector<int>()> Test2_Func;
    static inline Quelba::ScriptValue test3_ScriptValue;

    engine::SceneObject* Test1();
    std::vector<int> Test2();
    static void Test3();
    void Test4(const Dict& dict);
    static void Test5();
    void Update();
    void InitStaticScript() override;

private:
    static inline HotFixTest* _instance = nullptr;
};

// What the component and the panel have in common.
template <class Base>
class HotFixTrial : public Base {
public:
    HotFixTrial();

    std::string ff = "MMMMMMMMMMMMMMMM";

    void Test0();
    engine::SceneObject* Test1();
    std::vector<int> Test2();
    static void Test3();
    void Test4(const HotFixTest::Dict& dict);
    void Test5(int) {}

protected:
    void OnCreate() override;
};

class HotFixTestMono : public HotFixTrial<HotFix::ScriptComponentBase> {
    CLASS_TYPE(HotFixTestMono)

public:
    HotFixTestMono() { scriptName = StaticType().fullName; }

protected:
    void OnCreate() override;
    void OnStart() override;
};

class UIHotFixTestMono : public HotFixTrial<UIBase> {
    CLASS_TYPE(UIHotFixTestMono)

public:
    UIHotFixTestMono() { scriptName = StaticType().fullName; }
    void OnClickClose() override;
};

class CtrlHotFixMono : public UI::UICtrlBase {
    CLASS_TYPE(CtrlHotFixMono)

public:
    engine::Ref<UIHotFixTestMono> view;

    void OnCreated(core::Object* made) override;
    void ShowAfterUpdate() override;
};

extern template class HotFixTrial<HotFix::ScriptComponentBase>;
extern template class HotFixTrial<UIBase>;
