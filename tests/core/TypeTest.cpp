/*
 * Checks that objects can be found, created, read, changed and called at run time through
 * core::Type, without their C++ types. The classes declared first cover the forms a member can
 * take, and the CLASS_MEMBERS lines register them under the names the tests look up. The fixture
 * Made creates a MailPanel through its Type and holds it twice, as a plain core::Object and as a
 * typed reference, so what is done through one can be checked through the other. The remaining
 * tests cover names, conversions between types, enumerations, values read from text, and Any.
 */
#include "core/Type.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "core/Any.h"
#include "core/Delegate.h"

using core::Any;
using core::Kind;
using core::Member;
using core::Ref;
using core::Type;
using core::TypeOf;

namespace TypeTest {

// Declared ahead because the layout fields below refer to these classes before they are complete.
class Label;
class Row;

// The values test computed and repeated entries: Gift is (1 + 1) << 2 = 8, Last follows with 9,
// and Same shares 0 with Mail.
ENUM_TYPE(MailKind, Mail = 0, Notice = 1, Gift = (Notice + 1) << 2, Last, Same = Mail)

struct Point {
    STRUCT_TYPE(Point)
    float x = 0, y = 0;
    Point() = default;
    Point(float x, float y) : x(x), y(y) {}
    static Point Add(const Point& a, const Point& b) { return {a.x + b.x, a.y + b.y}; }
    friend bool operator==(const Point&, const Point&) = default;
};

// Adds nothing but a name, so that the type is known as TypeTest.Click and not merely by its
// signature.
struct Click : core::Delegate<void(int)> {
    using Delegate::Delegate;
};

// Not a core::Object, so it can be reached only through a class that names it in IMPLEMENTS.
struct Handler {
    virtual ~Handler() = default;
    int handled = 4;
};

// The base class of the pair: it brings one layout field, one plain variable and a virtual method,
// which must all still be found through MailPanel.
class Panel : public core::Object {
    CLASS_TYPE(Panel)
    CLASS_FIELDS((Ref<Label>, txt_title))
    int order = 5;
    virtual std::string Close() { return "panel"; }
};

// The second base lies first in memory, so members must find their object wherever it starts.
class MailPanel : public Handler, public Panel {
    CLASS_TYPE(MailPanel)
    CLASS_ENUM(Order, Newest, Oldest = -7)
    CLASS_FIELDS((Ref<Label>, txt_sender, txt_text), (std::vector<Ref<Row>>, rows), (int, columns))

    static constexpr int limit = 50;
    // Static, so it is read and written without an object.
    static inline MailPanel* instance = nullptr;
    int index = 3;
    Order sorting = Order::Oldest;
    std::string subject = "Hello";
    std::map<std::string, int> counts{{"new", 2}};
    std::vector<int> numbers{1, 2};
    Click onClick;
    core::Signal<int> onTab;
    Point place;
    int refreshed = 0;

    // The two overloads leave different marks, 1 or the given number, so a test can tell which one
    // ran.
    void Refresh() { refreshed = 1; }
    void Refresh(int times) { refreshed = times; }
    std::string Close() override { return "mail"; }
    const std::string& Subject() const { return subject; }
    // Takes one parameter of each kind that matters: text by value, an object by constant
    // reference, and a number that is written back to the caller.
    int Describe(std::string_view text, const Label& label, int& length) const;
    Point GetPlace() const { return place; }
    void SetPlace(const Point& value) { place = value; }
    static int Twice(int value) { return 2 * value; }
    int Sum(core::Params<int> values) {
        int sum = 0;
        for (int each : values) sum += each;
        return sum;
    }

private:
    // Private, yet registered below and readable through its Type.
    int secret = 9;
};

class Label : public core::Object {
    CLASS_TYPE(Label)
    std::string text = "label";
};
class Row : public core::Object {
    CLASS_TYPE(Row)
    explicit Row(int number) : number(number) {}
    int number;
};

// Defined only here because it needs the complete Label.
int MailPanel::Describe(std::string_view text, const Label& label, int& length) const {
    length = static_cast<int>(text.size() + label.text.size());
    return length + 1;
}

// The order of registration is kept: Refresh() stands before Refresh(int), and the tests pick them
// by index. Point has no base and says void. An ACCESSOR with only a getter, like fixedPlace, is
// read-only. Row registers only a constructor that takes an int, so it cannot be created without
// arguments.
CLASS_MEMBERS(Label, core::Object, text)
CLASS_MEMBERS(Row, core::Object, number, CONSTRUCTOR(int))
CLASS_MEMBERS(Point, void, x, y, CONSTRUCTOR(float, float), NAMED(op_Addition, &Point::Add))
CLASS_MEMBERS(Panel, core::Object, order, Close)
CLASS_MEMBERS(MailPanel, Panel, limit, index, sorting, subject, counts, numbers, onClick, onTab, refreshed, handled,
              secret, Describe, Twice, Sum, Close, OVERLOAD(Refresh, void()), OVERLOAD(Refresh, void(int)),
              PROPERTY(instance), PROPERTY(Subject), ACCESSOR(place, GetPlace, SetPlace),
              ACCESSOR(fixedPlace, GetPlace), IMPLEMENTS(Handler))

struct Made : testing::Test {
    // These three fields build on each other and must stay in this order: the type creates the
    // object, and the reference is taken from the object.
    const Type& type = *Type::Find("TypeTest.MailPanel");
    std::unique_ptr<core::Object> object = type.Create();
    MailPanel& panel = *core::As<MailPanel>(object.get());

