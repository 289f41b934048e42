// frames_floor WORK: does the same work as the game of that name with hand-written OpenGL, with one draw call per
// object, until the meter ends it. Like the game, it computes in each frame what is in view, the poses of the
// characters and the positions of the drops, with the simplest loops that do so.

#include "bench/frames/Things.h"
#include "bench/frames/Window.h"
#include "platform/GLContext.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <algorithm>
#include <functional>
#include <random>

using namespace kivo;
using namespace kivo::bench;
using math3d::Vector3;
using tests::Shape;
using tests::ShapeVertex;

namespace {

using Frame = std::function<void(int number)>;

// The same camera and light as in games/stage.py.
constexpr const char *kVertexShader = R"(
    layout(location = 0) in vec3 position;
    layout(location = 1) in vec3 normal;
    layout(location = 2) in vec2 texcoord;
    layout(location = 3) in vec4 color;
    layout(location = 4) in vec4 bones;
    layout(location = 5) in vec4 weights;
    uniform mat4 world;
    uniform mat4 palette[60];
    out vec2 uv;
    out vec4 shade;
    void main() {
        mat4 whole = world;
    #ifdef SKINNED
        whole *= palette[int(bones.x)] * weights.x + palette[int(bones.y)] * weights.y;
    #endif
        vec4 place = whole * vec4(position, 1);
        const float distance = 300 / tan(radians(15.0));
        gl_Position = vec4(place.xy / vec2(400, 300), place.z / 500, 1 + place.z / distance);
        uv = texcoord;
        shade = color;
    #ifdef LIT
        shade.rgb *= 0.25 + 0.75 * max(dot(mat3(whole) * normal, vec3(0, 0.6, -0.8)), 0);
    #endif
    })";
constexpr const char *kFragmentShader = R"(
    uniform sampler2D picture;
    in vec2 uv;
    in vec4 shade;
    out vec4 result;
    void main() { result = texture(picture, uv) * shade; })";

[[noreturn]] void Fail(const char *why) {
    std::fprintf(stderr, "%s\n", why);
    std::exit(1);
}

