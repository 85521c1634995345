#include "preview/trials/HotFixTest2.h"

#include <cstdio>

#include "app/helpers/ReflectionUtils.h"
#include "core/Any.h"
#include "core/Log.h"
#include "script/host/MethodRedirect.h"

void Class1::Demo() { core::Log::Info("Demo"); }
void Class1::Demo(int d) { core::Log::Info("Demo: {}", d); }
void Class1::DemoStatic() { core::Log::Info("DemoStatic"); }

HotFixTest2::HotFixTest2() {
    PrintInfo();
    core::Log::Info("\nPress any key to EXIT...");
}

void HotFixTest2::Foo() { core::Log::Info("Foo"); }
void HotFixTest2::Foo(int d) { core::Log::Info("Foo: {}", d); }
void HotFixTest2::FooStatic() { core::Log::Info("FooStatic"); }

void HotFixTest2::PrintInfo() {
    core::Log::Info("PrintInfo: ");
    core::Log::Info(sizeof(void*) == 4 ? "Version x86 Release" : "Version x64 Release");
}

void HotFixTest2::Test() {
    using Quelba::MethodRedirect;
    const core::Type &target = Class1::StaticType(), &inject = StaticType();
    Class1 demo;
    int ten = 10;
    void* const arguments[] = {&ten};

    // The calls go the way of a script's, since only those can be redirected.
    const auto step = [&](const char* title, const core::Member* method, const std::function<void()>& change) {
        std::puts(title);
        MethodRedirect::Call(*method, static_cast<core::Object*>(&demo), arguments, nullptr);
        change();
        MethodRedirect::Call(*method, static_cast<core::Object*>(&demo), arguments, nullptr);
    };
    const auto pause = [] {
        core::Log::Info("");
        std::puts("");
    };

    step("1. Replace Instance Method Class1.Demo()", target.Methods("Demo")[0],
         [&] { Common::ReflectionUtils::WrapMethod(target, "Demo", inject, "Foo"); });
    pause();
    step("2. Replace Instance Overload of Method Class1.Demo(10)", target.Methods("Demo")[1],
         [&] { Common::ReflectionUtils::ReplaceMethod(target, "Demo", inject, "Foo", {&core::TypeOf<int>()}); });
    pause();
    step("3. Replace Static Method Class1.DemoStatic()", target.Methods("DemoStatic")[0],
         [&] { Common::ReflectionUtils::ReplaceMethod(target, "DemoStatic", inject, "FooStatic"); });
}

CLASS_MEMBERS(Class1, core::Object, CONSTRUCTOR(), OVERLOAD(Demo, void()), OVERLOAD(Demo, void(int)), DemoStatic)
CLASS_MEMBERS(HotFixTest2, core::Object, CONSTRUCTOR(), OVERLOAD(Foo, void()), OVERLOAD(Foo, void(int)), FooStatic,
              PrintInfo, Test)
