/*
 * Turns drawing, uploading and copying to the window into OpenGL jobs for one CardThread. The
 * caller's side decides at once what a texture or target is called and whether this card knows it,
 * by comparing its `renderer` with the card's id; the jobs carry copies of what they need.
 * Textures come to the card when they are bound or announced, and only their changed rows follow
 * later. Drawing relies on state that earlier jobs leave behind: SetUp's buffers stay bound for
 * Fill, and DrawInto chooses where the next drawing goes.
 */
#include "engine/render/Card.h"

#include <cstddef>
#include <stdexcept>

#include "engine/render/CardGarbage.h"
#include "engine/render/Shaders.h"
#include "engine/render/SleepingPictures.h"

namespace engine {

namespace {

Card* currentCard = nullptr;
// Ids count on from 1 and are not used again, so what belonged to an earlier card is not mistaken
// for the present one's.
std::uint32_t lastCard = 0;

// The pieces of source are joined in order, each ending at its zero byte. This lets Link put one
// common head before every fragment shader.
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
    // While they are attached this only marks the shaders; they go when the program does.
    glDeleteShader(vertex);
    glDeleteShader(pixel);
    GLint good = 0;
    glGetProgramiv(program.name, GL_LINK_STATUS, &good);
    if (!good) throw std::runtime_error("A shader program cannot be linked");
    // Uniforms are set on the program in use, and it keeps them, so the units 0 and 1 need to be
    // named only once. A shader that lacks one of these uniforms has location -1, which OpenGL
    // ignores.
    glUseProgram(program.name);
    glUniform1i(glGetUniformLocation(program.name, "picture"), 0);
    glUniform1i(glGetUniformLocation(program.name, "second"), 1);
    program.view = glGetUniformLocation(program.name, "view");
    program.part = glGetUniformLocation(program.name, "part");
    program.offsets = glGetUniformLocation(program.name, "offsets");
    program.weights = glGetUniformLocation(program.name, "weights");
    return program;
}

// `smaller` is the filter for pictures drawn below their size. A sampler overrules the texture's
// own filters, so GL_LINEAR works for a texture without mipmaps.
GLuint NewSampler(GLint smaller) {
    GLuint name = 0;
    glGenSamplers(1, &name);
    glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER, smaller);
    glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glSamplerParameteri(name, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glSamplerParameteri(name, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    return name;
}

}  // namespace

Card::Card(CardThread::UseContext useContext) : id(++lastCard), thread(std::move(useContext)) {
    // OpenGL calls need the context current on their thread, so even the set-up is a job.
    thread.Do([this] { SetUp(); });
    thread.Finish();
    currentCard = this;
}

void Card::SetUp() {
    plain = Link(kPlainShader);
    sprite = Link(kSpriteShader);
    text = Link(kTextShader);
    mask = Link(kMaskShader);
    gauss = Link(kGaussShader);
    copy = Link(kCopyShader);
    const auto* const name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    isSoftware = name && std::string_view(name).starts_with("llvmpipe");
    nearSampler = NewSampler(GL_LINEAR);
    farSampler = NewSampler(GL_LINEAR_MIPMAP_NEAREST);

    // The array and both buffers stay bound from here on. Fill writes to whatever is bound, so a
    // job that binds others would have to put these back.
    GLuint array = 0, vertexBuffer = 0, indexBuffer = 0;
    glGenVertexArrays(1, &array);
    glBindVertexArray(array);
    glGenBuffers(1, &vertexBuffer);
    glGenBuffers(1, &indexBuffer);
    glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    // The offset counts from the start of the buffer bound at this moment, so the vertex buffer
    // has to be bound before. Normalized bytes reach the shader as 0 to 1, so 255 becomes 1.
    const auto part = [](GLuint index, GLint size, GLenum type, GLboolean normalized, std::size_t offset) {
        glEnableVertexAttribArray(index);
        glVertexAttribPointer(index, size, type, normalized, sizeof(Vertex), reinterpret_cast<const void*>(offset));
    };
    part(0, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, x));
    part(1, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, u));
    part(2, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, u2));
    part(3, 4, GL_UNSIGNED_BYTE, GL_TRUE, offsetof(Vertex, color));

    // One transparent pixel, bound in place of a picture that cannot be had.
    const std::uint32_t nothing = 0;
    Uploads::NewTexture(clear, 1, 1, GL_RGBA, &nothing);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    // Colours are expected to be multiplied by their alpha already, hence GL_ONE for the source.
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    // Rows lie without gaps. With OpenGL's usual alignment of 4, a glyph row of 5 bytes would be
    // read as 8.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
}

// What is left on the card goes with the context.
Card::~Card() {
    CardGarbage::Collect(id);
    currentCard = nullptr;
}

