/*
 * Converts between a chapter's text form and its two numbers, and copies one chapter's values into
 * another object in place.
 */
#include "story/player/ChapterNum.h"

#include <tuple>

#include "core/Numbers.h"

bool ChapterNum::Parse(const std::string& text) {
    version = "1";
    const std::size_t dash = text.find('-');
    const std::string rest = dash == text.npos ? "0" : text.substr(dash + 1);
    const std::optional<int> index = core::TryParseInteger<int>(text.substr(0, dash));
    // Text after a second dash is ignored: "3-2-5" gives 3 and 2, and a plain "3" gives 3 and 0.
    const std::optional<int> subIndex = core::TryParseInteger<int>(rest.substr(0, rest.find('-')));
    const bool good = index && subIndex;
    // One bad part voids both, so "3-x" leaves -1 and -1.
    SetChapterIndex(good ? *index : -1, good ? *subIndex : -1);
    return good;
}

void ChapterNum::SetChapterIndex(int index, int subIndex) {
    chapterIndex = index;
    chapterSubIndex = subIndex;
}

std::string ChapterNum::GetChapterCombineId() const {
    const std::string main = std::to_string(chapterIndex);
    // Sub-index 0 means no suffix: 3 and 0 give "3", 3 and 2 give "3-2".
    return chapterSubIndex == 0 || chapterSubIndex == -1 ? main : main + "-" + std::to_string(chapterSubIndex);
}

ChapterNum& ChapterNum::operator=(const ChapterNum& other) {
    const auto values = [](auto& of) {
        return std::tie(of.chapterId, of.chapterIndex, of.chapterSubIndex, of.version, of.time, of.downloadLine);
    };
    // The tuples hold references, so this assigns member by member.
    values(*this) = values(other);
    return *this;
}

CLASS_MEMBERS(ChapterNum, core::Object, chapterId, chapterIndex, chapterSubIndex, version, time, downloadLine, Parse,
              SetChapterIndex, GetChapterCombineId, Dispose)
