/*
 * Shows a lit, textured cube in a small scene with its own camera and sun. Load checks for the
 * picture first, and the constructor then builds the scene, the six sides and the material once.
 * After that, Queue is to be called for each frame: it adapts the camera to the window, turns the
 * cube and adds a forward step for the back buffer. The primitives belong to the renderer and go
 * back to it in the destructor.
 */
#include "engine/render/TurningCube.h"

#include "engine/game/IResFileSystem.h"
#include "engine/render/IRenderer.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/material/ITechnique.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"

namespace kivo::render {

using math3d::Matrix;
using math3d::Vector3;

static constexpr char kPicturePath[] = "cube\\cube.png";

static void BuildSides(IPrimitives &cube) {
    // The locked vertex memory is written through this struct, so its members must match the
    // position, normal and texture coordinates that the constructor asks for.
    struct Vertex {
        Vector3 position, normal;
        float u, v;
    };
    constexpr Vector3 normals[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    cube.Create(std::size(normals), -1);
    auto *vertex = static_cast<Vertex *>(cube.LockVertices());
    for (const Vector3 &normal : normals) {
        // `up` must not be parallel to the normal, or the cross product would be zero, hence the
        // other axis for top and bottom. For normal (1, 0, 0), up is (0, 1, 0) and right is (0, 0,
        // 1), so the corner with u 0 and v 0 lies at (1, 1, -1).
        const Vector3 up = normal.y ? Vector3{0, 0, 1} : Vector3{0, 1, 0}, right = normal.Cross(up);
        for (auto [u, v] : {std::pair(0.f, 0.f), {1.f, 0.f}, {1.f, 1.f}, {0.f, 1.f}})
            *vertex++ = {normal + right * (2 * u - 1) + up * (1 - 2 * v), normal, u, v};
    }
    cube.UnlockStreamVertices(0);
}

std::unique_ptr<TurningCube> TurningCube::Load(IRenderer &renderer) {
    game::IResFileSystem *files = common::g_interfaces.resFileSystem;
    return files && files->Exists(kPicturePath) ? std::make_unique<TurningCube>(renderer) : nullptr;
}

TurningCube::TurningCube(IRenderer &renderer)
    : renderer_(renderer), scene_(renderer.CreateSceneContext()), camera_(renderer.CreateCamera()),
      sun_(renderer.CreateLight(LightType::Directional)),
      cube_(*renderer.CreatePrimitives(PrimitiveKind::QuadList, MaskPosition | MaskNormal | MaskTexCoord)) {
    Matrix place;
    place.MakeOrient({0, -0.45f, 1}, {0, 1, 0});
    // Row 3 is the position. Over the 5.7 units to the cube at the origin, the slope of -0.45
    // descends 2.565, so the camera at height 2.5 looks almost at the centre.
    place.SetRow(3, {0, 2.5f, -5.7f});
    camera_->SetWorldMatrix(place);
    sun_->SetDiffuse({1.1f, 1.02f, 0.88f, 1});
    sun_->SetDirection(Vector3{0.3f, -0.65f, 0.7f}.Normalized());
    // The scene gets plain pointers to members of this object, which must therefore exist as long
    // as it draws.
    scene_->SetCamera(camera_.get());
    scene_->SetEnvironment(&environment_);
    scene_->GetLightUsage().AddLight(sun_.get());

    const MaterialPtr material =
        renderer.CreateMaterialFromTechnique(*renderer.CreateTechniqueByName("common\\shader\\model.fx::TShader"));
    material->SetTextureFile("Tex0", kPicturePath);
    BuildSides(cube_);
    cube_.SetMaterial(material.get());
    cube_.GetRenderContext()->SetLightUsage(&scene_->GetLightUsage());
}

TurningCube::~TurningCube() { renderer_.ReleasePrimitives(&cube_); }

void TurningCube::Queue() {
    const Viewport &window = renderer_.GetViewport();
    camera_->SetPerspective(45, float(window.width) / float(window.height), 0.1f, 100);
    // The angle follows the frame time and not the number of frames: at time 3000 it is 0.6 + 2 =
    // 2.6.
    cube_.SetWorldMatrix(Matrix::MakeRotation({0, 1, 0}, 0.6f + float(renderer_.GetFrameTime() / 1500)));
    // Keep this order: the scene is reset, its step is queued, and then the cube is rendered for
    // it.
    scene_->Reset();
    renderer_.AddRenderStep(StepType::Forward, kBackBuffer, scene_.get());
    cube_.Render();
}

} // namespace kivo::render
