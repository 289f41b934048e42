#include "engine/render/extended/IPlanarMirror.h"
#include "engine/render/extended/IWaterTechnique.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/pipeline/EngineParams.h"
#include "tests/engine/render/extended/TechniqueYard.h"

#include <set>

namespace kivo::render {
namespace {

// A red and a green square are above the water level of 1, and face the camera. A blue one is below it.
class Reflections : public TechniqueYard {
protected:
    Reflections() {
        environment.ambient = {1, 1, 1, 1};
        lights[0]->SetIntensity(0);
        camera->SetWorldMatrix(Looking({0, 6, -12}, {0, 1, 0}));
        things = {&Add(Shape::Square(0.6f), Surface(kRed), {-2, 2, 2}),
                  &Add(Shape::Square(0.6f), Surface(kGreen), {2, 3, 2}),
                  &Add(Shape::Square(0.6f), Surface(kBlue), {0, 0, 0})};
    }
    void Offer(ISceneContext &side) {
        side.SetEnvironment(&environment);
        for (IRenderContext *thing : things) side.AddRenderContext(*thing);
    }

    static constexpr Vector3 kRedImage{-2, 0, 2}, kGreenImage{2, -1, 2}, kBlueImage{0, 2, 0};
    std::vector<IRenderContext *> things;
};

class Mirrors : public Reflections {
protected:
    Mirrors() {
        mirror->SetRegistered(true);
        mirror->SetRegistered(true);
        mirror->SetEnabled(true);
        Add(Ground(7), glass, {0, 1, 0});
    }
    Picture Reflect() {
        glass->SetTexture("TexReflection", mirror->GetReflectionTexture());
        return Look([&] {
            mirror->SetPlane({{0, 1, 0}, 1}, camera->GetViewMatrix(), camera->GetProjectionMatrix());
            Offer(mirror->GetSceneContext());
        });
    }

    std::unique_ptr<IPlanarMirror> mirror = renderer.CreatePlanarMirror();
    const MaterialPtr glass =
        renderer.CreateMaterialFromTechnique(*renderer.CreateTechniqueByName("common/shader/mirror.fx::TShader"));
};

TEST_F(Mirrors, ShowObjectsInFrontOfThemAtAllQualities) {
    for (const auto &[quality, width] : {std::pair(0, 81), {1, 161}, {2, 321}, {3, 321}}) {
        mirror->SetQuality(quality);
        EXPECT_EQ(mirror->GetReflectionTexture()->GetSize().width, width);
        const Picture picture = Keep(Reflect(), "mirror");
        EXPECT_EQ(See(picture, kRedImage), Rgb(kRed));
        EXPECT_EQ(See(picture, kGreenImage), Rgb(kGreen));
        EXPECT_EQ(See(picture, kBlueImage), Rgb(environment.background.value)) << "it lies behind the mirror";
        EXPECT_EQ(g_frameCounters.drawCalls, 3 + 4);
    }
    EXPECT_EQ(mirror->GetReflectionMatrix().GetRow(3), (Vector3{0, 2, 0}));
    Vector3 inTexture{2, 3, 2};
    TransformPointProjective(inTexture, mirror->GetTextureMatrix());
    EXPECT_NEAR(inTexture.x * kWidth, Locate(kGreenImage).first, 1);
    EXPECT_NEAR((1 - inTexture.y) * kHeight, Locate(kGreenImage).second, 1);

    things[0]->SetCullMode(fx::CullFront);
    SetMode({.width = kWidth, .height = kHeight});
    const Picture picture = Reflect();
    EXPECT_EQ(See(picture, kRedImage), Rgb(environment.background.value));
    EXPECT_EQ(See(picture, kGreenImage), Rgb(kGreen));
}

TEST_F(Mirrors, UseMultisamplingLikeTheWindow) {
    const auto countShades = [&](int32_t samples) {
        SetMode({.width = kWidth, .height = kHeight, .multiSample = samples});
        mirror->SetQuality(2);
        const Picture picture = Reflect();
        const auto [left, top] = Locate(kRedImage);
        std::set<uint32_t> shades;
        for (int y = -20; y < 20; ++y)
            for (int x = -20; x < 20; ++x) shades.insert(picture.At(uint32_t(left + x), uint32_t(top + y)).value);
        return shades.size();
    };
    const size_t hard = countShades(0), smooth = countShades(4);
    EXPECT_GT(smooth, 2 * hard) << hard;
}

TEST_F(Mirrors, ADisabledMirrorKeepsItsImage) {
    Reflect();
    mirror->SetEnabled(false);
    things.clear();
    EXPECT_EQ(See(Reflect(), kRedImage), Rgb(kRed));
    mirror->SetRegistered(false);
    Look([&] { mirror->GetSceneContext().AddRenderContext(*contexts[0]); });
    EXPECT_TRUE(mirror->GetSceneContext().IsEmpty());

    mirror->SetRegistered(true);
    mirror->SetEnabled(true);
    mirror->EnableTarget(false);
    Look();
    expectedWarnings = "[ERROR] reflection target empty\n";
    mirror.reset();
    Look();
}

class Water : public Reflections {
protected:
    Water() {
        sheet.Create(2, 4);
        for (int32_t index = 0; const auto &[x, z] : {std::pair(-7.f, -7.f), {-7, 7}, {7, -7}, {7, 7}})
            sheet.SetVertexPCT(index++, {x, 0, z}, x, z, 0x60105060);
        sheet.UnlockStreamVertices(0);
    }
    ~Water() override { renderer.ReleasePrimitives(&sheet); }

