// The art in memory follows the line that is being read. The chapter's download map tells who is needed at which line.

#include <algorithm>
#include <limits>

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "story/data/ZelConfig.h"
#include "story/data/book/BookInfoObject.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/CharacterABExt.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/stage/StageMain.h"
#include "story/stage/StageMono.h"
#include "story/stage/characters/OviCharacter.h"

namespace {

// Checked only where a new line begins, so it can be exceeded.
constexpr std::size_t kBundlesOpenedAhead = 6;
constexpr int kLinesKeptBehind = 20, kLinesKeptAhead = 130;
constexpr int kLinesBetweenLoads = 30;

// One bundle together with the line at which the story needs it; a character may have many of
// these.
struct Appearance {
    int line;
    DownloadDataRef bundle;
};

// Those after line `after` up to `until`, in the map's order.
std::vector<Appearance> AppearancesBetween(long long after, long long until) {
    std::vector<Appearance> found;
    for (const auto& [line, items] : ZelGameDownLogic::downloadKeyNameMap) {
        if (line <= after || line > until || !items) continue;
        for (const DownloadDataRef& each : items->downloadDataList)
            if (each && each->type == DownLoadType::character) found.push_back({line, each});
    }
    return found;
}

// Counts the answers to a number of loads, some of which come while the others are still being started.
struct PreloadTally {
    // Fixed before the first load starts, so an answer that comes at once cannot end the count too
    // early.
    std::size_t total;
    float from;  // the session's progress, which rises by 0.05
    std::function<bool()> wanted;
    core::Delegate<void()> done;
    std::size_t answered = 0;

    void Answer() {
        // Once `wanted` turns false, answers are no longer counted and `done` is never called.
        if (!wanted()) return;
        if (++answered == total) return done();
        // From 0.94 with 4 loads, the second answer gives 0.94 + 0.05 * 2 / 4 = 0.965. The last
        // one calls `done` instead of setting the progress.
        GameLogic::process = from + 0.05f * static_cast<float>(answered) / static_cast<float>(total);
    }
};

}  // namespace

void ZelGameCharacterLogic::PreLoadABFile(Action done) {
    const ZelJDNodeRef node = ZelDataManager::GetJNodeByKey(GameLogic::currentKey);
    if (!node) return done();
    std::vector<DownloadDataRef> bundles;
    int lastLine = node->line;
    for (const auto& [line, bundle] : AppearancesBetween(node->line - 1LL, std::numeric_limits<int>::max())) {
        if (line != std::exchange(lastLine, line) && bundles.size() >= kBundlesOpenedAhead) break;
        const auto same = [key = bundle->GetKey()](const DownloadDataRef& each) { return each->GetKey() == key; };
        // Bundles that still have to be downloaded are left out and do not use up the limit.
        if (std::ranges::none_of(bundles, same) && !DownloadDataExt::IsNeedDown(*bundle)) bundles.push_back(bundle);
    }
    if (bundles.empty()) return done();

    // Remembers `exits` as it is now; if it changes before the loads are finished, their answers
    // no longer count.
    const auto tally = std::make_shared<PreloadTally>(
        PreloadTally{bundles.size(), 0.94f, [before = exits] { return exits == before; },
                     [done, count = bundles.size()] {
                         core::Log::Info("加载角色AB 索引完成~~~~~~ 加载数量: {}", count);
                         done();
                     }});
    for (const DownloadDataRef& each : bundles) {
        // Mode 0, since the opening is started below, where its answer can be counted.
        const CharacterArtRef record = LoadArt(each->name, 0);
        if (!record) {
            // A bundle without a record must be answered for as well, or the count would never
            // reach the total and the story would wait for ever.
            tally->Answer();
            continue;
        }
        const auto opened = [tally, art = core::Ref(*record)](CharacterAB* bundle) {
            // Bound before the answer, because the last answer calls `done` at once and what
            // follows may need the definition.
            if (art && bundle && bundle->isMainAB) art->BindingArtDef();
            tally->Answer();
        };
        // A failure counts as an answer too, among them the one for a bundle that is open already.
        record->SyncLoadABFileByName(each->BundleName(), opened, [tally] { tally->Answer(); });
    }
}

// What those who appear from this line on will wear, as far as it is on the device; its bundles are opened.
std::vector<std::pair<CharacterArtRef, std::string>> ZelGameCharacterLogic::LayersAhead(int line) {
    std::vector<CharacterArtRef> records;
    for (const auto& [at, bundle] : AppearancesBetween(line - 1LL, static_cast<long long>(line) + MaxCacheLine)) {
        CharacterArtRef record = Extensions::GetValue(characterDict, bundle->name);
        // A record without a definition cannot name its layers. It is loaded at once when its file
        // is on the device, and otherwise its character is left out this time.
        if (!record || !record->artDef) {
            const bool here = !DownloadDataExt::IsNeedDown(DownloadData(DownLoadType::character, bundle->name));
            record = here ? LoadArt(bundle->name, 1) : nullptr;
        }
        if (!record) continue;
        if (std::ranges::find(records, record) == records.end()) records.push_back(record);
        // Notes the looks of each line in the record. The layers are listed in a second pass,
        // after all lines have been seen, so a character who appears often is listed once.
        if (const ZelJDNodeRef node = ZelDataManager::GetJNodeByLine(at)) SetCharacterExtDownRes(*node, *record);
    }
    std::vector<std::pair<CharacterArtRef, std::string>> layers;
    for (const CharacterArtRef& record : records) {
        for (const std::string& sprite : record->GetPreLoadList()) {
            const CharacterABRef bundle = record->GetResUseCharacterAB(sprite);
            // SyncLoadABRes wants an open bundle. One that is not downloaded stays closed, yet its
            // layers are listed, and their loads have to be answered like the others.
            if (bundle && !bundle->ab &&
                !DownloadDataExt::IsNeedDown(DownloadData(DownLoadType::character, bundle->name)))
                bundle->OpenNow();
            layers.emplace_back(record, sprite);
        }
    }
    // Set even when no layers were found, so that Run does not search again at the next line.
    loadedAheadAt = line;
    return layers;
}

