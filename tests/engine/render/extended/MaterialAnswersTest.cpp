// An object that a script has changed must look the same as one that was loaded like that: in the picture, the shadow,
// the outline, and the mirror.
#include "engine/render/extended/IPlanarMirror.h"
#include "engine/render/material/IMaterialGroup.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/engine/render/extended/TechniqueYard.h"
#include "tests/support/MaterialGroupFile.h"

namespace kivo::render {
namespace {

using tests::MaterialFile;

struct Change {
    const char *name;
    MaterialFile before, after;
    std::function<void(IMaterialGroup &)> make;
};

void PrintTo(const Change &change, std::ostream *out) { *out << change.name; }

MaterialFile Leaf(const char *picture, uint32_t mode = 3) {
    return {.values = {{"Tex0", picture}}, .mode = mode, .states = {{"AlphaRef", 128}}};
}
MaterialFile Shiny(float sharpness) {
    return {.values = {{"Tex0", "leaf.png"}, {"SpecularMtl", "1,1,1,1"}, {"SpecularPower", sharpness}}, .mode = 1};
}
auto Set(const char *picture) {
    return [picture](IMaterialGroup &group) { group.GetController(1)->SetTextureByPath("Tex0", picture); };
}
auto Set(std::initializer_list<TransparentMode> modes) {
    return [modes = std::vector(modes)](IMaterialGroup &group) {
        for (TransparentMode mode : modes) group.GetController(1)->SetTransparentMode(mode);
    };
}

constexpr const char *kUnlit = "<ModelNormalTech>::TNoShader";

const Change kChanges[] = {
    {"Texture", Leaf("red.png"), Leaf("leaf.png"), Set("leaf.png")},
    {"Clip", Leaf("red.png"), Leaf("leaf.png"), Set("sheet.txg|leaf")},
    {"ClipOfTheFile", Leaf("sheet.txg|leaf"), Leaf("leaf.png"), [](IMaterialGroup &) {}},
    {"SeparateAlpha", Leaf("red.png"), Leaf("split.ktx"), Set("split.ktx")},
    {"SeparateAlphaNoMore", Leaf("split.ktx"), Leaf("leaf.png"), Set("leaf.png")},
    {"Mirrored",
     {.values = {{"Tex0", "red.png"}},
      .mode = 3,
      .states = {{"AlphaRef", 128}},
      .stages = {{0, MaterialFile::Placement({{"MirrorRepeat", 1}})}}},
     Leaf("twice.png"),
     Set("half.png")},
    {"Opaque", Leaf("leaf.png"), Leaf("leaf.png", 1), Set({TransparentMode::Opaque})},
    {"Blended", Leaf("leaf.png"), Leaf("leaf.png", 2), Set({TransparentMode::AlphaRZ})},
    {"CutOut", Leaf("leaf.png", 1), Leaf("leaf.png"), Set({TransparentMode::AlphaTest})},
    {"CutOutNoMore", Leaf("leaf.png", 2), Leaf("leaf.png", 1),
     Set({TransparentMode::AlphaTest, TransparentMode::Opaque})},
    {"Technique",
     Leaf("leaf.png"),
     {.technique = kUnlit, .values = {{"Tex0", "leaf.png"}}, .mode = 3, .states = {{"AlphaRef", 128}}},
     [](IMaterialGroup &group) { group.GetController(1)->LoadTechnique(1, kUnlit); }},
    {"WholeNumber", Shiny(32), Shiny(2),
     [](IMaterialGroup &group) { group.GetController(1)->SetInt("SpecularPower", 2); }},
};

class MaterialChanges : public TechniqueYard, public testing::WithParamInterface<Change> {
protected:
    MaterialChanges() : TechniqueYard("EnableShadowMap='true'") {
        WritePicture("red.png", "r");
        WritePicture("leaf.png", "----rrrr");
        WritePicture("sheet.png", "rrrr----rrrr----");
        WritePicture("half.png", "ww--");
        WritePicture("twice.png", "ww----ww");
        folder.Write("sheet.txg", "<x><TextureGroup Version='1,0,0,0'><Textures><t Name='a' Filename='sheet.png' "
                                  "Size='16,1'/></Textures><Clips><c Name='leaf' TexName='a' Pos='4,0' Size='8,1'/>"
                                  "</Clips></TextureGroup></x>");
        image::KTXFile split;
        split.glType = 0x1401, split.glFormat = 0x1908; // 8-bit RGBA
        split.width = 4, split.height = 1;
        split.levels = {std::string(16, '\xff')};
        split.extras = split.Entry("AlPitch", {"\4\0\0\0", 4}) + split.Entry("AlChann", {"\xff\xff\0\0", 4});
        folder.Write("split.ktx", split.Bytes());

        lights[0]->EnableShadow(true);
        lights[0]->SetShadowQuality(2);
        mirror->SetQuality(3);
        mirror->SetRegistered(true);
        mirror->SetEnabled(true);
        glass->SetTexture("TexReflection", mirror->GetReflectionTexture());
        ShowOn(object, ext::Outline);
    }
    MaterialGroupPtr Load(const MaterialFile &file) {
        folder.Write("leaf.mtg", tests::MaterialGroupFile{.materials = {{file}}}.Text());
        MaterialGroupPtr group = renderer.CreateMaterialGroup();
        group->AddData(renderer.LoadMaterialGroupData("leaf.mtg").get());
        return group;
    }
    Picture Draw(const MaterialGroupPtr &group) {
        object.SetMaterial(group->GetMaterial(0));
        return Look([&] {
            IRenderContext *const casters[] = {&object};
            OfferCasters(*lights[0], casters);
            mirror->SetPlane({{0, 1, 0}, 0.01f}, camera->GetViewMatrix(), camera->GetProjectionMatrix());
            mirror->GetSceneContext().SetEnvironment(&environment);
            mirror->GetSceneContext().AddRenderContext(object);
        });
    }

    const std::unique_ptr<IPlanarMirror> mirror = renderer.CreatePlanarMirror();
    const MaterialPtr glass =
        renderer.CreateMaterialFromTechnique(*renderer.CreateTechniqueByName("common/shader/mirror.fx::TShader"));
    IRenderContext &ground = Add(Ground(), Receiver(0xff909090));
    IRenderContext &pond = Add(Shape::Quad({0, 0.01f, -3.5f}, {6, 0, 0}, {0, 0, 2.5f}), glass);
    IRenderContext &object = Add(Shape::Square(1.2f), glass, {0, 1.3f, -0.5f});
};

TEST_P(MaterialChanges, MatchAnEquivalentFile) {
    const Change &change = GetParam();
    const Picture wanted = Keep(Draw(Load(change.after)), change.name);
    for (const bool isDrawnBefore : {false, true}) {
        const MaterialGroupPtr group = Load(change.before);
        if (isDrawnBefore) Draw(group);
        change.make(*group);
        const Picture picture = Keep(Draw(group), std::string(change.name) + "Scripted");
        EXPECT_LE(CountDifferences(picture, wanted, 2), 8)
            << (isDrawnBefore ? "after" : "before") << " its first frame";
    }
}

INSTANTIATE_TEST_SUITE_P(, MaterialChanges, testing::ValuesIn(kChanges),
                         [](const auto &info) { return info.param.name; });

} // namespace
} // namespace kivo::render
