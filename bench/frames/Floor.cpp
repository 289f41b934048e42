// frames_floor WORK: the picture of that game by hand-written OpenGL, with one draw a thing, until the meter ends it.
// It only draws: what is in view, the poses and the particles' places are known before the first frame.

#include "bench/frames/Things.h"
#include "bench/frames/Window.h"
#include "platform/GLContext.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <random>

using namespace kivo;
using namespace kivo::bench;
using math3d::Vector3;
using tests::Shape;
using tests::ShapeVertex;

namespace {

using Frame = std::function<void(int number)>;

// The camera and the light of games/stage.py.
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
    if (glGetError() != GL_NO_ERROR) Fail("The shaders do not link.");
    return {glGetUniformLocation(program, "world"), glGetUniformLocation(program, "palette")};
}

// Gives the number of indices.
GLsizei UseShape(const Shape &shape) {
    const auto upload = [](GLenum target, const auto &items) {
        GLuint buffer;
        glGenBuffers(1, &buffer);
        glBindBuffer(target, buffer);
        glBufferData(target, std::span(items).size_bytes(), items.data(), GL_STATIC_DRAW);
    };
    upload(GL_ARRAY_BUFFER, shape.vertices);
    upload(GL_ELEMENT_ARRAY_BUFFER, shape.indices);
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

GLuint UseTexture(const std::vector<uint32_t> &pixels) {
    GLuint texture;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kTextureSize, kTextureSize, 0, GL_BGRA, GL_UNSIGNED_BYTE, pixels.data());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    return texture;
}

void UseBlending() {
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
}

// Turns round z, then moves.
struct Placement {
    Placement(const Vector3 &place, float angle = 0)
        : m{std::cos(angle), std::sin(angle), 0,       0, -std::sin(angle), std::cos(angle), 0, 0, 0, 0, 1, 0,
            place.x,         place.y,         place.z, 1} {}
    float &X() { return m[12]; }
    float m[16];
};

// The middles of the cells of a grid over the window, by rows from the bottom left, and moved by `offset`.
std::vector<Placement> MakeGrid(int columns, int rows, const Vector3 &offset) {
    std::vector<Placement> places;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            places.emplace_back(offset + Vector3{((float(column) + 0.5f) / float(columns) - 0.5f) * kWidth,
                                                 ((float(row) + 0.5f) / float(rows) - 0.5f) * kHeight, 0});
    return places;
}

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
            if (areMoved) place.X() += number % 2 ? -1 : 1;
            Draw(uniforms, place, indices);
        }
    };
}

Frame Worms() {
    const Uniforms uniforms = UseProgram("#define LIT\n#define SKINNED\n");
    const GLsizei indices = UseShape(MakeWorm());
    UseTexture(PaintTexture(0));
    glEnable(GL_DEPTH_TEST);
    const std::vector<Placement> places = MakeGrid(10, 10, {0, -24, 0});
    std::vector<std::vector<Placement>> poses(places.size());
    for (size_t i = 0; i < poses.size(); ++i) {
        Vector3 joint = {0, 0, 0};
        float angle = 0;
        for (int bone = 0; bone < kBones; ++bone) {
            angle += GetBend(bone, float(i) / float(poses.size()));
            const Vector3 along = Vector3{-std::sin(angle), std::cos(angle), 0} * kBoneLength;
            poses[i].emplace_back(joint - along * float(bone), angle);
            joint += along;
        }
    }
    return [=](int number) {
        for (size_t i = 0; i < places.size(); ++i) {
            glUniformMatrix4fv(uniforms.palette, kBones, false, poses[(i + number) % poses.size()][0].m);
            Draw(uniforms, places[i], indices);
        }
    };
}

Frame Rain() {
    std::mt19937 random;
    std::uniform_real_distribution<float> across(-1, 1), share(0, 1);
    Shape drops;
    while (drops.vertices.size() < 4 * 10'000) {
        const Vector3 way = Vector3{across(random), across(random), across(random)}.Normalized();
        const Vector3 birth = way * (230 * share(random));
        const float age = share(random);
        const uint32_t color = uint32_t(255 - 223 * age) << 24 | 0xFFFFFF;
        drops.Add(Shape::Square(1).Moved(birth + Vector3{0, 50 - 100 * age * age, 0}).Colored(color));
    }
    const Uniforms uniforms = UseProgram("");
    UseTexture(std::vector(kTextureSize * kTextureSize, 0xFFFFFFFF));
    UseBlending();
    return [=, indices = UseShape(drops)](int) { Draw(uniforms, Vector3{0, 0, 0}, indices); };
}

Frame Sprites() {
    const Uniforms uniforms = UseProgram("");
    const GLsizei indices = UseShape(Shape::Square(kTextureSize / 2));
    std::array<GLuint, kTextures> textures;
    for (int i = 0; i < kTextures; ++i) textures[i] = UseTexture(PaintTexture(i));
    UseBlending();
    return [=, places = MakeGrid(100, 50, {0, 0, 0})](int number) mutable {
        for (size_t i = 0; i < places.size(); ++i) {
            if (i % 10 == 0) places[i].X() += number % 2 ? -3 : 3;
            glBindTexture(GL_TEXTURE_2D, textures[i % kTextures]);
            Draw(uniforms, places[i], indices);
        }
    };
}

Frame Prepare(std::string_view work) {
    if (work == "empty") return [](int) {};
    if (work == "still") return Crates(100, 100, false);
    if (work == "moved") return Crates(100, 100, true);
    if (work == "culled") return Crates(40, 25, false);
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
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        frame(number);
        if (!context->SwapBuffers()) Fail("The buffers cannot be swapped.");
    }
}
