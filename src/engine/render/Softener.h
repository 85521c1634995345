#pragma once

// Blurred copies of pictures. A copy is made at a fraction of the size, the smaller the softer it is, and kept for as
// long as it is shown: a blur that stands costs no more than any picture.

#include <memory>
#include <vector>

#include "engine/render/Card.h"

namespace engine {

class Softener {
public:
    explicit Softener(Card& card) : card(card) {}

    // The blurred `part` of the batch's picture; null when it is sharp.
    const RenderTarget* Of(const Batch& batch);
    // Frees the copies that were not asked for since the last call.
    void EndFrame();

private:
    using Halves = std::vector<std::shared_ptr<RenderTarget>>;  // each half the size of the one before
    struct Copy {
        std::uint64_t edition;
        Rect part;
        float radius;
        Halves halves{};
        std::unique_ptr<RenderTarget> soft{};
        bool used = true;
    };
    void Make(Copy& copy, const Batch& batch);

    Card& card;
    std::vector<Copy> copies;
};

}  // namespace engine
