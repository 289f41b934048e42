#include "engine/render/material/MaterialGroup.h"
#include "engine/render/effect/ParamTable.h"
#include "tests/engine/render/material/MaterialFixture.h"

namespace kivo::render {
namespace {

using enum TransparentMode;

struct MaterialGroupTest : testing::Test, MaterialWorld, IMaterialGroupCallback {
    MaterialGroupTest() {
        files.folder.Write("a.mtl", MaterialFile{.name = "a",
                                                 .technique = kRich,
                                                 .macros = {{"BUMP", "TRUE"}},
                                                 .values = {{"Gloss", 2.f}},
                                                 .mode = 4,
                                                 .states = {{"AlphaVal", 200}}}
                                        .Text());
        data = groups.LoadFromMemory(Three().Text());
        group->AddData(data.get());
        group->SetCallback(this);
    }
    static MaterialGroupFile Three(uint32_t version = 259) {
        return {.version = version,
                .name = "tree",
                .materials = {{.file = "a.mtl", .id = {1, 2, 3, 0xfffffffe}},
                              {{.name = "b", .technique = kPlain}},
                              {{.name = "c", .technique = kPlain}}}};
    }
    void OnMaterialsChanged() override { ++notifications; }
    IMaterial &First() const { return *group->GetMaterial(0); }
    IMaterialController &Layer(int32_t layer) const { return *group->GetController(layer); }
    // Returns the value that a draw uses: the last of the attached values.
    float Drawn(const char *name) const {
        float number = Value(First(), name)[0];
        for (const auto &value : static_cast<ParamTable *>(First().GetParamTable())->GetAttached())
            if (value->GetKey().name == name) value->GetFloat(number);
        return number;
    }

