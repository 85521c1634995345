#include "net/Questions.h"

#include <algorithm>

#include "core/Utf.h"
#include "net/NetProtocolManager.h"

namespace {

using Way = Question::Way;
using Outcome = Question::Outcome;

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
    return asked.IsOpen() && asked.way == Way::Ask && question.way == Way::Ask && asked.then == question.then &&
           asked.IsLike(question);
}

void End(Question& question, Outcome outcome) {
    question.outcome = outcome;
    question.outstanding.reset();
}

void GiveUp(Question& question) { End(question, question.isSent ? Outcome::Lost : Outcome::Unsent); }

}  // namespace

std::chrono::duration<double> Question::Patience() const {
    return Questions::patience * (1 << std::min(repeats, kLongestWait));
}

QuestionRef Questions::Add(Question question) {
    question.isRepeated =
        std::ranges::any_of(row, [&](const Ref& each) { return each->IsLost() && each->IsLike(question); });
    const auto asked = std::ranges::find_if(row, [&](const Ref& each) { return IsSame(*each, question); });
    if (asked == row.end()) return row.emplace_back(std::make_shared<Question>(std::move(question)));
    const Ref same = *asked;
    question.isRepeated |= same->isRepeated || same->isSent;
    if (same->CanBeAnswered()) {
        *asked = std::make_shared<Question>(*same);  // two answers may come, and this is the place of the first
        GiveUp(**asked);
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
    return std::ranges::any_of(row, [&](const Ref& each) {
        return each->IsOpen() && each->way == Way::Ask && each->mid == mid && each->body == body;
    });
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
        return each->mid == question->mid && (each->IsOpen() || !each->IsLike(*question));
    };
    const auto next = std::find_if(rest, row.end(), isNext);
    // Whoever gave it up and asked the same again has waited long enough.
    if (!question->IsOpen() && next != row.end() && (*next)->IsOpen() && (*next)->IsLike(*question))
        question.swap(*next);
    reply.question = question;
    reply.isNews = !question->IsOpen();
    End(*question, reply.code == 0 ? Outcome::Accepted : Outcome::Refused);
    // From now on it is known what became of it.
    for (const Ref& each : row)
        if (each->IsLost() && each->IsLike(*question)) each->outcome = question->outcome;
}

void Questions::OnDisconnected() {
    for (const Ref& each : row) each->isOut = false;
}

std::vector<QuestionRef> Questions::TakeLost() {
    const auto now = std::chrono::steady_clock::now();
    std::vector<QuestionRef> taken;
    std::erase_if(row, [&](const Ref& each) {
        if (!each->IsOpen()) return !each->IsLost() && !each->isOut;
        const bool isAwaited = each->way == Way::AskOnce;
        if (!isAwaited && now - each->time > kAttention) each->outstanding.reset();
        const bool isLate = isAwaited && now - each->time >= each->Patience();
        // Ask waits for the next connection, and the others end with theirs.
        if (each->way == Way::Ask || (each->isOut && !isLate)) return false;
        GiveUp(*each);
        if (isAwaited) taken.push_back(each);
        return !isAwaited || !each->IsLost();
    });
    for (auto many = std::ranges::count(row, false, &Question::IsOpen) - kMostGivenUp; many > 0; --many)
        row.erase(std::ranges::find(row, false, &Question::IsOpen));
    return taken;
}

std::vector<QuestionRef> Questions::TakeWaiting(const std::string& reader) {
    std::vector<QuestionRef> waiting;
    std::erase_if(row, [&](const Ref& each) {
        if (!each->reader.empty() && each->reader != reader) {  // it is empty before a device's first login
            if (each->way == Way::Ask) GiveUp(*each);
            each->isOut = false;  // TakeLost tells whoever waits
            return !each->IsOpen();
        }
        if (!each->IsOpen() || each->CanBeAnswered() || (each->way != Way::Ask && !each->isOut)) return false;
        each->isRepeated |= each->isSent;
        each->isSent = each->isOut = true;
        each->isPassed = false;
        if (each->way == Way::Ask) each->time = std::chrono::steady_clock::now();
        each->outstanding.emplace();
        waiting.push_back(each);
        return false;
    });
    return waiting;
}

bool Questions::Empty() const { return std::ranges::none_of(row, &Question::IsOpen); }
