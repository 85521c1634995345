/*
 * Keeps a table, by address, of large pictures and the bytes they were decoded from. Decoding
 * enters a picture there, putting it to sleep trades its pixels and its card copy for a decode
 * that is not yet run, and waking hands out the result of that decode. Workers can run it
 * beforehand. One mutex guards the table, and a valid future in an entry marks its picture as
 * asleep.
 */
#include "engine/render/SleepingPictures.h"

#include <future>
#include <map>
#include <mutex>
#include <set>
#include <utility>

#include "engine/Engine.h"
#include "engine/io/Workers.h"
#include "engine/render/CardGarbage.h"
#include "engine/render/Painter.h"
#include "engine/render/Uploads.h"
#include "engine/ui/Canvas.h"

namespace engine {

namespace {

constexpr int kFewestPixels = 500 * 500, kPixelsOfAScreen = 996 * 2160;

struct Sleeper {
    std::weak_ptr<Texture> picture;
    std::shared_ptr<const std::string> file;
    Texture::Limits limits;
    std::shared_future<TextureRef> awake{};  // while it sleeps; decoded by whoever asks first
};

struct Sleepers {
    std::mutex mutex;
    std::map<const Texture*, Sleeper> all;

    static Sleepers& Get() {
        static auto* const one = new Sleepers;  // workers may outlive statics
        return *one;
    }
    void DropGone() {
        // Call with the mutex held.
        std::erase_if(all, [](const auto& each) { return each.second.picture.expired(); });
    }
};

// The next frame would only wake them again.
std::set<const Texture*> OnTheScreen() {
    Engine& engine = Engine::Get();
    Painter list;
    list.Begin(engine.scene.Root().Transform().WorldRect(), engine.ScreenPixels());
    Canvas::PaintTree(engine.scene.Root(), list);
    std::set<const Texture*> shown;
    // A batch can draw from two textures. A null among them does no harm, as no entry has a null
    // address.
    for (const Batch& batch : list.Batches()) shown.insert({batch.texture, batch.second});
    return shown;
}

}  // namespace

void SleepingPictures::Remember(const TextureRef& picture, std::string_view file, Texture::Limits limits) {
    // The minimum size is for single pictures: 500 x 500 is remembered, 499 x 500 is not.
    if (picture->use == Texture::Use::Picture && picture->width * picture->height < kFewestPixels) return;
    Sleeper sleeper{picture, std::make_shared<const std::string>(file), limits};
    Sleepers& sleepers = Sleepers::Get();
    const std::lock_guard lock(sleepers.mutex);
    sleepers.DropGone();
    sleepers.all[picture.get()] = std::move(sleeper);
}

void SleepingPictures::PutToSleep(Texture::Use use) {
    const std::set<const Texture*> shown = use == Texture::Use::Picture ? OnTheScreen() : std::set<const Texture*>();
    Sleepers& sleepers = Sleepers::Get();
    const std::lock_guard lock(sleepers.mutex);
    for (auto& [address, each] : sleepers.all) {
        const TextureRef picture = each.picture.lock();
        if (!picture || picture->use != use || shown.contains(address)) continue;
        // Deferred, so nothing is decoded until someone calls get(). The task shares the file's
        // bytes and so does not depend on the entry.
        each.awake =
            std::async(std::launch::deferred, [file = each.file, name = picture->name, use, limits = each.limits] {
                return Texture::DecodeAside(*file, name, use, limits);
            });
        picture->TakePixels();
        // If it were still announced, it would be taken for upload without pixels.
        Uploads::Withdraw(picture);
        if (picture->card) CardGarbage::Add(picture->renderer, CardGarbage::Texture, picture->card);
        // Zeroed so that the destructor does not give the same name away again.
        picture->card = picture->renderer = 0;
    }
    sleepers.DropGone();
}

void SleepingPictures::WakeSoon() {
    Engine& engine = Engine::Get();
    Sleepers& sleepers = Sleepers::Get();
    const std::lock_guard lock(sleepers.mutex);
    // The future is copied, not taken: a Wake that comes meanwhile waits for the same decode
    // instead of starting another.
    for (const auto& [address, each] : sleepers.all)
        if (const TextureRef picture = each.picture.lock();
            picture && each.awake.valid() && picture->width * picture->height < kPixelsOfAScreen)
            engine.workers->Run<bool>(
                &engine.scene.Root(), [awake = each.awake] { return awake.get() != nullptr; },
                [weak = each.picture](bool) {
                    if (const TextureRef still = weak.lock()) Uploads::Announce(still);
                });
}

TextureRef SleepingPictures::Wake(const Texture& picture) {
    std::shared_future<TextureRef> awake;
    {
        Sleepers& sleepers = Sleepers::Get();
        const std::lock_guard lock(sleepers.mutex);
        const auto found = sleepers.all.find(&picture);
        // The address may be that of one that is gone.
        if (found != sleepers.all.end() && !found->second.picture.expired()) awake = std::move(found->second.awake);
    }
    // Outside the lock, since this may decode right here or wait for a worker. A second call finds
    // the future moved out and returns null.
    return awake.valid() ? awake.get() : nullptr;
}

}  // namespace engine