struct Uniforms {
    GLint world, palette;
};
// Leaves the program current for all later draws. `macros` is pasted between the version, which
// GLSL wants first, and the shader text, so each macro needs its own line end.
Uniforms UseProgram(const char *macros) {
    const GLuint program = glCreateProgram();
    for (const auto &[stage, text] :
         {std::pair{GL_VERTEX_SHADER, kVertexShader}, {GL_FRAGMENT_SHADER, kFragmentShader}}) {
        const char *const parts[] = {"#version 330\n", macros, text};
        const GLuint shader = glCreateShader(stage);
        glShaderSource(shader, std::size(parts), parts, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    glUseProgram(program);
    // A program that failed to link cannot be used, so glUseProgram sets an error. This catches
    // compile errors too, as they make the link fail.
    if (glGetError() != GL_NO_ERROR) Fail("The shaders do not link.");
    return {glGetUniformLocation(program, "world"), glGetUniformLocation(program, "palette")};
}

// Returns the number of indices.
GLsizei UseShape(const Shape &shape) {
    const auto upload = [](GLenum target, const auto &items) {
        GLuint buffer;
        glGenBuffers(1, &buffer);
        glBindBuffer(target, buffer);
        glBufferData(target, std::span(items).size_bytes(), items.data(), GL_STATIC_DRAW);
    };
    // Both buffers stay bound. glVertexAttribPointer records the buffer that is bound to
    // GL_ARRAY_BUFFER when it is called, so the vertices have to be uploaded first.
    upload(GL_ARRAY_BUFFER, shape.vertices);
    upload(GL_ELEMENT_ARRAY_BUFFER, shape.indices);
    // The order is that of the locations 0 to 5 in the vertex shader. Colors are scaled, so 255
    // arrives as 1.0; bone numbers are not, so 59 arrives as 59.0 and can index the palette.
    const struct {
        GLint size;
        GLenum type;
        size_t offset;
        bool isFraction;
    } attributes[] = {
        {3, GL_FLOAT, offsetof(ShapeVertex, position)},
        {3, GL_FLOAT, offsetof(ShapeVertex, normal)},
        {2, GL_FLOAT, offsetof(ShapeVertex, uv)},
        {4, GL_UNSIGNED_BYTE, offsetof(ShapeVertex, color), true},
        {4, GL_UNSIGNED_BYTE, offsetof(ShapeVertex, bones)},
        {4, GL_FLOAT, offsetof(ShapeVertex, weights)},
    };
    for (GLuint index = 0; const auto &[size, type, offset, isFraction] : attributes) {
        glVertexAttribPointer(index, size, type, isFraction, sizeof(ShapeVertex), reinterpret_cast<void *>(offset));
        glEnableVertexAttribArray(index++);
    }
    return GLsizei(shape.indices.size());
}

// Expects kTextureSize squared pixels. GL_BGRA with bytes matches 0xAARRGGBB in little-endian
// memory. The texture stays bound, so callers with a single texture ignore the result.
GLuint UseTexture(const std::vector<uint32_t> &pixels) {
    GLuint texture;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kTextureSize, kTextureSize, 0, GL_BGRA, GL_UNSIGNED_BYTE, pixels.data());
    glGenerateMipmap(GL_TEXTURE_2D); // as the engine does, for objects that are small on the screen
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    return texture;
}

void UseBlending() {
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
}

// Rotates around z, and then moves.
struct Placement {
    // The matrix is stored column by column, as OpenGL reads it, with the position in m[12] to
    // m[14]. Rain relies on the implicit conversion from Vector3.
    Placement(const Vector3 &position, float angle = 0)
        : m{std::cos(angle), std::sin(angle), 0,          0, -std::sin(angle), std::cos(angle), 0, 0, 0, 0, 1, 0,
            position.x,      position.y,      position.z, 1} {}
    float &X() { return m[12]; }
    // Worms uploads a vector of placements as one run of matrices, so the struct must hold nothing
    // but these 16 floats.
    float m[16];
};

// Returns the centers of the cells of a grid over the window, row by row from the bottom left, moved by `offset`.
// `columnsBeyond` columns on each side and `rowsBeyond` rows below and above are outside of the window.
std::vector<Placement> MakeGrid(int columns, int rows, const Vector3 &offset, int columnsBeyond = 0,
                                int rowsBeyond = 0) {
    std::vector<Placement> places;
    // With 100 columns, column 0 is centered at (0.5 / 100 - 0.5) * 800 = -396 and the next at
    // -388. Column -1 would be at -404, beyond the edge at -400.
    for (int row = -rowsBeyond; row < rows + rowsBeyond; ++row)
        for (int column = -columnsBeyond; column < columns + columnsBeyond; ++column)
            places.emplace_back(offset + Vector3{((float(column) + 0.5f) / float(columns) - 0.5f) * kWidth,
                                                 ((float(row) + 0.5f) / float(rows) - 0.5f) * kHeight, 0});
    return places;
}

// Uses the program, buffers and texture that are current. Only the world matrix changes between
// objects.
void Draw(const Uniforms &uniforms, const Placement &place, GLsizei indices) {
    glUniformMatrix4fv(uniforms.world, 1, false, place.m);
    glDrawElements(GL_TRIANGLES, indices, GL_UNSIGNED_SHORT, nullptr);
}

Frame Crates(int columns, int rows, bool areMoved) {
    const Uniforms uniforms = UseProgram("#define LIT\n");
    const GLsizei indices = UseShape(MakeCrate());
    UseTexture(PaintTexture(0));
    glEnable(GL_DEPTH_TEST);
    return [=, places = MakeGrid(columns, rows, {0, 0, 2})](int number) mutable {
        for (Placement &place : places) {
            // Even frames add 1 and odd frames take it back, so the crates do not drift.
            if (areMoved) place.X() += number % 2 ? -1 : 1;
            Draw(uniforms, place, indices);
        }
    };
}

struct Plane {
    Vector3 normal; // points inside
    // normal.Dot(point) + distance is the signed distance of a point from the plane, positive
    // inside.
    float distance;
};
// The frustum of the camera in the vertex shader.
std::array<Plane, 6> MakeFrustum() {
    // `away` is the distance from the eye to the plane z = 0, 300 / tan(15°) or about 1119.6. Each
    // side plane goes through an edge of the window and the eye at z = -away. The right one gets a
    // distance of about +376.7, so the origin is inside.
    const float middle = kHeight / 2, side = kWidth / 2, away = middle / std::tan(std::numbers::pi_v<float> / 12);
    const auto through = [=](const Vector3 &edge, const Vector3 &normal) {
        return Plane{normal.Normalized(), -normal.Normalized().Dot(edge)};
    };
    return {through({side, 0, 0}, {-away, 0, side}),
            through({-side, 0, 0}, {away, 0, side}),
            through({0, middle, 0}, {0, -away, middle}),
            through({0, -middle, 0}, {0, away, middle}),
            through({0, 0, -500}, {0, 0, 1}),
            through({0, 0, 500}, {0, 0, -1})};
}

// 50,000 crates, of which 1,000 are in view.
Frame Crowd() {
    const Uniforms uniforms = UseProgram("#define LIT\n");
    const GLsizei indices = UseShape(MakeCrate());
    UseTexture(PaintTexture(0));
    glEnable(GL_DEPTH_TEST);
    // This gives (40 + 2 * 105) * (25 + 2 * 87) = 250 * 199 = 49,750 places. The 40 by 25 in the
    // middle fill the window.
    const std::vector<Placement> places = MakeGrid(40, 25, {0, 0, 2}, 105, 87);
    std::vector<Vector3> middles;
    for (const Placement &place : places) middles.emplace_back(place.m[12], place.m[13], place.m[14]);
    return [=, planes = MakeFrustum(), radius = Vector3{3, 2, 2}.Length()](int) {
        for (size_t i = 0; i < places.size(); ++i) {
            const auto reaches = [&](const Plane &plane) {
                // A crate is skipped only if its whole sphere is behind a plane. The radius is
                // sqrt(9 + 4 + 4), about 4.12, and the nearest centers beyond the window are 10
                // pixels outside, so they are skipped.
                return plane.normal.Dot(middles[i]) + plane.distance > -radius;
            };
            if (std::ranges::all_of(planes, reaches)) Draw(uniforms, places[i], indices);
        }
    };
}

Frame Worms() {
    const Uniforms uniforms = UseProgram("#define LIT\n#define SKINNED\n");
    const GLsizei indices = UseShape(MakeWorm());
    UseTexture(PaintTexture(0));
    glEnable(GL_DEPTH_TEST);
    constexpr int kSegments = 30;
    // The animation: the bend of each bone, at equally spaced times.
    std::vector<std::array<float, kBones>> keys(kSegments + 1);
    for (int key = 0; key <= kSegments; ++key)
        for (int bone = 0; bone < kBones; ++bone) keys[key][bone] = GetBend(bone, float(key) / kSegments);
    // A worm is 59 * 0.8 = 47.2 high and stands on its origin, so the offset of -24 roughly
    // centers it in its cell.
    return [=, places = MakeGrid(10, 10, {0, -24, 0})](int number) {
        std::vector<Placement> palette;
        palette.reserve(kBones);
        for (size_t i = 0; i < places.size(); ++i) {
            // Each worm is a hundredth of the cycle ahead of the one before it, and each frame
            // adds another hundredth. The largest time is 99 / 100 * 30 = 29.7, which blends keys
            // 29 and 30 with a share of 0.7, so the second index stays in range.
            const float time = float((i + number) % places.size()) / float(places.size()) * kSegments;
            const auto &before = keys[size_t(time)], &after = keys[size_t(time) + 1];
            const float share = time - std::floor(time);
            Vector3 joint = {0, 0, 0};
            float angle = 0;
            palette.clear();
            for (int bone = 0; bone < kBones; ++bone) {
                // Bends are relative to the parent, so they add up along the chain.
                angle += std::lerp(before[bone], after[bone], share);
                const Vector3 along = Vector3{-std::sin(angle), std::cos(angle), 0} * kBoneLength;
                // Moves the bone's rest position, bone * kBoneLength up the y axis, to `joint`.
                // The rotation alone would take it to along * bone, so this is subtracted. In a
                // straight worm both are equal, and the matrix is the identity.
                palette.emplace_back(joint - along * float(bone), angle);
                joint += along;
            }
            glUniformMatrix4fv(uniforms.palette, kBones, false, palette[0].m);
            Draw(uniforms, places[i], indices);
        }
    };
}

// 10,000 drops that live for a second, and begin at different times.
Frame Rain() {
    struct Corner {
        Vector3 position;
        uint32_t color;
    };
    struct Drop {
        Vector3 birth;
        float age;
    };
    const Uniforms uniforms = UseProgram("");
    UseTexture(std::vector(kTextureSize * kTextureSize, 0xFFFFFFFF));
    UseBlending();

    std::mt19937 random;
    std::uniform_real_distribution<float> across(-1, 1), share(0, 1);
    const Shape square = Shape::Square(1);
    Shape squares;
    std::vector<Drop> drops(10'000);
    for (Drop &drop : drops) {
        const Vector3 direction = Vector3{across(random), across(random), across(random)}.Normalized();
        drop = {direction * (230 * share(random)) + Vector3{0, 50, 0}, share(random)};
        squares.Add(square);
    }
    const GLsizei indices = UseShape(squares);
    GLuint buffer;
    glGenBuffers(1, &buffer);
    // Positions and colors now come from this buffer, while texture coordinates and indices still
    // come from those of UseShape. It stays bound, so glMapBuffer finds it in each frame.
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(squares.vertices.size() * sizeof(Corner)), nullptr, GL_STREAM_DRAW);
    glVertexAttribPointer(0, 3, GL_FLOAT, false, sizeof(Corner), nullptr);
    glVertexAttribPointer(3, 4, GL_UNSIGNED_BYTE, true, sizeof(Corner),
                          reinterpret_cast<void *>(offsetof(Corner, color)));
    return [=](int) mutable {
        auto *corner = static_cast<Corner *>(glMapBuffer(GL_ARRAY_BUFFER, GL_WRITE_ONLY));
        for (Drop &drop : drops) {
            drop.age += 1 / 60.f;
            // Keeps the fraction, so the drops stay spread over time.
            if (drop.age >= 1) drop.age -= 1;
            // Alpha goes from 255 at birth to about 32 at the end. At age 0.5 it is 143, and the
            // drop has fallen by 100 * 0.25 = 25.
            const uint32_t color = uint32_t(255 - 223 * drop.age) << 24 | 0xFFFFFF;
            const Vector3 position = drop.birth - Vector3{0, 100 * drop.age * drop.age, 0};
            // The order must be that of the vertices in `squares`, since the indices and texture
            // coordinates refer to it.
            for (const auto &vertex : square.vertices) *corner++ = {position + vertex.position, color};
        }
        glUnmapBuffer(GL_ARRAY_BUFFER);
        Draw(uniforms, Vector3{0, 0, 0}, indices);
    };
}

Frame Sprites() {
    const Uniforms uniforms = UseProgram("");
    const GLsizei indices = UseShape(Shape::Square(kTextureSize / 2));
    std::array<GLuint, kTextures> textures;
    for (int i = 0; i < kTextures; ++i) textures[i] = UseTexture(PaintTexture(i));
    UseBlending();
    return [=, places = MakeGrid(100, 50, {0, 0, 0})](int number) mutable {
        for (size_t i = 0; i < places.size(); ++i) {
            // Every tenth sprite, 500 of 5,000, moves 3 pixels and back. Neighbors have different
            // textures, so each draw needs its own bind.
            if (i % 10 == 0) places[i].X() += number % 2 ? -3 : 3;
            glBindTexture(GL_TEXTURE_2D, textures[i % kTextures]);
            Draw(uniforms, places[i], indices);
        }
    };
}

// Sets up one work and returns the function that draws its frames. The lambdas hold their data by
// value, as they outlive this call, but count on the OpenGL state that the setup left, so a second
// call would disturb the first work.
Frame Prepare(std::string_view work) {
    if (work == "empty") return [](int) {};
    if (work == "still") return Crates(100, 100, false);
    if (work == "moved") return Crates(100, 100, true);
    if (work == "culled") return Crowd();
    if (work == "skinned") return Worms();
    if (work == "particles") return Rain();
    if (work == "sprites") return Sprites();
    Fail("Usage: frames_floor empty|still|moved|culled|skinned|particles|sprites");
}

} // namespace

int main(int argc, char **argv) {
    platform::RegisterWindowClass({.name = "Floor", .procedure = platform::DefaultWindowProc});
    platform::GLFormat format;
    const auto window = platform::CreateWindow("Floor", "Floor", 0, {0, 0, kWidth, kHeight});
    platform::ShowWindow(window, platform::ShowCommand::Show);
    const auto context = platform::GLContext::Create(window, format);
    if (!context || !context->MakeCurrent()) Fail("There is no OpenGL.");
    context->SetSwapInterval(0);
    const Frame frame = Prepare(argc == 2 ? argv[1] : "");
    for (int number = 0;; ++number) {
        // Without clearing the depth, the crates of the last frame would hide those at the same
        // depth in this one.
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        frame(number);
        if (!context->SwapBuffers()) Fail("The buffers cannot be swapped.");
    }
}
