/*
 * Draws a Painter's list, or the object tree of a View, into RenderTargets with OpenGL ES 3, and
 * brings the screen's target to the window. In a frame, Draw updates the views first, then the
 * list, and Show copies what was drawn and swaps. Update finds the boxes that changed and cuts the
 * batches into strokes, one batch in one box each; the inner Draw turns a stroke into GL calls.
 * These calls are queued for the card's thread, so whoever needs their result has to wait with
 * Finish.
 */
#include "engine/render/Renderer.h"

#include <SDL2/SDL.h>
#include <png.h>

#include <algorithm>
#include <optional>
#include <stdexcept>

#include "core/Files.h"
#include "engine/render/Card.h"
#include "engine/render/CardGarbage.h"
#include "engine/render/Softener.h"
#include "engine/render/View.h"
#include "engine/text/GlyphAtlas.h"
#include "engine/ui/Canvas.h"

namespace engine {

namespace {

// The OpenGL context, on a window of the app or on one that nobody sees.
struct GlContext {
    explicit GlContext(SDL_Window* given);
    ~GlContext();
    void Use(bool here) const;

    SDL_Window* window;
    const bool ownWindow;
    SDL_GLContext context = nullptr;
};

GlContext::GlContext(SDL_Window* given) : window(given), ownWindow(!given) {
    if (!window) {
        if (!SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
        // SDL counts how often a subsystem is started, so the quit in the destructor takes back
        // only this start.
        if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
            throw std::runtime_error(std::string("No pictures can be drawn here: ") + SDL_GetError());
    }
    // After the video start, without which SDL refuses the attributes, and before the window,
    // which is made to suit them.
    Renderer::AskForContext();
    if (!window) window = SDL_CreateWindow("", 0, 0, 16, 16, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (window) context = SDL_GL_CreateContext(window);
    if (!context) {
        // Copied before the cleanup, whose SDL calls may replace the message. The destructor does
        // not run after a throw from here, so window and subsystem are given back by hand.
        const std::string reason = SDL_GetError();
        if (ownWindow) {
            if (window) SDL_DestroyWindow(window);
            SDL_QuitSubSystem(SDL_INIT_VIDEO);
        }
        throw std::runtime_error("OpenGL ES 3 is needed and not to be had: " + reason);
    }
    // A context is current on one thread at a time. It is let go here so that the card can take it
    // through Use.
    Use(false);
}

void GlContext::Use(bool here) const {
    // Only a failure to take the context throws; one to let it go is ignored.
    if (SDL_GL_MakeCurrent(window, here ? context : nullptr) != 0 && here)
        throw std::runtime_error(std::string("OpenGL ES 3 cannot be used: ") + SDL_GetError());
}

GlContext::~GlContext() {
    SDL_GL_DeleteContext(context);
    if (!ownWindow) return;
    SDL_DestroyWindow(window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

// Targets keep their top row at GL's row 0, so `top` serves as the lower edge and nothing is
// turned over.
void Scissor(const PixelBox& box) { glScissor(box.left, box.top, box.right - box.left, box.bottom - box.top); }

// Whether nothing shows through the batch, where it covers.
bool IsSolid(const Batch& batch) {
    return batch.covers.width > 0 && (batch.target ? batch.target->opaque : !batch.texture || batch.texture->opaque);
}

// Software GL copies its one buffer to the window, so what is in it stays.
bool SwapIsACopy(const Card& card) {
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    return card.isSoftware && (driver == "x11" || driver == "offscreen");
}

// What a batch draws in one box. Without a batch, the box is cleared.
struct Stroke {
    PixelBox box;
    const Batch* batch = nullptr;
    const RenderTarget* soft = nullptr;
    // A range in the index list that Update puts together, not in the painter's own.
    std::size_t firstIndex = 0, indexCount = 0;
};

class GlRenderer final : public Renderer {
public:
    GlRenderer(SDL_Window* window, int width, int height) : gl(window) { Resize(width, height); }
    void Resize(int width, int height) override;
    void Prepare() override;
    void Draw(const Painter& list, const std::vector<View*>& views) override;
    void Draw(const View& view) override;
    // The larger of the two, so that a longer run of whole frames after a change of size is not
    // cut short.
    void ShowAgain() override { wholeFrames = std::max(wholeFrames, 1); }
    std::vector<std::uint8_t> Screenshot() override { return screen->Read(); }

private:
    // Brings the target up to date with the list, and returns where it has drawn for that.
    const std::vector<PixelBox>& Update(RenderTarget& target, const Painter& list, float groundAlpha);
    void Update(const View& view);
    void Draw(const Stroke& stroke, const Rect& world);
    void Show(const std::vector<PixelBox>& drawn);

    // The order counts: the card calls into `gl` and the softener is built on the card. Members
    // are destroyed from the last to the first, so the context outlives both.
    GlContext gl;
    Card card{[this](bool here) { gl.Use(here); }};
    Softener softener{card};
    std::unique_ptr<RenderTarget> screen;
    const bool windowKeepsPixels = SwapIsACopy(card);
    // Starts as 0 x 0, so the first Show on a real window counts as a change of size.
    std::pair<int, int> windowSize;
    int wholeFrames = 0;  // that the window still gets whole
    Texture white{1, 1, {255, 255, 255, 255}};
    Painter viewPainter;
};

void GlRenderer::Prepare() {
    card.Clean();
    card.UploadAhead();
    card.thread.Send();
}

void GlRenderer::Resize(int width, int height) {
    // The same size keeps the target, and with it the picture and its record of changes.
    if (screen && screen->width == width && screen->height == height) return;
    screen = std::make_unique<RenderTarget>(std::max(1, width), std::max(1, height));
    card.DrawInto(*screen);
    card.thread.Finish();
}

const std::vector<PixelBox>& GlRenderer::Update(RenderTarget& target, const Painter& list, float groundAlpha) {
    const std::vector<Batch>& batches = list.Batches();
    // What lies behind a solid picture is never drawn, so what it shows need not be up to date.
    const auto lowestSeen = [&](const PixelBox& box) {
        // From the top down, the first solid batch that holds the whole box. With five batches and
        // number 2 found, 2 to 4 are drawn, and 0 and 1 are skipped. Two solid ones that only
        // cover the box together are not noticed.
        for (std::size_t i = batches.size(); i-- > 0;)
            if (IsSolid(batches[i]) && PixelBox::Of(batches[i].covers, list).Holds(box)) return std::optional(i);
        return std::optional<std::size_t>();
    };
    const std::optional<std::size_t> ground = lowestSeen({0, 0, target.width, target.height});
    target.opaque = ground && !target.list;  // one with a list is drawn too late for others to count on it
    std::vector<const RenderTarget*> soft(batches.size());
    for (std::size_t i = ground.value_or(0); i < batches.size(); ++i) {
        // Inner pictures are finished before this one shows or blurs them. A target must not show
        // itself, directly or through others, or this would never end.
        if (RenderTarget* const inner = batches[i].target; inner && inner->list) Update(*inner, *inner->list, 0);
        soft[i] = softener.Of(batches[i]);
    }

    // Only now, because updating an inner target makes that one the place to draw into.
    card.DrawInto(target);
    const std::vector<PixelBox>& changed = target.changes.Take(list, ground.value_or(0));
    if (changed.empty()) return changed;
    // Only when something is drawn, so an unchanged picture keeps its number.
    target.edition = Texture::NewEdition();
    // Of each batch, a box gets only the triangles that reach into it.
    std::vector<std::uint32_t> indices;
    std::vector<Stroke> strokes;
    for (const PixelBox& box : changed) {
        // Never below `ground`, which holds every box of the target, so the entries of `soft` that
        // were left null there are not used. Without a solid batch the box is cleared first, else
        // old pixels would show through.
        const std::optional<std::size_t> lowest = lowestSeen(box);
        if (!lowest) strokes.push_back({box});
        for (std::size_t i = lowest.value_or(0); i < batches.size(); ++i) {
            // If batch 0 adds 6 indices, batch 1 none and batch 2 adds 12, the strokes are 0 with
            // 6 and 6 with 12; batch 1 gets none.
            const std::size_t first = indices.size();
            target.changes.AddIndices(list, i, box, indices);
            if (indices.size() > first)
                strokes.push_back({box.Intersection(PixelBox::Of(batches[i].clip, list)), &batches[i], soft[i], first,
                                   indices.size() - first});
        }
    }
    card.Fill(list.Vertices(), indices);
    card.thread.Do([] { glEnable(GL_SCISSOR_TEST); });
    for (const Stroke& stroke : strokes) {
        if (stroke.batch)
            Draw(stroke, list.World());
        else
            card.thread.Do([box = stroke.box, groundAlpha] {
                Scissor(box);
                glClearColor(0, 0, 0, groundAlpha);
                glClear(GL_COLOR_BUFFER_BIT);
            });
    }
    // Left on, it would confine later clears and blits to the last box.
    card.thread.Do([] { glDisable(GL_SCISSOR_TEST); });
    return changed;
}

void GlRenderer::Draw(const Stroke& stroke, const Rect& world) {
    const Batch& batch = *stroke.batch;
    const RenderTarget* const soft = stroke.soft;
    const bool pictured = batch.texture || batch.target;
    const Card::Shader& shader = batch.program == Program::Text   ? card.text
                                 : batch.program == Program::Mask ? card.mask
                                 : pictured                       ? card.sprite
                                                                  : card.plain;
    if (batch.second) card.Bind(1, *batch.second, true);
    // The blurred picture replaces the sharp one. A mask without a first picture gets the white
    // texel, which leaves its colour as it is.
    if (soft || batch.target)
        card.Bind(0, soft ? *soft : *batch.target);
    else if (batch.texture)
        card.Bind(0, *batch.texture, batch.shrunk);
    else if (batch.second)
        card.Bind(0, white, false);
    // Runs later on the card's thread, when the stroke is gone and the list may hold another
    // frame, so the values are copied. The shader can be a reference, as it belongs to the card.
    card.thread.Do([&shader, world, box = stroke.box, part = soft ? batch.part : Rect{0, 0, 1, 1},
                    solid = IsSolid(batch), first = stroke.firstIndex, count = stroke.indexCount] {
        Scissor(box);
        glUseProgram(shader.name);
        // Scale, then shift, from world units to GL's -1 to 1. In a world of 800 x 600 at 0, 0,
        // the point 800, 600 comes to 1, -1: the top edge lands on row 0.
        glUniform4f(shader.view, 2 / world.width, -2 / world.height, -1 - 2 * world.x / world.width,
                    1 + 2 * world.y / world.height);
        // A blurred picture holds only `part`, so places are stretched to it. With x 0.25 and
        // width 0.5, scale 2 and shift -0.5 take 0.25 to 0 and 0.75 to 1.
        glUniform4f(shader.part, 1 / part.width, 1 / part.height, -part.x / part.width, -part.y / part.height);
        solid ? glDisable(GL_BLEND) : glEnable(GL_BLEND);
        // The offset is in bytes: index 6 starts at 24.
        glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(count), GL_UNSIGNED_INT,
                       reinterpret_cast<const void*>(first * sizeof(std::uint32_t)));
    });
}

void GlRenderer::Draw(const View& view) {
    Update(view);
    card.thread.Send();
}

void GlRenderer::Update(const View& view) {
    // Without a root or an area the target keeps its last picture.
    if (!view.root) return;
    const Rect world = view.World();
    if (world.width <= 0 || world.height <= 0) return;
    RenderTarget& target = *view.target;
    viewPainter.exact = true;
    viewPainter.Begin(world, {static_cast<float>(target.width), static_cast<float>(target.height)});
    Canvas::PaintTree(*view.root, viewPainter);
    // From world units to pixels of the target: a radius of 4 in a world 150 wide, drawn 300 wide,
    // is 8. The picture itself stays sharp; the blur is made where it is shown.
    target.softness = view.GetSoftening().Radius() * target.width / world.width;
    Update(target, viewPainter, 0);
}

void GlRenderer::Draw(const Painter& list, const std::vector<View*>& views) {
    if (list.World().width > 0) card.SetPixelsPerUnit(static_cast<float>(screen->width) / list.World().width);
    card.Clean();
    // Before the list, which shows these pictures and leaves out what lies behind those found
    // opaque.
    for (View* view : views)
        if (view->On()) Update(*view);
    std::vector<PixelBox> drawn;
    if (list.World().width > 0 && list.World().height > 0) drawn = Update(*screen, list, 1);
    softener.EndFrame();
    GlyphAtlas::EndFrame();
    // Nothing new and no whole frame due: the window is left alone. The hidden window is never
    // swapped, so a flush sets the work going.
    if (!drawn.empty() || wholeFrames > 0) gl.ownWindow ? card.thread.Do(glFlush) : Show(drawn);
    card.thread.Send();
}

void GlRenderer::Show(const std::vector<PixelBox>& drawn) {
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(gl.window, &width, &height);
    const bool fits = width == screen->width && height == screen->height;
    // A window that changes its size gets a new buffer, at a time of its own choice.
    const bool resized = std::exchange(windowSize, {width, height}) != std::pair(width, height);
    const bool whole = !fits || !windowKeepsPixels || wholeFrames > 0 || resized;
    // This frame is whole, and so are the three after it, changed or not, as Draw comes here while
    // the count is above 0.
    wholeFrames = resized ? 3 : std::max(0, wholeFrames - 1);
    if (!whole)
        card.CopyToWindow(*screen, drawn);
    else
        card.thread.Do([width, height, fits, fromWidth = screen->width, fromHeight = screen->height,
                        framebuffer = screen->framebuffer] {
            glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
            glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
            // Top and bottom are swapped on the window's side, whose row 0 is the lowest. Only a
            // size that does not fit is smoothed.
            glBlitFramebuffer(0, 0, fromWidth, fromHeight, 0, height, width, 0, GL_COLOR_BUFFER_BIT,
                              fits ? GL_NEAREST : GL_LINEAR);
        });
    // On the card's thread, where the context is current, and queued behind the copy.
    card.thread.Do([window = gl.window] { SDL_GL_SwapWindow(window); });
}

}  // namespace

RenderTarget::RenderTarget(int width, int height) : width(width), height(height) {}

RenderTarget::~RenderTarget() {
    // No GL call here, as the context need not be current on this thread; the names are left for
    // their renderer to free.
    if (texture) CardGarbage::Add(renderer, CardGarbage::Texture, texture);
    if (framebuffer) CardGarbage::Add(renderer, CardGarbage::Framebuffer, framebuffer);
}

std::vector<std::uint8_t> RenderTarget::Read() const {
    Card* const card = Card::Current();
    // Names of GL objects mean nothing in another renderer's context.
    if (!framebuffer || !card || renderer != card->id) return {};
    std::vector<std::uint8_t> pixels(static_cast<std::size_t>(width) * height * 4);
    card->thread.Do([this, &pixels] {
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    });
    // The queued call writes into the local `pixels`, so it must be done before they are returned.
    card->thread.Finish();
    return pixels;
}

void Renderer::AskForContext() {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
}

std::unique_ptr<Renderer> Renderer::Create(void* sdlWindow, int width, int height) {
    return std::make_unique<GlRenderer>(static_cast<SDL_Window*>(sdlWindow), width, height);
}

void SavePng(const std::string& path, int width, int height, const std::vector<std::uint8_t>& rgba) {
    // Also catches the empty result of a Read that had nothing to give; libpng would read past its
    // end.
    if (rgba.size() != static_cast<std::size_t>(width) * height * 4)
        throw std::invalid_argument("Picture " + path + " has no pixels to save");
    png_image picture{};
    picture.version = PNG_IMAGE_VERSION;
    picture.width = static_cast<png_uint_32>(width);
    picture.height = static_cast<png_uint_32>(height);
    picture.format = PNG_FORMAT_RGBA;
    // Into memory first: the library's own way to a file does not notice that the disk is full.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(picture);
    std::string png(size, '\0');
    // `size` goes in as the room there is, an upper bound, and comes out as the bytes written, to
    // which the string is then cut.
    if (!png_image_write_to_memory(&picture, png.data(), &size, 0, rgba.data(), 0, nullptr))
        throw std::runtime_error("Picture " + path + " cannot be made: " + picture.message);
    png.resize(size);
    core::Files::Write(path, png, core::Files::Access::Normal, core::Files::Flush::Later);
}

}  // namespace engine
