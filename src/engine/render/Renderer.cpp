#include "engine/render/Renderer.h"

#include <GLES3/gl3.h>
#include <SDL2/SDL.h>
#include <SDL2/SDL_image.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <stdexcept>

#include "core/Files.h"
#include "engine/render/CardGarbage.h"
#include "engine/render/Shaders.h"
#include "engine/render/View.h"
#include "engine/text/GlyphAtlas.h"
#include "engine/ui/Canvas.h"

namespace engine {

namespace {

std::uint32_t currentRenderer = 0, lastRenderer = 0;

struct ShaderProgram {
    GLuint name = 0;
    GLint view = -1, value = -1, offset = -1, weights = -1;
};

GLuint Compile(GLenum kind, std::initializer_list<const char*> source) {
    const GLuint shader = glCreateShader(kind);
    glShaderSource(shader, static_cast<GLsizei>(source.size()), source.begin(), nullptr);
    glCompileShader(shader);
    GLint good = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    if (good) return shader;
    char log[1000] = "";
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    throw std::runtime_error(std::string("A shader program was refused: ") + log);
}

ShaderProgram Link(const char* fragment) {
    ShaderProgram program;
    const GLuint vertex = Compile(GL_VERTEX_SHADER, {kVertexShader});
    const GLuint pixel = Compile(GL_FRAGMENT_SHADER, {kFragmentHead, fragment});
    program.name = glCreateProgram();
    glAttachShader(program.name, vertex);
    glAttachShader(program.name, pixel);
    glLinkProgram(program.name);
    glDeleteShader(vertex);
    glDeleteShader(pixel);
    GLint good = 0;
    glGetProgramiv(program.name, GL_LINK_STATUS, &good);
    if (!good) throw std::runtime_error("A shader program cannot be linked");
    glUseProgram(program.name);
    glUniform1i(glGetUniformLocation(program.name, "picture"), 0);
    glUniform1i(glGetUniformLocation(program.name, "second"), 1);
    program.view = glGetUniformLocation(program.name, "view");
    program.value = glGetUniformLocation(program.name, "value");
    program.offset = glGetUniformLocation(program.name, "offset");
    program.weights = glGetUniformLocation(program.name, "weights");
    return program;
}

void SetFilter(GLint smaller) {
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, smaller);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
}

class GlRenderer final : public Renderer {
public:
    GlRenderer(SDL_Window* window, int width, int height);
    ~GlRenderer() override;
    void Resize(int width, int height) override;
    void Draw(const Painter& list, const Rect& world, const std::vector<View*>& views) override;
    void Draw(const View& view) override;
    std::vector<std::uint8_t> Screenshot() override { return screen->Read(); }

private:
    void Prepare(RenderTarget& target);
    void Soften(RenderTarget& target, const Softening& softening, float pixelsPerUnit);
    void DrawList(const Painter& list, const Rect& world, const RenderTarget& target);
    void Pass(const ShaderProgram& program, GLuint from, RenderTarget& to);
    GLuint Upload(Texture& texture);
    void Clean();
    bool OnScreen(const Painter& list) const;

    std::uint32_t id;
    SDL_Window* window;
    bool ownWindow = false;
    SDL_GLContext context = nullptr;
    ShaderProgram programs[4], pass;
    GLuint array = 0, vertexBuffer = 0, indexBuffer = 0, white = 0, clear = 0;
    std::unique_ptr<RenderTarget> screen, half[2];
    Painter viewPainter;
    std::optional<Painter> shown;  // what `screen` holds
};

GlRenderer::GlRenderer(SDL_Window* given, int width, int height) : id(++lastRenderer), window(given) {
    if (!window) {
        if (!SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
        if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
            throw std::runtime_error(std::string("No pictures can be drawn here: ") + SDL_GetError());
        ownWindow = true;
    }
    AskForContext();
    if (!window) window = SDL_CreateWindow("", 0, 0, 16, 16, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (window) context = SDL_GL_CreateContext(window);
    if (!context) {
        const std::string reason = SDL_GetError();
        if (ownWindow) {
            if (window) SDL_DestroyWindow(window);
            SDL_QuitSubSystem(SDL_INIT_VIDEO);
        }
        throw std::runtime_error("OpenGL ES 3 is needed and not to be had: " + reason);
    }
    currentRenderer = id;

    const char* sources[] = {kSpriteShader, kTextShader, kMaskShader, kBlurShader};
    for (int i = 0; i < 4; ++i) programs[i] = Link(sources[i]);
    pass = Link(kPassShader);

    glGenVertexArrays(1, &array);
    glBindVertexArray(array);
    glGenBuffers(1, &vertexBuffer);
    glGenBuffers(1, &indexBuffer);
    glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    const auto part = [](GLuint index, GLint size, GLenum type, GLboolean normalized, std::size_t offset) {
        glEnableVertexAttribArray(index);
        glVertexAttribPointer(index, size, type, normalized, sizeof(Vertex), reinterpret_cast<const void*>(offset));
    };
    part(0, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, x));
    part(1, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, u));
    part(2, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, u2));
    part(3, 4, GL_UNSIGNED_BYTE, GL_TRUE, offsetof(Vertex, color));

