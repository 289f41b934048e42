/*
 * Checks effects and their parts directly, without the factory: parameters, annotations, lookups,
 * state blocks, pipelines, shared data, memory sizes and the log. Many tests start from the same
 * rich effect, which has two techniques of two passes each, and apply it to a device that records
 * its calls as text. Comparing those lists shows both the order of the calls and whether anything
 * was compiled again. Taking calls or log lines also empties the list, so each check sees only
 * what happened since the last one. Several tests use threads or a failing device to pin down when
 * a pass compiles, waits or tries again.
 */
#include "tests/engine/fx/support/FxTestSupport.h"

#include "engine/fx/Annotation.h"

#include <gmock/gmock.h>

#include <future>

namespace kivo::fx {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Param, RefusesInvalidTypesAndSizes) {
    const struct {
        ParamType type;
        // Kept in 64 bits so that oversized products can be told from small ones. For example, 4 x
        // 4294967300 floats take 2^36 + 64 bytes, which would look like 64 in 32 bits. The last
        // case, 2^32 x 2^32, wraps to 0 even in 64 bits, so checking the finished product would
        // not be enough.
        uint64_t dimension1, dimension2;
        bool accepted;
        // Expected bytes of plain storage: four for each float or int, one for each bool. Textures
        // and strings report 0, as do refused types.
        uint32_t size;
    } cases[] = {
        {ParamType::Float, 4, 4, true, 64},
        {ParamType::Int, 2, 1, true, 8},
        {ParamType::Bool, 4, 1, true, 4},
        {ParamType::Texture, 0, 0, true, 0},
        {ParamType::Texture, 1, 2, false, 0},
        {ParamType::String, 1, 1, true, 0},
        {ParamType::String, 2, 0, false, 0},
        {ParamType::None, 1, 1, false, 0},
        {ParamType(6), 1, 1, false, 0},
        {ParamType::Float, 4, Param::kMaxSize / 16, true, Param::kMaxSize},
        {ParamType::Float, 4, Param::kMaxSize / 16 + 1, false, 0},
        {ParamType::Float, 4, 0, false, 0},
        {ParamType::Float, 4, uint64_t(-3), false, 0},      // an array of a negative length
        {ParamType::Float, 4, 4 * 1073741825ull, false, 0}, // x 4 x 4 bytes wraps to a few in 32 bits
        {ParamType::Float, uint64_t(1) << 32, uint64_t(1) << 32, false, 0},
    };
    test::LogCapture log;
    // One object serves all cases, so a refusal must also clear the type and size left by the case
    // before it.
    Param param;
    for (const auto &c : cases) {
        SCOPED_TRACE(testing::Message() << int(c.type) << ' ' << c.dimension1 << 'x' << c.dimension2);
        EXPECT_EQ(param.SetType(c.type, c.dimension1, c.dimension2), c.accepted);
        EXPECT_EQ(log.Take().size(), c.accepted ? 0u : 1u);
        EXPECT_EQ(param.GetType(), c.accepted ? c.type : ParamType::None);
        EXPECT_EQ(param.GetSize(), c.size);
        const char *bytes = static_cast<const char *>(param.GetData().get());
        // With size 0 the range is empty and the pointer is not read.
        EXPECT_EQ(std::count(bytes, bytes + c.size, 0), c.size) << "storage starts zeroed";
    }
}

TEST(Annotation, FindsTheFirstEntryOfAName) {
    std::shared_ptr<Param> params[] = {std::make_shared<Param>("SasUiMin"), std::make_shared<Param>("SasUiMax"),
                                       std::make_shared<Param>("SasUiMax")};
    // Results of Find start at 1, and 0 means not found. The name that occurs twice yields 2, not
    // 3, and case matters.
    auto annotation = Annotation::Create(params, 3);
    EXPECT_EQ(annotation->Find("SasUiMax"), 2u);
    EXPECT_EQ(annotation->Find("sasuimax"), 0u);
    // A count of 0 still gives an annotation that can be searched.
    EXPECT_EQ(Annotation::Create(params, 0)->Find("SasUiMin"), 0u);
}

