// write_bridge FILE: what the three generators make of the lamp. host.Generated is built with it.

#include "bridge/Lamp.h"
#include "core/Files.h"
#include "script/host/generators/Generators.h"

using namespace Quelba::QuelbaReflect;

// Keeps one field out of the generated class. The string_view makes this a comparison of
// characters, not of addresses.
struct NoSecret : ClassFilter {
    bool CheckField(const GenerateQuelbaClass&, const core::Type&, const core::Member& field) override {
        return field.name != std::string_view("secret");
    }
};

int main(int, char** words) {
    GenerateQuelbaClass members(Hall::Lamp::StaticType());
    members.SetClassFilter(std::make_shared<NoSecret>());
    GenerateQuelbaDelegate delegates;
    // The int is among the delegate types though it is none, and Unlisted is left out.
    for (const core::Type* type : {&core::TypeOf<Hall::Question>(), &core::TypeOf<Hall::Naming>(),
                                   &core::TypeOf<Hall::Counting>(), &core::TypeOf<int>()})
        delegates.AddType(type);
    GenerateQuelbaType globals;
    globals.AddType(&Hall::Lamp::StaticType());
    // The first argument is the path to write to. The delegates are generated twice, in two forms,
    // and the namespaces keep their equal names apart.
    core::Files::Write(words[1], members.Generate() + globals.Generate() + "namespace table {\n" +
                                     delegates.Generate(0) + "}\nnamespace chain {\n" + delegates.Generate(1) + "}\n");
}
