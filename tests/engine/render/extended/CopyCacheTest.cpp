#include "engine/render/extended/LightCopyCache.h"
#include "engine/render/extended/MaterialCopyCache.h"
#include "engine/render/pipeline/LightBase.h"
#include "engine/render/pipeline/LightUsage.h"
#include "tests/engine/render/extended/TechniqueYard.h"

#include <thread>

namespace kivo::render {
namespace {

using CopyCaches = TechniqueYard;

TEST_F(CopyCaches, AClonedContextOutlivesItsSource) {
    environment.ambient = {};
    Add(Ground(), Surface(kWhite));
    const std::unique_ptr<IRenderContext> source = std::move(contexts[0]);
    contexts[0] = renderer.CloneRenderContext(*source);
    const Rgb first = See(Look(), {});
    EXPECT_EQ(first, Rgb(0xa7a7a7, 2));

    source->GetMaterial()->GetParamTable()->SetVector4(ShaderSemantic::DiffuseMtl,
                                                       std::array{1.f, 0.f, 1.f, 1.f}.data());
    source->GetMaterial()->SetTransparentMode(TransparentMode::AlphaTest);
    lights[0]->SetDiffuse({0.8f, 0.8f, 0, 1});
    EXPECT_EQ(See(Look(), {}), first);
    EXPECT_EQ(renderer.CloneRenderContext(*source)->GetMaterial(), contexts[0]->GetMaterial());
    EXPECT_EQ(contexts[0]->GetTechnique(), source->GetTechnique());
    EXPECT_EQ(See(Look(), {}), Rgb(0xa70000, 2));

    source->Reset();
    scene->GetLightUsage().ClearLights();
    lights.clear();
    EXPECT_EQ(See(Look(), {}), Rgb(0xa70000, 2));
    EXPECT_THAT(log.Lines(), testing::Contains(testing::Field(
                                 &std::remove_cvref_t<decltype(log.Lines()[0])>::text,
                                 testing::HasSubstr("Total Material 1, Clear Material 1, Update Material 1"))));
}

TEST_F(CopyCaches, ReusedAddressesGetANewCopy) {
    MaterialCopyCache &materials = MaterialCopyCache::Instance();
    MaterialPtr material = Surface(kRed);
    const MaterialPtr copy = Hold(materials.GetCopy(material.get()));
    EXPECT_EQ(materials.GetCopy(material.get()), copy.get());
    std::thread([&] { materials.MarkForClear(*material); }).join();
    EXPECT_NE(materials.GetCopy(material.get()), copy.get());
    EXPECT_EQ(materials.GetCopy(nullptr), nullptr);

    LightCopyCache &cache = LightCopyCache::Instance();
    std::optional<LightBase> light(std::in_place, LightType::Point, 7);
    std::optional<LightUsage> usage(std::in_place);
    usage->AddLight(&*light);
    const auto cached = cache.CopyLightUsage(&*usage, false);
    EXPECT_NE(cache.CopyLightUsage(&*usage, true), cached);
    EXPECT_EQ(cache.CopyLightUsage(&*usage, false), cached);
    light.emplace(LightType::Spot, 8);
    usage.emplace();
    EXPECT_EQ(cache.CopyLight(&*light)->GetId(), 8);
    EXPECT_EQ(cache.CopyLightUsage(&*usage, false)->GetLightCount(), 0);
    EXPECT_EQ(cached->GetLight(0)->GetId(), 7);
}

} // namespace
} // namespace kivo::render