    const auto single = [](std::uint32_t pixel) {
        GLuint name = 0;
        glGenTextures(1, &name);
        glBindTexture(GL_TEXTURE_2D, name);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, &pixel);
        SetFilter(GL_LINEAR);
        return name;
    };
    white = single(0xffffffff);
    clear = single(0);

    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    Resize(width, height);
}

GlRenderer::~GlRenderer() {
    // What is left on the card goes with the context.
    screen.reset();
    for (auto& each : half) each.reset();
    CardGarbage::Collect(id);
    currentRenderer = 0;
    SDL_GL_DeleteContext(context);
    if (!ownWindow) return;
    SDL_DestroyWindow(window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void GlRenderer::Resize(int width, int height) {
    if (screen && screen->width == width && screen->height == height) return;
    screen = std::make_unique<RenderTarget>(std::max(1, width), std::max(1, height));
    Prepare(*screen);
    shown.reset();
}

void GlRenderer::Clean() {
    for (const CardGarbage::Item& item : CardGarbage::Collect(id)) {
        if (item.kind == CardGarbage::Texture)
            glDeleteTextures(1, &item.name);
        else
            glDeleteFramebuffers(1, &item.name);
    }
}

void GlRenderer::Prepare(RenderTarget& target) {
    if (target.framebuffer && target.renderer == id) return;
    target.renderer = id;
    glGenTextures(1, &target.texture);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, target.texture);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, target.width, target.height);
    SetFilter(GL_LINEAR);
    glGenFramebuffers(1, &target.framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target.texture, 0);
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
        throw std::runtime_error("No picture of " + std::to_string(target.width) + " x " +
                                 std::to_string(target.height) + " pixels can be drawn here");
}

GLuint GlRenderer::Upload(Texture& texture) {
    const bool known = texture.card && texture.renderer == id;
    if (known) {
        glBindTexture(GL_TEXTURE_2D, texture.card);
        if (texture.changedFrom >= texture.changedTo) return texture.card;
    }
    if (texture.Pixels().empty()) return white;  // another renderer had them; only tests make a second one
    const bool glyphs = texture.use == Texture::Use::Glyphs;
    const GLenum format = glyphs ? GL_RED : GL_RGBA;
    const bool changing = glyphs || texture.use == Texture::Use::Drawing;
    if (!known) {
        texture.renderer = id;
        glGenTextures(1, &texture.card);
        glBindTexture(GL_TEXTURE_2D, texture.card);
        int levels = 1;
        if (!changing) levels += static_cast<int>(std::log2(std::max(texture.width, texture.height)));
        if (texture.use == Texture::Use::Page) levels = std::min(levels, 4);
        glTexStorage2D(GL_TEXTURE_2D, levels, glyphs ? GL_R8 : GL_RGBA8, texture.width, texture.height);
        SetFilter(changing ? GL_LINEAR : GL_LINEAR_MIPMAP_LINEAR);
        texture.changedFrom = 0;
        texture.changedTo = texture.height;
    }
    const std::size_t row = static_cast<std::size_t>(texture.width) * texture.BytesPerPixel();
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, texture.changedFrom, texture.width, texture.changedTo - texture.changedFrom,
                    format, GL_UNSIGNED_BYTE, texture.Pixels().data() + texture.changedFrom * row);
    texture.changedFrom = texture.changedTo = 0;
    if (!changing) {
        glGenerateMipmap(GL_TEXTURE_2D);
        texture.DropPixels();
    }
    return texture.card;
}

