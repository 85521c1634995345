// Keywords, the list of what is searched most, categories, and the reader's history.

#include <fmt/core.h>

#include <algorithm>

#include "core/Log.h"
#include "core/Utf.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "services/books/BookLogic.h"

using core::Json;

namespace {
// Returns nullopt itself, so a lookup can log the miss and give up in a single return, whatever
// its optional holds.
std::nullopt_t Unknown(const std::string& key) {
    core::Log::Info("The Category is Error, Don't have {}", key);
    return std::nullopt;
}
}  // namespace

// The two lists are replaced independently: one that is not an array leaves its old content in
// place. Listeners of onKeywords are told in either case.
void BookLogic::OnReceive_BookSearchRecommend(NetProtocol& protocol) {
    if (TellIfRefused(protocol)) return;
    if (const Json& ranks = protocol.data["allBookHeat"]; ranks.IsArray()) {
        _searchrank.clear();
        for (const Json& each : ranks.Items()) _searchrank.push_back(std::make_shared<BookRankInformation>(each));
        // Highest number first, and equal numbers keep the server's order: 7, 9, 7 becomes 9, 7, 7
        // with the first 7 still ahead of the second.
        std::ranges::stable_sort(_searchrank, std::greater{}, &BookRankInformation::number);
    }
    if (const Json& keywords = protocol.data["allSearchKeywordBook"]; keywords.IsArray()) {
        _searchkeywords.clear();
        for (const Json& each : keywords.Items()) {
            // The reference is to the Bookcase, not to its place in the vector, so it stays valid
            // when the vector grows.
            Bookcase& keyword = *_searchkeywords.emplace_back(std::make_shared<Bookcase>());
            keyword.name = each.GetText("keyword");
            keyword.order = each.GetInt("weight");
            keyword._books = StoreAll(each["bookList"]);
        }
    }
    onKeywords.Emit();
}

// By their weights; any of them when they weigh nothing.
int BookLogic::DrawKeyword() const {
    // The list must not be empty; searchFirst checks that before it calls. The sum is 64 bits wide
    // so that many int weights cannot overflow it.
    core::Random& random = engine::Engine::Get().random;
    const int count = static_cast<int>(_searchkeywords.size());
    std::int64_t total = 0;
    for (const BookcaseRef& keyword : _searchkeywords) total += keyword->order;
    auto rest = static_cast<std::int64_t>(random.Share() * static_cast<double>(total));
    // Walks along the weights until rest falls below zero. With weights 5, 0, 3 and a share of
    // 0.7, rest starts at 5, is 0 after the first two places and -3 at the third, so place 2 is
    // drawn.
    for (int place = 0; total > 0 && place < count; ++place) {
        const int weight = _searchkeywords[place]->order;
        if ((rest -= weight) < 0 && weight > 0) return place;
    }
    return random.Between(0, count);
}

// The drawn place is remembered in _search, so repeated calls give the same place until a shorter
// list removes it. The clearing has to come first, because the places are used as unchecked
// indexes below.
std::vector<std::string> BookLogic::searchFirst() {
    std::erase_if(_search, [this](int place) { return place >= std::ssize(_searchkeywords); });  // of a longer list
    if (_search.empty() && !_searchkeywords.empty()) _search.push_back(DrawKeyword());
    std::vector<std::string> names;
    for (const int place : _search) names.push_back(_searchkeywords[place]->name);
    return names;
}

// The counterpart of searchFirst: the keywords whose places are not in _search, in list order. It
// draws nothing itself, so while _search is empty it returns them all.
std::vector<std::string> BookLogic::searchParameter() const {
    std::vector<std::string> names;
    for (int place = 0; place < std::ssize(_searchkeywords); ++place)
        if (std::ranges::count(_search, place) == 0) names.push_back(_searchkeywords[place]->name);
    return names;
}

std::optional<BookList> BookLogic::SearchKeyword(const std::string& key) const {
    // The key has to be in lower case already, otherwise nothing matches. Among several matching
    // keywords the first in the list wins.
    const bool isLower = core::ToLower(key) == key;
    for (const BookcaseRef& keyword : _searchkeywords)
        if (isLower && IsSought(SearchForms(keyword->name), SearchWords(key), true)) return keyword->books();
    return Unknown(key);
}

void BookLogic::RequestUploadSearchRecords(const std::string& value) {
    if (!value.empty()) Send(ENetProtocolId::UploadSearchRecords, Json::Object({{"searchContent", value}}));
}

// --- Categories

void BookLogic::OnReceive_BookCategories(NetProtocol& protocol) {
    // Reported before the refusal check, so the loading step gets its code after a failure too.
    NetManager::SendStaticLoadMain(ELoadMainProcess::GetBookCategories, false, fmt::format("code: {}", protocol.code));
    if (TellIfRefused(protocol)) return;
    if (const Json& list = protocol.data["categoryList"]; list.IsArray()) {
        _categories.clear();
        _categoryNames.clear();
        for (const Json& each : list.Items()) {
            const std::string name = each.GetText("catName");
            // The new entry holds a null pointer, which Category reads as known but not fetched
            // yet. A name that comes twice is listed once.
            if (_categories.try_emplace(name).second) _categoryNames.push_back(name);
            bookCategory->Insert(each);
        }
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Category);
}

// An empty result has two meanings, told apart by waiting: false for an unknown key or when no
// request was wanted, true when the books were asked for just now. No note is kept of a request
// under way, so asking again before the answer sends another.
std::optional<BookList> BookLogic::Category(const std::string& key, bool request, bool& waiting) {
    waiting = false;
    const auto found = _categories.find(key);
    if (found == _categories.end()) return Unknown(key);
    if (found->second) return found->second->books();
    waiting = request;
    if (request) RequestCategory(key);
    return std::nullopt;
}

void BookLogic::RequestCategory(const std::string& category) {
    NetProtocolManager::Ask(ENetProtocolId::BookCategoryList, Json::Object({{"catName", category}}));
}

void BookLogic::OnReceive_BookCategoryList(NetProtocol& protocol) {
    if (TellIfRefused(protocol)) return;
    const auto category = std::make_shared<Bookcase>();
    category->name = protocol.data.GetText("catName");
    category->_books = StoreAll(protocol.data["bookList"]);
    // Fills the null entry left by the category list, after which Category answers without a
    // request. A name that was not in that list is stored as well, but does not join
    // _categoryNames.
    _categories[category->name] = category;
    EventManager::SendEvent(EEvent::Book_Refresh_Categories);
}

// --- History

void BookLogic::OnReceive_BookHistory(NetProtocol& protocol) {
    if (protocol.code != 0) return;
    bookRecord->name = "History";
    bookRecord->_list.clear();
    // Books that Get does not find are left out, so the history can be shorter than the server's
    // list.
    for (const Json& each : protocol.data["historyReadBooks"].Items())
        if (BookRef book = Get(GetBookID(each))) bookRecord->_list.push_back(std::move(book));
}
