// A script and the app call each other, beside Lua and C++ through its plain C interface. Both sides run the same loops
// in turn and the shares of time are compared, because times on a busy machine differ more from minute to minute than
// the languages do.

#include <benchmark/benchmark.h>
#include <fmt/core.h>
#include <lua.hpp>

#include <algorithm>
#include <chrono>
#include <vector>

#include "core/Delegate.h"
#include "hotfix/QuelbaDelegateFactoryInstance.h"
#include "hotfix/ScriptBase.h"
#include "hotfix/ScriptManager.h"
#include "script/Script.h"
#include "script/host/TypeManager.h"
#include "script/values/Function.h"

namespace {

// The one object that both languages work on, with a field to read, a method to call and a signal
// to listen to.
class Shelf : public core::Object {
    CLASS_TYPE(Shelf)
    int count = 3;
    int Add(int a, int b) { return a + b; }
    core::Signal<int> onChange{"Shelf.onChange"};
};
CLASS_MEMBERS(Shelf, core::Object, count, Add, onChange)

// --- The same object in Lua: a checked userdata. Each comparison gives it the metatable that is fastest there: a
// function for the field, a table for the method.

Shelf& LuaShelf(lua_State* lua) { return **static_cast<Shelf**>(luaL_checkudata(lua, 1, "Shelf")); }

// For s:Add(i, 2) Lua puts the object at stack place 1 and the numbers at 2 and 3. The returned 1
// is the count of results, not a value.
int LuaAdd(lua_State* lua) {
    Shelf& shelf = LuaShelf(lua);
    const auto a = static_cast<int>(luaL_checkinteger(lua, 2)), b = static_cast<int>(luaL_checkinteger(lua, 3));
    lua_pushinteger(lua, shelf.Add(a, b));
    return 1;
}

// Lua calls this as __index with the object and the name of the wanted field, on every read of
// s.count.
int LuaIndex(lua_State* lua) {
    Shelf& shelf = LuaShelf(lua);
    // No results reach the Lua code as nil, which is what any other name gives.
    if (std::string_view(luaL_checkstring(lua, 2)) != "count") return 0;
    lua_pushinteger(lua, shelf.count);
    return 1;
}

// Chooses what __index is in Lua: the function LuaIndex, or a table holding Add, which Lua
// searches itself without a call into C.
enum class Finds { Field, Method };

// Calls in one timed run. Measured times are divided by it, so a run of 10 ms is reported as 50 ns
// for a call.
constexpr int kRounds = 200'000;

// Sets up one Shelf for both languages and loads a script into each, after which RunQuelba and
// RunLua do the same loop. The manager must be initialised first, because the static script is
// used right after it.
struct Scripts {
    Scripts(const char* quelba, const char* luaCode, Finds finds = Finds::Field) {
        manager.Init();
        Quelba::Script& script = *Quelba::ScriptManager::script;
        script.SetGlobal("shelf", Quelba::TypeManager::Wrap(new Quelba::HostValue(shelf)));
        // The global shelf has to exist before this, since a script may use it while loading, as
        // the one in EventCallback does to add its listener. Only afterwards can run be fetched.
        script.LoadString(quelba);
        function = script.GetGlobal("run");

        luaL_openlibs(lua);
        // The name registered here is the one that luaL_checkudata compares in LuaShelf, so the
        // two must stay equal.
        luaL_newmetatable(lua, "Shelf");
        if (finds == Finds::Field) {
            lua_pushcfunction(lua, &LuaIndex);
        } else {
            lua_newtable(lua);
            lua_pushcfunction(lua, &LuaAdd);
            lua_setfield(lua, -2, "Add");
        }
        // Takes the function or the table off the stack, and leaves the metatable on top.
        lua_setfield(lua, -2, "__index");
        *static_cast<Shelf**>(lua_newuserdatauv(lua, sizeof(Shelf*), 0)) = &shelf;
        // The stack holds the metatable and above it the userdata, so -2 copies the metatable to
        // the top, where lua_setmetatable expects it. The userdata holds only a pointer; Lua does
        // not own the shelf.
        lua_pushvalue(lua, -2);
        lua_setmetatable(lua, -2);
        lua_setglobal(lua, "shelf");
        if (luaL_dostring(lua, luaCode)) std::abort();
    }
    ~Scripts() { lua_close(lua); }

    void RunQuelba() {
        const Quelba::ScriptValue rounds = static_cast<double>(kRounds);
        benchmark::DoNotOptimize(function.Call({}, &rounds, 1));
    }
    void RunLua() {
        lua_getglobal(lua, "run");
        lua_pushinteger(lua, kRounds);
        // One argument and one result. The result is popped afterwards, or the stack would grow by
        // one with each run.
        if (lua_pcall(lua, 1, 1, 0)) std::abort();
        lua_pop(lua, 1);
    }

