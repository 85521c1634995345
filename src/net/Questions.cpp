#include "net/Questions.h"

#include <algorithm>

#include "core/Utf.h"
#include "net/NetProtocolManager.h"

namespace {

constexpr std::size_t kMostLost = 100;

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

}  // namespace

QuestionRef Questions::Add(Question question) {
    const auto isLike = [&](const Ref& each) { return each->IsLike(question); };
    const auto isSame = [&](const Ref& each) { return !each->isOnce && each->then == question.then && isLike(each); };
    question.isRepeated = std::ranges::any_of(lost, isLike);
    const auto asked = question.isOnce ? open.end() : std::ranges::find_if(open, isSame);
    if (asked == open.end()) return open.emplace_back(std::make_shared<Question>(std::move(question)));
    question.isRepeated = (*asked)->isRepeated || !(*asked)->isOut;
    **asked = std::move(question);
    std::rotate(asked, asked + 1, open.end());
    return open.back();
}

bool Questions::IsAsked(int mid, const core::Json& body) const {
    return std::ranges::any_of(
        open, [&](const Ref& each) { return !each->isOnce && each->mid == mid && each->body == body; });
}

void Questions::Answer(NetProtocol& reply) {
    const auto isOf = [&](const Ref& each) { return std::to_string(each->mid) == reply.mId; };
    const auto fits = [&](const Ref& each) { return isOf(each) && !Contradicts(reply.data, each->body); };
    auto found = std::ranges::find_if(open, fits);
    if (found == open.end()) {
        const auto isLate = [&](const Ref& each) { return each->isOut && fits(each); };
        if (const auto late = std::ranges::find_if(lost, isLate); late != lost.end()) {
            reply.question = *late;
            reply.isNews = true;
            lost.erase(late);
            return;
        }
        found = std::ranges::find_if(open, isOf);
    }
    reply.isNews = found == open.end();
    if (reply.isNews) return;
    const Ref question = *found;
    question->isRefused = reply.code != 0;
    reply.question = question;
    open.erase(found);
    End(question);
    std::erase_if(lost, [&](const Ref& each) { return each->IsLike(*question); });
}

void Questions::End(const Ref& question) {
    question->isOpen = false;
    question->outstanding.reset();
}

void Questions::OnDisconnected() {
    for (const auto* questions : {&open, &lost})
        for (const Ref& each : *questions) each->isOut = false;
}

std::vector<QuestionRef> Questions::TakeLost() {
    const auto now = std::chrono::steady_clock::now();
    std::vector<QuestionRef> taken;
    std::erase_if(open, [&](const Ref& each) {
        const bool isAwaited = each->isOnce && !each->isTold;
        if (!isAwaited && now - each->time > kAttention) each->outstanding.reset();
        if (!each->isOnce || (each->isOut && (each->isTold || now - each->time < patience))) return false;
        End(each);
        each->isLost = each->isSent;
        if (each->isTold) return true;
        if (each->isLost) lost.push_back(each);
        taken.push_back(each);
        return true;
    });
    if (lost.size() > kMostLost) lost.erase(lost.begin(), lost.end() - kMostLost);
    return taken;
}

std::vector<QuestionRef> Questions::TakeUnanswered(const std::string& reader) {
    std::erase_if(lost, [&](const Ref& each) { return each->reader != reader; });
    std::vector<QuestionRef> unanswered;
    std::erase_if(open, [&](const Ref& each) {
        if (each->isOnce) return false;
        if (each->reader == reader) {
            each->isRepeated |= each->isSent;
            each->isSent = each->isOut = true;
            each->time = std::chrono::steady_clock::now();
            each->outstanding.emplace();
            unanswered.push_back(each);
            return false;
        }
        End(each);
        return true;
    });
    return unanswered;
}
