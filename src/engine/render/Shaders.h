#pragma once

// The shader programs. Colours are premultiplied throughout, so an alpha of 0 adds light.

namespace engine {

// `view`: from world units to the target, whose first row is the top one.
inline constexpr char kVertexShader[] = R"(#version 300 es
layout(location = 0) in vec2 place;
layout(location = 1) in vec2 uv;
layout(location = 2) in vec2 uv2;
layout(location = 3) in vec4 color;
uniform vec4 view;
out vec2 at;
out vec2 at2;
out vec4 tint;
void main() {
    at = uv;
    at2 = uv2;
    tint = color;
    gl_Position = vec4(place * view.xy + view.zw, 0.0, 1.0);
}
)";

inline constexpr char kFragmentHead[] = R"(#version 300 es
precision highp float;
uniform sampler2D picture;
uniform sampler2D second;
uniform float value;
uniform vec2 offset;
uniform float weights[10];
in vec2 at;
in vec2 at2;
in vec4 tint;
out vec4 result;
)";

// The bias keeps pictures that are drawn a little smaller than they are from looking soft.
inline constexpr char kSpriteShader[] = R"(
void main() { result = max(texture(picture, at, -0.6), vec4(at2.x)) * tint; }
)";

inline constexpr char kTextShader[] = R"(
void main() { result = texture(picture, at).r * tint; }
)";

inline constexpr char kMaskShader[] = R"(
void main() { result = texture(picture, at, -0.6) * texture(second, at2, -0.6).a * tint; }
)";

// `value`: radius in pixels. A spiral of samples, each from a mipmap whose texels are about as far apart as the
// samples.
inline constexpr char kBlurShader[] = R"(
void main() {
    vec2 across = dFdx(at) * value * 2.2, down = dFdy(at) * value * 2.2;
    vec2 size = vec2(textureSize(picture, 0));
    float level = max(0.0, log2(max(length(across * size), length(down * size)) / 2.0));
    vec4 sum = vec4(0.0);
    float total = 0.0;
    for (int i = 0; i < 32; ++i) {
        float away = sqrt((float(i) + 0.5) / 32.0), angle = float(i) * 2.399963;
        float weight = exp(-2.42 * away * away);
        sum += weight * textureLod(picture, at + away * (cos(angle) * across + sin(angle) * down), level);
        total += weight;
    }
    result = sum / total * tint;
}
)";

// One of the two passes over a whole view; `offset` is the way from one sample to the next.
inline constexpr char kPassShader[] = R"(
void main() {
    vec4 sum = weights[0] * texture(picture, at);
    for (int i = 1; i < 10; ++i)
        sum += weights[i] * (texture(picture, at + float(i) * offset) + texture(picture, at - float(i) * offset));
    result = sum;
}
)";

}  // namespace engine
