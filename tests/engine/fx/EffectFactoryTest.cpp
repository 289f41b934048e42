/*
 * Runs the shared effect factory against a fake cache, opener and device, to check which variants
 * it loads, compiles, stores or refuses. A test puts texts into the opener or entries into the
 * cache, sets the behavior flags and calls Create. It then judges the outcome by the returned
 * pointer, the cache entries, the number of times a file was asked for and the calls the device
 * recorded. The factory outlives the tests, so the fixture gives it a new cache and empties it
 * afterwards. Clear inside a test drops what the factory holds in memory, while the cache keeps
 * its entries.
 */
#include "tests/engine/fx/support/FxTestSupport.h"

#include "engine/fx/DefineMap.h"
#include "engine/fx/DefineTemplate.h"

#include <gmock/gmock.h>

#include <thread>

namespace kivo::fx {
namespace {

using testing::ElementsAre;

constexpr char kEffect[] = "shader\\water.fx";
// Names a vertex stage only, so compiling it reaches the device as the vertex text followed by a
// dash.
constexpr char kSource[] = "technique { pass { VertexShader = \"water.vs\" vs VS; } }\n";
constexpr char kCode[] = "0102030405060708090A0B0C0D0E0F10"; // that of test::MakeRichEffect

class EffectFactoryTest : public testing::Test {
protected:
    EffectFactoryTest() {
        factory_.SetCache(cache_);
        // FOG is the only define in this template. Its check code equals that of the rich effect,
        // which is why a stored rich effect is accepted.
        opener_->files[std::string(kEffect) + ".json"] =
            std::string(R"({"FOG": {"type": "eitheror", "default": 1}, "__check_code__": ")") + kCode + "\"}";
        opener_->files["water.vs"] = opener_->files["water.ps"] = "text";
    }
    // The factory is a singleton, so whatever stays set here would leak into the next test. The
    // body runs before the members are destroyed, so the factory lets go of its effects while
    // device_ still exists.
    ~EffectFactoryTest() override {
        factory_.Clear();
        factory_.SetCache(nullptr);
        factory_.behavior = 0;
    }

    // Returns null if the variant can be neither loaded nor compiled. With a device the pipelines
    // are made during creation; without one they wait until a pass is applied.
    std::shared_ptr<Effect> Create(std::initializer_list<std::pair<const char *, int>> values = {},
                                   IApplied *device = nullptr) {
        DefineMap defines;
        for (const auto &[name, value] : values) defines.Set(name, value, true);
        return factory_.CreateEffect(kEffect, opener_, device, nullptr, defines);
    }
    // Writes the entry straight into the cache, whatever the behavior flags say. It also makes the
    // factory load the template, which counts as the first request for the .json file. Key 1 is
    // that of the defaults, FOG = 1.
    void StoreEffect(uint64_t key, const Effect &effect) {
        uint32_t size = 0;
        auto binary = effect.ToBinary(&size, factory_.GetDefineTemplate(kEffect, opener_).get());
        cache_->Save(cache_->GetEffectPath(kEffect, key), binary.get(), size);
    }