Card* Card::Current() { return currentCard; }

void Card::SetPixelsPerUnit(float pixels) {
    constexpr float kOfThePages = 1.5f;
    // At 0.75 pixels or fewer for a unit, pages go up at half size. Only the change from half to
    // whole puts pages to sleep; the other way leaves those on the card as they are.
    const bool half = pixels <= kOfThePages / 2;
    knowsScreen = true;
    if (std::exchange(halfPages, half) && !half) SleepingPictures::PutToSleep(Texture::Use::Page);  // to wake whole
}

void Card::Clean() {
    for (const CardGarbage::Item& item : CardGarbage::Collect(id)) {
        thread.Do([this, item] {
            if (item.kind == CardGarbage::Framebuffer) return glDeleteFramebuffers(1, &item.name);
            // Uploads hears of it before the name is deleted, so that it does not go on with a
            // picture whose texture is gone. Framebuffers have returned above, as they never pass
            // through it.
            uploads.Drop(item.name);
            glDeleteTextures(1, &item.name);
        });
    }
}

void Card::UploadAhead() {
    // Before SetPixelsPerUnit nobody knows whether pages should be halved. The announced pictures
    // are not taken yet, so they remain for a later call.
    if (!knowsScreen) return;
    const std::vector<TextureRef> pictures = Uploads::TakeAnnounced();
    for (const TextureRef& picture : pictures) Upload(*picture);
    if (!pictures.empty()) thread.Do([this] { thread.AddChore([this] { return uploads.Step(); }); });
}

void Card::DrawInto(RenderTarget& target) {
    // A target new to this card gets fresh names and a fresh record of changes. They are counted
    // here, not asked of OpenGL, so the caller has them without waiting for the job.
    const bool known = std::exchange(target.renderer, id) == id;
    if (!known) {
        target.changes = Changes(isSoftware ? kFine : kCoarse);
        target.texture = ++lastName;
        target.framebuffer = ++lastName;
    }
    thread.Do([known, width = target.width, height = target.height, texture = target.texture,
               framebuffer = target.framebuffer] {
        glViewport(0, 0, width, height);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        // A known target keeps its storage and needs only the viewport and the binding, so its
        // size must stay what it was at the first drawing.
        if (known) return;
        glActiveTexture(Uploads::kSpareUnit);
        Uploads::NewTexture(texture, width, height, GL_RGBA, nullptr);
        glBindTexture(GL_TEXTURE_2D, 0);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
        if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
            throw std::runtime_error("No picture of " + std::to_string(width) + " x " + std::to_string(height) +
                                     " pixels can be drawn here");
    });
}

// Replaces the contents of both buffers and copies the data, so the caller may reuse its own at
// once. Empty indices are fine for those who draw with glDrawArrays.
void Card::Fill(std::span<const Vertex> vertices, std::span<const std::uint32_t> indices) {
    thread.Do([vertices = std::vector(vertices.begin(), vertices.end()),
               indices = std::vector(indices.begin(), indices.end())] {
        glBufferData(GL_ARRAY_BUFFER, std::ssize(vertices) * sizeof vertices[0], vertices.data(), GL_STREAM_DRAW);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, std::ssize(indices) * sizeof indices[0], indices.data(), GL_STREAM_DRAW);
    });
}

void Card::Upload(Texture& texture) {
    if (texture.renderer == id) return UploadChanges(texture);
    // A sleeping picture's pixels may come back in another Texture. They are read from `source`,
    // while the name and the state go to `texture`.
    const TextureRef woken = SleepingPictures::Wake(texture);
    Texture& source = woken ? *woken : texture;
    // `renderer` stays as it was, by which Bind sees that it must use `clear`.
    if (source.Pixels().empty()) return;  // another renderer had them; only tests make a second one
    texture.renderer = id;
    texture.card = ++lastName;
    // Pages count as having mipmaps from the start, so Bind does not generate them.
    texture.mipmaps = texture.use == Texture::Use::Page;
    texture.changedFrom = texture.changedTo = 0;
    // A texture that changes often keeps its pixels, because UploadChanges reads rows from them
    // later; others give theirs away. A page with a side of 1 is not halved, since nothing would
    // be left of that side.
    Uploads::Picture picture{
        texture.card,
        texture.width,
        texture.height,
        texture.use,
        texture.ChangesOften() ? source.Pixels() : source.TakePixels(),
        halfPages && texture.use == Texture::Use::Page && std::min(texture.width, texture.height) > 1};
    thread.Do([this, picture = std::move(picture)]() mutable { uploads.Add(std::move(picture)); });
}

