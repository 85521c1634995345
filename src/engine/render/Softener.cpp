/*
 * Blurs by halving a picture until the rest of the blur fits seven samples, then running one pass
 * across and one down. Of looks for a finished copy by edition, part and radius, and has Make draw
 * one if there is none; copies that differ in radius alone share their halves. EndFrame comes
 * after a frame's calls and drops what they did not use.
 */
#include "engine/render/Softener.h"

#include <algorithm>
#include <cmath>

namespace engine {

namespace {

constexpr Rect kAllOfIt{0, 0, 1, 1};
constexpr float kLeastRadius = 0.5f;   // texels; less cannot be seen
constexpr float kWidestRadius = 2.4f;  // that the seven samples of a pass can do

// The curve's texels 1 to 6 on each side, taken in pairs by sampling between them.
struct Kernel {
    float weights[4], distances[3];

    explicit Kernel(float radius) {
        // The tiny addend keeps the division below from being 0 / 0 when the radius is small.
        const auto at = [radius](int i) { return std::exp(-0.5f * i * i / (radius * radius)) + 1e-9f; };
        float sum = weights[0] = 1;
        for (int pair = 0; pair < 3; ++pair) {
            const int i = 2 * pair + 1;
            weights[pair + 1] = at(i) + at(i + 1);
            // Linear filtering weighs both texels at once. With radius 2 the first pair has 0.88
            // and 0.61, so it is sampled at 1 + 0.61 / 1.49 = 1.41.
            distances[pair] = i + at(i + 1) / weights[pair + 1];
            sum += 2 * weights[pair + 1];
        }
        for (float& weight : weights) weight /= sum;
    }
};

}  // namespace

const RenderTarget* Softener::Of(const Batch& batch) {
    if (!batch.target && !batch.texture) return nullptr;
    // Blurs in succession add their squares: 3 and 4 make 5.
    const float radius = std::hypot(batch.blur, batch.target ? batch.target->softness : 0);
    if (!(radius >= kLeastRadius)) return nullptr;

    Copy wanted{batch.target ? batch.target->edition : batch.texture->edition, batch.part, radius};
    for (Copy& copy : copies) {
        if (copy.edition != wanted.edition || copy.part != wanted.part) continue;
        if (copy.radius == radius) {
            copy.used = true;
            return copy.soft.get();
        }
        wanted.halves = copy.halves;
    }
    Make(wanted, batch);
    // The pointer stays valid while the vector grows, until EndFrame drops the copy.
    return copies.emplace_back(std::move(wanted)).soft.get();
}

void Softener::Make(Copy& copy, const Batch& batch) {
    int width = static_cast<int>((batch.target ? batch.target->width : batch.texture->width) * copy.part.width + 0.5f);
    int height =
        static_cast<int>((batch.target ? batch.target->height : batch.texture->height) * copy.part.height + 0.5f);
    batch.target ? card.Bind(0, *batch.target) : card.Bind(0, *batch.texture, false);

    float radius = copy.radius;
    std::size_t level = 0;
    // A radius of 10 becomes 5, 2.5 and 1.25, so three halvings. Levels taken over from another
    // copy are only bound, not drawn again.
    do {
        width = std::max(1, (width + 1) / 2);
        height = std::max(1, (height + 1) / 2);
        radius /= 2;
        if (level == copy.halves.size()) {
            copy.halves.push_back(std::make_shared<RenderTarget>(width, height));
            card.Pass(card.sprite, level == 0 ? copy.part : kAllOfIt, *copy.halves.back());
        }
        card.Bind(0, *copy.halves[level++]);
    } while (radius > kWidestRadius && width * height > 1);

    // Making it smaller and showing it larger have done a part already.
    const Kernel kernel(std::sqrt(std::clamp(radius * radius - 0.25f, 0.01f, kWidestRadius * kWidestRadius)));
    const auto pass = [&](float across, float down, RenderTarget& to) {
        card.thread.Do([&gauss = card.gauss, kernel, across, down] {
            const float* const d = kernel.distances;
            const float offsets[] = {d[0] * across, d[0] * down,   d[1] * across,
                                     d[1] * down,   d[2] * across, d[2] * down};
            glUseProgram(gauss.name);
            glUniform4fv(gauss.weights, 1, kernel.weights);
            glUniform2fv(gauss.offsets, 3, offsets);
        });
        card.Pass(card.gauss, kAllOfIt, to);
    };
    RenderTarget between(width, height);
    copy.soft = std::make_unique<RenderTarget>(width, height);
    // Reads the last half, still bound from the loop.
    pass(1.f / width, 0, between);
    card.Bind(0, between);
    pass(0, 1.f / height, *copy.soft);
}

void Softener::EndFrame() {
    // The marks are cleared after the sweep; the other way round every copy would go.
    std::erase_if(copies, [](const Copy& copy) { return !copy.used; });
    for (Copy& copy : copies) copy.used = false;
}

}  // namespace engine