    EffectFactory &factory_ = EffectFactory::Instance();
    std::shared_ptr<test::FakeCache> cache_ = std::make_shared<test::FakeCache>();
    std::shared_ptr<test::FakeOpener> opener_ = std::make_shared<test::FakeOpener>();
    test::LogCapture log_;
    test::FakeDevice device_;
};

TEST_F(EffectFactoryTest, LoadsAVariantFromTheCacheOnce) {
    StoreEffect(1, *test::MakeRichEffect());
    EXPECT_FALSE(Create()) << "nothing may be read yet, and there is no source";
    // The failure above is not held against the key: the same request succeeds once reading is
    // allowed.
    factory_.behavior = CacheReadEffect;
    auto effect = Create();
    ASSERT_TRUE(effect);
    EXPECT_EQ(effect->FindTechnique("Far"), 2u);
    // With the cache empty, the next hit can only come from the factory's memory.
    cache_->files.clear();
    // FOG has its default value and UNNAMED is not in the template, so neither changes the key.
    EXPECT_EQ(Create({{"FOG", 1}, {"UNNAMED", 3}}), effect) << "the same key";
    EXPECT_FALSE(Create({{"FOG", 0}}));
    factory_.Clear();
    EXPECT_FALSE(Create());
    EXPECT_EQ(opener_->asked[std::string(kEffect) + ".json"], 2) << "once, and once more after Clear";
}

TEST_F(EffectFactoryTest, IgnoresCachedEffectsWithAnotherCheckCode) {
    auto effect = test::MakeRichEffect();
    // The entry lies under the right key, so only the check code can cause the refusal. There is
    // no source to fall back on, hence the null result.
    effect->SetCheckCode({9});
    StoreEffect(1, *effect);
    factory_.behavior = CacheReadEffect;
    EXPECT_FALSE(Create());
}

TEST_F(EffectFactoryTest, CompilesAVariantOnceAndCachesIt) {
    opener_->files[kEffect] = kSource;
    factory_.behavior = CacheWriteEffect;
    auto effect = Create();
    ASSERT_TRUE(effect);
    EXPECT_EQ(Create(), effect);
    EXPECT_NE(Create({{"FOG", 0}}), effect);
    // One request for the default variant and one for FOG = 0; the repeated Create in between
    // opened nothing.
    EXPECT_EQ(opener_->asked[kEffect], 2);
    EXPECT_EQ(cache_->files.size(), 2u);

    factory_.Clear(); // like after a restart
    factory_.behavior = CacheReadEffect | CacheWriteEffect;
    // The old effect is still held here, so its address cannot be reused and a different pointer
    // proves a new object.
    EXPECT_NE(Create(), effect);
    EXPECT_EQ(opener_->asked[kEffect], 2) << "read from the cache";
    // Cuts the entries short. The last check of this test shows that an intact one is longer than
    // 200 bytes.
    for (auto &[path, content] : cache_->files) content.resize(200);
    factory_.Clear();
    EXPECT_TRUE(Create());
    EXPECT_EQ(opener_->asked[kEffect], 3) << "a damaged entry is replaced";
    EXPECT_GT(cache_->files[cache_->GetEffectPath(kEffect, 1)].size(), 200u);
}

TEST_F(EffectFactoryTest, DoesNotCacheTruncatedSources) {
    factory_.behavior = CacheWriteEffect | CacheWritePipeline;
    opener_->files[kEffect] = "float";
    EXPECT_FALSE(Create({}, &device_));
    // The included file does not exist yet. The effect is still usable, but saving it would
    // preserve the incomplete result after the include appears.
    opener_->files[kEffect] = std::string(kSource) + "#include \"more.h\"";
    EXPECT_TRUE(Create({}, &device_));
    EXPECT_THAT(device_.TakeCalls(), testing::Contains("compile text -"));
    EXPECT_TRUE(cache_->files.empty());

    // Needed because the incomplete effect is still in memory and would be returned again.
    factory_.Clear();
    opener_->files["more.h"] = "technique { }";
    EXPECT_EQ(Create({}, &device_)->GetChildCount(), 2u);
    // The included technique has no pass, so the two techniques need just one pipeline.
    EXPECT_EQ(cache_->files.size(), 2u) << "effect and pipeline";
}

TEST_F(EffectFactoryTest, UsesCachedPipelinesAndShaders) {
    factory_.behavior = CacheReadPipeline | CacheReadShader;
    opener_->files[kEffect] = kSource;
    // The text from the cache takes precedence over water.vs, which would have been compiled as
    // "text".
    cache_->files[cache_->GetShaderPath(kEffect, 1, 1, 1, false)] = "cached text";
    ASSERT_TRUE(Create({}, &device_));
    EXPECT_EQ(device_.TakeCalls(), (test::Calls{"compile cached text -", "bind 0"}));

    factory_.Clear();
    opener_->asked.clear();
    // Now a pipeline is the only entry. Its code matches the template, so it is loaded and no
    // shader text is needed.
    cache_->files = {{cache_->GetPipelinePath(kEffect, 1, 1, 1), std::string("pipeline ") + kCode}};
    ASSERT_TRUE(Create({}, &device_));
    EXPECT_EQ(device_.TakeCalls(), (test::Calls{"load", "bind 0"}));
    EXPECT_EQ(opener_->asked.count("water.vs"), 0u);
}

// The compiled effect only contains the defines of the template.
TEST_F(EffectFactoryTest, ShadersGetTheSameDefinesWithAndWithoutTheCache) {
    // LIGHTS uses LATER before its definition and BONES, which only the caller supplies. It can be
    // evaluated only when all defines are known: 3 + 4 = 7.
    opener_->files[kEffect] = std::string("#define LIGHTS (BONES + LATER)\n#define LATER 4\n") + kSource;
    factory_.behavior = CacheReadEffect | CacheWriteEffect;
    auto create = [&](IApplied *device) {
        auto effect = Create({{"FOG", 0}, {"BONES", 3}, {"KIVO_GLSL", 1}}, device);
        // Applying the pass makes its pipeline if creation had no device, so the defines are read
        // at the same stage in each round.
        effect->ApplyPass(1, 1, &device_);
        const DefineMap &defines = *effect->GetPass(1, 1)->GetShaderSource(ShaderStage::Vertex)->defines;
        return std::map(defines.begin(), defines.end());
    };
    const std::map<std::string, int> expected{{"BONES", 3},  {"FALSE", 0}, {"FOG", 0}, {"KIVO_GLSL", 1},
                                              {"LIGHTS", 7}, {"LATER", 4}, {"TRUE", 1}};
    EXPECT_EQ(create(&device_), expected);
    // The first call compiled and stored the effect; these two read it back, so the caller's BONES
    // and KIVO_GLSL must be added again.
    for (IApplied *device : std::initializer_list<IApplied *>{&device_, nullptr}) {
        factory_.Clear();
        EXPECT_EQ(create(device), expected);
    }
    EXPECT_EQ(cache_->files.size(), 1u);
}

TEST_F(EffectFactoryTest, RemembersMissingTemplates) {
    opener_->files.clear();
    EXPECT_FALSE(Create());
    EXPECT_FALSE(Create());
    EXPECT_EQ(opener_->asked[std::string(kEffect) + ".json"], 1);
    EXPECT_THAT(log_.Take(), testing::IsEmpty());
    EXPECT_EQ(factory_.FindDefineTemplate(kEffect), nullptr);

    // Clear also forgets that the template was missing. A missing template is silent, whereas a
    // malformed one is logged.
    factory_.Clear();
    opener_->files[std::string(kEffect) + ".json"] = "{";
    EXPECT_FALSE(Create());
    EXPECT_THAT(log_.Take(), testing::Contains("Failed to parse define template file shader\\water.fx.json"));
}

TEST_F(EffectFactoryTest, CachesPipelinesByTheKeyOfTheVertexStage) {
    StoreEffect(1, *test::MakeRichEffect());
    factory_.behavior = CacheReadEffect | CacheReadPipeline | CacheWritePipeline;
    ASSERT_TRUE(Create({}, &device_));
    EXPECT_EQ(device_.TakeCalls()[0], "compile text -");
    // A pass without a vertex stage would take the default key as well.
    const std::string path = cache_->GetPipelinePath(kEffect, 1, 2, 1);
    ASSERT_EQ(cache_->files.count(path), 1u);

    factory_.Clear();
    opener_->asked.clear();
    auto effect = Create({}, &device_);
    // All four pipelines are loaded before the first is bound.
    EXPECT_EQ(device_.TakeCalls(),
              (test::Calls{"load", "load", "load", "load", "bind 4", "bind 4", "bind 4", "bind 4"}));
    EXPECT_EQ(opener_->asked.count("water.vs"), 0u) << "a pass with a pipeline needs no text";

    factory_.Clear();
    // The code no longer matches, so this entry is passed over and its pass is compiled from text.
    cache_->files[path] = "pipeline " + FormatCheckCode({9});
    EXPECT_EQ(Create({}, &device_)->GetPass(2, 1)->GetPipeline()->GetCheckCode(), effect->GetCheckCode());
    EXPECT_THAT(device_.TakeCalls(), testing::Contains("compile text -")) << "that one was stale";
}

TEST_F(EffectFactoryTest, AcceptsCachedShadersOnlyWithTheRightCheckCode) {
    // A text without this line is accepted as it is. If the line is present, its code must be
    // complete and equal, though the case of the hex digits does not matter.
    const std::string line = "// __check_code__: ", code = kCode;
    const struct {
        std::string text;
        bool accepted;
    } cases[] = {
        {"void main() {}", true},
        {line + code + "\nvoid main() {}", true},
        {line + "0102030405060708090a0b0c0d0e0f10\n", true},
        {line + "FF02030405060708090A0B0C0D0E0F10\n", false},
        {line + code.substr(1), false}, // one digit short, at the very end of the data
        {line, false},
    };
    const CheckCode expected = test::MakeRichEffect()->GetCheckCode();
    const std::string path = cache_->GetShaderPath(kEffect, 1, 1, 2, true);
    for (const auto &c : cases) {
        cache_->files[path] = c.text;
        std::string located, text;
        EXPECT_EQ(factory_.FetchShaderSourceByKey(kEffect, 1, 1, 2, ShaderStage::Pixel, expected, &located, &text),
                  c.accepted)
            << c.text;
        // The path is reported even for a refused entry, but its text is not handed out.
        EXPECT_EQ(located, path);
        EXPECT_EQ(text, c.accepted ? c.text : "");
    }
}

TEST_F(EffectFactoryTest, CreatesEffectsOnSeveralThreadsWhileItIsCleared) {
    StoreEffect(1, *test::MakeRichEffect());
    factory_.behavior = CacheReadEffect;
    std::vector<std::thread> threads; // each has its own opener, because an opener counts without a lock
    std::atomic<int> created = 0;
    DefineMap defines;
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([&, own = std::make_shared<test::FakeOpener>(*opener_)] {
            for (int n = 0; n < 50; ++n) created += !!factory_.CreateEffect(kEffect, own, nullptr, nullptr, defines);
        });
    // Clearing may force another read from the cache but must not make a creation fail, so all 3 x
    // 50 attempts count.
    for (int n = 0; n < 50; ++n) factory_.Clear();
    for (auto &thread : threads) thread.join();
    EXPECT_EQ(created, 150);
}

} // namespace
} // namespace kivo::fx
