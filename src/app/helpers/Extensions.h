#pragma once

// Small operations that the whole app shares. Numbers, texts and truths of a server's record are read with core::Json
// itself: json.GetInt("bookId"). Here is what it takes more to read.

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"
#include "engine/render/Sprite.h"

namespace engine {
struct Clip;
class Button;
class Image;
class Label;
class Toggle;
}  // namespace engine
enum class ButtonAnimType : int;

class Extensions : public core::Object {
    CLASS_TYPE(Extensions)

public:
    // --- JSON
    // "#RGB", "#RRGGBB", "#RGBA" or "#RRGGBBAA", with or without the "#". White when the member is missing, white with
    // this alpha when it is empty, all 0 when it is no colour.
    static engine::Color GetColor(const core::Json& json, std::string_view key, float alpha = 1);
    // The parts of a text, without the empty ones.
    static std::vector<std::string> GetStrings(const core::Json& json, std::string_view key, char separator);
    // Adds the texts of an array; false when there is none.
    static bool GetJsonList(const core::Json& json, std::string_view key, std::vector<std::string>& list);
    // A text names the value. A number is its place among all values, in their numeric order: 1 is the second one.
    template <class E>
    static E GetEnum(const core::Json& json, std::string_view key) {
        return static_cast<E>(GetEnum(core::TypeOf<E>(), json[key]));
    }
    static std::int64_t GetEnum(const core::Type& type, const core::Json& value);

    // --- Lists and maps: the value type's default where there is nothing.
    template <class Map, class Key>
    requires requires { typename Map::mapped_type; }
    static typename Map::mapped_type GetValue(const Map& map, const Key& key) {
        const auto found = map.find(key);
        return found == map.end() ? typename Map::mapped_type{} : found->second;
    }
    template <class Items>
    static auto GetValueByIndex(const Items& items, int index) {
        const bool inside = index >= 0 && index < static_cast<int>(items.size());
        return ValueAt(items, inside ? std::next(items.begin(), index) : items.end());
    }
    template <class Items>
    static auto Begin(const Items& items) {
        return ValueAt(items, items.begin());
    }
    template <class Items>
    static auto End(const Items& items) {
        return ValueAt(items, items.empty() ? items.end() : std::prev(items.end()));
    }

    // --- Texts
    static std::string NumberToString(std::int64_t value, int digits = 0);  // 999, 1k+, 2m+
    static std::vector<int> ToNumberList(std::string_view text);            // "1,2,x,3": what is no number is skipped
    static std::vector<std::string> ToStringList(std::string_view text, char separator);

    // --- The screen
    // Shows a text without its tags, and as much of it as the label's rectangle holds. It stays as it is where only one
    // or two letters are to be seen.
    static void SetTextWithEllipsis(engine::Label& label, const std::string& content);
    static void AddButtonAnim(engine::Button& button, ButtonAnimType animType);
    static void PlayToggleCheckAnim(engine::Toggle& toggle);
    static std::shared_ptr<const engine::Clip> GetAnimationClipByName(
        const std::vector<std::shared_ptr<const engine::Clip>>& clips, std::string_view name);

    // Shows a picture by its web address, or by its name on the content server, as soon as it is there. An image shows
    // what it was asked for last, however late an older picture comes; an empty url takes back what was asked for.
    // `key`: the group with which the picture is given back. `successAction` runs also when the image is gone, and
    // with null when the content server has no such picture; the image then keeps what it shows.
    using SpriteAction = std::function<void(const engine::SpriteRef& sprite)>;
    static void LoadSpriteByUrl(engine::Image& image, const std::string& url, const std::string& key = {},
                                SpriteAction successAction = {});
    static void LoadSpriteByUrl(const std::string& url, const std::string& key, SpriteAction successAction);
    // Shows the picture that answers this request, unless the image is asked for another one until then.
    static SpriteAction ShowOn(engine::Image& image, const std::string& url);

private:
    template <class Items, class Place>
    static auto ValueAt(const Items& items, Place place) {
        if constexpr (requires { typename Items::mapped_type; }) {
            return place == items.end() ? typename Items::mapped_type{} : place->second;
        } else {
            return place == items.end() ? typename Items::value_type{} : *place;
        }
    }
};
