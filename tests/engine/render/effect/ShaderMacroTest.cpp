/*
 * Checks how sets of shader macros produce their text and key, how they are merged and turned into
 * numbers, and which values the definitions admit. Two further tests cover the ids of semantics
 * and the choice of a technique by shader level. Definitions and levels live in global managers,
 * which the fixture resets after each test, so a test has to load what it needs.
 */
#include "engine/render/effect/ShaderMacro.h"
#include "engine/common/Hash.h"
#include "engine/fx/DefineMap.h"
#include "engine/render/effect/ShaderSemantics.h"
#include "tests/engine/render/effect/TechniqueFixture.h"

namespace kivo::render {
namespace {

using ShaderMacros = TechniqueFixture;

TEST_F(ShaderMacros, TextContainsOverridesAndExtraMacros) {
    const ShaderMacroPtr set = MakeMacros({});
    EXPECT_EQ(set->GetKey(), 0u);
    // Setting and overriding both need a macro that was added before; neither creates one.
    EXPECT_FALSE(set->SetMacro("A", "1"));
    EXPECT_FALSE(set->OverrideMacro("A", "1"));
    EXPECT_TRUE(set->SetExtraMacro("C", "2") && set->AddMacro("B", "0") && set->AddMacro("A", "1"));
    EXPECT_FALSE(set->AddMacro("A", "5"));
    EXPECT_TRUE(set->OverrideMacro("B", "1"));
    // Added macros come first, in the order of adding and with their overrides applied. Extra
    // macros follow, although C was set before the others.
    EXPECT_EQ(set->GetText(), "(B, 1),(A, 1),(C, 2),");
    EXPECT_EQ(set->GetKey(), common::HashString("(B, 1),(A, 1),(C, 2),"));
    EXPECT_STREQ(set->GetMacro("B"), "1");
    EXPECT_EQ(set->GetMacro("C"), nullptr);
    // A clone keeps the overridden value of B but loses the extra macro.
    EXPECT_EQ(set->Clone()->GetText(), "(B, 1),(A, 1),");

    // This changes the value beneath the override, so 3 appears only once the override is removed.
    set->SetMacro("B", "3");
    set->RemoveOverride("B");
    set->RemoveExtraMacro("C");
    EXPECT_EQ(set->GetText(), "(B, 3),(A, 1),");
    EXPECT_STREQ(set->NameAt(-1), "B");
    EXPECT_EQ(set->NameAt(2), nullptr);

    // Forty long names give a text of about 1500 characters, whose last entry must still be
    // complete.
    for (int i = 0; i < 40; ++i) set->AddMacro("SHADOW_MAP_ENABLE_DEPTH_TEX" + std::to_string(i), "FALSE");
    EXPECT_THAT(set->GetText(), testing::EndsWith("(SHADOW_MAP_ENABLE_DEPTH_TEX39, FALSE),"));
}

TEST_F(ShaderMacros, CopyingAnotherSetChangesTheKey) {
    const ShaderMacroPtr set = MakeMacros({{"A", "0"}, {"B", "0"}}), other = MakeMacros({{"B", "1"}, {"C", "1"}});
    other->SetExtraMacro("X", "9");
    // Computing the key before the copy makes sure that nothing remembered from this call survives
    // the change.
    set->GetKey();
    set->CopyFrom(*other);
    // CopyFrom updates macros the set already has and takes over the extra ones, but does not add
    // C.
    EXPECT_EQ(set->GetText(), "(A, 0),(B, 1),(X, 9),");
    other->SetMacro("B", "2");
    set->MergeDeclared(*other);
    // Merging does the opposite: it adds the missing C and leaves B at 1, although the other set
    // now has 2.
    EXPECT_EQ(set->GetText(), "(A, 0),(B, 1),(C, 1),(X, 9),");
}

TEST_F(ShaderMacros, AreConvertedToNumbersForTheCompiler) {
    const ShaderMacroPtr set = MakeMacros({{"A", "HIGH"}, {"B", "-12"}, {"C", "FALSE"}, {"D", "1.5"}});
    set->OverrideMacro("C", "TRUE");
    set->SetExtraMacro("E", "1");
    fx::DefineMap defines;
    defines.Clear();
    static_cast<ShaderMacro &>(*set).ApplyToDefines(defines);
    using testing::Pair;
    // HIGH is 7 because the first of its two entries in the fixture's constants counts. C uses its
    // override. D cannot be converted and is logged, and the extra macro E is left out.
    EXPECT_THAT(std::vector(defines.begin(), defines.end()),
                testing::UnorderedElementsAre(Pair("A", 7), Pair("B", -12), Pair("C", 1)));
    EXPECT_TRUE(log.Has("Macro 1.5 const value cannot be derived!"));
}

TEST_F(ShaderMacros, DefinitionsLimitValues) {
    ShaderMacroMgr &manager = ShaderMacroMgr::Instance();
    folder.Write("macros.xml", "<Kivo><Macros><m MacroName='A'><v Value='1'/><v Value='0'/></m></Macros></Kivo>");
    folder.Write("broken.xml", "<Macros><m");
    ASSERT_TRUE(manager.LoadMacros("macros.xml"));
    // Loads that fail must leave the definitions from macros.xml in place, since the checks below
    // use them.
    EXPECT_FALSE(manager.LoadMacros("missing.xml"));
    EXPECT_FALSE(manager.LoadMacros("broken.xml"));

    using enum MacroSource;
    const ShaderMacroPtr set = MakeMacros({});
    EXPECT_TRUE(set->AddMacro("A", "0", Game));
    EXPECT_FALSE(set->AddMacro("B", "0", Game) || set->SetMacro("A", "2", Game) || set->OverrideMacro("A", "2", Game));
    EXPECT_EQ(set->GetText(), "(A, 0),");
    // Values from the engine are accepted without a definition, unlike those from the game.
    EXPECT_TRUE(set->AddMacro("B", "0", Engine) && set->SetMacro("B", "7", Engine));
    EXPECT_EQ(set->GetText(), "(A, 0),(B, 7),");
    std::vector<std::string> values;
    EXPECT_EQ(manager.GetMacroValues("B", values), -1);
    EXPECT_EQ(manager.GetMacroValues("A", values), 2);
    // The values come back sorted; the file lists 1 before 0.
    EXPECT_THAT(values, testing::ElementsAre("0", "1"));

    // New definitions replace the old ones, so A is no longer known.
    manager.SetDefinitions({{"B", {"0"}}});
    EXPECT_TRUE(manager.IsValid("B", "0"));
    EXPECT_FALSE(manager.IsValid("A", "0"));
}

TEST(ShaderSemanticsTest, NamesAreCaseSensitive) {
    const std::pair<const char *, int> cases[] = {{"World", 19},           {"world", 0},      {"", 0},
                                                  {"MaterialSeed", 17},    {"FogInfoEX", 78}, {"SkinBones", 88},
                                                  {"VideoTextureInfo", 99}};
    for (const auto &[word, id] : cases) {
        EXPECT_EQ(int(ShaderSemantics::GetId(word)), id) << word;
        // Engine semantics start above 18; the ids 17 and 19 test both sides of that limit.
        EXPECT_EQ(IsEngineSemantic(ShaderSemantic(id)), id > 18) << word;
    }
}

TEST_F(ShaderMacros, EachShaderLevelHasItsTechnique) {
    ShaderConfig &config = ShaderConfig::Instance();
    folder.Write("levels.xml", "<Kivo><Effects><e Name='a::T' Level1='b::T' Level2='c::T'/>"
                               "<x Name='d::T' Level1='' Level2='e::T'/></Effects></Kivo>");
    ASSERT_TRUE(config.Open("levels.xml"));
    EXPECT_FALSE(config.Open("missing.xml"));
    EXPECT_TRUE(log.Has("unable to open shader config missing.xml"));
    EXPECT_FALSE(config.Parse("<Effects"));
    // Levels outside 0 to 2 get the name for level 2.
    for (const auto &[level, name] : {std::pair{0, "a::T"}, {1, "b::T"}, {2, "c::T"}, {5, "c::T"}, {-1, "c::T"}})
        EXPECT_EQ(config.GetLevelName("a::T", level), name);
    // The empty Level1 makes the entry resolve to its own name, even at level 2.
    EXPECT_EQ(config.GetLevelName("d::T", 2), "d::T");
    // Only the Name of an entry is looked up, and b::T occurs just as a replacement.
    EXPECT_EQ(config.GetLevelName("b::T", 0), std::nullopt);
    EXPECT_TRUE(config.Parse("<Kivo/>"));
    EXPECT_EQ(config.GetLevelName("a::T", 1), std::nullopt);
}

} // namespace
} // namespace kivo::render