TEST(Effect, IndexesStartAtOne) {
    auto effect = test::MakeRichEffect();
    EXPECT_EQ(effect->FindTechnique("Far"), 2u);
    EXPECT_EQ(effect->FindTechnique("far"), 0u);
    EXPECT_EQ(effect->FindParam("Wave"), 2u);
    EXPECT_EQ(effect->FindParam("Waves"), 0u);
    EXPECT_EQ(effect->FindParamBySemantic("FOG"), 1u);
    EXPECT_EQ(effect->GetPassCount(2), 2u);
    uint32_t technique = 0, pass = 0;
    EXPECT_TRUE(effect->FindPassIndex(effect->GetPass(2, 1), &technique, &pass));
    // Packs both indexes into one number: technique 2, pass 1 gives 21.
    EXPECT_EQ(technique * 10 + pass, 21u);
    // A pass is found by identity. One from another effect of the same build does not count.
    EXPECT_FALSE(effect->FindPassIndex(test::MakeRichEffect()->GetPass(1, 1), &technique, &pass));
    ParamDesc desc;
    EXPECT_EQ(static_cast<float *>(effect->GetParamData(1, &desc))[7], 1.75f);
    EXPECT_STREQ(desc.semantic, "FOG");
    EXPECT_EQ(desc.dimension2, 2u);
    EXPECT_EQ(*desc.annotations->GetStringData(desc.annotations->Find("SasUiLabel")), "Fog colour");
}

TEST(Effect, ChildrenInheritTextureBindings) {
    Effect effect;
    // Setting slot 2 lengthens the list to three entries, with 0 in the slots not set.
    effect.SetSamplerTexture(2, 5);
    auto technique = effect.NewChild();
    EXPECT_THAT(technique->GetSamplerTextures(), ElementsAre(0, 0, 5));
    // A binding made after the child was created reaches it too, and leaves the child's other
    // slots alone.
    effect.SetSamplerTexture(0, 4);
    EXPECT_THAT(technique->GetSamplerTextures(), ElementsAre(4, 0, 5));
    // Slot 64 is already out of range, and -1 becomes a huge unsigned slot that must be refused
    // before the list grows.
    EXPECT_FALSE(effect.SetSamplerTexture(64, 1));
    EXPECT_FALSE(effect.SetSamplerTexture(uint32_t(-1), 1));

    test::LogCapture log;
    Effect other;
    // A child keeps its first parent; the second effect stays empty and the refusal is logged.
    other.AddChild(technique);
    EXPECT_EQ(other.GetChildCount(), 0u);
    EXPECT_THAT(log.Take(), ElementsAre("BaseEffect::AddChild failed! Child already has parent."));
}

TEST(Effect, ChangesOnlyStatesThatABlockContains) {
    auto effect = test::MakeRichEffect();
    Pass *pass = effect->GetPass(2, 2);
    // Setting a state on the effect reaches the blocks of its passes. The result is false if no
    // block contains the state, because none is added for it.
    EXPECT_TRUE(effect->SetRenderState(RS_ZFunc, CmpAlways));
    EXPECT_FALSE(effect->SetRenderState(RS_CullMode, CullNone));
    EXPECT_TRUE(effect->SetSamplerState(2, SS_MagFilter, FilterLinear));
    EXPECT_FALSE(effect->SetSamplerState(1, SS_MagFilter, FilterLinear));
    int32_t value = 0;
    EXPECT_TRUE(GetState(pass->GetRenderStates(), RS_ZFunc, &value));
    EXPECT_EQ(value, CmpAlways);
    EXPECT_TRUE(pass->GetSamplerState(2, SS_MagFilter, &value));
    EXPECT_EQ(value, FilterLinear);

    // A mask of 0 removes the block of slot 2, but the list keeps its length of 3.
    pass->SetSamplerStateMask(2, 0);
    EXPECT_EQ(pass->GetSamplerStates(2), nullptr);
    EXPECT_EQ(pass->GetSamplerStatesCount(), 3u);
    EXPECT_EQ(pass->SetSamplerStateMask(7, 0), nullptr);
    EXPECT_EQ(pass->GetSamplerStatesCount(), 3u) << "no states, no longer list";
    EXPECT_EQ(pass->SetSamplerStateMask(64, 1), nullptr);
    EXPECT_EQ(pass->SetRenderStateMask(0), nullptr);
}

