// Hot-fixes are published apart from the app. They reach it by names that nothing in the app itself need use, and
// readers keep the ones that they have when the app is renewed. names.txt has all that they can say:
//
//     UI.UIManager.OpenPanel(2)             a method, and how many arguments it takes
//     MainLogic.initCompleted=              a variable; without the "=" it can only be read
//     EEvent.Book_Refresh_Library           a value of an enumeration
//     UIManager.OpenPanel_Reward { }        a guarded method, whose body a script may replace
//     json.encode                           a global of the language, and what it has
//
// This writes the list anew:
//
//     WRITE_NAMES=1 ./test hotfix

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <regex>
#include <set>
#include <sstream>

#include "core/Files.h"
#include "hotfix/ScriptManager.h"
#include "script/Script.h"
#include "script/host/HostCollection.h"
#include "script/host/TypeManager.h"

namespace {

using core::Member;
using core::Type;
using Quelba::HostCollection;
using Quelba::TypeManager;
using Names = std::multiset<std::string>;  // two methods may differ only in what their arguments are

const std::string file = SOURCE_DIR "/tests/hotfix/names.txt";

Names Without(const Names& names, const Names& others) {
    Names rest;
    std::ranges::set_difference(names, others, std::inserter(rest, rest.end()));
    return rest;
}

std::string Lines(const Names& names) {
    std::string text;
    for (const std::string& each : names) text += each + "\n";
    return text;
}

void AddCalls(Names& names, std::string_view name, const Member& member) {
    for (const Member* each = &member; each; each = each->shorter)
        names.insert(fmt::format("{}({})", name, each->parameters.size()));
}

void Add(Names& names, const Member& member) {
    if (member.what == Member::Method) return AddCalls(names, member.name, member);
    if (member.what != Member::Field && member.what != Member::Property) return;
    names.insert(member.name);
    if (member.CanWrite()) names.insert(member.name + std::string("="));
}

// With those of its bases.
Names MembersOf(const Type* type) {
    Names names;
    for (const Member* each : type ? type->LayoutFields() : std::span<const Member* const>()) Add(names, *each);
    for (const Type* from = type; from; from = from->base)
        for (const auto list : {from->members, Quelba::ExtraMembers(*from)})
            for (const Member& each : list) Add(names, each);
    for (const core::EnumMember& each : type ? type->EnumMembers() : std::span<const core::EnumMember>())
        names.emplace(each.name);
    return names;
}

constexpr const char* collectionMembers[] = {"Add",      "Clear",  "Contains", "ContainsKey", "Count",
                                             "IndexOf",  "Insert", "Keys",     "Length",      "Remove",
                                             "RemoveAt", "Values", "get_Item", "set_Item"};

void AddTypes(Names& names, bool withInherited) {
    std::set<std::string> types = {"TimerCallBack"};  // the app adds it to those of the language
    for (const Type* each : Type::All()) types.emplace(each->fullName);
    for (const Quelba::TypeName& each : Quelba::TypeNames()) types.emplace(each.name);
    for (const std::string& name : types) {
        names.insert(name);
        const Type& type = *TypeManager::LoadType(name);
        for (const char* each : collectionMembers)
            if (HostCollection::Property(type, each) || HostCollection::Method(type, each))
                names.insert(name + "." + each);
        if (TypeManager::NameOf(type) != name) continue;  // it has its members under its first name
        for (const Member* each : type.Constructors()) AddCalls(names, name, *each);
        const Names members = MembersOf(&type);
        for (const std::string& each : withInherited ? members : Without(members, MembersOf(type.base)))
            if (withInherited || !members.contains(each + "=")) names.insert(name + "." + each);
    }
}

void AddGlobals(Names& names) {
    Quelba::ScriptManager::script->LoadLibraryV1();
    std::istringstream found(Quelba::ScriptManager::script
                                 ->LoadString(R"(
        var names = ""
        foreach (var each in pairs(_G)) {
            names += each.key + "\n"
            if (isMap(each.value) || isType(each.value)) {
                foreach (var member in pairs(each.value)) { names += "${each.key}.${member.key}\n" }
            }
        }
        return names)")
                                 .ToUtf8());
    for (std::string line; std::getline(found, line);) names.insert(line);
}

// Only the sources know them; each stands in the file of its class.
void AddGuardedMethods(Names& names) {
    const std::regex guard(R"(\b(?:ScriptCall|Hook|Tell|Run)\("(\w+))");
    std::set<std::string> guarded;
    for (const auto& each : std::filesystem::recursive_directory_iterator(SOURCE_DIR "/src")) {
        if (!each.is_regular_file()) continue;
        std::string text = core::Files::Read(each.path()).value();
        if (text.find("ScriptCall(") == text.npos) continue;
        text = std::regex_replace(text, std::regex("//[^\n]*"), "");
        for (std::sregex_iterator found(text.begin(), text.end(), guard), end; found != end; ++found)
            guarded.insert(each.path().stem().string() + "." + found->str(1) + " { }");
    }
    names.merge(guarded);
}

Names AllNames(bool withInherited) {
    Names names;
    AddTypes(names, withInherited);
    AddGlobals(names);
    AddGuardedMethods(names);
    return names;
}

TEST(Names, ThatPublishedScriptsMayUseAreStillThere) {
    Quelba::ScriptManager scripts;
    scripts.Init();
    const Names now = AllNames(false);
    if (std::getenv("WRITE_NAMES")) core::Files::Write(file, Lines(now));
    Names listed;
    std::istringstream lines(core::Files::Read(file).value());
    for (std::string line; std::getline(lines, line);) listed.insert(line);

    const std::string gone = Lines(Without(listed, AllNames(true))), added = Lines(Without(now, listed));
    if (!gone.empty()) {
        FAIL() << gone
               << "These names are gone. Nothing in the app may need them, but hot-fixes that readers have already may "
                  "use them, and would fail. Keep each name, if only for them. One that no published script can have "
                  "used may go: WRITE_NAMES=1 ./test hotfix";
    }
    if (!added.empty()) {
        FAIL() << added << "These names are new. Until they are listed, nothing tells when they go: WRITE_NAMES=1 "
               << "./test hotfix";
    }
}

}  // namespace
