#pragma once

// The shader programs. Colours are premultiplied throughout, so an alpha of 0 adds light.

namespace engine {

// `view`: from world units to the target, whose first row is the top one. `part`: from the place in a picture to that
// in the copy that stands for it.
inline constexpr char kVertexShader[] = R"(#version 300 es
layout(location = 0) in vec2 place;
layout(location = 1) in vec2 uv;
layout(location = 2) in vec2 uv2;
layout(location = 3) in vec4 color;
uniform vec4 view;
uniform vec4 part;
out vec2 at;
out vec2 at2;
out vec4 tint;
void main() {
    at = uv * part.xy + part.zw;
    at2 = uv2;
    tint = color;
    gl_Position = vec4(place * view.xy + view.zw, 0.0, 1.0);
}
)";

inline constexpr char kFragmentHead[] = R"(#version 300 es
precision highp float;
uniform sampler2D picture;
uniform sampler2D second;
uniform vec2 offsets[3];
uniform vec4 weights;
in vec2 at;
in vec2 at2;
in vec4 tint;
out vec4 result;
)";

inline constexpr char kPlainShader[] = R"(
void main() { result = tint; }
)";

// The bias keeps pictures that are drawn a little smaller than they are from looking soft.
inline constexpr char kSpriteShader[] = R"(
void main() { result = max(texture(picture, at, -0.3), vec4(at2.x)) * tint; }
)";

inline constexpr char kTextShader[] = R"(
void main() { result = texture(picture, at).r * tint; }
)";

inline constexpr char kMaskShader[] = R"(
void main() { result = texture(picture, at, -0.3) * texture(second, at2, -0.3).a * tint; }
)";

// One of the two passes of a blur: the middle and three samples on either side.
inline constexpr char kGaussShader[] = R"(
vec4 both(vec2 away) { return texture(picture, at + away) + texture(picture, at - away); }
void main() {
    result = weights.x * texture(picture, at) + weights.y * both(offsets[0]) + weights.z * both(offsets[1]) +
             weights.w * both(offsets[2]);
}
)";

// To the window, whose first row is the lowest one.
inline constexpr char kCopyShader[] = R"(
void main() {
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    result = texelFetch(picture, ivec2(pixel.x, textureSize(picture, 0).y - 1 - pixel.y), 0);
}
)";

}  // namespace engine
