/*
 * Keeps the list of opened books in memory and stores it as one JSON text in the engine's
 * settings. Load replaces the list with what is stored, so it has to come before the first
 * AddOrReplace, which would otherwise store a list without the older books. AddOrReplace and Clear
 * write the whole list back through Save.
 */
#include "services/books/records/LocalBookLogic.h"

#include <algorithm>

#include "core/Log.h"
#include "engine/Engine.h"

using core::Json;

void LocalBookLogic::Load() {
    infomation.clear();
    const std::string text = engine::Engine::Get().settings.GetText(Key);
    if (text.empty()) return;
    try {
        // The parsed document is held by the loop itself, because `each` refers into it.
        for (const Json stored = Json::Parse(text); const Json& each : stored.Items()) {
            BookSimpleInformation& entry = *infomation.emplace_back(std::make_shared<BookSimpleInformation>());
            entry.ID = each.GetText("ID");
            entry.name = each.GetText("name");
            entry.icon = each.GetText("icon");
            entry.time = each.GetLong("time");
        }
    } catch (const core::JsonError& error) {
        core::Log::Warning("The list of opened books cannot be read and begins anew: {}", error.what());
    }
}

void LocalBookLogic::Save() const {
    Json stored = Json::Array();
    for (const BookSimpleRef& each : infomation)
        if (each)
            stored.Add(
                Json::Object({{"ID", each->ID}, {"name", each->name}, {"icon", each->icon}, {"time", each->time}}));
    engine::Engine::Get().settings.SetText(Key, stored.ToJson());
}

void LocalBookLogic::Clear() {
    infomation.clear();
    Save();
}

void LocalBookLogic::AddOrReplace(const BookRef& book, std::int64_t time) {
    if (!book) return;
    BookSimpleRef entry = Get(book->ID);
    // A new book goes to the end; one that is known keeps its place, and whoever holds its record
    // sees the new values.
    if (!entry) entry = infomation.emplace_back(std::make_shared<BookSimpleInformation>());
    entry->ID = book->ID;
    entry->name = book->name;
    entry->icon = book->icon;
    entry->time = time;
    Save();
}

BookSimpleRef LocalBookLogic::Get(const std::string& ID) const {
    const auto found =
        std::ranges::find_if(infomation, [&](const BookSimpleRef& each) { return each && each->ID == ID; });
    // Null when the book was never opened here.
    return found == infomation.end() ? nullptr : *found;
}

CLASS_MEMBERS(BookSimpleInformation, core::Object, ID, name, icon, time)
CLASS_MEMBERS(LocalBookLogic, core::Object, Key, infomation, Load, Save, Clear, AddOrReplace, Get)
