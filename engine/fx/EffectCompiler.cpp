#include "engine/fx/EffectCompiler.h"

#include "engine/fx/DefineMap.h"
#include "engine/fx/Effect.h"
#include "engine/fx/LogInterface.h"

namespace kivo::fx {

EffectCompiler::EffectCompiler() : defines_(std::make_shared<DefineMap>()) {}
EffectCompiler::EffectCompiler(const DefineMap &defines) : defines_(std::make_shared<DefineMap>(defines)) {}

bool EffectCompiler::SetDefine(const std::string &name, int value, bool overwrite) {
    return defines_->Set(name, value, overwrite);
}
void EffectCompiler::RemoveDefine(const std::string &name) { defines_->Erase(name); }
void EffectCompiler::MergeDefines(const DefineMap &defines, bool overwrite) { defines_->Merge(defines, overwrite); }
void EffectCompiler::ClearDefines() { defines_->Clear(); }

// Nothing parses kfx sources yet, so every one fails.
std::shared_ptr<Effect> EffectCompiler::Compile(const char *, size_t, IApplied *, std::shared_ptr<PipelineContext>) {
    LogError("Failed to compile kfx %s, Error Count %d", path_.c_str(), 1);
    return nullptr;
}

} // namespace kivo::fx
