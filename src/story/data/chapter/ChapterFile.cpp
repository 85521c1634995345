/*
 * Packs a chapter's text for storage and refuses chapters that exceed the limits in ChapterFile.
 * The exchange of the end bytes undoes itself when repeated, so Pack does it after compressing and
 * Unpack before decompressing. CheckSize works on the parsed JSON and throws at the first limit
 * passed; a value equal to its limit still fits.
 */
#include "story/data/chapter/ChapterFile.h"

#include <fmt/core.h>

#include <stdexcept>

using core::Json;

namespace {

void CheckPart(const Json& value, std::string_view name) {
    if (const std::size_t items = value.Items().size(); items > ChapterFile::kMostItems)
        throw std::runtime_error(
            fmt::format("\"{}\" has {} items, and a list may have {}", name, items, ChapterFile::kMostItems));
    if (const std::size_t bytes = value.TextView().size(); bytes > ChapterFile::kLongestText)
        throw std::runtime_error(
            fmt::format("\"{}\" has {} bytes, and a text may have {}", name, bytes, ChapterFile::kLongestText));
    // Elements of a list are reported under the list's name, members under their own key, so the
    // message names the nearest key.
    for (const Json& each : value.Items()) CheckPart(each, name);
    for (const Json::Member& each : value.Members()) CheckPart(each.value, each.key);
}

}  // namespace

std::string ChapterFile::Pack(std::string_view text) {
    if (text.size() > kMostBytes)
        throw std::runtime_error(fmt::format("it has {} bytes, and a chapter may have {}", text.size(), kMostBytes));
    return Exchanged(core::Gzip(text));
}

void ChapterFile::CheckSize(const Json& chapter) {
    const auto nodes = chapter["content"].Items(), units = chapter["download"].Items();
    if (nodes.size() > kMostNodes)
        throw std::runtime_error(fmt::format("it has {} nodes, and a chapter may have {}", nodes.size(), kMostNodes));
    for (const Json& each : nodes) CheckPart(each, "content");
    std::size_t files = 0;
    // Each unit counts as one file besides those in its "down": a unit with three there adds four.
    for (const Json& each : units) files += 1 + each["down"].Items().size();
    if (files > kMostFiles)
        throw std::runtime_error(fmt::format("\"download\" lists {} files, and may list {}", files, kMostFiles));
}
