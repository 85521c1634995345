#pragma once

// Shows what becomes of a method that is wrapped or replaced: HotFixTest2.Test() in a script console.

#include "core/Type.h"

class Class1 : public core::Object {
    CLASS_TYPE(Class1)

public:
    void Demo();
    void Demo(int d);
    static void DemoStatic();
};

class HotFixTest2 : public core::Object {
    CLASS_TYPE(HotFixTest2)

public:
    HotFixTest2();

    void Foo();
    void Foo(int d);
    static void FooStatic();
    static void PrintInfo();
    static void Test();
};
