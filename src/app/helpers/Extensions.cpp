/*
 * Reads values from JSON, splits and shortens texts, and brings pictures into images. The list
 * readers build on ToStringList, which keeps empty parts, and each decides what to drop. Pictures
 * arrive later through callbacks: AnswerFor ties a callback to the latest wish of its image, and
 * LoadPicture picks the source by the url. What arrives for a replaced wish must not reach the
 * image.
 */
#include "app/helpers/Extensions.h"

#include "core/Numbers.h"
#include "core/Utf.h"
#include "engine/anim/Animator.h"
#include "engine/anim/Tween.h"
#include "engine/scene/MathText.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "resource/downloads/CacheSpriteManager.h"
#include "ui/touch/ButtonAnim.h"

using core::Json;
using engine::Color;

// --- JSON

Color Extensions::GetColor(const Json& json, std::string_view key, float alpha) {
    // `alpha` counts only for an empty text; a missing key gives the default colour as it is. The
    // '#' may be left out, so "ff0000" is read as "#ff0000".
    const Json* const value = json.Find(key);
    if (!value) return {};
    std::string text = value->ToText();
    if (text.empty()) return Color{}.WithAlpha(alpha);
    if (text.front() != '#') text.insert(0, 1, '#');
    Color color{0, 0, 0, 0};
    core::TextForm<Color>::From(text, color);
    return color;
}

std::vector<std::string> Extensions::GetStrings(const Json& json, std::string_view key, char separator) {
    std::vector<std::string> parts = ToStringList(json.GetText(key), separator);
    // Here "a,,b," gives a and b, without the empty parts.
    std::erase(parts, "");
    return parts;
}

bool Extensions::GetJsonList(const Json& json, std::string_view key, std::vector<std::string>& list) {
    const Json& value = json[key];
    // Adds to what the list already holds. The result tells whether the value is an array, so an
    // empty one gives true as well.
    for (const Json& each : value.Items()) list.push_back(each.ToText());
    return value.IsArray();
}

std::int64_t Extensions::GetEnum(const core::Type& type, const Json& value) {
    // A text is a member's name, and an unknown one gives 0. A whole number is not the member's
    // value but a place among the values in ascending order, whatever order they are declared in.
    if (value.IsText()) {
        const core::EnumMember* const named = type.EnumMemberNamed(value.TextView());
        return named ? named->value : 0;
    }
    if (value.GetKind() != Json::Kind::Int) return 0;
    std::vector<std::int64_t> values;
    for (const core::EnumMember& each : type.EnumMembers()) values.push_back(each.value);
    std::ranges::sort(values);
    return GetValueByIndex(values, value.ToInt());
}

// --- Texts

std::string Extensions::NumberToString(std::int64_t value, int) {
    // Cuts off and does not round: 1999 gives "1k+" and 999999 gives "999k+". Negative numbers are
    // all below 1000 and stay in full.
    if (value < 1000) return std::to_string(value);
    if (value < 1000000) return std::to_string(value / 1000) + "k+";
    return std::to_string(value / 1000000) + "m+";
}

std::vector<int> Extensions::ToNumberList(std::string_view text) {
    std::vector<int> numbers;
    // Parts that are no number are left out, so later ones move up: "1,x,3" gives 1 and 3.
    for (const std::string& part : ToStringList(text, ','))
        if (const auto number = core::TryParseInteger<int>(part)) numbers.push_back(*number);
    return numbers;
}

std::vector<std::string> Extensions::ToStringList(std::string_view text, char separator) {
    std::vector<std::string> parts;
    while (!text.empty()) {
        const std::size_t end = text.find(separator);
        parts.emplace_back(text.substr(0, end));
        if (end == std::string_view::npos) break;
        text.remove_prefix(end + 1);
        // The loop would end here without the part behind a closing separator: "a," gives "a" and
        // an empty text. An empty text as a whole gives no parts.
        if (text.empty()) parts.emplace_back();
    }
    return parts;
}

// --- The screen

