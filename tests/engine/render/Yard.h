#pragma once

#include "engine/render/pipeline/ILightBase.h"
#include "engine/render/shadow/IShadowMap.h"
#include "tests/engine/render/postprocess/PipelineRig.h"
#include "tests/support/Shapes.h"

namespace kivo::render {

using math3d::Matrix;
using math3d::Vector3;
using tests::Shape;

inline Matrix At(const Vector3 &position) {
    Matrix matrix;
    matrix.MakeTranslation(position.x, position.y, position.z);
    return matrix;
}

inline Matrix Looking(const Vector3 &from, const Vector3 &to) {
    const Vector3 z = (to - from).Normalized(), x = Vector3{0, 1, 0}.Cross(z).Normalized(), y = z.Cross(x);
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {from.x, from.y, from.z, 1}}};
}

// A 3D scene with the engine's pipeline and some ambient light, seen from the south and from above. If KIVO_PICTURES is
// set to a folder, Keep saves pictures there for inspection.
class Yard : public PipelineRig {
public:
    static constexpr int32_t kWidth = 320, kHeight = 240;

    explicit Yard(const std::string &settings = {}) : PipelineRig(settings, kWidth, kHeight) {
        LoadShipped();
        camera->SetPerspective(40, float(kWidth) / kHeight, 1, 100);
        camera->SetWorldMatrix(Looking({0, 9, -12}, {0, 0.5f, 0}));
        environment.ambient = {0.2f, 0.2f, 0.2f, 1};
        environment.background = 0xff204060;
        scene->SetEnvironment(&environment);
    }
    ~Yard() {
        contexts.clear();
        EXPECT_EQ(GetWarnings(), expectedWarnings);
    }

    // Draws the shape with the engine's lit surface, under the scene's lights. All vertices are bound to bone 0.
    IRenderContext &Add(const Shape &shape, const MaterialPtr &material, const Vector3 &position = {}) {
        IRenderContext &context = Square(material, 0);
        context.SetSource(meshes_.emplace_back(MakeMesh(shape)).get());
        context.SetRange({.primitiveCount = uint32_t(shape.indices.size() / 3)});
        context.SetWorldMatrix(At(position));
        context.SetLightUsage(&scene->GetLightUsage());
        return context;
    }
    static Shape Ground(float half = 6) { return Shape::Quad({}, {half, 0, 0}, {0, 0, half}); }
    // The texture is transparent on the left.
    MaterialPtr Leaf(uint32_t color = kWhite) {
        WritePicture("leaf.png", "-----------wwwwwwwwww-");
        MaterialPtr material = Surface(color);
        material->SetTransparentMode(TransparentMode::AlphaTest);
        material->SetAlphaRef(128);
        material->SetTextureFile("Tex0", "leaf.png");
        return material;
    }

    ILightBase &AddLight(LightType type, const Vector3 &placeOrDirection, const math3d::Color &color) {
        ILightBase &light = *lights.emplace_back(renderer.CreateLight(type));
        light.SetPosition(placeOrDirection);
        light.SetDirection(placeOrDirection.Normalized());
        light.SetDiffuse(color);
        scene->GetLightUsage().AddLight(&light);
        return light;
    }
    ILightBase &AddSun(const Vector3 &direction = {1, -1, 0}) {
        return AddLight(LightType::Directional, direction, {0.8f, 0.8f, 0.8f, 1});
    }

    // Does the same as the world in each frame. The shadow map of a sun covers 10 x 10 units around the origin.
    void OfferCasters(ILightBase &light, std::span<IRenderContext *const> casters) {
        ISceneContext &map = *light.GetShadowMap()->GetSceneContext();
        ICameraBase &eye = *map.GetCamera();
        const bool isLamp = light.GetType() == LightType::Point;
        eye.SetOrtho(10, 10, 1, 40);
        eye.SetWorldMatrix(isLamp ? At(light.GetPosition()) : Looking(light.GetDirection() * -20, {}));
        Matrix toMap = eye.GetViewMatrix();
        if (!isLamp) Multiply(eye.GetViewMatrix(), eye.GetProjectionMatrix(), toMap);
        light.SetLightMatrix0(toMap);
        for (IRenderContext *caster : casters) map.AddRenderContext(*caster);
    }
    // A material that receives shadows, with the macros for the renderer's current mode.
    MaterialPtr Receiver(uint32_t color = kWhite) {
        return Surface(color, {{"SHADOW_MAP_ENABLE", "TRUE"},
                               {"SHADOW_MAP_ENABLE_DEPTH_TEX", renderer.IsDepthShadowEnabled() ? "TRUE" : "FALSE"},
                               {"SHADOW_MAP_ESM", renderer.IsESMEnabled() ? "TRUE" : "FALSE"}});
    }

    // Returns the pixel where the camera sees this position.
    std::pair<uint32_t, uint32_t> Locate(const Vector3 &position) const {
        math3d::Vector2 pixel;
        camera->WorldToScreen(position, pixel, {0, 0, kWidth, kHeight});
        return {uint32_t(pixel.x), uint32_t(pixel.y)};
    }
    Rgb See(const Picture &picture, const Vector3 &position) const {
        return picture.At(Locate(position).first, Locate(position).second);
    }
    int RedAt(const Picture &picture, const Vector3 &position) const { return int(See(picture, position).value >> 16); }

    static const Picture &Keep(const Picture &picture, const std::string &name) {
        if (const char *folder = std::getenv("KIVO_PICTURES")) picture.Save(std::string(folder) + "/" + name + ".png");
        return picture;
    }

    SceneEnvironment environment;
    std::vector<std::unique_ptr<ILightBase>> lights;
    std::string expectedWarnings;

private:
    common::Held<IVertexBuffer> MakeMesh(const Shape &shape) {
        std::vector<float> vertices;
        for (const tests::ShapeVertex &vertex : shape.vertices) {
            const auto [position, normal, uv] = std::tie(vertex.position, vertex.normal, vertex.uv);
            vertices.insert(vertices.end(), {position.x, position.y, position.z, normal.x, normal.y, normal.z, uv.x,
                                             uv.y, uv.x, uv.y, 1, 0, 0, 0, 0, 0, 0, 0});
        }
        return MakeVertexBuffer(std::move(vertices), shape.indices);
    }

    std::vector<common::Held<IVertexBuffer>> meshes_;
};

} // namespace kivo::render
