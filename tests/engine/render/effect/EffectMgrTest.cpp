#include "engine/common/Hash.h"
#include "engine/fx/Effect.h"
#include "engine/fx/Pass.h"
#include "tests/engine/render/effect/TechniqueFixture.h"

#include <future>
#include <semaphore>

namespace kivo::render {
namespace {

using Effects = TechniqueFixture;

TEST_F(Effects, SharesEffectsWithTheSameFileAndMacros) {
    WriteEffect("a/b.kfx", "float level = LEVEL + 0;");
    const auto low = MakeMacros({{"LEVEL", "1"}}), high = MakeMacros({{"LEVEL", "HIGH"}});
    const auto effect = effects.CreateEffect("a\\b.fx", low.get());
    ASSERT_TRUE(effect);
    EXPECT_STREQ(effect->GetName().c_str(), "a\\b.kfx");
    EXPECT_EQ(effect->GetKey(), (EffectKey{common::HashString("a\\b.kfx"), low->GetKey()}));
    EXPECT_EQ(effects.CreateEffect("a/./b.kfx", low->Clone().get()), effect);
    EXPECT_EQ(effects.CreateEffect("a/b.fx", high.get())->GetParamTable().ToString(0), "7.000000");

    WriteEffect("c.kfx");
    EXPECT_EQ(effects.CreateEffect("c.fx", nullptr), effects.CreateEffect("c.fx", MakeMacros({}).get()));
    EXPECT_EQ(effects.ListEffects().size(), 1u) << "what nobody holds is gone";
    effects.SetCacheEnabled(true);
    const Effect *kept = effects.CreateEffect("c.fx", nullptr).get();
    folder.Write("c.kfx", "changed");
    EXPECT_EQ(effects.CreateEffect("c.fx", nullptr).get(), kept);
}

TEST_F(Effects, LogsFailures) {
    folder.Write("bad.kfx", "float float");
    EXPECT_FALSE(effects.CreateEffect("a/missing.fx", nullptr));
    EXPECT_TRUE(log.Has("[ERROR] super shader file a/missing.fx is not found!"));
    EXPECT_FALSE(effects.CreateEffect("bad.fx", nullptr));
    EXPECT_TRUE(log.Has("[ERROR] Effect file bad.kfx create error!"));
}

TEST_F(Effects, ParametersHaveInitialValues) {
    WritePicture("a.png", "r");
    WriteEffect("a.kfx", R"(
        int GlobalParameter : SasGlobal < string SasEffectDescription = "Stone"; >;
        matrix4 wvp : WorldViewProjection;
        int count = 3;  int2 pair;  string note = "x";
        float gloss : Unknown < string SasUiControl = "Slider"; string SasUiLabel = "Gloss"; float SasUiMax = 2.5;
                                int SasUiMin = -1; int SasUiSteps = 10; > = 0.5;
        float2 v2 = (1, 2);  float3 v3;  float4 v4 : DiffuseMtl;  float list[3];  matrix3 small;  float4 four[4];
        float4 rows[2] = ((1, 2, 3, 4), (5, 6, 7, 8));
        texture Tex0 < string TextureFile = "a.png"; >;  texture other;)",
                std::string("technique T < string Hint = \"fast\"; int Number = 1; > { pass { ") + kPass +
                    " } } technique { }");
    const auto effect = effects.CreateEffect("a.fx", nullptr);
    ASSERT_TRUE(effect);
    const ParamTable &table = effect->GetParamTable();
    using enum ParamValueType;
    const std::tuple<const char *, ParamValueType, uint32_t, int> expected[] = {
        {"count", Int, 1, 0},    {"note", String, 1, 0},       {"gloss", Float, 1, 0},     {"v2", Vector2, 2, 0},
        {"v3", Vector3, 3, 0},   {"v4", Vector4, 4, 11},       {"list", FloatArray, 3, 0}, {"small", FloatArray, 9, 0},
        {"four", Matrix, 16, 0}, {"rows", Vector4Array, 8, 0}, {"Tex0", Texture, 1, 1},    {"other", Texture, 1, 0},
        {"wvp", Matrix, 16, 24}};
    ASSERT_EQ(size_t(table.GetCount()), std::size(expected));
    for (int32_t position = 0; const auto &[name, type, count, semantic] : expected) {
        const ParamItem &item = *table.GetItem(position++);
        EXPECT_EQ(std::tuple(item.name, item.type, item.count, int(item.semantic)),
                  std::tuple(name, type, count, semantic));
        EXPECT_EQ(item.id, effect->GetFxEffect()->FindParam(name));
    }
    for (auto [name, text] :
         {std::pair{"count", "3"}, {"gloss", "0.500000"}, {"v2", "1.000000,2.000000"}, {"Tex0", "a.png"}})
        EXPECT_EQ(table.ToString(table.Find(name)), text);
    float rows[8];
    EXPECT_TRUE(table.GetVector4Array("rows", rows, 2) && rows[7] == 8);
    EXPECT_EQ(table.GetTexture("other"), nullptr);
    const ParamUiDesc &ui = *table.GetItemByName("gloss")->uiDesc;
    EXPECT_EQ(std::tuple(ui.control, ui.label, ui.min, ui.max, ui.steps),
              std::tuple("Slider", "Gloss", -1.f, 2.5f, 10u));

