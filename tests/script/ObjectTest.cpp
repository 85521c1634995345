/*
 * Builds objects of the script runtime from C++, changes them, and compares their JSON form, text
 * or error message with what scripts are meant to see. Each fixture test gets a Script of its own,
 * which outlives the locals of the test body. Lambdas wrapped as host callbacks take the part of
 * constructors, operators and comparers. Some tests cut the circles of references they build,
 * while the Memory tests leave theirs in place to watch the heap free them.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "script/Error.h"
#include "script/ErrorOf.h"
#include "script/HostBridge.h"
#include "script/Script.h"
#include "script/values/Array.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Namespace.h"
#include "script/values/Type.h"

using namespace Quelba;

namespace {

// The flag decides how keys are written: false puts each key in quotes, true leaves the quotes to
// text keys, so that the number 1 and the text "1" can be told apart.
std::string Json(const ScriptValue& value, bool supportKeyNumber = false) {
    return value.ToJson(supportKeyNumber)->ToUtf8();
}

// A host callback from a lambda.
template <class F>
ScriptValue Function(Script& script, F function) {
    // Holds its own copy of the callable. A lambda that captures by reference still points at
    // locals of the test, so these must outlive the calls of the script function.
    struct Handle : QuelbaHandle {
        explicit Handle(F function) : function(function) {}
        ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* args, int length) override {
            return function(thisObject, args, length);
        }
        F function;
    };
    return script.CreateFunction(std::make_unique<Handle>(function));
}

class Objects : public testing::Test {
protected:
    Script script;
};

TEST_F(Objects, AnInstanceKeepsItsMembersInOrder) {
    ScriptValue type = script.CreateType("Foo", script.TypeObjectValue);
    ScriptValue foo = type.Call({});
    auto& object = *foo.Get<ScriptInstance>();
    for (int i = 0; i < 100; ++i) object.SetMember("m" + std::to_string(i), double(i));
    EXPECT_EQ(object.Member("m0"), 0.0);
    EXPECT_EQ(object.Member("m99"), 99.0);
    EXPECT_TRUE(object.Member("absent").IsNull());
    EXPECT_EQ(object.GetKeys(script)->Length(), 100);
    EXPECT_EQ(foo.ToUtf8(), "Object<Class<Foo>>");

    ScriptValue small = type.Call({});
    small.Get()->SetMember("x", 1.0);
    // Functions and a direct reference to the object itself are left out of the JSON form, but a
    // member stored as null stays, so only x and y of the four appear.
    small.Get()->SetMember("f", Function(script, [](auto&&...) { return ScriptValue(); }));
    small.Get()->SetMember("self", small);
    small.Get()->SetMember("y", ScriptValue());
    EXPECT_EQ(Json(small), R"({"x":1,"y":null})");
    EXPECT_EQ(ErrorOf([&] { small.Call({}); }), "类型[Object<Class<Foo>>]不支持函数调用");
    EXPECT_EQ(ErrorOf([&] { small.Get()->Plus(1.0); }), "类型[Object<Class<Foo>>]不支持 [+] 运算");

    // Without a prototype the search for an absent member ends at null instead of at a type, and
    // becomes an error that names Null.
    small.Get<ScriptInstance>()->SetPrototype({});
    EXPECT_EQ(small.ToUtf8(), "Object<null>");
    EXPECT_EQ(ErrorOf([&] { small.Get()->Member("z"); }), "类型[Null]不支持获取变量 String : [z]");
}

TEST_F(Objects, AClassInheritsMembersAndOperators) {
    HeapRef<ScriptType> a = script.CreateType("A", script.TypeObjectValue);
    HeapRef<ScriptType> b = script.CreateType("B", a);
    a->SetMember("f", 1.0);
    b->SetMember("f", 2.0);
    EXPECT_EQ(b->Member("f"), 2.0);
    // Storing null takes the class's own member away, so the lookup for f passes B and finds the 1
    // of A again.
    b->SetMember("f", {});
    EXPECT_EQ(b->Member("f"), 1.0);

    // The constructor sits on A but also runs for instances of B. Its return value 99 is dropped,
    // because calling a class gives the new instance.
    a->SetMember("constructor", Function(script, [](const ScriptValue& self, const ScriptValue* args, int length) {
                     self.Get()->SetMember("value", Arg(args, length, 0));
                     return ScriptValue(99.0);
                 }));
    a->SetMember("==", Function(script, [](const ScriptValue& self, const ScriptValue* args, int) {
                     return self.Get()->Member("value").Equals(args[0].Get()->Member("value")) ? ScriptValue(true)
                                                                                               : ScriptValue(1.0);
                 }));
    const ScriptValue argument = 5.0, other = 6.0;
    const ScriptValue first = b->Call({}, &argument, 1), second = b->Call({}, &argument, 1);
    EXPECT_EQ(first.ToUtf8(), "Object<Class<B>>");
    EXPECT_TRUE(first == second);
    EXPECT_FALSE(first == b->Call({}, &other, 1));  // the method gives 1, which is not true

    EXPECT_EQ(ErrorOf([&] { script.TypeArrayValue.Call({}); }), "Class<Array>不支持自定义构造");
    EXPECT_EQ(ErrorOf([&] { script.TypeObject->SetPrototype({}); }), "Class<Object>不支持设置 Prototype");
    EXPECT_TRUE(script.TypeObject->Member("unknown").IsNull());
}

TEST_F(Objects, ACircleOfPrototypesIsAnError) {
    HeapRef<ScriptType> a = script.CreateType("A", script.TypeObjectValue);
    HeapRef<ScriptType> b = script.CreateType("B", a);
    // A now leads to B and B to A, so a lookup for a member that neither has must stop with an
    // exception instead of going round for good.
    a->SetPrototype(b);
    EXPECT_THROW(b->Member("x"), ExecutionException);
    ScriptValue instance = new ScriptInstance(ObjectType::Instance, {});
    instance.Get<ScriptInstance>()->SetPrototype(instance);
    EXPECT_THROW(instance.Get()->Member("x"), ExecutionException);
    EXPECT_THROW(instance.ToString(), ExecutionException);
    EXPECT_EQ(instance.ValueTypeName(), "Instance");
    instance.Get<ScriptInstance>()->SetPrototype({});
    a->SetPrototype({});
}

TEST_F(Objects, AnArrayGrowsAndShrinks) {
    ScriptArray& array = *new ScriptArray(script);
    HeapRef<ScriptArray> hold = &array;
    EXPECT_EQ(array.capacity, 0);
    for (int i = 1; i <= 9; ++i) {
        array.Add(double(i));
        // The room goes from 0 to 4, 8 and 16: the first, fifth and ninth Add make the array grow.
        EXPECT_EQ(array.capacity, i <= 4 ? 4 : i <= 8 ? 8 : 16);
    }
    array.Resize(3);
    EXPECT_TRUE(array.Get(10).IsNull());
    array.Set(5, "x");
    EXPECT_EQ(Json(hold), R"([1,2,3,null,null,"x"])");
    // The value comes out of the array that is about to move its elements, and must arrive as 1
    // all the same. This gives [1,1,2,3,null,null,"x"]; PopLast then takes x and Resize adds one
    // null.
    array.Insert(1, array.Get(0));
    EXPECT_EQ(array.PopLast(), "x");
    array.Resize(7);
    EXPECT_EQ(Json(hold), "[1,1,2,3,null,null,null]");
    // Remove compares the kind as well as the value: the double 2 is found, but the integer 3 does
    // not match the double 3.
    EXPECT_TRUE(array.Remove(2.0));
    EXPECT_FALSE(array.Remove(int64_t{3}));
    EXPECT_EQ(array.LastIndexOf(1.0), 1);
    array.RemoveAt(0);
    EXPECT_EQ(array.PopFirst(), 1.0);
    EXPECT_EQ(Json(hold), "[3,null,null,null]");
    EXPECT_EQ(array.GetValue(ScriptValue(0.5)), 3.0);

    // The entries run in order on one array. It has four elements at first, so index 4 is just
    // past the end, and Insert refuses it too. Clear then empties it, which PopLast and the [] in
    // the last message depend on.
    const std::pair<std::function<void()>, const char*> errors[] = {
        {[&] { array.Get(-1); }, "数组获取变量索引小于0 index : -1"},
        {[&] { array.Set(-2, {}); }, "数组设置变量索引小于0 index : -2"},
        {[&] { array.Insert(4, {}); }, "Insert 索引小于0或超过最大值 index : 4"},
        {[&] { array.RemoveAt(4); }, "RemoveAt 索引小于0或超过最大值 index : 4"},
        {[&] { array.Resize(-1); }, "Resize长度小于0 length:-1"},
        {[&] { array.Clear(), array.PopFirst(); }, "Array PopFirst 数组长度为0"},
        {[&] { array.PopLast(); }, "Array PopLast 数组长度为0"},
        {[&] { array.GetValue(ScriptValue(true)); }, "类型[[]]不支持获取变量 Object : [true]"},
    };
    for (const auto& [action, message] : errors) EXPECT_EQ(ErrorOf(action), message);
    EXPECT_THROW(array.Set(1'000'000'000, {}), ExecutionException);
    EXPECT_THROW(array.Set(INT32_MAX, {}), ExecutionException);
    EXPECT_EQ(array.Length(), 0);
}

TEST_F(Objects, SortingLosesNothing) {
    HeapRef<ScriptArray> array = new ScriptArray(script);
    uint32_t random = 1;
    // The upper 16 bits give whole numbers from 0 to 65535, so the sum of 1000 of them is exact in
    // a double and can be compared with 0 below.
    auto next = [&] { return double((random = random * 1664525 + 1013904223) >> 16); };
    for (int i = 0; i < 1000; ++i) array->Add(next());
    double sum = 0;
    for (int i = 0; i < 1000; ++i) sum += array->Get(i).doubleValue();

    // A comparer at its worst: it empties the array when it finds elements in it, and answers at
    // random from -32768 to 32767. Sort must still end and put back the same 1000 elements.
    ScriptValue nonsense = Function(script, [&](const ScriptValue&, const ScriptValue*, int) {
        if (array->Length()) array->Clear();
        return ScriptValue(next() - 32768);
    });
    array->Sort(nonsense.Get<ScriptFunction>());
    ASSERT_EQ(array->Length(), 1000);
    for (int i = 0; i < 1000; ++i) sum -= array->Get(i).doubleValue();
    EXPECT_EQ(sum, 0);

    ScriptValue difference = Function(script, [](const ScriptValue&, const ScriptValue* args, int) {
        return ScriptValue(args[0].doubleValue() - args[1].doubleValue());
    });
    for (int length : {1000, 13, 7, 6, 2}) {
        array->Resize(length);
        for (int i = 0; i < length; ++i) array->Set(i, next());
        array->Sort(difference.Get<ScriptFunction>());
        for (int i = 1; i < length; ++i) EXPECT_LE(array->Get(i - 1).doubleValue(), array->Get(i).doubleValue());
    }
    ScriptValue wrong = Function(script, [](auto&&...) { return ScriptValue(true); });
    EXPECT_THAT(ErrorOf([&] { array->Sort(wrong.Get<ScriptFunction>()); }),
                testing::HasSubstr("数组排序返回值必须是Number类型"));
    EXPECT_THROW(array->Sort(nullptr), ScriptError);
}

TEST_F(Objects, AMapKeepsItsOrderAndFillsGaps) {
    HeapRef<ScriptMap> map = new ScriptMap(script);
    map->SetMember("b", 1.0);
    map->SetMember("a", 2.0);
    EXPECT_EQ(Json(map), R"({"b":1,"a":2})");
    map->Remove("b");
    // Removing b left a gap in the first place and c takes it, so c comes before a although it was
    // added later; d finds no gap and goes to the end.
    map->SetMember("c", 3.0);
    map->SetMember("d", 4.0);
    EXPECT_EQ(Json(map), R"({"c":3,"a":2,"d":4})");
    map->Remove("a");
    map->Remove("d");
    map->SetMember("e", {});
    EXPECT_EQ(Json(map), R"({"c":3,"e":null})");
    EXPECT_EQ(map->Count(), 2);
    EXPECT_TRUE(map->ContainsKey("e"));
    map->Clear();
    map->SetMember("z", 1.0);
    map->SetMember("y", 1.0);
    EXPECT_EQ(Json(map), R"({"z":1,"y":1})");
}

TEST_F(Objects, AMapTellsKindsOfKeysApart) {
    HeapRef<ScriptMap> map = new ScriptMap(script);
    const ScriptValue array = new ScriptArray(script);
    const ScriptValue keys[] = {1.0, int64_t{1}, "1", true, array, NAN, ScriptValue::Exact(int8_t{1})};
    int number = 0;
    for (const ScriptValue& key : keys) map->SetValue(key, double(++number));
    // Find has to meet the same entry again for each key, NaN included, or this second pass would
    // not leave the seven entries as they are.
    for (const ScriptValue& key : keys) map->SetValue(key, *map->Find(key));
    EXPECT_EQ(Json(map), R"({"1":1,"1":2,"1":3,"True":4,"[]":5,"NaN":6,"1":7})");
    EXPECT_EQ(Json(map, true), R"({1:1,1:2,"1":3,True:4,[]:5,NaN:6,1:7})");
    map->SetValue(ScriptValue(0.0), "zero");
    EXPECT_EQ(map->GetValue(ScriptValue(-0.0)), "zero");
    // Null is no key: reading with it throws, while asking whether it is there just gives false.
    EXPECT_THROW(map->GetValue(ScriptValue()), HostException);
    EXPECT_FALSE(map->ContainsKey({}));
}

TEST_F(Objects, ALargeMapAgreesWithASimpleOne) {
    HeapRef<ScriptMap> map = new ScriptMap(script);
    std::map<int, int> expected;
    uint32_t random = 7;
    for (int i = 0; i < 50000; ++i) {
        random = random * 1664525 + 1013904223;
        const int key = static_cast<int>(random >> 16) % 3000;
        const ScriptValue name = "k" + std::to_string(key);
        // The key comes from the upper 16 bits, and the choice between writing and removing from
        // the bit right below them.
        if (random & 0x8000) {
            map->SetValue(name, double(i));
            expected[key] = i;
        } else {
            map->Remove(name);
            expected.erase(key);
        }
    }
    EXPECT_EQ(map->Count(), static_cast<int>(expected.size()));
    for (auto [key, value] : expected) EXPECT_EQ(map->GetValue(ScriptValue("k" + std::to_string(key))), double(value));
}

TEST_F(Objects, AWalkEndsWhenItsMapChanges) {
    for (int entries : {3, 100}) {
        HeapRef<ScriptMap> map = new ScriptMap(script);
        for (int i = 0; i < entries; ++i) map->SetMember("k" + std::to_string(i), double(i));
        int steps = 0;
        for (ScriptMap::Walk walk(*map); walk.Next(); ++steps) EXPECT_EQ(walk.Value(), double(steps));
        EXPECT_EQ(steps, entries);
        ScriptMap::Walk walk(*map);
        EXPECT_TRUE(walk.Next());
        // Even writing the value that k0 already has counts as a change and ends the walk.
        map->SetMember("k0", 0.0);
        EXPECT_THROW(walk.Next(), HostException);
    }
}

TEST_F(Objects, CopiesAreAsDeepAsAsked) {
    HeapRef<ScriptArray> inner = new ScriptArray(script, {1.0});
    HeapRef<ScriptMap> map = new ScriptMap(script);
    map->SetMember("list", inner);
    map->SetMember("self", map);
    HeapRef<ScriptArray> outer = new ScriptArray(script, {map, inner});
    // The shallow copy shares map and inner, so it shows the 2 that is added afterwards. The deep
    // copy has its own, except behind self, which still leads to the first map and therefore shows
    // the 2.
    const ScriptValue shallow = outer->Clone(false), deep = outer->Clone(true);
    inner->Add(2.0);
    EXPECT_EQ(Json(shallow), R"([{"list":[1,2]},[1,2]])");
    EXPECT_EQ(Json(deep), R"([{"list":[1],"self":{"list":[1,2]}},[1]])");  // an object in itself is not copied again

    inner->Add(outer);  // a circle through several objects
    EXPECT_THROW(outer->ToString(), ExecutionException);
    EXPECT_THROW(outer->Clone(true), ExecutionException);
    // Error messages name it all the same, by the beginning of its text.
    EXPECT_TRUE(outer->ValueTypeName().starts_with(R"([{"list":[1,2,[{"list":[1,2,[)"));
    EXPECT_LT(outer->ValueTypeName().size(), 600u);
    inner->Clear();
    map->Clear();
}

TEST_F(Objects, FunctionsAreBoundToNewCopies) {
    const ScriptValue self =
        Function(script, [](const ScriptValue& thisObject, const ScriptValue*, int) { return thisObject; });
    auto* function = self.Get<ScriptFunction>();
    ScriptValue first = function->SetBindObject("a");
    const ScriptValue second = first.Get<ScriptFunction>()->SetBindObject("b");
    EXPECT_EQ(self.Call("x"), "x");
    EXPECT_EQ(first.Call("x"), "a");
    // The second function was made from the first and must go on working after that one is
    // released.
    first = {};
    EXPECT_EQ(second.Call("x"), "b");
    EXPECT_EQ(second.Get<ScriptFunction>()->BindObject(), "b");
    EXPECT_TRUE(function->BindObject().IsNull());

    // The return type is written out because a body that only throws would otherwise be taken to
    // return void.
    const ScriptValue failing = Function(script, [](auto&&...) -> ScriptValue { throw std::runtime_error("broken"); });
    EXPECT_THAT(ErrorOf([&] { failing.Call({}); }),
                testing::MatchesRegex("CallFunction \\[.*\\] is error : .*: broken"));
}

TEST(Memory, NothingIsLeftOfARuntime) {
    // Circles left by earlier tests are freed first, or the collection at the end would free them
    // too and the count would fall below the one noted here.
    Heap::CollectCycles();
    const size_t before = Heap::ContainerCount();
    {
        Script script;
        HeapRef<ScriptMap> map = new ScriptMap(script);
        HeapRef<ScriptArray> array = new ScriptArray(script, {map, "text"});
        for (int i = 0; i < 50; ++i) map->SetMember("m" + std::to_string(i), array);
        const ScriptValue function = Function(script, [](auto&&...) { return ScriptValue(); });
        array->Add(function.Get<ScriptFunction>()->SetBindObject(function));
        script.SetGlobal("map", map);
    }
    Heap::CollectCycles();
    EXPECT_EQ(Heap::ContainerCount(), before);
}

TEST(Memory, CirclesAreFreedWhileAScriptRuns) {
    for (bool plain : {false, true}) {
        // The limit of 24 MB is far less than the run makes in total, so the script reaches its
        // return only if circles are freed along the way.
        Script script({.byteLimit = 24 << 20, .plain = plain});
        // About 100 MB of objects that hold each other, in every kind of container.
        const ScriptValue count = script.LoadString(R"(
            class Node { constructor(next) { this.next = next } }
            var made = 0
            for (var i = 1, 100000) {
                var first = Node(null)
                first.next = Node(first)
                var list = [{ list: first }]
                list.add(list, () => { return list })
                list.last().own = list
                made += 1
            }
            return made
        )");
        EXPECT_EQ(count, 100000.0);
    }
}

TEST_F(Objects, ANamespaceFindsNestedOnes) {
    HeapRef<ScriptNamespace> space = new ScriptNamespace(ScriptText::FromUtf8("App"));
    // Reading a name that is not there yet makes a nested namespace, and reading it again gives
    // the same one.
    const ScriptValue inner = space->Member("UI");
    EXPECT_EQ(inner.ToUtf8(), "Namespace<App.UI>");
    EXPECT_EQ(space->Member("UI"), inner);
    EXPECT_EQ(ErrorOf([&] { space->SetMember("UI", 1.0); }), "类型[Namespace]不支持设置变量 String : [UI]");
}

}  // namespace
