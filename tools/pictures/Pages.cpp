/*
 * Packs sprites into shared pages and writes the JSON index that tells where each one lies.
 * Arrange gives places to the sprites without a file of their own and settles only the sizes of
 * the pages; the constructor then names them, makes their pixels, copies the sprites in and writes
 * the index. Places are kept by the address of the sprite, so the list must stay as it is until
 * the index is written.
 */
#include "pictures/Pages.h"

#include <algorithm>
#include <iomanip>
#include <map>
#include <sstream>
#include <stdexcept>

namespace pictures {

namespace {

constexpr int kPageSide = 2048;
// Each sprite starts on a multiple of this and is surrounded by as many copies of its edge pixels, so that the first
// three mipmap levels never mix neighbours.
constexpr int kPadding = 8;

// Rounds up to a multiple of 8 and adds the padding of both sides: 252 pixels take 256 + 16 = 272.
int Cell(int pixels) { return (pixels + kPadding - 1) / kPadding * kPadding + 2 * kPadding; }

// Where the sprite's own first pixel lies, inside its padding.
struct Place {
    std::size_t page;
    int x, y;
};
using Places = std::map<const Sprite*, Place>;

// Rows of falling height: nearly all sizes come in groups, so little is lost. The pages get their sizes.
Places Arrange(const std::vector<Sprite>& sprites, std::vector<Atlas::Page>& pages) {
    std::vector<const Sprite*> order;
    for (const Sprite& each : sprites)
        if (each.file.empty()) order.push_back(&each);
    // Stable, so sprites of equal size keep their given order.
    std::ranges::stable_sort(order, std::greater(),
                             [](const Sprite* each) { return std::pair(each->image.height, each->image.width); });

    Places places;
    int x = 0, top = 0, rowHeight = 0;
    for (const Sprite* each : order) {
        if (!Atlas::FitsAPage(each->image)) throw std::runtime_error(each->name + " is too large for a page");
        const int width = Cell(each->image.width), height = Cell(each->image.height);
        // The first sprite of a row is its highest, so the next row can start right below it.
        if (x + width > kPageSide) {
            top += rowHeight;
            x = rowHeight = 0;
        }
        // Asked after the change of row, so that a sprite that begins a new row can also begin a
        // new page. FitsAPage has made sure that it fits there.
        if (pages.empty() || top + height > kPageSide) {
            pages.emplace_back();
            x = top = rowHeight = 0;
        }
        places[each] = {pages.size() - 1, x + kPadding, top + kPadding};
        x += width;
        rowHeight = std::max(rowHeight, height);
        Image& page = pages.back().image;
        // A page grows only as far as it is used: a single sprite of 252 by 228 makes it 272 by
        // 248.
        page.width = std::max(page.width, x);
        page.height = std::max(page.height, top + rowHeight);
    }
    return places;
}

void Copy(const Image& image, Image& page, const Place& place) {
    for (int y = -kPadding; y < image.height + kPadding; y++) {
        // Rows and columns outside the sprite take the nearest one within, so the corners repeat
        // the corner pixel. The sprite needs at least one pixel each way.
        const auto* from = &image.pixels[static_cast<std::size_t>(std::clamp(y, 0, image.height - 1)) * image.width];
        // The steps to the left of this stay in the page, since place.x is at least kPadding.
        auto* to = &page.pixels[static_cast<std::size_t>(place.y + y) * page.width + place.x];
        for (int x = -kPadding; x < image.width + kPadding; x++) to[x] = from[std::clamp(x, 0, image.width - 1)];
    }
}

std::string Index(const std::vector<Sprite>& sprites, const std::vector<Atlas::Page>& pages, const Places& places) {
    std::ostringstream out;
    const auto sides = [&](const char* name, const Sides& s) {
        out << ", \"" << name << "\": [" << s[0] << ", " << s[1] << ", " << s[2] << ", " << s[3] << "]";
    };
    out << "{\n  \"pages\": [";
    for (const Atlas::Page& page : pages) out << (&page == pages.data() ? "" : ", ") << std::quoted(page.name);
    out << "],\n  \"sprites\": {";
    for (const Sprite& each : sprites) {
        out << (&each == sprites.data() ? "\n" : ",\n") << "    " << std::quoted(each.name) << ": {";
        // A sprite without a place is one that has a file, and gets that instead of page, x and y.
        if (const auto found = places.find(&each); found != places.end())
            out << "\"page\": " << found->second.page << ", \"x\": " << found->second.x
                << ", \"y\": " << found->second.y;
        else
            out << "\"file\": " << std::quoted(each.file);
        out << ", \"w\": " << each.image.width << ", \"h\": " << each.image.height << ", \"scale\": " << each.scale;
        sides("slice", each.slice);
        sides("outset", each.outset);
        out << "}";
    }
    out << "\n  }\n}\n";
    return out.str();
}

}  // namespace

Atlas::Atlas(const std::string& name, const std::vector<Sprite>& sprites) {
    // Has to come first: it makes the pages and their final sizes, by which the pixels are laid
    // out.
    const Places places = Arrange(sprites, pages);
    for (Page& page : pages) {
        // The number is the page's position, the same that the index gives for each sprite.
        page.name = name + "_" + std::to_string(&page - pages.data()) + ".png";
        page.image.pixels.resize(static_cast<std::size_t>(page.image.width) * page.image.height);
    }
    for (const auto& [sprite, place] : places) Copy(sprite->image, pages[place.page].image, place);
    index = Index(sprites, pages, places);
}

// The longest side that fits is 2032, as 2033 would be rounded up to 2040 and need 2056.
bool Atlas::FitsAPage(const Image& image) { return Cell(image.width) <= kPageSide && Cell(image.height) <= kPageSide; }

}  // namespace pictures
