#pragma once

// The looks of categories, and the library's stand-in pictures. Both ship with the app, in assets/assetdata.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"
#include "engine/render/Sprite.h"

class BookCategoryInformation : public core::Object {
    CLASS_TYPE(BookCategoryInformation)

public:
    BookCategoryInformation() = default;
    explicit BookCategoryInformation(const core::Json& json);

    std::string name;
    int ID = 0, order = 0;
    engine::Color color, variety;  // from one side of its label to the other; one colour when `variety` has alpha 0
    engine::SpriteRef sprite;      // a ground of its own
    std::string description;
};
using BookCategoryRef = std::shared_ptr<BookCategoryInformation>;

class BookCategory : public core::Object {
    CLASS_TYPE(BookCategory)

public:
    static inline const std::string PATH = "assetdata/BookCategory";
    static constexpr engine::Color Gray = engine::Color::Hex(0xB88100);  // of every second label
    static std::shared_ptr<BookCategory> Load();

    engine::SpriteRef background, secondary;  // grounds of the first label and of the second
    std::vector<BookCategoryRef> categories;
    std::map<std::string, BookCategoryRef> update;  // the server's, which go before them

    BookCategoryRef Category(const std::string& key) const;
    std::vector<BookCategoryRef> Categories(const std::vector<std::string>& keys) const;  // without unknown ones
    // One of the server's; the first of a name stays for the run.
    void Insert(const core::Json& json);
    // White for a text that is no colour; for an empty one white with this alpha.
    static engine::Color ColorIn(const core::Json& json, const std::string& key, float alphaOfEmpty);
};

struct ReSprite {
    STRUCT_TYPE(ReSprite)

    std::string key;
    engine::SpriteRef sprite;
};

class BookResources : public core::Object {
    CLASS_TYPE(BookResources)

public:
    static std::shared_ptr<BookResources> Load();

    std::vector<ReSprite> sprites;
    engine::SpriteRef GetSprite(const std::string& key) const;  // null when there is none
};
