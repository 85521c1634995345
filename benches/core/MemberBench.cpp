/*
 * Times access to an object's members through their type description, and calls through delegates
 * and signals. The CLASS_MEMBERS line makes the fields and the method of the test class findable
 * by name. Lookup has a benchmark of its own; the others look up or bind before the timed loop, so
 * that they measure only the read or the call.
 */
#include <benchmark/benchmark.h>

#include "core/Any.h"
#include "core/Delegate.h"

namespace {

class Panel : public core::Object {
    CLASS_TYPE(Panel)
    int index = 3;
    std::string title = "A title that is too long to lie inside its text object";
    int Add(int number) { return index += number; }
};
CLASS_MEMBERS(Panel, core::Object, index, title, Add)

void MemberRead(benchmark::State& state) {
    Panel panel;
    const core::Member* index = panel.GetType().Variable("index");
    int value = 0;
    for (auto _ : state) {
        index->Get(&panel, &value);
        benchmark::DoNotOptimize(value);
    }
}
BENCHMARK(MemberRead);

void MemberReadText(benchmark::State& state) {
    Panel panel;
    const core::Member* title = panel.GetType().Variable("title");
    core::Any scratch;
    for (auto _ : state) benchmark::DoNotOptimize(title->Read(&panel, scratch));
}
BENCHMARK(MemberReadText);

void MemberFindByName(benchmark::State& state) {
    Panel panel;
    for (auto _ : state) benchmark::DoNotOptimize(panel.GetType().Variable("title"));
}
BENCHMARK(MemberFindByName);

void MethodCall(benchmark::State& state) {
    Panel panel;
    const core::Member* add = panel.GetType().Methods("Add")[0];
    int number = 1, result = 0;
    // Arguments go in as an array of pointers to the values, and the result comes back through a
    // pointer too, so the caller keeps the storage for both.
    void* arguments[] = {&number};
    for (auto _ : state) {
        add->Call(&panel, arguments, &result);
        benchmark::DoNotOptimize(result);
    }
}
BENCHMARK(MethodCall);

void DelegateCall(benchmark::State& state) {
    Panel panel;
    const core::Delegate<int(int)> add(&panel, &Panel::Add);
    for (auto _ : state) benchmark::DoNotOptimize(add(1));
}
BENCHMARK(DelegateCall);

void SignalWithThreeListeners(benchmark::State& state) {
    Panel panel;
    core::Signal<int> signal;
    // Three separate listeners, so one emission of 1 raises the index by 3.
    for (int i = 0; i < 3; ++i) signal.Add(&panel, [&panel](int number) { panel.index += number; });
    for (auto _ : state) signal(1);
}
BENCHMARK(SignalWithThreeListeners);

}  // namespace