    MaterialGroupDataMgr::Ptr data;
    MaterialGroupPtr group = MaterialGroup::Create();
    int notifications = 0;
};

TEST_F(MaterialGroupTest, LoadsAllVersions) {
    const struct {
        uint32_t version;
        const char *name;
        std::array<int32_t, 3> slots;
        std::array<MaterialId, 3> ids;
    } cases[] = {
        {256, "", {0, 1, 2}, {{{0}, {1}, {2}}}},
        {257, "tree", {2, 0, 2}, {{{1}, kNoMaterialId, {0}}}},
        {258, "tree", {2, 0, 2}, {{{8}, kNoMaterialId, {7, 0, 0, 7}}}},
        {259, "tree", {0, 1, 2}, {{{1, 2, 3, 0xfffffffe}, {0}, {0}}}},
    };
    for (const auto &[version, name, slots, ids] : cases) {
        MaterialGroupFile file = Three(version);
        if (version == 257 || version == 258) file.slots = {{{2, 1}, {7, 0, 0, 7}}, {{0, 1}, {8}}};
        for (const std::string &bytes : {file.Text(), file.Binary(), tests::EncodeTextXml(file.ToNode())}) {
            SCOPED_TRACE(version);
            const auto loaded = groups.LoadFromMemory(bytes);
            ASSERT_TRUE(loaded);
            EXPECT_STREQ(loaded->GetGroupName(), name);
            EXPECT_EQ(loaded->GetMaterial(0), data->GetMaterial(0)); // the file is shared, and so is its material
            EXPECT_EQ(loaded->FindMaterial("c"), 2);
            for (int32_t i = 0; i < 3; ++i) {
                EXPECT_EQ(loaded->GetSlotMaterial(i), slots[size_t(i)]);
                EXPECT_EQ(loaded->GetId(i), ids[size_t(i)]);
            }
        }
    }
}

TEST_F(MaterialGroupTest, SavesAndLoadsTheSameGroup) {
    const std::string saved = Save(*data);
    EXPECT_THAT(saved, testing::HasSubstr("<Material_0 Type=\"0\" Id=\"00000001-00000002-00000003-FFFFFFFE\">"));
    const auto again = groups.LoadFromMemory(saved);
    EXPECT_EQ(Save(*again), saved);
    EXPECT_NE(again->GetMaterial(0), data->GetMaterial(0));

    const auto clone = groups.CloneMaterialGroupData(*data);
    clone->SetGroupName("tree");
    EXPECT_EQ(Save(*clone), saved);
    EXPECT_EQ(data->IndexOf(clone->GetMaterial(1)), -1);
}

TEST_F(MaterialGroupTest, ChecksCountsInFiles) {
    MaterialGroupFile file = Three(258);
    file.slots = {{{1000}, {7}}};
    file.lies = {{"SlotCount", INT32_MAX}, {"LevelCount", INT32_MAX}};
    auto loaded = groups.LoadFromMemory(file.Text());
    EXPECT_EQ(loaded->GetSlotMaterial(0), 1000);
    EXPECT_EQ(loaded->GetSlotMaterial(1), 1);
    file.lies = {{"LevelCount", 0}};
    EXPECT_EQ(groups.LoadFromMemory(file.Text())->GetId(0), kNoMaterialId);

    file = Three();
    file.materials[1].kind = 3;
    file.lies = {{"MaterialCount", INT32_MAX}};
    EXPECT_EQ(groups.LoadFromMemory(file.Text())->GetMaterialCount(), 2);
    file.lies = {{"MaterialCount", -5}};
    EXPECT_EQ(groups.LoadFromMemory(file.Text())->GetId(0), kNoMaterialId);
    EXPECT_TRUE(files.log.Has("mtl_id out of range!"));
}

TEST_F(MaterialGroupTest, AnInvalidMaterialRefusesTheFile) {
    const std::string before = Save(*data);
    for (const MaterialGroupFile::Entry &bad : {MaterialGroupFile::Entry{.file = "none.mtl"}, {{.type = "Simple"}}}) {
        MaterialGroupFile file = Three();
        file.materials[2] = bad;
        EXPECT_FALSE(LoadInto<IMaterialGroupData>(*data, file.Text()));
        EXPECT_EQ(Save(*data), before);
    }
}

TEST_F(MaterialGroupTest, SharesMaterialsUntilTheyChange) {
    const std::function<void()> changes[] = {
        [&] { group->SetDiffuse(0xff102030); },
        [&] { group->SetCullBack(false); },
        [&] { Layer(0).LoadTechnique(1, "fx/rich.fx::TBlend"); },
        [&] { Layer(1).SetMacro("WIND", "2"), group->RebuildTechniques(); },
        [&] { Layer(2).SetTransparentMode(AlphaTest); },
        [&] { Layer(3).SetAlpha(0.5f); },
    };
    const std::string before = Save(*data);
    for (const auto &change : changes) {
        SCOPED_TRACE(&change - changes);
        group = MaterialGroup::Create();
        group->AddData(data.get());
        group->SetCallback(this);
        notifications = 0;
        EXPECT_EQ(group->GetMaterial(2), data->GetMaterial(2));
        change();
        EXPECT_EQ(notifications, 1);
        EXPECT_NE(Save(First()), Save(*data->GetMaterial(0)));
        EXPECT_EQ(Save(*data), before);

        group->ResetAll();
        EXPECT_EQ(Save(First()), Save(*data->GetMaterial(0)));
        EXPECT_EQ(&First(), data->GetMaterial(0));
    }
}

TEST_F(MaterialGroupTest, DropsCopiesWithoutDifferences) {
    const uint32_t own = First().GetDiffuse();
    const struct {
        std::function<void()> change, back;
    } cases[] = {
        {[&] { Layer(0).LoadTechnique(1, "fx/rich.fx::TBlend"); }, [&] { Layer(0).SetTechnique(nullptr); }},
        {[&] { Layer(1).SetMacro("WIND", "2"), Layer(1).SetFloat("Gloss", 5), group->RebuildTechniques(); },
         [&] { Layer(1).Reset(); }},
        {[&] { Layer(2).SetTransparentMode(AlphaTest); }, [&] { Layer(2).SetTransparentMode(Unset); }},
        {[&] { Layer(3).SetAlpha(0.5f); }, [&] { Layer(3).SetAlpha(1); }},
        // A value that is the same as in the file does not count as a change.
        {[&] { Layer(0).SetFloat("Gloss", 5); }, [&] { Layer(0).SetFloat("Gloss", 2); }},
        {[&] { Layer(0).SetMacro("WIND", "2"), group->RebuildTechniques(); },
         [&] { Layer(0).SetMacro("WIND", "0"), group->RebuildTechniques(); }},
        {[&] { group->SetOpacity(0.5f); }, [&] { group->SetOpacity(1); }},
        {[&] { group->SetDiffuse(0xff102030); }, [&] { group->SetDiffuse(own); }},
        {[&] { group->Change([&] { First().SetPower(7); }); }, [&] { group->Change([&] { First().SetPower(0); }); }},
    };
    for (const auto &[change, back] : cases) {
        SCOPED_TRACE(&change - &cases[0].change);
        for (const auto &[other, otherBack] : cases) {
            change(), other();
            EXPECT_NE(&First(), data->GetMaterial(0));
            back();
            EXPECT_EQ(&First() == data->GetMaterial(0), &other == &change);
            otherBack();
            EXPECT_EQ(&First(), data->GetMaterial(0));
        }
        Layer(1).Reset();
        EXPECT_FALSE(group->IsCopyEnabled());

        group->EnableCopy();
        change(), back();
        EXPECT_TRUE(group->IsCopyEnabled()); // a script has asked for the copies, and may still change them
        group->ResetAll();
        EXPECT_FALSE(group->IsCopyEnabled());
    }
}

TEST_F(MaterialGroupTest, DroppingCopiesRestoresTheCurrentSources) {
    for (uint32_t color = 0xff102030; const auto &[change, back] : std::vector<std::array<std::function<void()>, 2>>{
                                          {[&] { Layer(0).SetFloat("Gloss", 5); }, [&] { Layer(0).Reset(); }},
                                          {[&] { Layer(2).SetAlpha(0.5f); }, [&] { Layer(2).SetAlpha(1); }},
                                          {[&] { group->SetOpacity(0.5f); }, [&] { group->SetOpacity(1); }}}) {
        change();
        EXPECT_NE(&First(), data->GetMaterial(0));
        data->GetMaterial(0)->SetDiffuse(++color);
        back();
        EXPECT_EQ(First().GetDiffuse(), color);
    }
}

TEST_F(MaterialGroupTest, UnchangedCopiesFollowTheirSources) {
    IMaterial &source = *data->GetMaterial(0);
    uint32_t color = 0xff102030;
    const auto follows = [&] {
        source.SetDiffuse(++color);
        source.GetParamTable()->SetFloat("Gloss", float(color & 0xff));
        notifications = 0;
        MaterialGroup::SyncCopies();
        const bool hasNotified = notifications > 0;
        MaterialGroup::SyncCopies(); // there must be nothing left to change
        return First().GetDiffuse() == color && Drawn("Gloss") == float(color & 0xff) && notifications == hasNotified;
    };
    group->SetOpacity(0.5f);
    Layer(IMaterialGroup::kEffectController).SetAlpha(0.5f);
    EXPECT_NE(&First(), &source);
    EXPECT_EQ(group->GetSource(&First()), &source);
    EXPECT_FALSE(group->IsChanged());
    EXPECT_TRUE(follows());
    EXPECT_EQ(Alpha(First()), 100);

    Layer(IMaterialGroup::kScriptController).SetTransparentMode(AlphaTest);
    EXPECT_TRUE(group->IsChanged());
    EXPECT_FALSE(follows());
    Layer(IMaterialGroup::kScriptController).Reset();
    EXPECT_TRUE(follows());

    group->Change([&] { First().SetPower(7); });
    EXPECT_TRUE(group->IsChanged());
    EXPECT_FALSE(follows());
}

TEST_F(MaterialGroupTest, TheHighestLayerWins) {
    for (const int32_t layer : {3, 1}) {
        Layer(layer).LoadTechnique(1, layer == 3 ? kPlain : "fx/rich.fx::TBlend");
        Layer(layer).SetMacro("WIND", std::to_string(layer).c_str());
        Layer(layer).SetFloat("alphaRef", float(layer));
        Layer(layer).SetTransparentMode(layer == 3 ? AlphaRWZTest : BlendAdd);
        Layer(layer).SetAlpha(0.5f);
    }
    group->RebuildTechniques();
    group->Change([&] { First().SetAmbient(0x11223344); });
    auto state = [&] {
        return std::tuple(First().GetTechnique()->GetKeyText(), Compiled(First(), "WIND"),
                          Compiled(First(), "ALPHA_TEST_ENABLE"), Drawn("alphaRef"), First().GetTransparentMode(),
                          Alpha(First()));
    };
    EXPECT_EQ(state(), std::tuple(kPlain, "3", "TRUE", 3, AlphaRWZTest, 50));
    Layer(3).Reset();
    EXPECT_EQ(state(), std::tuple("fx\\rich.fx::TBlend", "1", "FALSE", 1, BlendAdd, 100));
    // Values that the simple technique does not have come from the source.
    EXPECT_EQ(Drawn("Gloss"), 2);
    EXPECT_EQ(Compiled(First(), "BUMP"), "TRUE");
    Layer(1).Reset();
    EXPECT_EQ(state(), std::tuple(kRich, "0", "FALSE", 0.125f, AlphaRWZ, 200));
    EXPECT_EQ(First().GetTechnique(), data->GetMaterial(0)->GetTechnique());
    EXPECT_EQ(First().GetAmbient(), 0x11223344u);

    Layer(0).SetAlpha(1.5f);
    EXPECT_EQ(Alpha(First()), 255);
    Layer(0).SetAlpha(-0.01f);
    EXPECT_EQ(Alpha(First()), 0);
    EXPECT_EQ(group->GetController(4), nullptr);
}

TEST_F(MaterialGroupTest, MissingTechniquesChangeNothing) {
    const ITechnique *before = First().GetTechnique();
    for (const char *name : {"fx/lost.fx::TShader", "fx/rich.fx::TLost", ""}) {
        EXPECT_FALSE(Layer(1).LoadTechnique(1, name)) << name;
        EXPECT_FALSE(First().SetTechniqueByName(1, name)) << name;
        EXPECT_EQ(First().GetTechnique(), before) << name;
    }
}

TEST_F(MaterialGroupTest, AlphaTestModeKeepsTheMacroOfALayer) {
    Layer(1).SetMacro("ALPHA_TEST_ENABLE", "TRUE");
    group->RebuildTechniques();
    Layer(2).SetTransparentMode(AlphaTest);
    Layer(2).SetTransparentMode(AlphaRZ);
    EXPECT_EQ(Compiled(First(), "ALPHA_TEST_ENABLE"), "TRUE");
}

TEST_F(MaterialGroupTest, MacroDefinitionsLimitOnlyTheChoicesOfTheGame) {
    ShaderMacroMgr::Instance().SetDefinitions({{"OTHER", {"1"}}});
    TechniqueMgr::Instance().PurgeUnreferenced(); // so that the list applies to the effects
    Layer(IMaterialGroup::kScriptController).SetMacro("WIND", "2");
    group->RebuildTechniques();
    EXPECT_EQ(Compiled(First(), "WIND"), "0");
    Layer(0).SetMacro("WIND", "3");
    Layer(IMaterialGroup::kScriptController).SetTransparentMode(AlphaTest);
    EXPECT_EQ(Compiled(First(), "WIND"), "3");
    EXPECT_EQ(Compiled(First(), "ALPHA_TEST_ENABLE"), "TRUE");
    const auto later = Load(MaterialFile{.technique = kPlain, .macros = {{"WIND", "2"}}, .mode = 3}.Text());
    EXPECT_EQ(Compiled(*later, "WIND"), "0");
    EXPECT_EQ(Compiled(*later, "ALPHA_TEST_ENABLE"), "TRUE");
}

TEST_F(MaterialGroupTest, CopiedTexturesContinueToScroll) {
    First().EnableTexTrans(true);
    First().SetTexTransUSpeed(0, 1);
    First().GetTexTrans(0)->PlayU();
    Play(30);
    const float position = First().GetTexTrans(0)->GetUPosition();
    EXPECT_GT(position, 0);
    First().GetTexTrans(0)->SetUAutoPlay(false);
    group->EnableCopy();
    EXPECT_EQ(First().GetTexTrans(0)->GetUPosition(), position);
    Play(10);
    EXPECT_GT(First().GetTexTrans(0)->GetUPosition(), position);
}

TEST_F(MaterialGroupTest, ValuesAffectLaterMaterials) {
    Layer(1).SetFloat("Gloss", 5);
    Layer(1).SetMacro("WIND", "2");
    group->Clear();
    group->AddData(data.get());
    EXPECT_EQ(Compiled(First(), "WIND"), "2");
    Layer(2).SetTechnique(Technique("fx/rich.fx::TBlend").get());
    First().TakeChanged();
    Layer(1).SetFloat("Gloss", 6);
    EXPECT_EQ(Drawn("Gloss"), 6);
    EXPECT_TRUE(First().TakeChanged());

    const auto shadow = materials.CreateMaterialFromTechnique(*Technique(kRich));
    shadow->CopyFrom(First(), true);
    group.reset();
    float gloss = 0;
    static_cast<ParamTable *>(shadow->GetParamTable())->GetAttached().at(0)->GetFloat(gloss);
    EXPECT_EQ(gloss, 6);
}

TEST_F(MaterialGroupTest, ValuesCanChangeTheirTypeAndCount) {
    IMaterialController &layer = Layer(1);
    group->EnableCopy();
    EXPECT_TRUE(layer.SetTextureByPath("x", "a.png"));
    EXPECT_STREQ(layer.FindParam("x")->GetTexture()->GetName(), "a.png");
    EXPECT_TRUE(layer.SetFloatArray("x", Floats{1}));
    EXPECT_TRUE(layer.SetFloatArray("x", Floats{1, 2, 3}));
    Floats three(3);
    EXPECT_TRUE(layer.FindParam("x")->GetFloats(three.data(), 3));
    EXPECT_EQ(three, Floats({1, 2, 3}));
    EXPECT_EQ(static_cast<ParamTable *>(First().GetParamTable())->GetAttached().size(), 1u);
    EXPECT_EQ(layer.FindParamBySemantic(ShaderSemantic::None), nullptr);
}

TEST_F(MaterialGroupTest, CopyToCopiesTechniqueAndValues) {
    const MaterialGroupPtr other = MaterialGroup::Create();
    other->AddData(data.get());
    const float color[] = {1, 2, 3, 4};
    IMaterialController &from = Layer(1), &to = *other->GetController(1);
    from.LoadTechnique(1, kPlain);
    from.SetFloat("f", 1), from.SetVector4("v", color), from.SetTextureByPath("t", "a.png"), from.SetInt("i", 1);
    from.SetVector4BySemantic(ShaderSemantic::DiffuseMtl, color);
    from.CopyTo(to);
    EXPECT_EQ(other->GetMaterial(0)->GetTechnique()->GetKeyText(), kPlain);
    EXPECT_TRUE(to.FindParam("f") && to.FindParam("v") && to.FindParam("t")->GetTexture());
    EXPECT_FALSE(to.FindParam("i") || to.FindParamBySemantic(ShaderSemantic::DiffuseMtl));
}

TEST_F(MaterialGroupTest, FindsPipelineTargetsByName) {
    const TexturePtr texture = TextureMgr::Instance().CreateTexture("a.png");
    MaterialController::SetTargetFinder(
        [&](std::string_view name, uint32_t) { return name == "glow" ? texture.get() : nullptr; });
    EXPECT_FALSE(Layer(1).SetRenderTargetTexture("Tex0", "other", 0));
    EXPECT_FALSE(group->IsCopyEnabled());
    EXPECT_TRUE(Layer(1).SetRenderTargetTexture("Tex0", "glow", 0));
    EXPECT_EQ(Layer(1).FindParam("Tex0")->GetTexture(), texture.get());
    MaterialController::SetTargetFinder(nullptr);
}

TEST_F(MaterialGroupTest, KeepsSourcesThatTheDataRemoved) {
    data->SetMaterialByName("b", data->GetMaterial(2));
    data->RemoveMaterial(0);
    group->EnableCopy();
    EXPECT_STREQ(group->GetMaterial(1)->GetDisplayName(), "b");
    EXPECT_STREQ(data->GetMaterial(0)->GetDisplayName(), "c");

    struct Other : IMaterialGroupCallback {
        void OnMaterialsChanged() override { ADD_FAILURE(); }
    } other;
    group->SetCallback(&other);
    EXPECT_TRUE(files.log.Has("material group callback changed! do not support multiple callback"));
    group->AddData(data.get());
    EXPECT_EQ(notifications, 2);
    EXPECT_EQ(group->GetMaterialCount(), 5);
}

TEST_F(MaterialGroupTest, ShaderLevelsAffectOneGroupOnly) {
    ShaderConfig::Instance().Parse(std::string("<Effects><e Name='") + kRich + "' Level1='" + kPlain + "'/></Effects>");
    const MaterialGroupPtr low = MaterialGroup::Create();
    low->SetLevel(5);
    low->AddData(data.get());
    EXPECT_EQ(low->GetMaterial(0)->GetTechnique()->GetKeyText(), kPlain);
    EXPECT_EQ(First().GetTechnique()->GetKeyText(), kRich);
    low->SetLevel(0);
    low->ResetAll();
    EXPECT_EQ(low->GetMaterial(0)->GetTechnique()->GetKeyText(), kPlain);

    // Materials from files use the renderer's shader level. A group with level 0 returns to the original technique.
    ShaderConfig::Instance().SetLevel(1);
    TechniqueMgr::Instance().PurgeUnreferenced();
    const auto cheap = groups.LoadFromMemory(
        MaterialGroupFile{.materials = {{{.technique = kRich, .macros = {{"WIND", "7"}}}}}}.Text());
    EXPECT_EQ(cheap->GetMaterial(0)->GetTechnique()->GetKeyText(), kPlain);
    const MaterialGroupPtr high = MaterialGroup::Create();
    high->AddData(cheap.get());
    EXPECT_EQ(high->GetMaterial(0)->GetTechnique()->GetKeyText(), kRich);
    EXPECT_EQ(Compiled(*high->GetMaterial(0), "WIND"), "7");
}

} // namespace
} // namespace kivo::render