    EXPECT_STREQ(effect->GetDescription(), "Stone");
    EXPECT_EQ(effect->GetTechniqueCount(), 2u);
    EXPECT_STREQ(effect->GetTechniqueName(0), "T");
    EXPECT_STREQ(effect->GetTechniqueAnnotation(0, "Hint"), "fast");
    for (const char *none : {effect->GetTechniqueName(1), effect->GetTechniqueName(2),
                             effect->GetTechniqueAnnotation(0, "Number"), effect->GetTechniqueAnnotation(2, "Hint")})
        EXPECT_EQ(none, nullptr);
}

TEST_F(Effects, EffectsFromTheFactoryKeepTheirDefaults) {
    fx::EffectFactory::Instance().behavior = fx::CacheReadEffect;
    WriteEffect("a.kfx", "float gloss = 0.5;");
    folder.Write("a.kfx.json", "{}");
    auto effect = effects.CreateEffect("a.fx", nullptr);
    const std::shared_ptr<fx::Effect> compiled = effect->GetFxEffect();
    *compiled->GetParamFloatData(1) = 9; // draws do the same
    effect.reset();
    effect = effects.CreateEffect("a.fx", nullptr);
    ASSERT_EQ(effect->GetFxEffect(), compiled);
    EXPECT_EQ(effect->GetParamTable().ToString(0), "0.500000");
}

// Runs on the loader thread.
class Task final : public common::AsyncData {
public:
    explicit Task(std::function<void()> work) : work_(std::move(work)) {}
    int32_t GetProgress() override { return 1; }
    void StartLoad() override { common::g_interfaces.asyncLoader->Submit(this); }
    void Execute() override { work_(); }
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return {}; }

private:
    std::packaged_task<void()> work_;

public:
    std::future<void> done = work_.get_future();
};

TEST_F(Effects, LoadersWithoutADeviceDeferTheShaders) {
    WriteEffect("a.kfx");
    loader.SetThreadedGPURes(false);
    common::Held<EffectTechnique> technique;
    const common::Held<Task> task(new Task([&] { technique = Get("a.fx::T"); }));
    task->StartLoad();
    task->done.wait();
    EXPECT_TRUE(log.Has("Defer load effect a.kfx"));
    const fx::Pass &pass = *technique->GetFxEffect()->GetPass(1, 1);
    EXPECT_FALSE(pass.GetPipeline());
    EXPECT_TRUE(technique->BeginPass(0));
    EXPECT_TRUE(pass.GetPipeline());
}

TEST_F(Effects, WaitsOnlyForTheRequestedEffect) {
    struct Gate : game::IFileListener {
        void OnFileOpened(std::string_view path, const game::IFile *) override {
            if (path != "slow.kfx" || ++openings > 1) return;
            reached.release();
            opened.acquire();
        }
        std::atomic<int> openings = 0;
        std::binary_semaphore reached{0}, opened{0};
    } gate;
    WriteEffect("slow.kfx");
    WriteEffect("fast.kfx");
    common::g_interfaces.resFileSystem->AddFileListener(&gate);
    auto ask = [&] { return std::async(std::launch::async, [&] { return effects.CreateEffect("slow.fx", nullptr); }); };

    auto first = ask();
    gate.reached.acquire();
    auto second = ask();
    EXPECT_TRUE(effects.CreateEffect("fast.fx", nullptr));
    gate.opened.release();
    EXPECT_EQ(first.get(), second.get());
    common::g_interfaces.resFileSystem->RemoveFileListener(&gate);
    EXPECT_EQ(gate.openings, 1);
}

} // namespace
} // namespace kivo::render