TEST(Effect, AppliesAPassInOrderAndCompilesOnce) {
    auto effect = test::MakeRichEffect();
    // Gives the stage a recognisable text, since the rich effect comes with an empty one.
    effect->GetPass(1, 1)->GetShaderSource(ShaderStage::Vertex)->text = "vs";
    test::FakeDevice device;
    effect->ApplyPass(1, 1, &device);
    const test::Calls applied{
        "pipeline", "render 0=1", "render 1=2", "render 2=0", "sampler 2 1=0", "sampler 2 3=3204448256", "commit 4"};
    test::Calls first{"compile vs -", "bind 4"};
    // Compiling and binding come before all other calls, and only on the first use.
    first.insert(first.end(), applied.begin(), applied.end());
    EXPECT_EQ(device.TakeCalls(), first);
    effect->ApplyPass(1, 1, &device);
    EXPECT_EQ(device.TakeCalls(), applied);
    Pass *pass = effect->GetPass(1, 1);
    EXPECT_EQ(pass->GetShaderSource(ShaderStage::Vertex)->text, "") << "the text has served";
    EXPECT_EQ(pass->GetPipeline()->GetCheckCode(), effect->GetCheckCode());
    // Indexes start at 1, so 0 is refused just like a number past the end. The check comes before
    // any call to the device.
    for (auto [technique, absent] : {std::pair(0, 1), {3, 1}, {1, 0}, {1, 3}})
        EXPECT_FALSE(effect->ApplyPass(technique, absent, &device));
    EXPECT_THAT(device.TakeCalls(), IsEmpty());
}

TEST(Effect, UsesPipelinesThatAnotherThreadCompiled) {
    for (const bool compiles : {true, false}) {
        test::LogCapture log;
        auto effect = test::MakeRichEffect();
        test::FakeDevice device;
        device.compiles = compiles;
        // Joining at once means the pipelines, or the failures, are settled before this thread
        // draws.
        std::thread([&] { effect->MakePipelines(device); }).join();
        EXPECT_EQ(device.TakeCalls().size(), 4u) << "one for each pass";
        EXPECT_EQ(log.Take().size(), compiles ? 0u : 4u);
        EXPECT_EQ(effect->ApplyPass(1, 1, &device), compiles);
        const test::Calls drawn = device.TakeCalls();
        // After a success the draw only has to bind the pipeline. After a failure it makes no call
        // and logs nothing more.
        EXPECT_EQ(drawn.empty() ? "" : drawn.front(), compiles ? "bind 4" : "") << "nothing is compiled again";
        EXPECT_THAT(log.Take(), IsEmpty());
    }
}

TEST(Effect, ADrawDoesNotWaitForOtherPasses) {
    struct Device : test::FakeDevice {
        std::shared_ptr<IPipeline> CompilePipeline(const std::shared_ptr<ShaderSource> &vertex,
                                                   const std::shared_ptr<ShaderSource> &pixel,
                                                   PipelineContext *context) override {
            // Reports that compilation has begun, then blocks until the test lets it end. A
            // promise can be set only once, so only one compilation may pass through here while
            // isSlow is set.
            if (isSlow) hasBegun.set_value(), mayEnd.get_future().wait();
            return FakeDevice::CompilePipeline(vertex, pixel, context);
        }
        bool isSlow = false;
        std::promise<void> hasBegun, mayEnd;
    } device;
    auto effect = test::MakeRichEffect();
    // Must come before isSlow is set; otherwise this very call would block for good.
    effect->GetPass(1, 1)->MakePipeline(device);
    device.isSlow = true;
    std::thread other([&] { effect->GetPass(1, 2)->MakePipeline(device); });
    // From here on the other thread is certain to be inside the compiler.
    device.hasBegun.get_future().wait();
    const auto draw = std::async(std::launch::async, [&] { effect->ApplyPass(1, 1, &device); });
    // The time limit turns a draw that waits into a failed check. This must stay an EXPECT:
    // returning early would destroy a thread that has not been joined and end the process.
    EXPECT_EQ(draw.wait_for(std::chrono::seconds(10)), std::future_status::ready);
    device.mayEnd.set_value();
    other.join();
}

TEST(Effect, AllowsRetryAfterFailure) {
    // The using declaration lets the test call BeginEpoch itself.
    struct Device : test::FakeDevice {
        using IApplied::BeginEpoch;
    };
    // Each of these lifts a remembered failure: testing the pipelines again, setting a context,
    // even a null one, or a new epoch of the device.
    const std::function<void(Effect &, Device &)> reasons[] = {
        [](Effect &effect, Device &device) { effect.TestPipelines(&device); },
        [](Effect &effect, Device &) { effect.SetPipelineContext(nullptr); },
        [](Effect &, Device &device) { device.BeginEpoch(); },
    };
    for (const auto &reason : reasons) {
        test::LogCapture log;
        auto effect = test::MakeRichEffect();
        Device device;
        device.compiles = false;
        // Three draws lead to one compilation and one log line, because the failure is remembered.
        for (int draw = 0; draw < 3; ++draw) EXPECT_FALSE(effect->ApplyPass(1, 1, &device));
        EXPECT_EQ(device.TakeCalls(), test::Calls{"compile  -"});
        EXPECT_THAT(log.Take(), ElementsAre("[Pass::TestPipeline]Failed to comiple pipeline"));
        device.compiles = true;
        reason(*effect, device);
        EXPECT_TRUE(effect->ApplyPass(1, 1, &device));
        EXPECT_EQ(device.calls.back(), "commit 4");
    }
}