    IWaterTechnique &Technique(ext::Kind kind = ext::AdvancedWater) {
        return dynamic_cast<IWaterTechnique &>(Get(kind));
    }
    std::unique_ptr<IRenderContext> Pour(float level, ext::Kind kind = ext::AdvancedWater) {
        std::unique_ptr<IRenderContext> water = Technique(kind).CreateWaterMaterial();
        water->SetSource(static_cast<RenderContext *>(sheet.GetRenderContext())->GetGeometry().GetSource());
        water->SetRange({.primitiveCount = 2});
        water->SetWorldMatrix(At({0, level, 0}));
        return water;
    }
    // Does the same as a scene.
    Picture LookAt(IRenderContext &water, bool fillsRefraction = true) {
        return Look([&] {
            Technique().PrepareDraw(water, *scene);
            scene->AddRenderContext(water);
            EXPECT_EQ(scene->GetExtItemCount(ext::AdvancedWater), 1);
            Offer(*Technique().GetReflectionContext(*scene));
            if (fillsRefraction) Offer(*Technique().GetRefractionContext(*scene));
        });
    }

    IPrimitives &sheet =
        *renderer.CreatePrimitives(PrimitiveKind::TriangleStrip, MaskPosition | MaskColor | MaskTexCoord);
};

TEST_F(Water, SimpleWaterIsABlendedTexture) {
    const auto water = Pour(1, ext::SimpleWater);
    water->SetTexture(0, renderer.GetDefaultTexture(kGreen, TextureKind::Normal));
    const Picture picture = Look([&] {
        Technique(ext::SimpleWater).PrepareDraw(*water, *scene);
        scene->AddRenderContext(*water);
    });
    EXPECT_EQ(See(picture, {0, 0, 0}), Rgb(0x00609f, 1));
    EXPECT_EQ(Technique(ext::SimpleWater).GetReflectionContext(*scene), nullptr);
}

TEST_F(Water, AdvancedWaterHasWavesReflectionsAndRefraction) {
    EXPECT_EQ(Technique().GetReflectionContext(*scene), nullptr);
    auto water = Pour(1);
    const Picture first = Keep(LookAt(*water), "water");
    EXPECT_GT(RedAt(first, kRedImage), RedAt(first, {-4, 0, 2}) + 50);
    EXPECT_GT(Green(See(first, kGreenImage)), Green(See(first, {4, -1, 2})) + 40);
    g_frameParams.runningTime += 2000;
    EXPECT_GT(CountDifferences(LookAt(*water), first, 2), 1000);

    // Now only the refraction contains the blue square, so the amount of blue shows whether the water refracts.
    std::unique_ptr<IRenderContext> below = std::move(contexts.back());
    contexts.pop_back();
    const auto blue = [&] { return See(LookAt(*water), {0, 0, 0}).value & 255; };
    const uint32_t without = blue();
    Technique().GetParamTable()->SetBool("RefractionEnabled", true);
    EXPECT_EQ(blue(), without) << "a surface keeps its effect";
    water = Pour(1);
    EXPECT_GT(blue(), without + 50);
    SetMode({.width = kWidth, .height = kHeight});
    EXPECT_GT(blue(), without + 50);
    Keep(LookAt(*water), "water_refracting");
    Technique().GetParamTable()->SetBool("RefractionEnabled", false);
    water = Pour(1);
    EXPECT_EQ(blue(), without);
}

TEST_F(Water, ASceneHasOneWaterLevel) {
    const auto high = Pour(1), low = Pour(-3);
    const auto levelOf = [&](std::vector<IRenderContext *> inView, ISceneContext &view) {
        Look([&] {
            for (IRenderContext *water : inView) Technique().PrepareDraw(*water, view);
        });
        float values[4];
        inView.back()->GetMaterial()->GetParamTable()->GetVector4("camera_and_water", values);
        return values[3];
    };
    EXPECT_EQ(levelOf({high.get(), low.get()}, *scene), 1);
    EXPECT_EQ(levelOf({low.get(), high.get()}, *scene), 1);
    levelOf({low.get()}, *scene);
    EXPECT_EQ(levelOf({low.get()}, *scene), -3);

    const int targets = CountObjects().first;
    auto other = renderer.CreateSceneContext();
    other->SetCamera(camera.get());
    EXPECT_EQ(levelOf({high.get()}, *other), 1);
    EXPECT_NE(Technique().GetReflectionContext(*other), Technique().GetReflectionContext(*scene));
    other.reset();
    Look([&] { Offer(*Technique().GetReflectionContext(*scene)); });
    EXPECT_EQ(g_frameCounters.drawCalls, 3) << "no water is in view";
    EXPECT_EQ(CountObjects().first, targets);
    EXPECT_TRUE(Technique().GetReflectionContext(*scene)->IsEmpty());
}

TEST_F(Water, ItsTexturesTileWithoutASeam) {
    FaceFront();
    contexts.clear();
    IRenderContext &tiles = Square(kWhite, 0);
    tiles.SetTechnique(renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Texture).get());
    tiles.SetWorldMatrix({{{6.4f, 0, 0, 0}, {0, 6.4f, 0, 0}, {0, 0, 1, 0}, {-8, -0.4f, 0, 1}}}); // one texel per pixel
    for (const char *name : {"WaterNormalMap1", "WaterNormalMap2", "WaterDetails"}) {
        tiles.SetTexture(0, renderer.CreateTexture(("common/textures/" + std::string(name) + ".tga").c_str()).get());
        const Picture picture = Look();
        const auto step = [&](uint32_t from, uint32_t to) {
            int sum = 0;
            for (uint32_t i = 0; i < 128; ++i)
                sum += std::abs(Red(picture, from, i) - Red(picture, to, i)) +
                       std::abs(Red(picture, i, from) - Red(picture, i, to));
            return sum;
        };
        EXPECT_GT(step(0, 64), 2 * step(63, 64)) << name;
        EXPECT_LT(step(127, 0), 1.5 * step(63, 64)) << name;
    }
}

} // namespace
} // namespace kivo::render