void Card::UploadChanges(Texture& texture) {
    // The rows run from `from` up to but without `to`: 2 and 5 send the rows 2, 3 and 4. Both are
    // reset, so the same change is not sent twice.
    const int from = std::exchange(texture.changedFrom, 0), to = std::exchange(texture.changedTo, 0);
    if (from >= to) return;
    const std::ptrdiff_t row = std::ptrdiff_t{texture.width} * texture.BytesPerPixel();
    const GLenum format = texture.use == Texture::Use::Glyphs ? GL_RED : GL_RGBA;
    thread.Do([this, from, to, format, name = texture.card, width = texture.width,
               rows = std::vector(texture.Pixels().begin() + from * row, texture.Pixels().begin() + to * row)] {
        // The picture has to be whole on the card before rows in it are replaced.
        uploads.Complete(name);
        glActiveTexture(Uploads::kSpareUnit);
        glBindTexture(GL_TEXTURE_2D, name);
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, from, width, to - from, format, GL_UNSIGNED_BYTE, rows.data());
        glBindTexture(GL_TEXTURE_2D, 0);
    });
}

void Card::Bind(int unit, Texture& texture, bool mipmaps) {
    Upload(texture);
    if (texture.renderer != id) return BindName(unit, clear, nearSampler);
    // Every change would leave the smaller levels out of date, so such textures do without them.
    mipmaps = mipmaps && !texture.ChangesOften();
    BindName(unit, texture.card, mipmaps ? farSampler : nearSampler);
    if (!mipmaps || std::exchange(texture.mipmaps, true)) return;
    // Works on the texture that BindName has just left bound on the active unit, so no other
    // binding may come between.
    thread.Do([] {
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 13);
        glGenerateMipmap(GL_TEXTURE_2D);
    });
}

void Card::Bind(int unit, const RenderTarget& target) {
    // A target that this card has never drawn into has no texture here and shows as transparent.
    BindName(unit, target.renderer == id ? target.texture : clear, nearSampler);
}

void Card::BindName(int unit, GLuint name, GLuint sampler) {
    thread.Do([this, unit, name, sampler] {
        uploads.Complete(name);
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(GL_TEXTURE_2D, name);
        // The sampler belongs to the unit, not to the texture, so one texture can be drawn with
        // mipmaps now and without them next time.
        glBindSampler(unit, sampler);
    });
}

// Draws one rectangle over the whole of `to`, from pictures the caller has bound before. The job
// keeps only a reference to `shader`, which must therefore outlive it, as the card's own shaders
// do.
void Card::Pass(const Shader& shader, const Rect& part, RenderTarget& to) {
    constexpr std::uint32_t full = 0xffffffff;
    constexpr Vertex corners[] = {
        {0, 0, 0, 0, 0, 0, full}, {1, 0, 1, 0, 0, 0, full}, {0, 1, 0, 1, 0, 0, full}, {1, 1, 1, 1, 0, 0, full}};
    DrawInto(to);
    Fill(corners, {});
    thread.Do([&shader, part] {
        glDisable(GL_BLEND);
        glUseProgram(shader.name);
        // Scale and shift: the corners 0 and 1 become -1 and 1, the edges of the target.
        glUniform4f(shader.view, 2, 2, -1, -1);
        glUniform4f(shader.part, part.width, part.height, part.x, part.y);
        glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    });
}

void Card::CopyToWindow(const RenderTarget& from, const std::vector<PixelBox>& boxes) {
    // Six corners make two triangles for each box. Texture coordinates stay 0, so the position
    // alone tells the copy shader which pixel is meant.
    std::vector<Vertex> corners;
    for (const PixelBox& box : boxes) {
        const float left = static_cast<float>(box.left), right = static_cast<float>(box.right);
        const float top = static_cast<float>(box.top), bottom = static_cast<float>(box.bottom);
        for (const Vec2 at :
             {Vec2{left, top}, {right, top}, {left, bottom}, {left, bottom}, {right, top}, {right, bottom}})
            corners.push_back({at.x, at.y, 0, 0, 0, 0, 0});
    }
    Bind(0, from);
    Fill(corners, {});
    thread.Do([this, width = from.width, height = from.height, count = static_cast<GLsizei>(corners.size())] {
        // The window stays bound afterwards, so whoever draws into a target next must go through
        // DrawInto.
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glViewport(0, 0, width, height);
        glDisable(GL_BLEND);
        glUseProgram(copy.name);
        // Boxes count from the top, OpenGL from the bottom, hence the minus: with a height of
        // 1080, y = 0 becomes 1 and y = 1080 becomes -1.
        glUniform4f(copy.view, 2.f / width, -2.f / height, -1, 1);
        glDrawArrays(GL_TRIANGLES, 0, count);
    });
}

}  // namespace engine
