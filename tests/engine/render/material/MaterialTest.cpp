/*
 * Checks single materials: what they read from a file and write back, and how mode, alpha, macros,
 * technique and textures act on each other. Many tests describe a file as a MaterialFile, turn it
 * into bytes, load these and ask the getters; Save gives text for comparing whole materials. Three
 * things are kept apart: what the material was told, what its technique was compiled with
 * (Compiled), and what stands in its shader parameters (Value). ApplyAlphaParam and
 * ApplyAlphaRefParam carry alpha and its reference into the parameters, as a draw would.
 */
#include "engine/render/effect/StatesCache.h"
#include "engine/render/material/MaterialGroup.h"
#include "tests/engine/render/material/MaterialFixture.h"

namespace kivo::render {
namespace {

using enum TransparentMode;
using testing::HasSubstr;
using testing::Not;

struct MaterialTest : testing::Test, MaterialWorld {
    MaterialMgr::Ptr Make(const char *technique = kRich) {
        return materials.CreateMaterialFromTechnique(*Technique(technique));
    }
    // Besides plain entries this holds awkward ones: a macro called UNKNOWN, a value called None,
    // colours and flags written as strings, and an AlphaVal of 456, which is too large for a byte.
    // Only stage 2 has a texture transform.
    static MaterialFile Full() {
        return {.name = "bark",
                .technique = kRich,
                .macros = {{"BUMP", "TRUE"}, {"WIND", "0"}, {"SKIN", "TRUE"}, {"UNKNOWN", "1"}},
                .values = {{"Tex0", "a.png"}, {"Tint", Floats{1, 0.5f, 0.25f, 1}}, {"Gloss", 0.75f}, {"None", 1}},
                .lighting = {{"Diffuse", Floats{1, 0, 0, 1}}, {"Emissive", "0,0,1,0"}, {"Power", 20.5f}},
                .mode = 4,
                .states = {{"LightingEnable", false},
                           {"SpecularEnable", true},
                           {"VColorEnable", "FALSE"},
                           {"CullBack", false},
                           {"AlphaRef", 7u},
                           {"AlphaVal", 256 + 200}},
                .stages = {{2, MaterialFile::Scroll(500, {{"VSpeed", -2.f},
                                                          {"UOffset", 0.25f},
                                                          {"VLoop", false},
                                                          {"VEndOffset", -0.5f},
                                                          {"RotateCenter", "0.25,0"},
                                                          {"MirrorRepeat", 2},
                                                          {"UAutoPlay", false}})}}};
    }
};

TEST_F(MaterialTest, LoadsTechniqueValuesAndStates) {
    // The same content as text, as binary and through the test encoder must give the same
    // material.
    for (const std::string &bytes : {Full().Text(), Full().Binary(), tests::EncodeTextXml(Full().ToNode())}) {
        const auto material = Load(bytes);
        ASSERT_TRUE(material);
        EXPECT_STREQ(material->GetDisplayName(), "bark");
        EXPECT_EQ(material->GetTechnique()->GetKeyText(), kRich);
        EXPECT_EQ(Compiled(*material, "BUMP"), "TRUE");
        EXPECT_STREQ(material->GetTexture("Tex0")->GetName(), "a.png");
        // Bump is not in the file. The getter then returns a texture of kind Null, not a null
        // pointer.
        EXPECT_EQ(material->GetTexture("Bump")->GetType(), TextureKind::Null);
        EXPECT_EQ(Value(*material, "Tint"), Floats({1, 0.5f, 0.25f, 1}));
        EXPECT_EQ(Value(*material, "Gloss"), Floats({0.75f}));
        // Colours are packed with alpha in the top byte: 1,0,0,1 gives 0xffff0000, and 0,0,1,0
        // gives 0x000000ff with alpha 0.
        EXPECT_EQ(material->GetDiffuse(), 0xffff0000);
        EXPECT_EQ(material->GetEmissive(), 0x000000ffu);
        EXPECT_EQ(material->GetPower(), 20u);
        EXPECT_TRUE(!material->GetLightingEnable() && material->GetSpecularEnable() && !material->GetCullBack());
        EXPECT_EQ(material->GetTransparentMode(), AlphaRWZ);
        // The file says 456, of which the low byte remains: 456 - 256 = 200.
        EXPECT_EQ(Alpha(*material), 200);
        EXPECT_TRUE(material->IsInstanceSupported() && !material->IsSHEnabled());
        EXPECT_EQ(material->GetActiveTexTrans(0), nullptr);
        EXPECT_EQ(material->GetActiveTexTrans(2)->GetVSpeed(), -2);
    }
}

TEST_F(MaterialTest, SavesAndLoadsTheSameMaterial) {
    MaterialFile file = Full();
    file.macros.pop_back(), file.macros.pop_back(); // macros that the engine sets are not saved
    const auto first = Load(file.Text());
    const std::string saved = Save(*first);
    const auto second = Load(saved);
    ASSERT_TRUE(second);
    // Compares saved text with saved text, because the file itself has entries that saving leaves
    // out.
    EXPECT_EQ(Save(*second), saved);
    EXPECT_EQ(second->GetTechnique(), first->GetTechnique());
    EXPECT_EQ(second->GetMaterialKey(), first->GetMaterialKey());
    EXPECT_EQ(second->GetLightingMaterial(), first->GetLightingMaterial());
    // Both play for the same time, so a speed or offset lost in saving would show up as a
    // different matrix.
    Play(100);
    EXPECT_EQ(second->GetTexTrans(2)->GetMatrix(), first->GetTexTrans(2)->GetMatrix());
    EXPECT_FALSE(second->GetTexTrans(2)->GetVLoop() || second->GetTexTrans(2)->IsUPlaying());

    const std::string text = Save(*Load(Full().Text()));
    // Of the four macros in Full only BUMP is written, and the numbering starts at Macro0.
    EXPECT_THAT(
        text, testing::ContainsRegex("<Material Version=\"0,0,1,3\" Name=\"bark\">\\s*<AnimParam Speed=\"1.000000\" "
                                     "/>\\s*<ShaderMacro>\\s*<Macro0 Key=\"BUMP\" Val=\"TRUE\" />\\s*</ShaderMacro>"));
    EXPECT_THAT(text,
                HasSubstr("<Stage2 TextureTrans=\"True\" UOffset=\"0.250000\" VOffset=\"0.000000\" RotateAngle="));
    EXPECT_THAT(text, HasSubstr("<Stage7 />"));
    EXPECT_THAT(text, Not(HasSubstr("<Alpha ")));
}

TEST_F(MaterialTest, LoadsOlderVersions) {
    // Versions 258 and 257 give the name; 256 and a file without a version give an empty one. In
    // all four the mode and the states of the file are ignored, while values such as Gloss are
    // read.
    for (const auto &[version, name] : {std::pair{258, "bark"}, {257, "bark"}, {256, ""}, {0, ""}}) {
        MaterialFile file = Full();
        file.version = version;
        const auto material = Load(file.Text());
        EXPECT_STREQ(material->GetDisplayName(), name) << version;
        EXPECT_EQ(material->GetTransparentMode(), Opaque) << version;
        EXPECT_TRUE(material->GetCullBack() && !material->GetSpecularEnable()) << version;
        EXPECT_EQ(Value(*material, "Gloss"), Floats({0.75f})) << version;
    }
}

TEST_F(MaterialTest, AMissingFlagHasTheValueOfThePreviousFlag) {
    auto flags = [&](tests::XmlAttributes states) {
        const auto material = Load(MaterialFile{.technique = kRich, .states = states}.Text());
        return std::array{material->GetLightingEnable(), material->GetSpecularEnable(), material->GetVColorEnable(),
                          material->GetCullBack()};
    };
    EXPECT_EQ(flags({}), (std::array{true, true, true, true}));
    // LightingEnable is missing and stays true. VColorEnable is missing and takes the false of
    // SpecularEnable. CullBack cannot be read as a flag, so it takes that false as well.
    EXPECT_EQ(flags({{"SpecularEnable", false}, {"CullBack", "perhaps"}}), (std::array{true, false, false, false}));
}

TEST_F(MaterialTest, TheModeOfAFileSetsAlphaAndMacro) {
    // Without a mode, AlphaRef or AlphaTestEnable selects the alpha test, but a given mode wins,
    // as with mode 2. AlphaVal counts only in modes that blend: 9 stays 9 with modes 2 and 6, and
    // reads as 255 in the opaque and alpha test rows. The macro follows the mode unless the file
    // sets ALPHA_TEST_ENABLE itself; another macro such as WIND changes nothing. The unknown mode
    // 77 is kept as it is.
    const struct {
        MaterialFile file;
        TransparentMode mode;
        int alpha;
        const char *macro;
    } cases[] = {
        {{.states = {{"AlphaVal", 9}}}, Opaque, 255, "FALSE"},
        {{.states = {{"AlphaRef", 128}, {"AlphaVal", 9}}}, AlphaTest, 255, "TRUE"},
        {{.states = {{"AlphaTestEnable", true}}}, AlphaTest, 255, "TRUE"},
        {{.mode = 2, .states = {{"AlphaRef", 128}, {"AlphaVal", 9}}}, AlphaRZ, 9, "FALSE"},
        {{.mode = 3}, AlphaTest, 255, "TRUE"},
        {{.macros = {{"WIND", "2"}}, .mode = 3}, AlphaTest, 255, "TRUE"},
        {{.macros = {{"ALPHA_TEST_ENABLE", "FALSE"}}, .mode = 3}, AlphaTest, 255, "FALSE"},
        {{.mode = 6, .states = {{"AlphaVal", 9}}}, AlphaRWZTest, 9, "TRUE"},
        {{.mode = 77}, TransparentMode(77), 255, "FALSE"},
    };
    for (auto [file, mode, alpha, macro] : cases) {
        // The rows leave the technique out. The loop works on a copy of the row, so it can be
        // filled in here.
        file.technique = kRich;
        SCOPED_TRACE(file.Text());
        const auto material = Load(file.Text());
        EXPECT_EQ(material->GetTransparentMode(), mode);
        EXPECT_EQ(Alpha(*material), alpha);
        EXPECT_STREQ(material->GetShaderMacro()->GetMacro("ALPHA_TEST_ENABLE"), macro);
        EXPECT_EQ(Compiled(*material, "ALPHA_TEST_ENABLE"), macro);
    }
}

TEST_F(MaterialTest, OldTechniqueNamesSelectTheBuiltInEffect) {
    const auto normal = Load(MaterialFile{.type = "kivo", .technique = "<ModelNormalTech>"}.Text());
    EXPECT_EQ(normal->GetTechnique()->GetKeyText(), "<ModelNormalTech>::TNoShader");
    EXPECT_FALSE(normal->GetTechnique()->IsNull());
    EXPECT_EQ(normal->GetTransparentMode(), Opaque);

    const MaterialFile file{.technique = "<ModelAlphaTech>", .values = {{"Alpha", "1,1,1,0.5"}}};
    // Without a substitute the alpha name leads to the same technique as the normal name, and the
    // Alpha value has no effect.
    EXPECT_EQ(Alpha(*Load(file.Text())), 255);
    // The substitute holds only for the next load and is taken back right after it. The material
    // loaded in between keeps kRich, while the last load of this test gets the built-in technique
    // again.
    materials.SetEffectParser("<ModelNormalTech>::TNoShader", kRich);
    const auto substituted = Load(file.Text());
    materials.SetEffectParser("<ModelNormalTech>::TNoShader", "");
    EXPECT_EQ(substituted->GetTechnique()->GetKeyText(), kRich);
    EXPECT_EQ(substituted->GetTransparentMode(), AlphaRZ);
    // 0.5 * 255 = 127.5, cut to 127.
    EXPECT_EQ(Alpha(*substituted), 127);
    EXPECT_EQ(Load(file.Text())->GetTechnique(), normal->GetTechnique());
}

TEST_F(MaterialTest, AFailedLoadChangesNothing) {
    const auto material = Load(Full().Text());
    const std::string before = Save(*material);
    // A different technique type, a name without "::" and a different root element. The first two
    // also carry mode 2, where Full has 4, so a load that set the mode before it gave up would
    // change the saved text.
    for (const std::string &bytes : {MaterialFile{.type = "Simple", .technique = kPlain, .mode = 2}.Text(),
                                     MaterialFile{.technique = "no separator", .mode = 2}.Text(),
                                     {"<Other/>"}}) {
        files.log.Clear();
        EXPECT_FALSE(LoadInto(*material, bytes));
        EXPECT_TRUE(files.log.Has("names no technique"));
        EXPECT_EQ(Save(*material), before);
    }
}

TEST_F(MaterialTest, ModesSelectStatesAndAlphaValues) {
    const struct {
        TransparentMode mode;
        std::optional<DepthPreset> depth;
        std::optional<BlendPreset> blend;
        // SetAlpha(51) gives 51 / 255 = 0.2 and SetAlphaRef(102) gives 102 / 255 = 0.4. A row with
        // 0.75 or 0.125 expects the parameter to keep the value it has without a mode. Opaque and
        // AlphaTest set alpha to 1.
        float alpha, reference;
        bool isTransparent, writesDepth;
    } cases[] = {
        {Unset, {}, {}, 0.75f, 0.125f, false, true},
        {Opaque, DepthPreset::TestAndWrite, BlendPreset::Off, 1, 0.125f, false, true},
        {AlphaRZ, DepthPreset::Test, BlendPreset::Alpha, 0.2f, 0.125f, true, false},
        {AlphaTest, DepthPreset::TestAndWrite, BlendPreset::Off, 1, 0.4f, false, true},
        {AlphaRWZ, DepthPreset::TestAndWrite, BlendPreset::Alpha, 0.2f, 0.125f, true, true},
        {BlendAdd, DepthPreset::Test, BlendPreset::Add, 0.2f, 0.125f, true, false},
        {AlphaRWZTest, DepthPreset::TestAndWrite, BlendPreset::Alpha, 0.2f, 0.4f, true, true},
    };
    const StatesCache &states = StatesCache::Instance();
    for (const auto &row : cases) {
        SCOPED_TRACE(int(row.mode));
        const auto material = Make();
        // A mode that blends comes first, so each row also checks that its states are replaced.
        // Unset must take them away.
        material->SetTransparentMode(BlendAdd);
        material->SetTransparentMode(row.mode);
        material->SetAlpha(51);
        material->SetAlphaRef(102);
        // The result does not tell whether alphaRef has changed: Opaque returns true and leaves it
        // at 0.125.
        EXPECT_EQ(material->ApplyAlphaRefParam(), row.mode != Unset);
        material->ApplyAlphaParam();
        EXPECT_EQ(material->GetDepthState(), row.depth ? states.GetDepthPreset(*row.depth) : nullptr);
        EXPECT_EQ(material->GetBlendState(), row.blend ? states.GetBlendPreset(*row.blend) : nullptr);
        EXPECT_EQ(Value(*material, "AlphaMtl"), Floats({row.alpha}));
        EXPECT_EQ(Value(*material, "alphaRef"), Floats({row.reference}));
        EXPECT_EQ(material->IsTransparent(), row.isTransparent);
        EXPECT_EQ(material->IsDepthWrite(), row.writesDepth);
    }
    // No mode is set here; the technique alone makes the material transparent.
    EXPECT_TRUE(Make("fx/rich.fx::TBlend")->IsTransparent());
}

TEST_F(MaterialTest, OpacityAppliesBeforeTheNextDraw) {
    for (const TransparentMode mode : {Unset, Opaque, AlphaRZ}) {
        SCOPED_TRACE(int(mode));
        const auto material = Make();
        material->GetParamTable()->SetFloat("AlphaMtl", 1);
        material->SetTransparentMode(mode);
        material->SetOpacity(0.5f);
        material->ApplyAlphaParam(); // draws do the same
        for (const float share : {0.25f, 1.f}) {
            // After one draw a new opacity must reach the parameter without another
            // ApplyAlphaParam, in Unset and Opaque too. The step to 1 checks the way back to full
            // opacity.
            material->SetOpacity(share);
            EXPECT_EQ(Value(*material, "AlphaMtl"), Floats({share}));
        }
    }
}

TEST_F(MaterialTest, AlphaTestModeSelectsItsShader) {
    const auto material = Make(), other = Make();
    material->SetTransparentMode(AlphaTest);
    EXPECT_EQ(Compiled(*material, "ALPHA_TEST_ENABLE"), "TRUE");
    // The new technique must be compiled with the macro that the mode has set.
    material->SetTechniqueByName(1, kPlain);
    EXPECT_EQ(Compiled(*material, "ALPHA_TEST_ENABLE"), "TRUE");
    material->SetTransparentMode(Opaque);
    EXPECT_EQ(Compiled(*material, "ALPHA_TEST_ENABLE"), "FALSE");

    // Other materials with the same technique must not be affected.
    for (const char *value : {"TRUE", "FALSE"}) {
        other->GetShaderMacro()->SetMacro("ALPHA_TEST_ENABLE", value);
        other->UpdateTechniqueForMacros();
        EXPECT_EQ(Compiled(*other, "ALPHA_TEST_ENABLE"), value);
    }

    // Leaves that fade keep their alpha test. In opaque mode they lose it, whether they have been drawn before or not.
    for (const bool isDrawn : {false, true}) {
        const auto leaves = Load(MaterialFile{.technique = kRich, .mode = 3, .states = {{"AlphaRef", 128}}}.Text());
        // A draw puts 128 / 255, about 0.5, into alphaRef, so opaque mode has to bring back 0.125
        // afterwards.
        if (isDrawn) leaves->ApplyAlphaRefParam();
        leaves->SetOpacity(0.5f);
        EXPECT_EQ(Compiled(*leaves, "ALPHA_TEST_ENABLE"), "TRUE");
        leaves->SetTransparentMode(Opaque);
        EXPECT_EQ(Compiled(*leaves, "ALPHA_TEST_ENABLE"), "FALSE");
        EXPECT_EQ(Value(*leaves, "alphaRef"), Floats({0.125f}));
    }
}

TEST_F(MaterialTest, ValuesAndMacrosSurviveANewTechnique) {
    MaterialFile file = Full();
    file.macros = {{"WIND", "3"}};
    const auto material = Load(file.Text());
    // Three calls that must be refused: index 0, a name without "::", and the present technique
    // without a table of values.
    EXPECT_FALSE(material->SetTechniqueByName(0, kPlain));
    EXPECT_FALSE(material->SetTechniqueByName(1, "no separator"));
    EXPECT_FALSE(material->SetTechnique(material->GetTechnique(), nullptr));
    ASSERT_TRUE(material->SetTechniqueByName(1, kPlain));
    EXPECT_EQ(Value(*material, "Tint"), Floats({1, 0.5f, 0.25f, 1}));
    EXPECT_STREQ(material->GetTexture("Tex0")->GetName(), "a.png");
    EXPECT_EQ(Compiled(*material, "WIND"), "3");

    const auto donor = Load(Full().Text());
    // The donor differs in Tex0, so finding a.png afterwards shows that the material's own value
    // wins.
    donor->SetTextureFile("Tex0", "b.png");
    ASSERT_TRUE(material->SetTechnique(Technique(kRich).get(), donor->GetParamTable()));
    EXPECT_EQ(Value(*material, "Gloss"), Floats({0.75f}));
    EXPECT_STREQ(material->GetTexture("Tex0")->GetName(), "a.png");
    // The technique was fetched by name alone. After the update it must be compiled with the
    // material's WIND again.
    material->UpdateTechniqueForMacros();
    EXPECT_EQ(Compiled(*material, "WIND"), "3");
}

TEST_F(MaterialTest, TheEffectDecidesAboutMipmaps) {
    // Two effects that differ only in MIPMAP_ENABLE. Whichever way a texture gets in, its number
    // of levels must be the one that the effect asks for: 2 with mipmaps, 1 without.
    for (const auto &[name, attribute, levels] :
         {std::tuple("photo", "SH_ENABLE=TRUE;", 2), {"table", "SH_ENABLE=TRUE;MIPMAP_ENABLE=FALSE;", 1}}) {
        files.folder.Write(std::string("fx/") + name + ".kfx",
                           std::string("int GlobalParameter : SasGlobal < string SasEffectAttr = \"") + attribute +
                               R"("; >; texture Tex0 < string TextureFile = "a.png"; >;
                               technique TShader { pass { VertexShader = "a.vs" vs_2_0 main; } })");
        const std::string technique = std::string("fx\\") + name + ".fx::TShader";
        const auto material = Make(technique.c_str());
        EXPECT_EQ(material->GetTexture("Tex0")->GetSurfaceMipLevels(), levels) << "the effect's own";
        material->SetTextureFile("Tex0", "b.png");
        EXPECT_EQ(material->GetTexture("Tex0")->GetSurfaceMipLevels(), levels) << "a script's";
        // This texture has a single level. An effect that wants mipmaps must end up with a
        // two-level texture instead.
        const TexturePtr flat = TextureMgr::Instance().CreateTexture("b.png", {.mipLevels = 1});
        material->SetTexture("Tex0", flat.get());
        EXPECT_EQ(material->GetTexture("Tex0")->GetSurfaceMipLevels(), levels) << "a script's, loaded without mipmaps";
        const auto loaded = Load(MaterialFile{.technique = technique, .values = {{"Tex0", "b.png"}}}.Text());
        EXPECT_EQ(loaded->GetTexture("Tex0")->GetSurfaceMipLevels(), levels) << "a file's";
        const MaterialGroupPtr model = MaterialGroup::Create();
        const auto data = groups.LoadFromMemory(MaterialGroupFile{.materials = {{{.technique = technique}}}}.Text());
        model->AddData(data.get());
        model->GetController(1)->SetTextureByPath("Tex0", "b.png");
        // This pointer is used again after SetTexture below, so the value must be changed in
        // place.
        const ParamValue *value = model->GetController(1)->FindParam("Tex0");
        EXPECT_EQ(value->GetTexture()->GetSurfaceMipLevels(), levels) << "a script's for a whole model";
        model->GetController(1)->SetTexture("Tex0", flat.get());
        EXPECT_EQ(value->GetTexture()->GetSurfaceMipLevels(), levels) << "the same, loaded without mipmaps";
        // The effect has no parameter called Table, so it has no say about mipmaps and the very
        // texture given is kept.
        model->GetController(1)->SetTexture("Table", flat.get());
        EXPECT_EQ(model->GetController(1)->FindParam("Table")->GetTexture(), flat.get());
    }
}

TEST_F(MaterialTest, ColorsCanBeReadBackExactly) {
    const auto material = materials.CreateEmptyMaterial();
    for (uint32_t byte = 0; byte < 256; ++byte) {
        // Each channel runs through all 256 values in its own order, which would reveal swapped
        // channels; 7 is odd, so byte * 7 repeats none. Byte 1 gives 0x01fe5407.
        const uint32_t color = byte << 24 | (255 - byte) << 16 | (byte ^ 0x55) << 8 | (byte * 7 & 255);
        material->SetSpecular(color);
        ASSERT_EQ(material->GetSpecular(), color);
    }
}

TEST_F(MaterialTest, EmptyMaterialsReturnDefaults) {
    const auto material = materials.CreateEmptyMaterial();
    // Starts at 0, so the 255 below shows that GetAlpha writes a default even when it returns
    // false.
    uint8_t alpha = 0;
    float speed;
    EXPECT_FALSE(material->GetAlpha(alpha));
    EXPECT_EQ(alpha, 255);
    // These calls have nothing to work on in an empty material and only have to return.
    material->SetTransparentMode(AlphaTest);
    material->ApplyAlphaParam();
    material->ApplyAlphaRefParam();
    material->UpdateTechniqueForMacros();
    material->SetTexTransUSpeed(0, 1);
    EXPECT_FALSE(material->GetTexTransUSpeed(0, speed));
    EXPECT_FALSE(material->SetTextureFile("Tex0", "a.png"));
    EXPECT_EQ(material->GetMaterialKey(), MaterialKey());
    material->SetDisplayName(std::string(100, 'x').c_str());
    // The name is cut to 63 characters; the closing quote in the search makes sure that no more
    // follow.
    EXPECT_THAT(Save(*materials.CloneMaterial(*material)), HasSubstr("Name=\"" + std::string(63, 'x') + '"'));
}

TEST_F(MaterialTest, EachChangeUpdatesKeysAndChangeFlag) {
    // Each change is tried on a new clone, so none can hide behind an earlier one.
    const std::function<void(IMaterial &)> changes[] = {
        [](IMaterial &m) { m.SetTextureFile("Tex0", "b.png"); },
        [](IMaterial &m) { m.SetTextureFile("Bump", "b.png"); },
        [](IMaterial &m) { m.GetParamTable()->SetFloat("Gloss", 2); },
        [](IMaterial &m) { m.GetParamTable()->SetTexture(ShaderSemantic::LightMap, m.GetTexture("Tex0")); },
        [](IMaterial &m) { m.SetAlphaRef(100); },
    };
    const auto original = Load(MaterialFile{.technique = kRich, .values = {{"Tex0", "a.png"}}, .mode = 3}.Text());
    for (const auto &change : changes) {
        SCOPED_TRACE(&change - changes);
        const auto clone = materials.CloneMaterial(*original);
        EXPECT_EQ(clone->GetMaterialKey(), original->GetMaterialKey());
        EXPECT_EQ(clone->GetSortKey(), original->GetSortKey());
        // Reading the flag clears it. The first call removes what cloning may have left, so that
        // only the change below can set it.
        clone->TakeChanged();
        EXPECT_FALSE(clone->TakeChanged());
        change(*clone);
        EXPECT_NE(clone->GetMaterialKey(), original->GetMaterialKey());
        EXPECT_TRUE(clone->TakeChanged());
    }
    original->SetAlphaRef(100);
    // The mask keeps the top byte, which is the technique's sort byte, and the low 9 bits. With
    // the alpha test these hold the reference, 100, and bit 8 is clear. In opaque mode bit 8 is
    // set and the reference is left out, which gives 0x100.
    EXPECT_EQ(original->GetSortKey() & 0xff0001ff, uint32_t(original->GetTechnique()->GetSortByte()) << 24 | 100);
    original->SetTransparentMode(Opaque);
    EXPECT_EQ(original->GetSortKey() & 0x1ff, 0x100u);
}

// Otherwise the drawing order would depend on the addresses of textures, and change from run to run.
TEST_F(MaterialTest, TheSortKeyDoesNotDependOnTextureAddresses) {
    const auto material = Make();
    std::vector<TexturePtr> others;
    std::set<uint32_t> keys;
    for (int run = 0; run < 8; ++run) {
        material->SetTextureFile("Tex0", "a.png");
        keys.insert(material->GetSortKey());
        // The material must let go of the texture before ReleaseUnused can free it. The list keeps
        // each replacement alive, so that a.png cannot come back to an address that a replacement
        // has taken.
        material->SetTexture("Tex0", nullptr);
        TextureMgr::Instance().ReleaseUnused();
        others.push_back(TextureMgr::Instance().CreateEmptyTexture("in its place", {.width = 2, .height = 2}));
    }
    EXPECT_EQ(keys.size(), 1u);
    // The key must still tell different textures apart; a constant would pass the check above.
    material->SetTextureFile("Tex0", "b.png");
    EXPECT_FALSE(keys.contains(material->GetSortKey()));
}

TEST_F(MaterialTest, CopyFromKeepsTheTransparentMode) {
    const auto source = Load(Full().Text()), target = Make(kPlain);
    target->SetTransparentMode(BlendAdd);
    target->CopyFrom(*source, false);
    EXPECT_EQ(Value(*target, "Tint"), Value(*source, "Tint"));
    EXPECT_EQ(target->GetDiffuse(), source->GetDiffuse());
    EXPECT_EQ(Alpha(*target), 200);
    EXPECT_EQ(target->GetTransparentMode(), BlendAdd);
    EXPECT_EQ(target->GetBlendState(), nullptr);
    // The moving stage comes from the source, as the target was made without a file. With the
    // copied speed of -2, Play(50) gives 50 * 2 = 100.
    Play(50);
    EXPECT_EQ(target->GetTexTrans(2)->GetVPosition(), 100);
}

} // namespace
} // namespace kivo::render
