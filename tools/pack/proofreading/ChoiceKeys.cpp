/*
 * Matches the options and outfits of two texts of a chapter by what readers see, to find the paid
 * ones whose keys have changed. Both texts become a multimap from the shown words to the key.
 * Choices that kept their key drop out first, then the rest are paired by their words, each old
 * key at most once.
 */
#include "ChoiceKeys.h"

#include <algorithm>

namespace pack {

using core::Json;

namespace {

struct Choice {
    std::string key;
    bool isPaid;
};
using Choices = std::multimap<std::string, Choice>;  // by what readers see

Choices ChoicesIn(const Json& chapter) {
    Choices found;
    const auto add = [&found](const std::string& shown, const std::string& key, const std::string& price) {
        found.emplace(shown, Choice{key, !price.empty() && price != "0"});
    };
    for (const Json& node : chapter["content"].Items()) {
        const std::string key = node.GetText("k");
        if (const Json& option = node["bo"]; option.IsObject())
            add(option.GetText("m") + option.GetText("inagepath"), key, option.GetText("p"));
        const Json& given = node["cmd"]["p"];
        for (const Json& outfit : given["dressSelectValue"].Items())
            add(given.GetText("n") + given.GetText("style") + outfit.GetText("n"), key + "/" + outfit.GetText("n"),
                outfit.GetText("cost"));
    }
    return found;
}

}  // namespace

std::map<std::string, std::string> EarlierKeys(const Json& today, const std::string& known) {
    Choices now = ChoicesIn(today), before = ChoicesIn(known.empty() ? Json() : Json::Parse(known));
    // Must come before the pairing below. If "Go" had the keys 1 and 2 and now has 2 and 3, 2
    // drops out on both sides and 3 gets 1; without this, 2 would be paired with 1.
    for (auto each = now.begin(); each != now.end();) {
        const auto [first, last] = before.equal_range(each->first);
        const auto same =
            std::find_if(first, last, [&](const auto& old) { return old.second.key == each->second.key; });
        if (same != last) before.erase(same);
        each = same == last ? std::next(each) : now.erase(each);
    }
    std::map<std::string, std::string> earlier;
    for (const auto& [shown, choice] : now) {
        const auto was = before.lower_bound(shown);
        if (was == before.end() || was->first != shown) continue;
        // One paid side is enough, as the choice may have been free before or be free now.
        if (choice.isPaid || was->second.isPaid) earlier[choice.key] = was->second.key;
        before.erase(was);
    }
    return earlier;
}

}  // namespace pack
