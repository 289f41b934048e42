/*
 * Checks how techniques are found, shared, replaced, kept and released by TechniqueMgr. A request
 * names a file and a technique, joined by "::", and may bring macros; equal requests must return
 * the same object, which the tests see from its pointer or serial number. Unless a test turns it
 * off, techniques stay loaded after their last holder is gone. Several tests therefore drop a
 * result at once and expect to find it again.
 */
#include "engine/common/Hash.h"
#include "tests/engine/render/effect/TechniqueFixture.h"

#include <thread>

namespace kivo::render {
namespace {

using Techniques = TechniqueFixture;

TEST_F(Techniques, AreSharedByFileNameAndMacros) {
    // The file on disk ends in .kfx, while requests and keys use .fx.
    WriteEffect("a/b.kfx", "", "technique T { } technique U { }");
    const auto technique = Get("a/b.fx::T");
    EXPECT_EQ(technique->GetKeyText(), "a\\b.fx::T");
    EXPECT_STREQ(technique->GetEffectPath(), "a\\b.fx");
    EXPECT_TRUE(log.Has("create effect a\\b.fx:T *** time: "));
    technique->SetName("Decal");
    EXPECT_STREQ(technique->GetName(), "Decal");
    // SetName changes only the displayed name, so the old key still finds the technique.
    EXPECT_EQ(Get(technique->GetKeyText().c_str()), technique);
    EXPECT_EQ(techniques.CreateTechniqueByFile("a//b.fx", "T", MakeMacros({}).get(), false).get(), technique.get());
    // Without "::" and a technique name the result is null, not a replacement technique.
    EXPECT_EQ(Get("a/b.fx"), nullptr);

    const auto other = Get("a/b.fx::U");
    EXPECT_EQ(other->GetSerial(), technique->GetSerial() + 1);
    // Techniques of one file share the compiled effect as long as their macros are equal; other
    // macros need another one.
    EXPECT_EQ(other->GetFxEffect(), technique->GetFxEffect());
    const auto macros = MakeMacros({{"A", "1"}});
    const auto variant = Get("a/b.fx::T", macros.get());
    EXPECT_NE(variant->GetFxEffect(), technique->GetFxEffect());
    EXPECT_EQ(variant->GetMacroKey(), macros->GetKey());
    EXPECT_TRUE(log.Has("ms ***\n\t\tmacro:(A, 1),"));
    // Macros are compared by content, so a clone of the set finds the same variant.
    EXPECT_EQ(Get("a/b.fx::T", macros->Clone().get()), variant);
}

TEST_F(Techniques, MacroSetsWithTheSameKeyAreDifferentVariants) {
    std::unordered_map<uint32_t, int> numbers;
    int number = 0;
    // This builds the text that a set with the single macro A produces, so the hash equals the key
    // of that set.
    auto keyOf = [](int value) { return common::HashString(("(A, " + std::to_string(value) + "),").c_str()); };
    while (numbers.emplace(keyOf(number), number).second) ++number;

    WriteEffect("a.kfx", "int value = A;");
    for (const std::string &value : {std::to_string(number), std::to_string(numbers[keyOf(number)])})
        EXPECT_EQ(Get("a.fx::T", MakeMacros({{"A", value.c_str()}}).get())->GetParamTable()->ToString(0), value);
}

TEST_F(Techniques, ANullTechniqueReplacesMissingOnes) {
    WriteEffect("a.kfx");
    const auto empty = Get("a.fx::Other");
    EXPECT_TRUE(empty->IsNull());
    EXPECT_EQ(empty->GetKeyText(), "a.fx::Other");
    EXPECT_EQ(empty->GetPassCount(), 0u);
    EXPECT_FALSE(empty->BeginPass(0));
    empty->ApplyParamTable(*empty->GetParamTable()->Clone());
    EXPECT_EQ(Get("a.fx::Other"), empty);
    EXPECT_EQ(CountLines("[ERROR] Technique a.fx::Other is not found!"), 1u);

    WriteEffect("common/shader/nulltech.kfx", "", std::string("technique TShader { pass { ") + kPass + " } }");
    EXPECT_TRUE(Get("b.fx::T")->IsNull());
    EXPECT_EQ(Get("b.fx::T")->GetPassCount(), 1u);
    EXPECT_EQ(CountLines("super shader file b.fx"), 1u);
}

TEST_F(Techniques, FollowTheShaderLevel) {
    WriteEffect("fx/rich.kfx");
    WriteEffect("fx/plain.kfx");
    ShaderConfig &config = ShaderConfig::Instance();
    const auto rich = Get("fx/rich.fx::T");
    config.Parse("<Effects><e Name='fx\\rich.fx::T' Level1='fx/plain.fx::T' Level2='no name'/></Effects>");
    EXPECT_EQ(Get("fx/rich.fx::T"), rich);
    config.SetLevel(1);
    const auto plain = Get("fx/rich.fx::T");
    EXPECT_EQ(plain, Get("fx/plain.fx::T"));
    EXPECT_EQ(plain->GetRequestedName(), "fx\\rich.fx::T");
    EXPECT_EQ(plain->GetKeyHash(), common::HashString("fx\\rich.fx::T"));
    EXPECT_EQ(Get("fx/rich.fx::T", nullptr, false), rich);
    config.SetLevel(2);
    EXPECT_EQ(Get("fx/rich.fx::T"), nullptr);
    config.Parse("<Effects/>");
    EXPECT_EQ(Get("fx/rich.fx::T"), rich);
}

TEST_F(Techniques, SimpleTechniquesIgnoreMacroDefinitions) {
    WriteEffect("common/shader/simpletech.kfx", "", "technique TShader { }");
    ShaderMacroMgr::Instance().SetDefinitions({});
    const std::tuple<int, int, const char *> cases[] = {
        {2, 14, "SEPARATE_ALPHA_TEX POSI_SCREEN REVERT_V MUL_TEXTURE MUL_DIFFUSE "},
        {1, 9, "POSI_SCREEN TEXTURE_BLEND_RATE "},
        {3, -1, "FOG_ENABLE "},
        {4, -1, ""},
        {-1, 20, "SEPARATE_ALPHA_TEX "}};
    for (const auto &[position, color, expected] : cases) {
        const std::string text =
            techniques.GetSimpleTechnique(SimplePosition(position), SimpleColor(color))->GetMacroText();
        EXPECT_EQ(std::ranges::count(text, '('), 13);
        std::string on;
        for (size_t end = 0; (end = text.find(", TRUE", end + 1)) != text.npos;)
            on += text.substr(text.rfind('(', end) + 1, end - text.rfind('(', end) - 1) + " ";
        EXPECT_EQ(on, expected);
    }
}

TEST_F(Techniques, StayLoadedUntilTheyArePurged) {
    WriteEffect("a.kfx", "", "technique T { } technique U { }");
    WriteEffect("b.kfx");
    const int32_t serial = Get("b.fx::T")->GetSerial();
    EXPECT_EQ(Get("b.fx::T")->GetSerial(), serial);
    techniques.PurgeUnreferenced();
    EXPECT_TRUE(effects.ListEffects().empty());

    EXPECT_TRUE(techniques.Preload("a.fx", nullptr));
    EXPECT_TRUE(techniques.Preload("a.fx", "T"));
    EXPECT_FALSE(techniques.Preload("a.fx", "Other"));
    EXPECT_FALSE(techniques.Preload("missing.fx", nullptr));
    const int32_t preloaded = Get("a.fx::U")->GetSerial();
    Get("b.fx::T");
    techniques.SetKeepUnreferenced(false);
    EXPECT_EQ(effects.ListEffects().size(), 1u);
    Get("b.fx::T");
    EXPECT_EQ(effects.ListEffects().size(), 1u);
    EXPECT_EQ(Get("a.fx::U")->GetSerial(), preloaded);

    log.Clear();
    techniques.ReleaseAll();
    EXPECT_EQ(CountLines("[WARNING]"), 0u);
    EXPECT_TRUE(effects.ListEffects().empty());
}

TEST_F(Techniques, AForgottenEffectIsReadAgain) {
    WriteEffect("a.kfx", "float gloss = 1.0;");
    WriteEffect("b.kfx");
    const auto read = [](const auto &technique) { return technique->GetParamTable()->Clone()->ToString(0); };
    const int32_t other = Get("b.fx::T")->GetSerial();
    Get("a.fx::T", MakeMacros({{"A", "1"}}).get()); // released immediately
    auto held = Get("a.fx::T");
    EXPECT_TRUE(Get("a.fx::Later")->IsNull());

    folder.Write("a.kfx", std::string("float gloss = 2.0; technique T { pass { ") + kPass + " } } technique Later { }");
    techniques.InvalidateEffect("a.kfx");
    EXPECT_EQ(read(held), "1.000000");
    EXPECT_EQ(read(Get("a.fx::T")), "2.000000");
    EXPECT_EQ(read(Get("a.fx::T", MakeMacros({{"A", "1"}}).get())), "2.000000");
    EXPECT_FALSE(Get("a.fx::Later")->IsNull());
    EXPECT_EQ(Get("b.fx::T")->GetSerial(), other);

    const int32_t fresh = Get("a.fx::T")->GetSerial();
    held.reset();
    EXPECT_EQ(Get("a.fx::T")->GetSerial(), fresh);
}

TEST_F(Techniques, ReportsLeaksThatStayUsable) {
    WriteEffect("a.kfx", "float gloss : AlphaMtl; texture map < string TextureFile = \"\"; >;");
    auto plain = Get("a.fx::T"), variant = Get("a.fx::T", MakeMacros({{"A", "1"}}).get());
    auto effect = effects.CreateEffect("a.fx", nullptr);
    const std::weak_ptr<fx::Effect> compiled = effect->GetFxEffect();
    WriteEffect("b.kfx", "float gloss : AlphaMtl;");
    const auto forgotten = Get("b.fx::T");
    techniques.InvalidateEffect("b.fx");
    techniques.ReleaseAll();
    effects.ReleaseAll();
    EXPECT_TRUE(log.Has("[WARNING] Technique a.fx ref count is 1!"));
    EXPECT_TRUE(log.Has("[WARNING] Technique b.fx ref count is 1!"));
    EXPECT_FALSE(forgotten->BeginPass(0));
    EXPECT_TRUE(log.Has("[WARNING] Technique a.fx ref count is 1, macro (A, 1),"));
    EXPECT_TRUE(log.Has("[WARNING] Effect a.kfx ref count is 1!"));
    EXPECT_TRUE(compiled.expired());

    plain->SetSlotFloat(ShaderSemantic::AlphaMtl, 1);
    plain->ApplyParamTable(*plain->GetParamTable());
    EXPECT_FALSE(plain->BeginPass(0));
    EXPECT_EQ(plain->GetParamTable()->GetTexture("map"), nullptr);
    EXPECT_EQ(effect->GetTechniqueCount(), 0u);

    // Deleting the old ones must not affect new ones with the same names.
    const auto fresh = Get("a.fx::T");
    techniques.SetKeepUnreferenced(false);
    plain.reset();
    effect.reset();
    EXPECT_EQ(Get("a.fx::T"), fresh);
    EXPECT_EQ(effects.ListEffects().size(), 1u);
}

TEST_F(Techniques, ThreadsMayFindAndReleaseATechniqueTogether) {
    WriteEffect("a.kfx", "float gloss = 2.0;");
    techniques.SetKeepUnreferenced(false);
    auto work = [&] {
        for (int i = 0; i < 300; ++i) {
            const auto macros = MakeMacros({{"A", std::to_string(i % 2).c_str()}});
            const auto technique = Get("a.fx::T", macros.get());
            ASSERT_EQ(technique, Get("a.fx::T", macros.get()));
            ASSERT_EQ(technique->GetParamTable()->Clone()->ToString(0), "2.000000");
        }
    };
    {
        std::jthread first(work), second(work);
        work();
    }
    EXPECT_TRUE(effects.ListEffects().empty());
}

} // namespace
} // namespace kivo::render