void GlRenderer::DrawList(const Painter& list, const Rect& world, const RenderTarget& target) {
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glViewport(0, 0, target.width, target.height);
    if (list.Batches().empty() || world.width <= 0 || world.height <= 0) return;

    glEnable(GL_BLEND);
    glBindVertexArray(array);
    const auto fill = [](GLenum kind, const auto& data) {
        glBufferData(kind, static_cast<GLsizeiptr>(data.size() * sizeof data[0]), data.data(), GL_STREAM_DRAW);
    };
    glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
    fill(GL_ARRAY_BUFFER, list.Vertices());
    fill(GL_ELEMENT_ARRAY_BUFFER, list.Indices());

    const float pixelsAcross = target.width / world.width, pixelsDown = target.height / world.height;
    const ShaderProgram* current = nullptr;
    GLuint bound[2] = {};
    Rect clip = world;
    for (const Batch& batch : list.Batches()) {
        const ShaderProgram& program = programs[static_cast<int>(batch.program)];
        if (&program != current) {
            current = &program;
            glUseProgram(program.name);
            glUniform4f(program.view, 2 / world.width, -2 / world.height, -1 - 2 * world.x / world.width,
                        1 + 2 * world.y / world.height);
        }
        if (program.value >= 0) glUniform1f(program.value, batch.value * pixelsAcross);

        const auto bind = [&](int unit, GLuint name) {
            if (bound[unit] == name) return;
            glActiveTexture(GL_TEXTURE0 + unit);
            glBindTexture(GL_TEXTURE_2D, name);
            bound[unit] = name;
        };
        const auto upload = [&](int unit, Texture& texture) {
            glActiveTexture(GL_TEXTURE0 + unit);
            bound[unit] = 0;  // uploading binds what it works on
            bind(unit, Upload(texture));
        };
        if (batch.second) upload(1, *batch.second);
        if (batch.target)
            bind(0, batch.target->renderer == id ? batch.target->texture : clear);
        else if (batch.texture)
            upload(0, *batch.texture);
        else
            bind(0, white);

        if (!(batch.clip == clip)) {
            clip = batch.clip;
            if (clip == world) {
                glDisable(GL_SCISSOR_TEST);
            } else {
                const auto pixel = [](float value) { return static_cast<GLint>(std::lround(value)); };
                const GLint left = pixel((clip.x - world.x) * pixelsAcross),
                            right = pixel((clip.Right() - world.x) * pixelsAcross);
                const GLint top = pixel((world.Top() - clip.Top()) * pixelsDown),
                            bottom = pixel((world.Top() - clip.y) * pixelsDown);
                glEnable(GL_SCISSOR_TEST);
                glScissor(left, top, std::max(0, right - left), std::max(0, bottom - top));
            }
        }
        glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(batch.indexCount), GL_UNSIGNED_INT,
                       reinterpret_cast<const void*>(batch.firstIndex * sizeof(std::uint32_t)));
    }
    glDisable(GL_SCISSOR_TEST);
}

void GlRenderer::Pass(const ShaderProgram& program, GLuint from, RenderTarget& to) {
    Prepare(to);
    glBindFramebuffer(GL_FRAMEBUFFER, to.framebuffer);
    glViewport(0, 0, to.width, to.height);
    glDisable(GL_BLEND);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, from);
    const std::uint32_t full = 0xffffffff;
    const Vertex corners[] = {
        {0, 0, 0, 0, 0, 0, full}, {1, 0, 1, 0, 0, 0, full}, {0, 1, 0, 1, 0, 0, full}, {1, 1, 1, 1, 0, 0, full}};
    glBindVertexArray(array);
    glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
    glBufferData(GL_ARRAY_BUFFER, sizeof corners, corners, GL_STREAM_DRAW);
    glUniform4f(program.view, 2, 2, -1, -1);
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