void ZelGameCharacterLogic::PreLoadCharacterMemRes(Action done) {
    const ZelJDNodeRef node = ZelDataManager::GetJNodeByKey(GameLogic::currentKey);
    if (!node) return done();
    const auto layers = LayersAhead(node->line);
    if (layers.empty()) return done();
    // Loaded and failed layers count alike, so a missing picture does not hold up the start. With
    // 5 layers the first answer moves the progress from 0.95 to 0.96.
    const auto tally = std::make_shared<PreloadTally>(
        PreloadTally{layers.size(), 0.95f, [before = exits] { return exits == before; }, done});
    for (const auto& [record, sprite] : layers)
        record->SyncLoadABRes(
            sprite, [tally](engine::SpriteRef) { tally->Answer(); }, [tally] { tally->Answer(); });
}

// Keeps the workers ahead of the reader, so that nobody is decoded at the moment at which they begin to speak.
void ZelGameCharacterLogic::Run(ZelJDNode& node) {
    if (GameLogic::onlyTextRead) return;
    // Counted before the distance check, because AutoCheckRelease needs the number of lines
    // played, not of loads.
    ++s_Count;
    if (loadedAheadAt && std::abs(static_cast<long long>(node.line) - *loadedAheadAt) < kLinesBetweenLoads) return;
    DecodeAhead(node.line);
}

void ZelGameCharacterLogic::DecodeAhead(int line) {
    // Nobody waits for the answers. Each sprite is kept by its record, where LoadSprite finds it
    // when the character appears.
    for (const auto& [record, sprite] : LayersAhead(line)) record->SyncLoadABRes(sprite, {}, {});
}

void ZelGameCharacterLogic::SetCharacterExtDownRes(ZelJDNode& node, CharacterABExt& record) {
    // Works on a copy, so looking ahead does not change what the character wears now. The line's
    // own change goes over the stored look, and the defaults are applied last. A character without
    // a stored look adds nothing.
    const auto add = [&record](const std::string& name, const std::function<void(ZelCharacter&)>& change = {}) {
        const ZelCharacterRef stored = GetZelCharacter(name);
        if (!stored) return;
        ZelCharacter look;
        look.CopyNotNull(*stored);
        if (change) change(look);
        SetCharacterDefault(look);
        record.AddCharacterResLoad(look);
    };
    if (node.type() == ZelType::CharactorDialog || node.type() == ZelType::Branch) {
        // Must come before `character()` is asked, as the node's content is read here.
        node.ParseJson();
        if (const ZelCharacterRef spoken = node.character())
            add(spoken->Name(), [&](ZelCharacter& look) { look.CopyNotNull(*spoken); });
    }
    if (node.type() != ZelType::Command) return;
    const ZelCommand& command = *node.cmd();
    if (command.cmd() == ZelConfig::character_part_set) {
        add(command.GetText("n"), [&](ZelCharacter& look) {
            look.SetPartValue(core::ToLower(command.GetText("part")), command.GetText("value"));
        });
    } else if (const auto* const phone = core::As<ZelPhoneStage>(node.ownStage().get())) {
        add(phone->selfCharacterName);
        add(phone->targetCharacterName);
    }
}

// --- Giving back

void ZelGameCharacterLogic::AutoCheckRelease() {
    if (s_Count < MaxCacheLine) return;
    // Subtracts instead of setting to zero, so lines beyond the limit count towards the next
    // round.
    s_Count -= MaxCacheLine;
    ReleaseUnUseMemRes();
}

void ZelGameCharacterLogic::ReleaseUnUseMemRes() {
    StageMain* const stage = ZelGameJLogic::stageMono ? ZelGameJLogic::stageMono->main.Get() : nullptr;
    // Without an active stage it cannot be told who is being shown, so nothing is released.
    if (!stage || !stage->ActiveAndEnabled()) return;
    std::set<std::string> needed;
    if (const ZelJDNodeRef node = ZelDataManager::GetJNodeByKey(GameLogic::currentKey)) {
        const long long line = node->line;
        for (const Appearance& each : AppearancesBetween(line - kLinesKeptBehind, line + kLinesKeptAhead))
            needed.insert(each.bundle->name);
    }
    for (const std::string& name : stage->GetCharacterListName()) {
        const CharacterDefRef definition = DefinitionOf(name);
        const OviCharacter* const character = stage->GetCharacterByName(name);
        if (!definition || definition->path.empty() || needed.contains(definition->path)) continue;
        // Whoever is shown or is the stage's current character stays, however far away their next
        // line is.
        if (character && (character->isShow || stage->currentCharacter == character)) continue;
        stage->RemoveCharacterByName(name);
    }
    // Only decoded layers go; bundles and definitions stay, so a character who returns needs just
    // the decoding. This also meets characters still on stage, whose pictures hold their sprites
    // and let Known find them again.
    for (const auto& [path, record] : characterDict)
        if (record && !needed.contains(path)) record->ReleaseSprite();
}
