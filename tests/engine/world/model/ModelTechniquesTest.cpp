#include "engine/render/FrameCounters.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/world/objects/ILight.h"
#include "tests/support/world/ModelStage.h"
#include "tests/support/world/Pond.h"

namespace kivo::world {
namespace {

using namespace render::ext;
using tests::ModelFile;
using tests::Shape;

class ModelTechniquesTest : public tests::ModelStage {
protected:
    // A square of 16 by 16 pixels.
    Model &Square(uint32_t color, const math3d::Vector3 &position) {
        return Add(ModelFile::Of(Shape::Square(), Paint(color)), position);
    }
    static void ShowGreen(Model &model, Kind kind) {
        model.ShowExtTechnique(kind, true);
        model.SetExtTechniqueVar(kind)->SetVector4("Color", std::array{0.f, 1.f, 0.f, 1.f}.data());
    }
};

TEST_F(ModelTechniquesTest, KeepsValuesWhileATechniqueIsOff) {
    Model &model = Square(kRed, Cell(2, 1));
    Show(), Show(); // until its state no longer changes
    model.ShowExtTechnique(Outline, false);
    model.ShowExtTechnique(6, true);
    EXPECT_TRUE(!model.SetExtTechniqueVar(Outline) && !model.SetExtTechniqueVar(6));
    ShowGreen(model, Outline);
    const uint32_t rim = Show().Count(kGreen);
    EXPECT_EQ(rim, 18u * 18 - 16 * 16 - 4);
    model.ShowExtTechnique(Outline, false);
    EXPECT_EQ(Show().Count(kGreen), 0u);
    model.ShowExtTechnique(Outline, true);
    model.SetPostProcessEnable(false);
    EXPECT_EQ(Show().Count(kGreen), rim);

    const tests::Picture without = rig.Show([&] {
        world.Render(0);
        SafeReleaseWithChildren(model);
    });
    EXPECT_EQ(without.Count(0), 128u * 64);
}

TEST_F(ModelTechniquesTest, InstancesShowTheirTechniques) {
    Model &lamps = Square(kRed, {});
    std::array<render::InstanceRecord, 2> places;
    for (const int i : {0, 1}) {
        const math3d::Vector3 position = Cell(2 + 3 * i, 1);
        places[size_t(i)].world.MakeTranslation(position.x, position.y, position.z);
    }
    lamps.SetInstances(places);
    ShowGreen(lamps, Outline);
    Show();
    EXPECT_EQ(Show().Count(kGreen), 2 * (18u * 18 - 16 * 16 - 4));
}

TEST_F(ModelTechniquesTest, OutlinesFadeWithTheirModel) {
    Model &model = Square(kRed, Cell(2, 1));
    ShowGreen(model, Outline);
    model.SetOpacity(this, 0.5f);
    Show();
    const tests::Picture faded = Show();
    EXPECT_EQ(faded.At(40, 24), tests::Rgb(0x800000, 2));
    EXPECT_EQ(faded.At(31, 24), tests::Rgb(0x008000, 2));
    model.SetOpacity(this, 1);
    model.SetBlendMode(kBlendedMode);
    model.SetAlpha(0);
    Show();
    EXPECT_EQ(Show().Count(0), 128u * 64);
}

TEST_F(ModelTechniquesTest, ModelsWithXRayAreNotBatched) {
    ModelFile file = ModelFile::Of(Shape::Square().Add(Shape::Square().Moved({0, 0, 1})), Paint(kRed));
    Model &model = Add(file, {0, 0, 4});
    Square(kBlue, {1, 0, 3});
    ShowGreen(model, XRay);
    const tests::Picture picture = Show();
    EXPECT_EQ(picture.At(60, 32), tests::Rgb(kRed));
    EXPECT_GT(picture.Argb(68, 32) >> 8 & 255, 100u);
    EXPECT_FALSE(model.IsInstanced());
    model.ShowExtTechnique(XRay, false);
    EXPECT_EQ(model.GetMeshRenderer().GetRenderRecord(0)->GetSortLayer(), render::layer::Opaque);
}

TEST_F(ModelTechniquesTest, WaterReflectsTheModelsOfTheScene) {
    Square(kRed, Cell(2));
    Square(0x80ffffff, Cell(4));
    render::InstanceRecord instance;
    instance.world.MakeTranslation(0, 0, 4);
    Square(kRed, {}).SetInstances({&instance, 1});
    render::ISceneContext *context = nullptr;
    rig.Show([&] { world.Render(0), context = rig.renderer.GetCurrentSceneContext(); });
    {
        const tests::Pond pond(rig.renderer, *context);
        rig.Show([&] {
            world.Render(0);
            EXPECT_EQ(pond.GetReflection().GetItemCount(), 3);
            EXPECT_EQ(pond.GetRefraction().GetItemCount(), 3);
        });
    }
    Show();
    EXPECT_EQ(render::g_frameCounters.drawCalls, 3);
}

TEST_F(ModelTechniquesTest, DeferredLightingSupportsMoreThanFourLights) {
    rig.renderer.InitPostProcess();
    scene->SetAmbientColor(0xff000000);
    Add(ModelFile::Of(Shape::Quad(Cell(3) + math3d::Vector3{1, 0, -4}, {8, 0, 0}, {0, 1, 0}), Paint(kWhite)));
    for (int column = 0; column < 8; ++column) {
        ILight &lamp = *scene->CreateLight(render::LightType::Point);
        lamp.GetSpaceNode()->SetPosition(Cell(column) - math3d::Vector3{0, 0, 0.5f});
        lamp.SetRange(1.5f);
        lamp.GetRenderLight().SetDiffuse({9, 0, 0, 1});
    }
    EXPECT_EQ(Row(), "..rrrr..");
    rig.renderer.EnableDeferredLighting(true);
    EXPECT_EQ(Row(), "rrrrrrrr");
    rig.renderer.EnableDeferredLighting(false);
    EXPECT_EQ(Row(), "..rrrr..");
}

} // namespace
} // namespace kivo::world