TEST(Effect, RetriesIfTheDeviceWasResetDuringCompilation) {
    struct Device : test::FakeDevice {
        std::shared_ptr<IPipeline> CompilePipeline(const std::shared_ptr<ShaderSource> &vertex,
                                                   const std::shared_ptr<ShaderSource> &pixel,
                                                   PipelineContext *context) override {
            // The epoch changes while the compilation is under way, so its failure belongs to the
            // epoch before and must not block the next attempt.
            if (!compiles) BeginEpoch();
            return FakeDevice::CompilePipeline(vertex, pixel, context);
        }
    } device;
    test::LogCapture log;
    auto effect = test::MakeRichEffect();
    device.compiles = false;
    EXPECT_FALSE(effect->GetPass(1, 1)->MakePipeline(device));
    device.compiles = true;
    EXPECT_TRUE(effect->ApplyPass(1, 1, &device));
}

TEST(Effect, CanBeCreatedFromAPipeline) {
    test::FakeDevice device;
    // The effect takes its parameters from the pipeline and has a pass at (1, 1) that needs no
    // compiling.
    auto effect = Effect::FromPipeline(std::make_shared<test::FakePipeline>(&device.calls));
    EXPECT_EQ(effect->FindParam("World"), 1u);
    effect->ApplyPass(1, 1, &device);
    EXPECT_EQ(device.calls, (test::Calls{"bind 1", "pipeline", "commit 1"}));
}

TEST(Effect, SharesTextureDataUntilReset) {
    auto effect = test::MakeRichEffect();
    auto texture = std::make_shared<int>(7);
    // The effect shares the object instead of copying it, so the pointers are equal.
    effect->SetParamData(2, texture);
    EXPECT_EQ(effect->GetParamData(2), texture.get());
    effect->ResetTextureParams();
    // Only the test's own reference is left. The parameter itself stays and is still a texture.
    EXPECT_EQ(texture.use_count(), 1);
    EXPECT_EQ(effect->GetParams()[1]->GetType(), ParamType::Texture);
}

TEST(Effect, ReleasesSharedData) {
    auto effect = test::MakeRichEffect();
    for (uint32_t param = 1; param <= effect->GetParamCount(); ++param) {
        effect->SetParamData(param, std::make_shared<std::array<char, 64>>());
        // Null ends the sharing. Numbers return to zeroed storage and strings to an empty one,
        // while a texture has no storage of its own and stays null.
        effect->SetParamData(param, nullptr);
    }
    EXPECT_EQ(effect->GetParamFloatData(1)[7], 0) << "numbers and texts have storage of their own again";
    EXPECT_EQ(effect->GetParamData(2), nullptr);
    EXPECT_EQ(*static_cast<std::string *>(effect->GetParamData(4)), "");
}

TEST(Effect, MemorySizeIncludesParametersAndStates) {
    Effect effect;
    size_t empty = effect.GetMemorySize();
    auto param = std::make_shared<Param>("Color");
    param->SetType(ParamType::Float, 4, 1);
    effect.AddParam(param);
    // Four floats of 4 bytes each make the 16.
    EXPECT_EQ(effect.GetMemorySize(), empty + sizeof(Param) + 16);
    BaseEffect &technique = *effect.NewChild();
    size_t bare = technique.GetMemorySize();
    technique.SetRenderStateMask(3);
    EXPECT_EQ(technique.GetMemorySize(), bare + GetStatesMemorySize(technique.GetRenderStates()));
}

TEST(Log, TruncatesLongTexts) {
    // Logging without a listener is allowed, and the line does not turn up in the capture created
    // next.
    LogError("%s", "nobody listens");
    test::LogCapture log;
    LogWarning("%s", std::string(2000, 'x').c_str());
    LogMessage(3, "%d", 4);
    // The limit of 1023 characters applies to the text alone; the prefix comes on top.
    EXPECT_THAT(log.Take(), ElementsAre("warning: " + std::string(1023, 'x'), "3: 4"));
}

} // namespace
} // namespace kivo::fx
