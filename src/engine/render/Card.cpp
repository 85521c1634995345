#include "engine/render/Card.h"

#include <cstddef>
#include <cstring>
#include <stdexcept>

#include "engine/render/CardGarbage.h"
#include "engine/render/Shaders.h"
#include "engine/render/SleepingPictures.h"

namespace engine {

namespace {

std::uint32_t currentCard = 0, lastCard = 0;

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

Card::Shader Link(const char* fragment) {
    Card::Shader program;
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
    program.part = glGetUniformLocation(program.name, "part");
    program.offsets = glGetUniformLocation(program.name, "offsets");
    program.weights = glGetUniformLocation(program.name, "weights");
    return program;
}

GLuint NewSampler(GLint smaller) {
    GLuint name = 0;
    glGenSamplers(1, &name);
    glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER, smaller);
    glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glSamplerParameteri(name, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glSamplerParameteri(name, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    return name;
}

// Bound, and without mipmaps.
GLuint NewTexture(int width, int height, GLenum format, const void* pixels) {
    GLuint name = 0;
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glTexImage2D(GL_TEXTURE_2D, 0, format == GL_RED ? GL_R8 : GL_RGBA8, width, height, 0, format, GL_UNSIGNED_BYTE,
                 pixels);
    return name;
}

// Each pixel is the mean of four.
std::vector<std::uint8_t> Halved(const std::vector<std::uint8_t>& rgba, std::size_t width, std::size_t height) {
    std::vector<std::uint8_t> half(width / 2 * (height / 2) * 4);
    std::uint8_t* to = half.data();
    for (std::size_t y = 0; y + 1 < height; y += 2) {
        const std::uint8_t *upper = &rgba[y * width * 4], *lower = upper + width * 4;
        for (std::size_t x = 0; x + 1 < width; x += 2, upper += 8, lower += 8, to += 4) {
            std::uint64_t a, b;
            std::memcpy(&a, upper, 8);
            std::memcpy(&b, lower, 8);
            constexpr std::uint64_t kEven = 0x00ff00ff00ff00ff;  // every other channel, with room for its sum
            const auto mean = [](std::uint64_t sums) { return (sums + (sums >> 32) + 0x00020002) >> 2 & 0x00ff00ff; };
            const auto pixel = static_cast<std::uint32_t>(mean((a & kEven) + (b & kEven)) |
                                                          mean((a >> 8 & kEven) + (b >> 8 & kEven)) << 8);
            std::memcpy(to, &pixel, 4);
        }
    }
    return half;
}

}  // namespace

Card::Card()
    : id(++lastCard),
      plain(Link(kPlainShader)),
      sprite(Link(kSpriteShader)),
      text(Link(kTextShader)),
      mask(Link(kMaskShader)),
      gauss(Link(kGaussShader)),
      nearSampler(NewSampler(GL_LINEAR)),
      farSampler(NewSampler(GL_LINEAR_MIPMAP_NEAREST)) {
    currentCard = id;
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

    const std::uint32_t nothing = 0;
    clear = NewTexture(1, 1, GL_RGBA, &nothing);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
}

// What is left on the card goes with the context.
Card::~Card() {
    CardGarbage::Collect(id);
    currentCard = 0;
}

std::uint32_t Card::Current() { return currentCard; }

void Card::SetPixelsPerUnit(float pixels) {
    constexpr float kOfThePages = 1.5f;
    const bool half = pixels <= kOfThePages / 2;
    if (std::exchange(halfPages, half) && !half) SleepingPictures::PutToSleep(Texture::Use::Page);  // to wake whole
}

void Card::Clean() {
    for (const CardGarbage::Item& item : CardGarbage::Collect(id)) {
        if (item.kind == CardGarbage::Texture)
            glDeleteTextures(1, &item.name);
        else
            glDeleteFramebuffers(1, &item.name);
    }
}

void Card::DrawInto(RenderTarget& target) {
    glViewport(0, 0, target.width, target.height);
    if (target.renderer == id) return glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    target.renderer = id;
    target.changes.Forget();
    glActiveTexture(GL_TEXTURE2);  // which no program reads, so that what is bound stays so
    target.texture = NewTexture(target.width, target.height, GL_RGBA, nullptr);
    glBindTexture(GL_TEXTURE_2D, 0);
    glGenFramebuffers(1, &target.framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target.texture, 0);
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
        throw std::runtime_error("No picture of " + std::to_string(target.width) + " x " +
                                 std::to_string(target.height) + " pixels can be drawn here");
}

void Card::Fill(std::span<const Vertex> vertices, std::span<const std::uint32_t> indices) {
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size_bytes()), vertices.data(), GL_STREAM_DRAW);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size_bytes()), indices.data(),
                 GL_STREAM_DRAW);
}

void Card::Upload(Texture& texture) {
    const GLenum format = texture.use == Texture::Use::Glyphs ? GL_RED : GL_RGBA;
    if (texture.renderer != id) {
        const TextureRef woken = SleepingPictures::Wake(texture);
        const std::vector<std::uint8_t>& pixels = (woken ? *woken : texture).Pixels();
        // Another renderer had the pixels; only tests make a second one.
        if (pixels.empty()) return glBindTexture(GL_TEXTURE_2D, clear);
        texture.renderer = id;
        texture.card = halfPages && texture.use == Texture::Use::Page
                           ? NewTexture(texture.width / 2, texture.height / 2, format,
                                        Halved(pixels, texture.width, texture.height).data())
                           : NewTexture(texture.width, texture.height, format, pixels.data());
        texture.mipmaps = false;
        if (!texture.ChangesOften()) texture.DropPixels();
    } else {
        glBindTexture(GL_TEXTURE_2D, texture.card);
        if (texture.changedFrom >= texture.changedTo) return;
        const std::size_t row = static_cast<std::size_t>(texture.width) * texture.BytesPerPixel();
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, texture.changedFrom, texture.width,
                        texture.changedTo - texture.changedFrom, format, GL_UNSIGNED_BYTE,
                        texture.Pixels().data() + texture.changedFrom * row);
    }
    texture.changedFrom = texture.changedTo = 0;
}

void Card::Bind(int unit, Texture& texture, bool mipmaps) {
    glActiveTexture(GL_TEXTURE0 + unit);
    Upload(texture);
    mipmaps = mipmaps && !texture.ChangesOften();
    glBindSampler(unit, mipmaps ? farSampler : nearSampler);
    if (!mipmaps || std::exchange(texture.mipmaps, true)) return;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, texture.use == Texture::Use::Page ? 3 - halfPages : 13);
    glGenerateMipmap(GL_TEXTURE_2D);
}

void Card::Bind(int unit, const RenderTarget& target) {
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, target.renderer == id ? target.texture : clear);
    glBindSampler(unit, nearSampler);
}

void Card::Pass(const Shader& shader, const Rect& part, RenderTarget& to) {
    constexpr std::uint32_t full = 0xffffffff;
    constexpr Vertex corners[] = {
        {0, 0, 0, 0, 0, 0, full}, {1, 0, 1, 0, 0, 0, full}, {0, 1, 0, 1, 0, 0, full}, {1, 1, 1, 1, 0, 0, full}};
    DrawInto(to);
    glDisable(GL_BLEND);
    Fill(corners, {});
    glUniform4f(shader.view, 2, 2, -1, -1);
    glUniform4f(shader.part, part.width, part.height, part.x, part.y);
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

}  // namespace engine
