#include "engine/render/cache/RecentEffects.h"

#include "engine/fx/Effect.h"
#include "engine/fx/Pass.h"
#include "engine/render/cache/ShaderTask.h"
#include "tests/engine/render/effect/TechniqueFixture.h"

namespace kivo::render {
namespace {

struct RecentEffectsTest : TechniqueFixture {
    RecentEffectsTest() { ShaderTask::Instance().SetEnabled(true); }
    ~RecentEffectsTest() override { ShaderTask::Instance().SetEnabled(false); }

    // Compiles the recent effects, and waits until the loader thread is done.
    void Start() {
        recent.Compile();
        while (recent.IsCompiling()) loader.WaitIdle(1);
    }
    void End() {
        recent.Save();
        techniques.ReleaseAll();
        effects.ReleaseAll();
    }
    std::vector<std::string> ListCompiled() {
        std::vector<std::string> texts;
        for (const common::Held<Effect> &effect : effects.HoldAll())
            if (effect->GetFxEffect()->GetPass(1, 1)->GetPipeline())
                texts.push_back(std::string(effect->GetName().c_str()) + effect->GetMacroText());
        return texts;
    }

    RecentEffects &recent = RecentEffects::Instance();
    const ShaderMacroPtr macros = MakeMacros({{"SKIN", "TRUE"}, {"FOG", "2"}});
};

TEST_F(RecentEffectsTest, CompilesTheEffectsOfThePreviousRun) {
    for (const char *file : {"b.kfx", "a.kfx", "gone.kfx"}) WriteEffect(file);
    Start();
    EXPECT_TRUE(ListCompiled().empty());
    EXPECT_TRUE(Get("b.fx::T", macros.get())->CanDraw());
    EXPECT_TRUE(Get("a.fx::T")->CanDraw());
    EXPECT_TRUE(Get("gone.fx::T")->CanDraw());
    End();

    std::filesystem::remove("gone.kfx");
    Start();
    EXPECT_EQ(ListCompiled(), (std::vector<std::string>{"b.kfx(SKIN, TRUE),(FOG, 2),", "a.kfx"}));
    EXPECT_FALSE(log.Has("[ERROR]"));
    const Effect *ready = effects.HoldAll().front().get();
    EXPECT_EQ(effects.CreateEffect("b.fx", macros.get()).get(), ready);
}

TEST_F(RecentEffectsTest, RemovesEffectsThatAreNoLongerUsed) {
    WriteEffect("a.kfx");
    Start();
    EXPECT_TRUE(Get("a.fx::T")->CanDraw());
    End();
    int runs = 0;
    for (; runs < 100; ++runs) {
        Start();
        if (ListCompiled().empty()) break;
        End();
    }
    EXPECT_EQ(runs, 11);
}

TEST_F(RecentEffectsTest, DoesNotRepeatErrorsThatWereFixed) {
    const auto wrong = MakeMacros({{"SKIN", "YES"}}), right = MakeMacros({{"SKIN", "TRUE"}});
    WriteEffect("a.kfx");
    Start();
    EXPECT_TRUE(Get("a.fx::T", wrong.get())->CanDraw());
    EXPECT_TRUE(log.Has("[ERROR] Macro YES const value cannot be derived!"));
    End();
    log.Clear();
    Start();
    EXPECT_TRUE(Get("a.fx::T", right.get())->CanDraw());
    End();
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(RecentEffectsTest, CompilesOnlyTechniquesThatWereDrawn) {
    WriteEffect("a.kfx", "",
                std::string("technique T { pass { ") + kPass + " } } technique U { pass { " + kPass + " } }");
    Start();
    EXPECT_TRUE(Get("a.fx::U")->CanDraw());
    End();
    Start();
    ASSERT_EQ(effects.HoldAll().size(), 1u);
    const fx::Effect &effect = *effects.HoldAll()[0]->GetFxEffect();
    EXPECT_FALSE(effect.IsCompiled(1));
    EXPECT_TRUE(effect.IsCompiled(2));
}

TEST_F(RecentEffectsTest, RemovesEffectsThatDoNotCompile) {
    WriteEffect("a.kfx");
    Start();
    EXPECT_TRUE(Get("a.fx::T")->CanDraw());
    End();
    device.compiles = false; // as if the shaders had been edited and the game no longer used them
    Start();
    EXPECT_TRUE(log.Has("Failed to comiple pipeline"));
    End();
    log.Clear();
    Start();
    End();
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(RecentEffectsTest, ReadsStageEffectsWithoutTheirShaders) {
    for (const char *file : {"a.kfx", "common/b.kfx"}) WriteEffect(file);
    folder.Write("common/stage_effects.xml", "<Kivo><Effect Name='common\\b.kfx'/></Kivo>");
    for (int run = 0; run < 2; ++run) {
        Start();
        ASSERT_EQ(effects.HoldAll().size(), 1u);
        EXPECT_STREQ(effects.HoldAll()[0]->GetName().c_str(), "common\\b.kfx");
        EXPECT_TRUE(ListCompiled().empty());
        End();
    }
}

TEST_F(RecentEffectsTest, ReloadsEditedEffectsIfTechniquesAreNotKept) {
    WriteEffect("a.kfx");
    Start();
    EXPECT_TRUE(Get("a.fx::T")->CanDraw());
    End();
    Start();
    WriteEffect("a.kfx", "float fresh;");
    techniques.SetKeepUnreferenced(false);
    EXPECT_EQ(effects.CreateEffect("a.fx", nullptr)->GetFxEffect()->FindParam("fresh"), 1u);
}

} // namespace
} // namespace kivo::render
