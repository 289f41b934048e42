/*
 * Checks render contexts and the scenes that collect them, from the sort key of one context to a
 * drawn copy of a whole scene. A scene passes a context to its hook, then stores it according to
 * the collect mode, and sorting its stages puts equal materials side by side. Scenes refer to
 * contexts without owning them, so a deleted context has to disappear from the lists that hold it.
 * A copied scene, in contrast, must draw without the original contexts.
 */
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/SceneContext.h"
#include "tests/engine/render/pipeline/Stage.h"

#include <random>

namespace kivo::render {
namespace {

// Gives access to methods that the interface lacks. The cast is unchecked, so the context must
// really be a RenderContext.
RenderContext &Own(IRenderContext &context) { return static_cast<RenderContext &>(context); }

TEST(RenderContext, OnlyOpaqueLayersSortByMaterial) {
    Stage stage;
    const MaterialPtr material = stage.Surface(kRed);
    RenderContext &context = Own(stage.Square(material, 0));
    // With a key of 0 the loop could not tell sorted layers from unsorted ones.
    ASSERT_NE(material->GetSortKey(), 0u);
    for (uint64_t layer : {39, 40, 48, 55, 56}) {
        context.SetSortLayer(uint8_t(layer));
        // The layer fills the top 8 bits of the key, and the material's key starts at bit 24.
        // Layers 40 to 55 include the material; 39 and 56 are just outside and leave that part 0.
        const uint64_t byMaterial = layer >= 40 && layer <= 55 ? material->GetSortKey() : 0;
        EXPECT_EQ(context.GetSortKey(), layer << 56 | byMaterial << 24);
    }
}

TEST(RenderContext, GroupsMaterialsWithTheSameSortKey) {
    Stage stage;
    const MaterialPtr materials[] = {stage.Surface(kRed), stage.Surface(kGreen)};
    ASSERT_EQ(materials[0]->GetSortKey(), materials[1]->GetSortKey());
    SceneContext scene;
    // The materials alternate and their keys are equal, so sorting by key alone would leave them
    // mixed. The single change at 20 shows that the scene also separates materials within one key.
    for (int i = 0; i < 40; ++i) scene.AddRenderContext(stage.Square(materials[i % 2], 0));
    scene.SortStages();
    for (uint32_t i = 1; i < 40; ++i)
        EXPECT_EQ(scene.GetItemContext(i)->GetMaterial() != scene.GetItemContext(i - 1)->GetMaterial(), i == 20) << i;
}

TEST(RenderContext, FlipCullModeStartsFromTheMaterial) {
    Stage stage;
    RenderContext &context = Own(stage.Square(stage.Surface(kRed), 0));
    // The result is the mode before the flip: first CullBack from the material, then the CullFront
    // set by the first call.
    EXPECT_EQ(context.FlipCullMode(), fx::CullBack);
    EXPECT_EQ(context.FlipCullMode(), fx::CullFront);
    // A material that shows both sides wins over the CullFront of the context, and there is
    // nothing to flip.
    context.GetMaterial()->SetCullBack(false);
    context.SetCullMode(fx::CullFront, false);
    EXPECT_EQ(context.FlipCullMode(), fx::CullNone);
    EXPECT_EQ(context.GetCullMode(), fx::CullNone);
}

TEST(RenderContext, RefusesInvalidValues) {
    Stage stage;
    RenderContext &context = Own(stage.Square(kRed, 0));
    EXPECT_FALSE(context.SetTexture(16, stage.renderer.GetDefaultTexture(kRed, TextureKind::Normal)));
    // The count is in rows of four floats, so this array holds 2. The call with 257 must refuse
    // before it reads, and the earlier 2 rows stay.
    const float rows[8] = {};
    EXPECT_TRUE(context.GetGeometry().SetSkinConst(rows, 2));
    EXPECT_FALSE(context.GetGeometry().SetSkinConst(rows, 257));
    EXPECT_TRUE(stage.log.Has("[RenderGeometry::SetSkinConst] count:257 out of range."));
    EXPECT_EQ(context.GetGeometry().GetSkinRowCount(), 2u);
}

TEST(RenderContext, GeometryReturnsMaterialInformation) {
    Stage stage;
    RenderContext &context = Own(stage.Square(kRed, 0));
    const RenderGeometry &geometry = context.GetGeometry();
    // Without a material the reference is -1. A missing diffuse map gives null, but a missing
    // specular map gives a default texture.
    EXPECT_EQ(geometry.GetAlphaReference(), -1);
    EXPECT_EQ(geometry.GetMaterialTexture(ShaderSemantic::DiffuseMap), nullptr);
    EXPECT_EQ(geometry.GetMaterialTexture(ShaderSemantic::SpecularMap),
              stage.renderer.GetDefaultTexture(0, TextureKind::Normal));

    const MaterialPtr material = stage.Surface(kRed);
    context.SetMaterial(material.get());
    context.SetTechnique(material->GetTechnique()); // the technique is the same, so the context keeps the material
    material->SetAlphaRef(77);
    EXPECT_EQ(geometry.GetAlphaReference(), 1);
    // Indexed by the TransparentMode value. Only modes 3 and 6 use the material's own reference of
    // 77; the others have fixed ones.
    const uint8_t byMode[] = {0, 0, 255, 77, 1, 255, 77};
    for (size_t mode = 0; mode < std::size(byMode); ++mode) {
        material->SetTransparentMode(TransparentMode(mode));
        EXPECT_EQ(geometry.GetAlphaTest(), byMode[mode]) << mode;
    }
}

TEST(DrawItems, SortLikeAStableSort) {
    std::mt19937 random(1);
    for (size_t count : {0, 2, 31, 32, 1000}) {
        // The masks control how many keys are equal: hardly any with the first, 16 different keys
        // with the second, and just 2 with the third, where most items depend on stability.
        for (uint32_t mask : {0xffffffffu, 0x03000300u, 0x00010000u}) {
            std::vector<DrawItem> items(count);
            // The pointer only carries the original index, so that the comparison can see the
            // order of equal keys. It must not be followed.
            for (size_t i = 0; i < count; ++i)
                items[i] = {uint64_t(48) << 56 | uint64_t(random() & mask) << 24, reinterpret_cast<RenderContext *>(i)};
            std::vector<DrawItem> expected = items;
            std::ranges::stable_sort(expected, {}, &DrawItem::key);
            SortDrawItems(items);
            EXPECT_TRUE(std::ranges::equal(items, expected, {}, &DrawItem::context, &DrawItem::context)) << count;
        }
    }
}

TEST(SceneContext, AddsOnlyContextsThatTheHookAccepts) {
    struct LoggingHook : ISceneContext::IHooker {
        bool OnRenderContext(IRenderContext &) override { return passes; }
        bool passes = false;
    } hooker;
    RenderContext late, early;
    late.SetSortLayer(layer::Transparent);
    SceneContext scene;
    scene.SetHooker(&hooker);
    scene.AddRenderContext(late);
    EXPECT_TRUE(scene.IsEmpty());

    hooker.passes = true;
    // Drop stores nothing but still notes that something was added, so the scene is no longer
    // empty. List fills the collected contexts and leaves the stages alone.
    scene.SetCollectMode(CollectMode::Drop);
    scene.AddRenderContext(late);
    EXPECT_FALSE(scene.IsEmpty());
    scene.SetCollectMode(CollectMode::List);
    scene.AddRenderContext(late);
    EXPECT_THAT(scene.GetCollectedContexts(), testing::ElementsAre(&late));
    EXPECT_EQ(scene.GetItemCount(), 0);

    scene.SetCollectMode(CollectMode::Stages);
    scene.AddRenderContext(late);
    // This context is added second but has the lower layer, so it becomes item 0. Item numbers run
    // on through the stages, and a number past the end gives null.
    scene.AddRenderContextEx(early, nullptr, false);
    EXPECT_EQ(scene.GetStage(layer::Opaque)[0].key, uint64_t(48) << 56 | uint64_t(1) << 48);
    EXPECT_EQ(scene.GetItemContext(0), &early);
    EXPECT_EQ(scene.GetItemContext(1), &late);
    EXPECT_EQ(scene.GetItemContext(2), nullptr);

    scene.Reset();
    EXPECT_TRUE(scene.IsEmpty());
    EXPECT_EQ(scene.GetItemCount(), 0);
    EXPECT_TRUE(scene.GetCollectedContexts().empty());
}

// The smallest technique that can be registered for ext::Outline, so that the scene accepts
// extended items.
struct Outline : ExtTechnique {
    Outline() : ExtTechnique(ext::Outline, "<Outline>", "outline") {}
};

TEST(SceneContext, RemovesDeletedContextsEverywhere) {
    Outline outline;
    SceneContext scene;
    RenderContext staying;
    auto leaving = std::make_unique<RenderContext>();
    scene.SetExtTechnique(&outline);
    scene.SetVolumeFog(3, kRed, 1);
    for (RenderContext *context : {leaving.get(), &staying}) {
        scene.AddRenderContext(*context);
        scene.AddExtGeometry(context->GetGeometry(), nullptr, nullptr, true);
        scene.AddExtRenderContext(*context, nullptr, true);
        scene.AddVolumeFogContext(3, *context);
        // No fog was set for 4, so this call must add nothing.
        scene.AddVolumeFogContext(4, *context);
    }
    // Two contexts, each added once as geometry and once as a context.
    EXPECT_EQ(scene.GetExtItemCount(ext::Outline), 4);
    leaving.reset();
    // If the scene kept the old pointer, the new context at that address would seem to be in the
    // lists already. The count of 2 below is the one that stays plus this one.
    leaving = std::make_unique<RenderContext>(); // probably allocated at the same address
    scene.AddRenderContext(*leaving);

    EXPECT_EQ(scene.GetItemCount(), 2);
    EXPECT_EQ(scene.GetItemContext(0), &staying);
    EXPECT_EQ(scene.GetExtItemCount(ext::Outline), 2);
    EXPECT_EQ(scene.GetVolumeFog().size(), 1u);
    EXPECT_THAT(scene.GetVolumeFog().at(3).contexts, testing::ElementsAre(&staying));
}

TEST(SceneContext, ACopyDrawsTheEarlierState) {
    Stage stage;
    SceneEnvironment environment{.background = kBlue};
    stage.scene->SetEnvironment(&environment);
    IRenderContext &square = stage.Square(kWhite, 1);
    square.SetTechnique(stage.renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Texture).get());
    square.SetTexture(0, stage.renderer.GetDefaultTexture(kGreen, TextureKind::Normal));
    stage.scene->AddRenderContext(square);
    // Everything changed after this line must not reach the copy: the background, the camera, and
    // the contexts, which are destroyed. The white square shows green because of its texture.
    SceneContext copy(static_cast<SceneContext &>(*stage.scene));

    environment.background = kRed;
    stage.camera->SetWorldMatrix(Place(50));
    stage.contexts.clear();
    EXPECT_EQ(stage.Show([&] { stage.renderer.AddRenderStep(StepType::Base, kBackBuffer, &copy); }).Letters(4, 1),
              "bgbb");
}

} // namespace
} // namespace kivo::render
