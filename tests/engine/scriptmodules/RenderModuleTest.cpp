// Values that only the engine can pass to scripts. The games in tests/game test the rest of the module.
#include "engine/render/material/MaterialGroupDataMgr.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "tests/engine/python/Host.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/MaterialGroupFile.h"

using namespace kivo;
using namespace kivo::render;
using namespace kivo::tests;

namespace {

struct RenderModule : testing::Test, RendererRig {
    RenderModule() {
        folder.Write("tree.mtg",
                     MaterialGroupFile{.name = "tree", .materials = {{{.name = "bark"}}, {{.name = "leaves"}}}}.Text());
        Execute("import render");
    }
    ~RenderModule() override { Execute("it = None"); }

    template <class T>
    void Hand(T &&value) {
        PyDict_SetItemString(Globals(), "it", python::MakeValue(std::forward<T>(value)).Get());
    }
};

TEST_F(RenderModule, AMaterialGroupChangesOnlyItsOwnMaterials) {
    const MaterialGroupDataPtr data = renderer.LoadMaterialGroupData("tree.mtg");
    const MaterialGroupPtr group = renderer.CreateMaterialGroup();
    group->AddData(data.get());
    group->GetController(IMaterialGroup::kEffectController)->SetAlpha(0.5f);
    Hand(*group);
    EXPECT_EQ(Execute("it.diffuse, it.shininess, it.lighting, it.alpha = 0xff102030, 7, False, 128\n"
                      "it.transparent_mode = render.TRANSPARENT_MODE_BLEND_ADD\n"
                      "it.set_var('SpecularPower', 2.5)\n"
                      "it.set_texture('Tex0', render.texture.create_empty(4, 2, 0))\n"
                      "it.set_macro('NORMAL_MAP_ENABLE', 'TRUE')\n"
                      "it.rebuild_tech()"),
              "");
    const IMaterial &leaves = *group->GetMaterial(1);
    EXPECT_EQ(
        std::tuple(leaves.GetDiffuse(), leaves.GetPower(), leaves.GetLightingEnable(), leaves.GetTransparentMode()),
        std::tuple(0xff102030, 7u, false, TransparentMode::BlendAdd));
    EXPECT_THAT(leaves.GetTechnique()->GetMacroText(), testing::HasSubstr("NORMAL_MAP_ENABLE, TRUE"));
    EXPECT_NE(data->GetMaterial(1)->GetDiffuse(), 0xff102030);
    ExpectResults({
        {"it, it.count, it.alpha, it.transparent_mode", "(material_group, 2, 128, 5)"},
        {"it.get_var('SpecularPower'), it.get_var('Tex0').size, it.get_var('none')", "(2.5, (4, 2), None)"},
        {"it.set_var('SpecularPower', 16), it.get_var('SpecularPower')", "(None, 16.0)"},
        {"it.set_var('Tex0', it.get_var('Tex0'))", "TypeError: Materail var type unsupported!"},
        {"it.set_rendertarget_texture('Tex0', 'none')", "None"},
        {"it.set_technique(1, 'common/shader/nulltech.fx::TShader'), it.set_technique(0, 'x')", "(True, False)"},
        {"it.reset(), it.alpha, it.transparent_mode, it.get_var('SpecularPower')", "(None, 255, 0, None)"},
    });
    EXPECT_EQ(group->GetController(IMaterialGroup::kEffectController)->GetAlpha(), 0.5f);
    Execute("it.reset(True)");
    EXPECT_EQ(group->GetController(IMaterialGroup::kEffectController)->GetAlpha(), 1);
    Execute("it.reset(False, True)");
    EXPECT_EQ(group->GetMaterial(1)->GetDiffuse(), data->GetMaterial(1)->GetDiffuse());
}

TEST_F(RenderModule, RefusesResourcesThatAreNotLoadedOrOfAnotherType) {
    SharedObject *resource = MaterialGroupDataMgr::Instance().Create("tree.mtg", false);
    Hand(python::Resource::Take(resource));
    EXPECT_EQ(Evaluate("render.material_group_data(it)"), "ValueError: MaterialGroupData create error!");
    EXPECT_TRUE(log.Has("MaterialGroup [tree.mtg] is not loaded(0, 1)."));
    resource->EnsureLoaded();
    ExpectResults({
        {"render.material_group_data(it).get(1)", "leaves"},
        {"render.material(it)", "ValueError: Material create error!"},
        {"render.texture_group(it)", "ValueError: TextureGroup create error!"},
    });
}

TEST_F(RenderModule, CreatesATextureFromADataProvider) {
    struct FakeVideo final : dyntex::IDataProviderPBO {
        void GetTransform(float[16]) const override {}
        int32_t GetWidth() const override { return 8; }
        int32_t GetHeight() const override { return 4; }
        image::PixelFormat GetPixelFormat() const override { return image::PF_A8B8G8R8; }
        bool HasData() const override { return false; }
        void CopyTo(void *, int32_t) override {}
        int32_t GetDataSize() const override { return 8 * 4 * 4; }
    };
    Hand(python::DataProvider(std::make_shared<FakeVideo>()));
    EXPECT_EQ(Evaluate("render.texture('', data_provider=it).size"), "(8, 4)");
    Hand(python::DataProvider());
    EXPECT_EQ(Evaluate("render.texture('', data_provider=it)"), "ValueError: m_data_provider is NULL!");
}

} // namespace
