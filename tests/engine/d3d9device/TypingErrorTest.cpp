// For any typing error in a shader, both devices must log the place and continue.

#include "tests/engine/d3d9device/Rig.h"

#include <random>
#include <regex>

namespace kivo::device {
namespace {

struct Shaders {
    Drawing drawing;
    std::string vertex, pixel;
};
const Shaders kShaders[] = {
    {Drawing::AtOnce,
     R"(uniform mat4 WorldViewProj, World;
uniform vec4 bones[60];
uniform vec3 camera;
in vec4 position;
in vec3 normal;
in vec4 blendIndices;
in vec2 texcoord0;
out vec2 uv;
out vec3 facing;
out float fog;

vec3 Place(vec4 v, int bone) {
    return vec3(dot(v, bones[bone]), dot(v, bones[bone + 1]), dot(v, bones[bone + 2]));
}

void main() {
    vec3 p = Place(position, 3 * int(blendIndices.x));
    gl_Position = WorldViewProj * vec4(p, 1.0);
    facing = mat3(World) * normal;
    uv = texcoord0;
    fog = clamp(length(p - camera) / 100.0, 0.0, 1.0);
}
)",
     R"(uniform sampler2D tex0;
uniform vec4 lights[6];
uniform vec4 tint;
uniform float power;
uniform bool glow;
in vec2 uv;
in vec3 facing;
in float fog;
out vec4 result;

float Fresnel(vec3 n, vec3 v) {
    float a = 1.0 - clamp(dot(n, v), 0.0, 1.0);
    return a * a * a + (a > 0.5 ? 0.1 : power);
}

void main() {
    vec4 c = texture(tex0, uv) * tint;
    vec3 sum = vec3(fog);
    for (int k = 0; k < 6; k++) {
        float d = max(dot(facing, normalize(lights[k].xyz)), 0.0);
        sum += d * lights[k].w;
    }
    if (glow && c.a > 0.1)
        sum += pow(Fresnel(facing, vec3(0, 0, 1)), 4.0);
    else
        sum *= 0.5;
    result = vec4(c.rgb * sum, c.a);
}
)"},
    {Drawing::Direct3D9,
     R"(float4x4 WorldViewProj, World;
float4x3 bones[20];
float3 camera;
struct Vertex {
    float4 position : POSITION;
    float3 normal : NORMAL;
    float4 weights : BLENDWEIGHT;
    int4 indices : BLENDINDICES;
    float2 uv : TEXCOORD0;
};
struct Output {
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
    float3 normal : TEXCOORD1;
    float fog : FOG;
};

Output main(Vertex v) {
    Output o = (Output)0;
    float3 p = 0;
    int index[4] = { v.indices.x, v.indices.y, v.indices.z, v.indices.w };
    for (int i = 0; i < 4; ++i)
        p += mul(v.position, bones[index[i]]) * v.weights[i];
    o.position = mul(float4(p, 1), WorldViewProj);
    o.normal = mul(v.normal, (float3x3)World);
    o.uv = v.uv;
    o.fog = saturate(length(p - camera) / 100);
    return o;
}
)",
     R"(texture map < string file = "a.png"; >;
sampler tex0 : register(s0) = sampler_state { Texture = <map>; MinFilter = LINEAR; };
float4x4 World;
float4 lights[6];
float4 tint = float4(1, 1, 1, 1);
float power;
bool glow;

float Fresnel(float3 n, float3 v) {
    float a = 1 - saturate(dot(n, v));
    return a * a * a + (a > 0.5 ? 0.1 : power);
}

float4 main(float2 uv : TEXCOORD0, float3 normal : TEXCOORD1, uniform float scale) : COLOR0 {
    float4 c = tex2D(tex0, uv) * tint;
    float3 sum = 0;
    for (int k = 0; k < 6; k++) {
        float3 to = lights[k].xyz - World._41_42_43;
        sum += max(dot(normal, normalize(to)), 0) * lights[k].w;
    }
    if (glow && c.a > 0.1f)
        sum += pow(Fresnel(normal, float3(0, 0, 1)), 4) * scale;
    else
        sum *= 0.5;
    return float4(c.rgb * sum, c.a);
}
)"},
};

// Removes, repeats, or replaces a word or sign, or changes one of its letters.
std::string Mistype(const std::string &text, std::mt19937 &random) {
    static const std::regex token(R"(\w+|[^\w\s])");
    const auto choose = [&](size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random); };
    const std::vector<std::smatch> tokens(std::sregex_iterator(text.begin(), text.end(), token), {});
    const std::smatch &slip = tokens[choose(tokens.size())], &other = tokens[choose(tokens.size())];
    const auto at = size_t(slip.position()), length = size_t(slip.length());
    std::string result = text;
    switch (choose(5)) {
    case 0:
        return result.erase(at, length);
    case 1:
        return result.insert(at, slip.str() + " ");
    case 2:
        return result.replace(at, length, other.str());
    case 3:
        return result.insert(at + length, other.str());
    default:
        constexpr std::string_view signs = "abx(){};,.=+-*&<[]\"#/?:0";
        return result.replace(at + choose(length), 1, 1, signs[choose(signs.size())]);
    }
}

TEST(TypingErrors, AreLoggedWithFileAndLine) {
    constexpr int kSlips = 1000; // on each device
    std::mt19937 random(1);
    for (const auto &[drawing, vertex, pixel] : kShaders) {
        Rig rig(drawing);
        const auto compile = [&](const std::string &vertexText, const std::string &pixelText) {
            const auto source = [](const char *file, const std::string &text) {
                return std::make_shared<fx::ShaderSource>(
                    fx::ShaderSource{.fileName = file, .text = text, .entryPoint = "main"});
            };
            return bool(rig.gpu->CompilePipeline(source("own.vs", vertexText), source("own.ps", pixelText), nullptr));
        };
        ASSERT_TRUE(compile(vertex, pixel)) << rig.TakeWarnings();
        int refused = 0, withoutLine = 0;
        for (int slip = 0; slip < kSlips; ++slip) {
            const bool isVertex = slip % 2;
            const std::string text = Mistype(isVertex ? vertex : pixel, random);
            const bool isCompiled = isVertex ? compile(text, pixel) : compile(vertex, text);
            const std::string warnings = rig.TakeWarnings();
            if (isCompiled) continue;
            ++refused;
            ASSERT_THAT(warnings, testing::HasSubstr(isVertex ? "own.vs" : "own.ps")) << text;
            withoutLine += !std::regex_search(warnings, std::regex(R"(own\.[vp]s:[1-9]\d*)"));
        }
        EXPECT_GT(refused, kSlips / 2);
        // Errors without a line concern the whole shader, for example if the entry point is missing.
        EXPECT_LT(withoutLine, refused / 20);
        EXPECT_TRUE(compile(vertex, pixel));
    }
}

} // namespace
} // namespace kivo::device