void GlRenderer::Soften(RenderTarget& target, const Softening& softening, float pixelsPerUnit) {
    std::array<float, 10> weights = softening.weights;
    float step = softening.step;
    if (weights[0] <= 0) {
        // Nine steps reach as far as anything can be seen of the curve.
        const float radius = softening.radius * pixelsPerUnit;
        step = std::max(0.5f, radius * 2.5f / 9);
        float sum = 0;
        for (int i = 0; i < 10; ++i) {
            weights[i] = std::exp(-0.5f * (i * step / radius) * (i * step / radius));
            sum += weights[i] * (i ? 2 : 1);
        }
        for (float& weight : weights) weight /= sum;
    }
    const int width = std::max(1, target.width / 2), height = std::max(1, target.height / 2);
    for (auto& each : half)
        if (!each || each->width != width || each->height != height)
            each = std::make_unique<RenderTarget>(width, height);

    const ShaderProgram& copy = programs[static_cast<int>(Program::Sprite)];
    glUseProgram(copy.name);
    Pass(copy, target.texture, *half[0]);
    glUseProgram(pass.name);
    glUniform1fv(pass.weights, 10, weights.data());
    glUniform2f(pass.offset, step / target.width, 0);
    Pass(pass, half[0]->texture, *half[1]);
    glUniform2f(pass.offset, 0, step / target.height);
    Pass(pass, half[1]->texture, target);
}

void GlRenderer::Draw(const View& view) {
    if (!view.root) return;
    const Rect world = view.World();
    if (world.width <= 0 || world.height <= 0) return;
    RenderTarget& target = *view.target;
    viewPainter.exact = true;
    viewPainter.Begin(world, {static_cast<float>(target.width), static_cast<float>(target.height)});
    Canvas::PaintTree(*view.root, viewPainter);
    Prepare(target);
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    DrawList(viewPainter, world, target);
    const Softening& softening = view.GetSoftening();
    if (softening.radius > 0 || softening.weights[0] > 0) Soften(target, softening, target.width / world.width);
}

// What moves where it cannot be seen, such as a spinner far down a list, asks for frames that are all the same.
bool GlRenderer::OnScreen(const Painter& list) const {
    if (!shown || shown->World() != list.World() || shown->Batches() != list.Batches() ||
        shown->Vertices() != list.Vertices())
        return false;
    const auto fresh = [](const Texture* texture) { return texture && texture->changedFrom < texture->changedTo; };
    return std::ranges::none_of(list.Batches(), [&](const Batch& batch) {
        return fresh(batch.texture) || fresh(batch.second) || batch.target;
    });
}

void GlRenderer::Draw(const Painter& list, const Rect& world, const std::vector<View*>& views) {
    Clean();
    for (View* view : views)
        if (view->On()) Draw(*view);
    if (!OnScreen(list)) {
        glBindFramebuffer(GL_FRAMEBUFFER, screen->framebuffer);
        glClearColor(0, 0, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        DrawList(list, world, *screen);
        shown = list;
    }
    GlyphAtlas::EndFrame();
    if (ownWindow) return;

    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(window, &width, &height);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, screen->framebuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glBlitFramebuffer(0, 0, screen->width, screen->height, 0, height, width, 0, GL_COLOR_BUFFER_BIT,
                      width == screen->width && height == screen->height ? GL_NEAREST : GL_LINEAR);
    SDL_GL_SwapWindow(window);
}

}  // namespace

RenderTarget::RenderTarget(int width, int height) : width(width), height(height) {}

RenderTarget::~RenderTarget() {
    if (texture) CardGarbage::Add(renderer, CardGarbage::Texture, texture);
    if (framebuffer) CardGarbage::Add(renderer, CardGarbage::Framebuffer, framebuffer);
}

std::vector<std::uint8_t> RenderTarget::Read() const {
    if (!framebuffer || renderer != currentRenderer) return {};
    std::vector<std::uint8_t> pixels(static_cast<std::size_t>(width) * height * 4);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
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
    if (rgba.size() != static_cast<std::size_t>(width) * height * 4)
        throw std::invalid_argument("Picture " + path + " has no pixels to save");
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::uint8_t*>(rgba.data()), width, height, 32,
                                                              width * 4, SDL_PIXELFORMAT_RGBA32);
    // Into memory first: the library's own way to a file does not notice that the disk is full.
    std::string png;
    SDL_RWops* const to = SDL_AllocRW();
    to->hidden.unknown.data1 = &png;
    to->write = [](SDL_RWops* self, const void* data, std::size_t size, std::size_t count) {
        static_cast<std::string*>(self->hidden.unknown.data1)->append(static_cast<const char*>(data), size * count);
        return count;
    };
    const bool made = surface && IMG_SavePNG_RW(surface, to, 0) == 0;
    SDL_FreeRW(to);
    SDL_FreeSurface(surface);
    if (!made) throw std::runtime_error("Picture " + path + " cannot be made: " + SDL_GetError());
    core::Files::Write(path, png, core::Files::Access::Normal, core::Files::Flush::Later);
}

}  // namespace engine