    // Calls a method the untyped way: an array holds the address of each argument, and the result
    // is written into memory prepared here. The closing nullptr keeps the array from being empty
    // when there are no arguments. R must be default constructible, and arguments are taken by
    // reference so that a method can write back to them.
    template <class R = int, class... A>
    R Call(const Member* method, A&... arguments) {
        void* memory[] = {&arguments..., nullptr};
        R result{};
        method->Call(object.get(), memory, &result);
        return result;
    }
};

TEST_F(Made, MembersAreReachedWhereverTheirObjectStarts) {
    int number = 0;
    type.Variable("index")->Get(object.get(), &number);
    EXPECT_EQ(number, 3);
    number = 8;
    // order belongs to Panel, which does not lie at the start of a MailPanel, so the address has
    // to be worked out from the core::Object and not from the start of the whole object.
    type.Variable("order")->Set(object.get(), &number);
    EXPECT_EQ(panel.order, 8);
    EXPECT_EQ(type.Variable("secret")->GetText(object.get()), "9");
    EXPECT_EQ(type.Variable("handled")->GetText(object.get()), "4");
    // A static member needs no object. Being constant, limit refuses to be set, and index, which
    // belongs to an object, refuses a null one.
    EXPECT_EQ(type.Variable("limit")->GetText(nullptr), "50");
    EXPECT_THROW(type.Variable("limit")->Set(nullptr, &number), std::runtime_error);
    EXPECT_THROW(type.Variable("index")->Get(nullptr, &number), std::runtime_error);
    EXPECT_EQ(type.Variable("missing"), nullptr);

    Any scratch;
    // For a plain field Read gives the address of the field itself, hence the comparison of
    // pointers. For the property only the text is compared.
    EXPECT_EQ(type.Variable("subject")->Read(object.get(), scratch), &panel.subject);
    EXPECT_EQ(*static_cast<const std::string*>(type.Variable("Subject")->Read(object.get(), scratch)), "Hello");
}

TEST_F(Made, PropertiesGoThroughTheirMethods) {
    EXPECT_EQ(type.Variable("place")->what, Member::Property);
    Point point{2, 3};
    type.Variable("place")->Set(object.get(), &point);
    EXPECT_EQ(panel.place, point);
    EXPECT_FALSE(type.Variable("fixedPlace")->CanWrite());
    panel.instance = &panel;
    MailPanel* instance = nullptr;
    // The value is itself a pointer, so the memory passed is the address of a pointer.
    type.Variable("instance")->Get(nullptr, &instance);
    EXPECT_EQ(instance, &panel);
}

TEST_F(Made, MethodsAreCalledWithPlainMemory) {
    const auto refresh = type.Methods("Refresh");
    ASSERT_EQ(refresh.size(), 2u);
    int times = 4;
    void* arguments[] = {&times};
    // Index 1 is the overload that takes a number, as registered; it gets the address of times and
    // stores 4.
    refresh[1]->Call(object.get(), arguments);
    EXPECT_EQ(panel.refreshed, 4);
    refresh[0]->Call(object.get(), nullptr);
    EXPECT_EQ(panel.refreshed, 1);

    const Member* describe = type.Methods("Describe")[0];
    EXPECT_FALSE(describe->parameters[1].byReference);
    EXPECT_TRUE(describe->parameters[2].byReference);
    Label label;
    // An object passed by reference travels as the address of a pointer to it. That pointer may
    // not be null, since no reference could be made from it.
    Label *given = &label, *none = nullptr;
    std::string text = "ab";
    int length = 0;
    // "ab" and "label" have 2 + 5 = 7 characters; 7 comes back through length and 8 as the result.
    EXPECT_EQ(Call(describe, text, given, length), 8);
    EXPECT_EQ(length, 7);
    EXPECT_THROW(Call(describe, text, none, length), std::runtime_error);

    EXPECT_EQ(Call(type.Methods("Twice")[0], times), 8);
    EXPECT_TRUE(type.Methods("Sum")[0]->parameters[0].variadic);
    // A variadic parameter takes all its values as one Params argument, not as separate addresses.
    core::Params<int> values{1, 2, 3};
    EXPECT_EQ(Call(type.Methods("Sum")[0], values), 6);
    // The overriding method comes first, the one of the base after it.
    EXPECT_EQ(type.Methods("Close").size(), 2u);
    // Entry 1 is the method registered by Panel, but calling it still goes through the virtual
    // table and reaches the override.
    EXPECT_EQ(Call<std::string>(type.Methods("Close")[1]), "mail");

    float x = 1, y = 2;
    Point point;
    void* coordinates[] = {&x, &y};
    // A constructor has no object to be called on; it puts the new value where a result would go.
    TypeOf<Point>().Constructors()[0]->Call(nullptr, coordinates, &point);
    EXPECT_EQ(point, Point(1, 2));
    EXPECT_EQ(Call<Point>(TypeOf<Point>().Methods("op_Addition")[0], point, point), Point(2, 4));
}

TEST_F(Made, LayoutFieldsAreThoseOfTheBasesAndThenItsOwn) {
    std::vector<std::string> names;
    // The order counts here: txt_title comes from Panel and has to precede the fields of
    // MailPanel.
    for (const Member* field : type.LayoutFields()) names.push_back(field->name);
    EXPECT_THAT(names, testing::ElementsAre("txt_title", "txt_sender", "txt_text", "rows", "columns"));
    EXPECT_TRUE(TypeOf<Row>().LayoutFields().empty());

    Label label;
    Row row(1);
    const Member* sender = type.Variable("txt_sender");
    void* field = sender->address(object.get());
    EXPECT_EQ(sender->type().element, &TypeOf<Label>());
    // The type passed along decides: a Row does not fit a field for a Label, so Refer declines and
    // returns false.
    EXPECT_FALSE(sender->type().Refer(field, &row, row.GetType()));
    EXPECT_TRUE(sender->type().Refer(field, static_cast<core::Object*>(&label), label.GetType()));
    EXPECT_EQ(panel.txt_sender, &label);

    const Member* rows = type.Variable("rows");
    void* list = rows->address(object.get());
    // The list must be given its size first, as At reaches only existing elements: after Resize to
    // 2, index 1 can be filled and index 2 throws.
    rows->type().Resize(list, 2);
    rows->type().element->Refer(rows->type().At(list, 1), static_cast<core::Object*>(&row), row.GetType());
    EXPECT_EQ(panel.rows[1], &row);
    EXPECT_EQ(&rows->type().element->TargetType(&panel.rows[1]), &TypeOf<Row>());
    EXPECT_THROW(rows->type().At(list, 2), std::out_of_range);
}

TEST_F(Made, ReferencesOfEveryFormTakeWhatFits) {
    const auto shared = std::make_shared<MailPanel>();
    core::Object* object = shared.get();
    std::shared_ptr<Panel> counted;
    Panel* plain = nullptr;
    Handler* handler = nullptr;
    // A counted pointer cannot be made from a bare address, as it would not share the existing
    // count. Only with the owner passed as the last argument does Refer succeed, and the count
    // then rises to 2.
    EXPECT_FALSE(TypeOf<std::shared_ptr<Panel>>().Refer(&counted, object, object->GetType()));
    EXPECT_TRUE(TypeOf<std::shared_ptr<Panel>>().Refer(&counted, object, object->GetType(), shared));
    EXPECT_TRUE(TypeOf<Panel*>().Refer(&plain, object, object->GetType()));
    // Handler and core::Object lie at different places in a MailPanel, so Refer has to adjust the
    // address; copying it unchanged would give a wrong pointer.
    EXPECT_TRUE(TypeOf<Handler*>().Refer(&handler, object, object->GetType()));
    EXPECT_EQ(counted, shared);
    EXPECT_EQ(shared.use_count(), 2);
    EXPECT_EQ(plain, shared.get());
    EXPECT_EQ(handler, shared.get());
    EXPECT_EQ(TypeOf<Panel*>().Target(&plain), object);
    // Null fits too, and clears the pointer.
    EXPECT_TRUE(TypeOf<Panel*>().Refer(&plain, nullptr, TypeOf<Panel>()));
    EXPECT_EQ(plain, nullptr);
}

TEST_F(Made, MapsAndDelegatesWorkWithoutTheirCodeTypes) {
    const Type& counts = type.Variable("counts")->type();
    // With true as the last argument a missing key is added, and the address of its value is
    // returned to be written through. Together with the 2 under "new" the values then add up to 7.
    std::string key = "old";
    *static_cast<int*>(counts.Find(&panel.counts, &key, true)) = 5;
    EXPECT_EQ(panel.counts["old"], 5);
    int sum = 0;
    counts.ForEach(&panel.counts, [&](const void*, void* value) { sum += *static_cast<int*>(value); });
    EXPECT_EQ(sum, 7);

    const Type& click = type.Variable("onClick")->type();
    EXPECT_EQ(click.fullName, "TypeTest.Click");
    // The bound function receives the addresses of its arguments and not the arguments, so it must
    // cast each to the type it expects. The second argument of bind is the owner, which can be
    // asked for again later.
    click.Signature()->bind(&panel.onClick, &panel,
                            [&](void* const* arguments, void*) { sum = *static_cast<int*>(arguments[0]); });
    EXPECT_EQ(click.Signature()->owner(&panel.onClick), &panel);
    panel.onClick(31);
    EXPECT_EQ(sum, 31);
    int number = 32;
    void* arguments[] = {&number};
    click.Signature()->call(&panel.onClick, arguments, nullptr);
    EXPECT_EQ(sum, 32);
}

TEST_F(Made, ListenersAreAddedToASignalWhereItIs) {
    const Member* onTab = type.Variable("onTab");
    EXPECT_EQ(onTab->type().kind, Kind::Event);
    // The address inside the panel is used, since a listener added to a copy would never hear
    // panel.onTab.
    void* signal = onTab->address(object.get());
    const Member* add = onTab->type().Methods("AddListener")[0];
    // The listener's type is known only from the parameter of AddListener, so an empty value of
    // that type is made first and then bound through its signature.
    Any listener = Any::Make(add->parameters[0].type());
    int heard = 0;
    listener.GetType()->Signature()->bind(listener.Data(), nullptr,
                                          [&](void* const* given, void*) { heard = *static_cast<int*>(given[0]); });
    void* arguments[] = {listener.Data()};
    add->Call(signal, arguments);
    panel.onTab(6);
    EXPECT_EQ(heard, 6);
    onTab->type().Methods("RemoveAllListeners")[0]->Call(signal, nullptr);
    EXPECT_TRUE(panel.onTab.Empty());
}

TEST(Type, IsFoundByItsFullName) {
    const Type& order = TypeOf<MailPanel::Order>();
    // A nested type is joined to its outer class by a plus sign, and the namespace is part of the
    // name; without it Find gives null.
    EXPECT_EQ(order.fullName, "TypeTest.MailPanel+Order");
    EXPECT_EQ(order.name, "Order");
    EXPECT_EQ(Type::Find("TypeTest.MailPanel+Order"), &order);
    EXPECT_EQ(TypeOf<MailPanel>().NestedType("Order"), &order);
    EXPECT_EQ(Type::Find("MailPanel"), nullptr);
    EXPECT_EQ(TypeOf<std::vector<Ref<Row>>>().fullName, "TypeTest.Row[]");
    EXPECT_EQ(TypeOf<Row>().Create(), nullptr);
}

TEST(Type, KnowsWhatCanStandForWhat) {
    EXPECT_TRUE(TypeOf<Panel>().AssignableFrom(TypeOf<MailPanel>()));
    EXPECT_FALSE(TypeOf<MailPanel>().AssignableFrom(TypeOf<Panel>()));
    // References and plain pointers are judged by what they point to, so a pointer to a derived
    // class fits a Ref to its base.
    EXPECT_TRUE(TypeOf<Ref<Panel>>().AssignableFrom(TypeOf<MailPanel*>()));
    EXPECT_TRUE(TypeOf<Handler>().AssignableFrom(TypeOf<MailPanel>()));
    EXPECT_TRUE(TypeOf<Any>().AssignableFrom(TypeOf<int>()));
    EXPECT_FALSE(TypeOf<int>().AssignableFrom(TypeOf<float>()));
    Panel panel;
    // The real type of the object decides, and this one is only a Panel.
    EXPECT_EQ(core::As<MailPanel>(&panel), nullptr);
    EXPECT_EQ(core::As<Panel>(&panel), &panel);
    EXPECT_EQ(core::As<Handler>(&panel), nullptr);
}

TEST(Type, EnumerationsHaveNames) {
    std::string all;
    for (const core::EnumMember& each : TypeOf<MailKind>().EnumMembers()) {
        all += std::string(each.name) + "=" + std::to_string(each.value) + " ";
    }
    EXPECT_EQ(all, "Mail=0 Notice=1 Gift=8 Last=9 Same=0 ");
    // Two names share the value 0; the one declared first is given back.
    EXPECT_EQ(core::EnumName(MailKind::Same), "Mail");
    EXPECT_EQ(core::EnumName(MailKind(77)), "");
    EXPECT_EQ(core::EnumFromName<MailKind>("Gift"), MailKind::Gift);
    EXPECT_EQ(core::EnumFromName<MailKind>("gift"), std::nullopt);
    EXPECT_EQ(core::EnumFromName<MailKind>("gift", true), MailKind::Gift);
    EXPECT_EQ(core::EnumFromName<MailPanel::Order>("Oldest"), MailPanel::Order::Oldest);
    MailPanel::Order order = MailPanel::Order::Oldest;
    EXPECT_EQ(TypeOf<MailPanel::Order>().ReadInteger(&order), -7);
}

// Text that does not fit leaves the old value as it was: 256 is too much for a std::uint8_t, which
// stays 7, and 4000000000 too much for an int. Spaces and wrong case are refused as well, but an
// empty text is a proper value for a string.
TEST(Type, TextsBecomeValuesOrChangeNothing) {
    struct Case {
        Any value;
        const char* text;
        const char* after;
    };
    const Case cases[] = {
        {1, "42", "42"},
        {1, "-0x", "1"},
        {1, "4000000000", "1"},
        {1, "4 ", "1"},
        {true, "false", "False"},
        {true, "no", "True"},
        {1.5f, "0.25", "0.25"},
        {std::string("a"), "", ""},
        {MailKind::Mail, "Gift", "Gift"},
        {MailKind::Mail, "gift", "Mail"},
        {std::uint8_t{7}, "256", "7"},
    };
    for (const Case& each : cases) {
        // The type held by the Any decides how the text is read. The copy is needed because the
        // cases are constant.
        Any value = each.value;
        value.GetType()->FromText(value.Data(), each.text);
        EXPECT_EQ(value.ToText(), each.after) << each.text;
    }
}

TEST(Type, TextsAreEqualByTheirCharacters) {
    // Separate vectors with separate strings, so comparing addresses or raw memory in place of
    // characters would not do.
    const std::vector<std::string> names{"Ann"}, same{"Ann"}, other{"Bo"};
    const core::Type& type = core::TypeOf<std::vector<std::string>>();
    EXPECT_TRUE(type.Equals(&names, &same));
    EXPECT_FALSE(type.Equals(&names, &other));
}

TEST(Any, HoldsValuesOfEverySize) {
    struct Large {
        std::string texts[4];
    };
    Any text(std::string(100, 'x')), large(Large{{"a", "b", "c", "d"}});
    Any copy = text;
    // Moving leaves the source empty, which is checked below, while copying text must leave both
    // with their own value.
    const Any moved = std::move(large);
    EXPECT_EQ(copy.As<std::string>()->size(), 100u);
    EXPECT_EQ(copy.As<int>(), nullptr);
    EXPECT_EQ(moved.As<Large>()->texts[3], "d");
    EXPECT_FALSE(large);
    // Assignment has to replace the string held so far with a value of quite another type.
    copy = moved;
    EXPECT_EQ(copy.As<Large>()->texts[0], "a");
    EXPECT_EQ(Any("text").Get<std::string>(), "text");
    // Asked for a type it does not hold, Get returns the given fallback.
    EXPECT_EQ(Any("text").Get(7), 7);
    MailPanel panel;
    // The core::Object does not lie at the start of a MailPanel, so the held pointer must be
    // adjusted to it. A value that is no object, like 5, gives null.
    EXPECT_EQ(Any(&panel).Object(), static_cast<core::Object*>(&panel));
    EXPECT_EQ(Any(Ref<Panel>(panel)).Object(), static_cast<core::Object*>(&panel));
    EXPECT_EQ(Any(5).Object(), nullptr);
}

}  // namespace TypeTest
