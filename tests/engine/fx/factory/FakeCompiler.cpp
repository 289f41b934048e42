#include "tests/engine/fx/factory/FakeCompiler.h"

#include "engine/fx/DefineMap.h"
#include "engine/fx/EffectCompiler.h"

// This program links its own compiler in place of the library's, so that the factory is tested alone.
namespace kivo::fx {

EffectCompiler::EffectCompiler() = default;
EffectCompiler::EffectCompiler(const DefineMap &defines) : defines_(std::make_shared<DefineMap>(defines)) {}

std::shared_ptr<Effect> EffectCompiler::Compile(const char *text, size_t, IApplied *,
                                                std::shared_ptr<PipelineContext>) {
    ++test::compiledSources;
    endedEarly_ = std::string(text) == test::kCutSource;
    return text == std::string(test::kBrokenSource) ? nullptr : test::MakeRichEffect();
}

} // namespace kivo::fx
