#include "net/Questions.h"

#include <algorithm>

#include "core/Utf.h"
#include "net/NetProtocolManager.h"

namespace {

constexpr std::ptrdiff_t kMostGivenUp = 100;
constexpr int kLongestWait = 5;  // 32 times as long as the first

std::string ValueText(const core::Json& value) {
    return value.GetKind() == core::Json::Kind::Bool ? std::to_string(value.ToBool()) : core::ToLower(value.ToText());
}

// Most replies repeat members of their question. It is no proof: the end of a chapter is answered with the next one.
bool Contradicts(const core::Json& answer, const core::Json& question) {
    return std::ranges::any_of(question.Members(), [&](const core::Json::Member& asked) {
        const core::Json& repeated = answer[asked.key];
        return !repeated.IsNull() && ValueText(repeated) != ValueText(asked.value);
    });
}

// Of Ask, with the same handler.
bool IsSame(const Question& asked, const Question& question) {
    return asked.isOpen && !asked.isOnce && !question.isOnce && asked.then == question.then && asked.IsLike(question);
}

void End(Question& question) {
    question.isOpen = false;
    question.outstanding.reset();
}

}  // namespace

std::chrono::duration<double> Question::Patience() const {
    return Questions::patience * (1 << std::min(repeats, kLongestWait));
}

QuestionRef Questions::Add(Question question) {
    question.isRepeated =
        std::ranges::any_of(row, [&](const Ref& each) { return each->isLost && each->IsLike(question); });
    const auto asked = std::ranges::find_if(row, [&](const Ref& each) { return IsSame(*each, question); });
    if (asked == row.end()) return row.emplace_back(std::make_shared<Question>(std::move(question)));
    const Ref same = *asked;
    question.isRepeated |= same->isRepeated || same->isSent;
    if (same->CanBeAnswered()) {
        *asked = std::make_shared<Question>(*same);  // two answers may come, and this is the place of the first
        (*asked)->isLost = true;
        End(**asked);
    } else {
        row.erase(asked);
    }
    *same = std::move(question);
    return row.emplace_back(same);
}

// Between two equal questions the reader may have changed their mind, and the last word counts.
QuestionRef Questions::FindOnItsWay(const Question& question) const {
    const auto isOfMessage = [&](const Ref& each) { return each->mid == question.mid; };
    const auto last = std::find_if(row.rbegin(), row.rend(), isOfMessage);
    if (last == row.rend() || !IsSame(**last, question)) return nullptr;
    // Who asks again after a while has waited long enough.
    const bool isLate = (*last)->isPassed || question.time - (*last)->time > std::min(patience, kAttention);
    return (*last)->isOut && !isLate ? *last : nullptr;
}

bool Questions::IsAsked(int mid, const core::Json& body) const {
    return std::ranges::any_of(
        row, [&](const Ref& each) { return each->isOpen && !each->isOnce && each->mid == mid && each->body == body; });
}

void Questions::Answer(NetProtocol& reply) {
    constexpr int kAnother = 4;
    const auto doubt = [&](const Ref& each) {
        if (!each->CanBeAnswered() || std::to_string(each->mid) != reply.mId) return kAnother;
        return (Contradicts(reply.data, each->body) ? 2 : 0) + (each->isPassed ? 1 : 0);
    };
    const auto found = std::ranges::min_element(row, {}, doubt);
    reply.isNews = true;
    if (found == row.end() || doubt(*found) == kAnother) return;

    std::for_each(row.begin(), found, [](const Ref& each) { each->isPassed = true; });
    Ref question = *found;
    const auto rest = row.erase(found);
    const auto isNext = [&](const Ref& each) {  // past equal ones that were given up, too
        return each->mid == question->mid && (each->isOpen || !each->IsLike(*question));
    };
    const auto next = std::find_if(rest, row.end(), isNext);
    // Whoever gave it up and asked the same again has waited long enough.
    if (!question->isOpen && next != row.end() && (*next)->isOpen && (*next)->IsLike(*question)) question.swap(*next);
    reply.question = question;
    reply.isNews = !question->isOpen;
    question->isRefused = reply.code != 0;
    End(*question);
    // From now on it is known what became of it.
    for (const Ref& each : row)
        if (!each->isOpen && each->IsLike(*question)) each->isLost = false;
    question->isLost = false;
}

void Questions::OnDisconnected() {
    for (const Ref& each : row) each->isOut = false;
}

std::vector<QuestionRef> Questions::TakeLost() {
    const auto now = std::chrono::steady_clock::now();
    std::vector<QuestionRef> taken;
    std::erase_if(row, [&](const Ref& each) {
        if (!each->isOpen) return !each->isLost && !each->isOut;
        const bool isAwaited = each->isOnce && !each->isTold;
        if (!isAwaited && now - each->time > kAttention) each->outstanding.reset();
        if (!each->isOnce || (each->isOut && (each->isTold || now - each->time < each->Patience()))) return false;
        End(*each);
        each->isLost = each->isSent;
        if (isAwaited) taken.push_back(each);
        return each->isTold || !each->isLost;
    });
    for (auto many = std::ranges::count(row, false, &Question::isOpen) - kMostGivenUp; many > 0; --many)
        row.erase(std::ranges::find(row, false, &Question::isOpen));
    return taken;
}

std::vector<QuestionRef> Questions::TakeWaiting(const std::string& reader) {
    std::vector<QuestionRef> waiting;
    std::erase_if(row, [&](const Ref& each) {
        if (!each->reader.empty() && each->reader != reader) {  // it is empty before a device's first login
            if (!each->isOnce) End(*each);
            each->isOut = false;  // TakeLost tells whoever waits
            return !each->isOpen;
        }
        if (!each->isOpen || each->CanBeAnswered() || (each->isOnce && !each->isOut)) return false;
        each->isRepeated |= each->isSent;
        each->isSent = each->isOut = true;
        each->isPassed = false;
        if (!each->isOnce) each->time = std::chrono::steady_clock::now();
        each->outstanding.emplace();
        waiting.push_back(each);
        return false;
    });
    return waiting;
}

bool Questions::Empty() const { return std::ranges::none_of(row, &Question::isOpen); }
