/*
 * Gathers info.json and the scripts of a book, says what a chapter's text still lacks among them,
 * and publishes them as the bundle "book". The constructor reads the folder and falls back on the
 * last bundle for the people; LackOf then judges each text by what was read. Put comes after the
 * jobs of the texts, since these settle the older versions for which ScriptsOfThen keeps scripts.
 */
#include "BookScripts.h"

#include <fmt/core.h>

#include <algorithm>

#include "story/data/StoryWords.h"

namespace pack {

using core::Json;
using Resource::AssetType;
using Resource::BundleWriter;

namespace {

bool IsScript(const fs::path& file) { return EndsIn(file, {".txt", ".script"}); }

bool Loads(const Json& text, const std::string& script) {
    return std::ranges::count(text["info"]["script"].Items(), script, &Json::ToText) > 0;
}

}  // namespace

BookScripts::BookScripts(BookFolder& folder, BookFiles& files, const Json& edition, const std::string& gameCommon)
    : folder(folder), files(files), edition(edition), lastBundle(files.LastBundle("book")) {
    const fs::path file = folder / "info.json";
    const bool isThere = IsThere(file);
    const bool isRead = isThere && folder.Try(file, [&] {
        const std::string text = ReadText(file);
        info = ParseObject(text);
        folder.Note(file, Proofreader::InText(text));
    });
    // TakeLastInfo stands first because it has to run in either case, to fill `info`. A missing
    // file is a lack only if the last edition had people; otherwise `info` stays an empty object.
    if (!isRead) lacksInfo = TakeLastInfo() || isThere;
    if (lacksInfo && !isThere)
        folder.Note(file, {"it is missing, so the people of the last edition stay; if there shall be none, write {} "
                           "into it"});
    // For a file that is there but cannot be read the proofreader gets null, even when `info` now
    // holds the last edition's people.
    proofreader.emplace(folder.path, isThere && !isRead ? Json() : info, gameCommon);
    if (isRead) folder.Note(file, proofreader->InDefinition(info));

    for (const fs::path& each : folder.FilesIn(folder / "scripts", IsScript, "script (.txt)"))
        folder.Try(each, [&] {
            const std::string name = each.stem(), text = ReadText(each);
            folder.Note(each, proofreader->InScript(name, text));
            // This comes last, so a script that fails on the way is not listed: IsRead denies it
            // while HasFile still finds it, and LackOf tells broken from missing by that.
            scripts.push_back({name, AssetType::Text, text});
        });
}

bool BookScripts::TakeLastInfo() {
    const Json last = BookFiles::ParseLast(lastBundle, "info", AssetType::Data);
    if (last["characters"].Count() == 0) return false;
    info = last;
    return true;
}

bool BookScripts::IsRead(const std::string& script) const {
    return std::ranges::count(scripts, script, &BundleWriter::Asset::name) > 0;
}

// What a text has always done without is no reason to wait, nor are scripts that nobody has begun.
std::string BookScripts::LackOf(const Json& text, const Json& last) const {
    if (lacksInfo) return "info.json";
    if (edition.GetInt("readType") == 1) return "";  // it runs no scripts
    const fs::path own = folder / "scripts";
    std::error_code unknown;  // a broken link has hidden some
    const bool hasScripts = !Inside(own).empty() || (IsThere(own) && !fs::is_directory(own, unknown));
    for (const std::string& name : {std::string(kCommonScript), OwnScript(text)}) {
        if (name.empty() || IsRead(name)) continue;
        // This does not ask whether the text loads the script, so a broken common holds back every
        // chapter that runs scripts.
        if (HasFile(own, name)) return fmt::format("the script \"{}\", which cannot be read", name);
        const bool wasOut = lastBundle && lastBundle->Find(name, AssetType::Text);
        // A missing script counts if readers had it, or if the folder has scripts and this text is
        // the first to load it. When the last text loaded it, too, and it was never out, nothing
        // waits.
        if (Loads(text, name) && (wasOut || (hasScripts && !Loads(last, name))))
            return fmt::format("the script \"{}\", which is missing: write it, or take its name out of \"script\"",
                               name);
    }
    return "";
}

void BookScripts::Put(const BookTexts& texts, const Wanted& wanted, const std::vector<std::string>& backgrounds) {
    if (!info.Find("scenes"))  // the art preview shows what is there
        for (const std::string& each : backgrounds) info.At("scenes").Add(Json::Object({{"name", each}}));
    BookFiles::Assets assets{{"info", AssetType::Data, info.ToJson()}};
    // While common cannot be read, the others stay, too: they may call what is new in it.
    if (IsRead(kCommonScript) || !HasFile(folder / "scripts", kCommonScript))
        assets.insert(assets.end(), scripts.begin(), scripts.end());
    // Holds for scripts whose file is there but was not taken above, and for those still named
    // somewhere. It runs before ScriptsOfThen, which compares with all that is published today.
    files.AddFromLast("book", assets, [&](const std::string& name) {
        return HasFile(folder / "scripts", name) || wanted.IsNamedEver(name);
    });
    TellMissing(texts.All(), assets);
    std::ranges::move(ScriptsOfThen(texts, assets), std::back_inserter(assets));
    files.PutPreview("book", files.PutBundle("book", std::move(assets)));
}

void BookScripts::TellMissing(const Chapters& chapters, const BookFiles::Assets& published) {
    std::string told;
    for (const auto& [script, chapter] : proofreader->Scripts()) {
        const auto isOther = [&file = chapter](const Chapter& each) { return each.IsWithdrawn() || each.file != file; };
        // `told` remembers one script only, so a single note for each relies on equal ones
        // standing side by side. It is set after the checks, so a withdrawn chapter does not
        // silence a later one.
        if (script == told || HasFile(folder / "scripts", script) || std::ranges::all_of(chapters, isOther)) continue;
        told = script;
        const bool isKept = std::ranges::count(published, script, &BundleWriter::Asset::name) > 0;
        folder.Note(folder / "scripts", {fmt::format("{}.txt is missing, and chapters/{}.json loads it{}", script,
                                                     chapter, isKept ? "; readers keep what was published last" : "")});
    }
}

// For each older text, common and its own script as they were then, where today's differ.
BookFiles::Assets BookScripts::ScriptsOfThen(const BookTexts& texts, const BookFiles::Assets& published) const {
    BookFiles::Assets kept;
    for (const auto& [version, ownScript] : texts.OlderVersions())
        for (const std::string& name : {std::string(kCommonScript), ownScript}) {
            const std::string nameOfThen = name + kOfText + version;
            // The copy under the older version's name goes first, as the plain name may have
            // changed since. If the last bundle has only a plain script A and today's is B, A is
            // kept under that name; if today's is A again, no copy is needed.
            std::string text = BookFiles::ReadLast(lastBundle, nameOfThen, AssetType::Text);
            if (text.empty())
                text = BookFiles::ReadLast(lastBundle, name, AssetType::Text);  // until now it was today's
            const auto isSame = [&](const auto& each) { return each.name == name && each.bytes == text; };
            if (!text.empty() && std::ranges::none_of(published, isSame))
                kept.push_back({nameOfThen, AssetType::Text, text});
        }
    return kept;
}

}  // namespace pack