void Extensions::SetTextWithEllipsis(engine::Label& label, const std::string& content) {
    label.SetText(content);
    std::string plain = label.PlainText();
    // Set again as literal text, so that the visible bytes counted below are positions in `plain`.
    label.SetLiteral(plain);
    const float height = label.Transform().Height();
    if (label.MaxLines() <= 0 && height > 0) {
        label.SetWrap(true);
        // Without a line limit the height sets one: 50 with lines of 20 gives 2 lines, and a low
        // label still gets 1.
        label.SetMaxLines(std::max(1, static_cast<int>(height / label.LineHeight())));
    }
    // Has to be known before `plain` is cut, as afterwards it would seem to fit.
    const bool fits = label.Lines().VisibleBytes() >= plain.size();
    plain.resize(std::min<std::size_t>(label.Lines().VisibleBytes(), plain.size()));
    if (core::Utf16Length(plain) <= 2) return label.SetText(content);
    if (fits) return;
    // Gives up to three characters for the three dots: if "abcdef" is visible, "abc..." is shown.
    // Continuation bytes go before their lead byte, so no UTF-8 character is split. The test for
    // empty is needed because three UTF-16 units can be just two characters.
    for (int dots = 3; dots > 0 && !plain.empty(); --dots) {
        while ((plain.back() & 0xc0) == 0x80) plain.pop_back();  // the rest of a character
        plain.pop_back();
    }
    label.SetLiteral(plain + "...");
}

void Extensions::AddButtonAnim(engine::Button& button, ButtonAnimType animType) {
    button.Owner().GetOrAdd<ButtonAnim>().btnAnimType = animType;
}

void Extensions::PlayToggleCheckAnim(engine::Toggle& toggle) {
    if (!toggle.mark) return;
    engine::SceneObject& mark = *toggle.mark;
    // Starts from the normal size even if an earlier animation left the mark enlarged. The mark
    // may be gone when this one ends, so the callback tests it.
    mark.Transform().SetLocalScale({1, 1, 1});
    engine::ScaleTo(mark, {1.3f, 1.3f, 1.3f}, 0.3f, engine::Ease::Out).OnEnd([mark = toggle.mark] {
        if (mark) mark->Transform().SetLocalScale({1, 1, 1});
    });
}

std::shared_ptr<const engine::Clip> Extensions::GetAnimationClipByName(
    const std::vector<std::shared_ptr<const engine::Clip>>& clips, std::string_view name) {
    // A null clip is searched as if its name were empty, so it is never dereferenced.
    const auto found = std::ranges::find(
        clips, name, [](const auto& clip) { return clip ? std::string_view(clip->name) : std::string_view(); });
    return found == clips.end() ? nullptr : *found;
}

namespace {

// Stands beside an image: what it was asked for last. The wish ends with the next one.
class PictureRequest : public engine::Component {
public:
    std::string url;
    std::unique_ptr<core::Handled> wish;
};

// A picture of the content server that cannot be had is answered with none, one of the web is not answered.
using Answer = Resource::CacheSpriteManager::SpriteAction;
void LoadPicture(const std::string& url, const std::string& key, const Answer& answer) {
    // With an empty url there is no answer at all, not even an empty one.
    if (url.empty()) return;
    // "http" counts anywhere in the url, not just at its start.
    if (url.find("http") == std::string::npos)
        Resource::CacheSpriteManager::AsyncLoadSprite(url, key, answer, [answer] { answer(nullptr); });
    else
        Resource::CacheSpriteManager::AsyncSetImage(url, "picture/url/", true, answer);
}

Answer AnswerFor(engine::Image& image, const std::string& url) {
    auto& request = image.Owner().GetOrAdd<PictureRequest>();
    // Asking for the same url again keeps the wish, so a load under way can still deliver. Another
    // url replaces it: after A and then B, a late A does not cover B. The comparison must come
    // before the new url is stored.
    if (!request.wish || request.url != url) request.wish = std::make_unique<core::Handled>();
    request.url = url;
    return {request.wish.get(), [image = engine::Ref<engine::Image>(image)](const engine::SpriteRef& sprite) {
                // Without a sprite the image keeps the picture it has.
                if (image && sprite) image->SetSprite(sprite);
            }};
}

}  // namespace

Extensions::SpriteAction Extensions::ShowOn(engine::Image& image, const std::string& url) {
    return AnswerFor(image, url);
}

void Extensions::LoadSpriteByUrl(engine::Image& image, const std::string& url, const std::string& key,
                                 SpriteAction successAction) {
    const Answer show = AnswerFor(image, url);
    if (!successAction) return LoadPicture(url, key, show);
    // Only `show` is tied to the wish. successAction also hears of a picture that is outdated by
    // then, and gets null when the content server has none.
    LoadPicture(url, key, [show, successAction = std::move(successAction)](const engine::SpriteRef& sprite) {
        show(sprite);
        successAction(sprite);
    });
}

void Extensions::LoadSpriteByUrl(const std::string& url, const std::string& key, SpriteAction successAction) {
    LoadPicture(url, key, [successAction = std::move(successAction)](const engine::SpriteRef& sprite) {
        // Unlike the overload with an image, this one does not pass a failure on.
        if (sprite && successAction) successAction(sprite);
    });
}