    // Members are destroyed from last to first, after the destructor body has closed Lua: the
    // function goes before the manager, and the shelf outlives them all.
    Shelf shelf;
    Quelba::ScriptManager manager;
    Quelba::ScriptValue function;
    lua_State* lua = luaL_newstate();
};

double Seconds(auto action) {
    const auto start = std::chrono::steady_clock::now();
    action();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Takes its own copy, because nth_element reorders the values. There must be at least one; of 50
// it returns the one with index 25, the upper of the two in the middle.
double Median(std::vector<double> values) {
    const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

// Measures one round here; the label tells the share of Lua's time.
void Compare(benchmark::State& state, auto ours, auto theirs) {
    std::vector<double> here, there;
    // One run of each side goes untimed, so that first-time costs stay out of the medians.
    ours();
    theirs();
    for (auto _ : state) {
        here.push_back(Seconds(ours));
        there.push_back(Seconds(theirs));
        state.SetIterationTime(here.back() / kRounds);
    }
    // Below 1 our side is faster: medians of 8 ms and 10 ms give 0.80.
    const double share = Median(here) / Median(there);
    state.SetLabel(
        fmt::format("{:.2f} of Lua's time, {}", share, share <= 1 ? "at most 1" : "MISSED, should be at most 1"));
}

void CompareScripts(benchmark::State& state, Finds finds, const char* quelba, const char* lua) {
    Scripts scripts(quelba, lua, finds);
    Compare(
        state, [&] { scripts.RunQuelba(); }, [&] { scripts.RunLua(); });
}

void MemberRead(benchmark::State& state) {
    CompareScripts(state, Finds::Field,
                   "function run(n) { var s = shelf; var sum = 0; for (var i = 1, n) { sum += s.count } return sum }",
                   "function run(n) local s, sum = shelf, 0; for i = 1, n do sum = sum + s.count end return sum end");
}
void MethodCall(benchmark::State& state) {
    CompareScripts(
        state, Finds::Method,
        "function run(n) { var s = shelf; var sum = 0; for (var i = 1, n) { sum += s.Add(i, 2) } return sum }",
        "function run(n) local s, sum = shelf, 0; for i = 1, n do sum = sum + s:Add(i, 2) end return sum end");
}
// Both sides emit through a core::Signal<int>, so what differs is the way from the listener into
// the language.
void EventCallback(benchmark::State& state) {
    Scripts scripts("sum = 0; function run(n) { sum = n } shelf.onChange.AddListener(run)",
                    "sum = 0; function run(n) sum = n end");
    lua_State* const lua = scripts.lua;
    lua_getglobal(lua, "run");
    // Takes the function off the stack and keeps it in the registry under a number, so the
    // callback need not look up a global name for each event.
    const int function = luaL_ref(lua, LUA_REGISTRYINDEX);
    core::Signal<int> luaChange;
    luaChange.Add([lua, function](int value) {
        lua_rawgeti(lua, LUA_REGISTRYINDEX, function);
        lua_pushinteger(lua, value);
        if (lua_pcall(lua, 1, 0, 0)) std::abort();
    });
    const auto emit = [](core::Signal<int>& signal) {
        for (int i = 0; i < kRounds; ++i) signal.Emit(i);
    };
    Compare(
        state, [&] { emit(scripts.shelf.onChange); }, [&] { emit(luaChange); });
}
BENCHMARK(MemberRead)->UseManualTime()->Iterations(50);
BENCHMARK(MethodCall)->UseManualTime()->Iterations(50);
BENCHMARK(EventCallback)->UseManualTime()->Iterations(50);

// --- What a hook costs while no script wants it

class Service : public HotFix::ScriptBase {
public:
    // Kept out of line like Guarded, so both loops pay for a real call and the difference is the
    // guard alone.
    [[gnu::noinline]] void Plain() { benchmark::DoNotOptimize(++calls); }
    [[gnu::noinline]] void Guarded() {
        // When a script handles the call the native body is skipped; otherwise it goes on to the
        // same work as Plain.
        if (ScriptCall("Guarded")) return;
        benchmark::DoNotOptimize(++calls);
    }
    int calls = 0;
};

void HookWithoutScript(benchmark::State& state) {
    Service service;
    for (auto _ : state) {
        const double plain = Seconds([&] {
            for (int i = 0; i < kRounds; ++i) service.Plain();
        });
        const double guarded = Seconds([&] {
            for (int i = 0; i < kRounds; ++i) service.Guarded();
        });
        // Noise can make the guarded loop the faster one, and a negative time would mean nothing,
        // so it counts as 0. With 1.0 ms and 1.2 ms the hook costs 1 ns.
        state.SetIterationTime(std::max(0.0, guarded - plain) / kRounds);
    }
    state.counters["limit"] = 2;
}
BENCHMARK(HookWithoutScript)->UseManualTime()->Iterations(100);

}  // namespace
