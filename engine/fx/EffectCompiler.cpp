/*
 * Turns kfx text into an Effect by running the preprocessor and the grammar over it, and then
 * prepares the pipelines of its passes. The defines and the opener are set first and stay
 * unchanged by Compile and DeriveDefines, which work on copies of the defines. DeriveDefines
 * repeats only the preprocessing, for effects that were loaded without being parsed.
 */
#include "engine/fx/EffectCompiler.h"

#include "engine/fx/DefineMap.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectLog.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/fx/ParseContext.h"
#include "engine/fx/Preprocessor.h"

#include <cstring>

namespace kivo::fx {

EffectCompiler::EffectCompiler() : EffectCompiler(DefineMap()) {}
EffectCompiler::EffectCompiler(const DefineMap &defines)
    : defines_(std::make_shared<DefineMap>(defines)), opener_(DefaultIncludeOpener::Instance()) {}

void EffectCompiler::SetOpener(std::shared_ptr<IncludeOpener> opener) {
    // Keeps the opener non-null, because Compile and DeriveDefines dereference it without a check.
    opener_ = opener ? std::move(opener) : DefaultIncludeOpener::Instance();
}

bool EffectCompiler::SetDefine(const std::string &name, int value, bool overwrite) {
    return defines_->Set(name, value, overwrite);
}
void EffectCompiler::RemoveDefine(const std::string &name) { defines_->Erase(name); }
void EffectCompiler::MergeDefines(const DefineMap &defines, bool overwrite) { defines_->Merge(defines, overwrite); }
void EffectCompiler::ClearDefines() { defines_->Clear(); }

std::shared_ptr<Effect> EffectCompiler::Compile(const char *text, size_t length, IApplied *device,
                                                std::shared_ptr<PipelineContext> context) const {
    auto effect = std::make_shared<Effect>();
    // A copy, because the source adds its own macros. Its shaders must see them, but the next source must not.
    auto defines = std::make_shared<DefineMap>(*defines_);
    Preprocessor tokens({text, length ? length : std::strlen(text)}, path_.c_str(), *defines, *opener_);
    ParseContext parseContext(*effect, path_, opener_, defines, device, context.get());
    KFXGrammar(tokens, parseContext).parse();
    if (parseContext.GetErrorCount()) {
        LogError("Failed to compile kfx %s, Error Count %d", path_.c_str(), int(parseContext.GetErrorCount()));
        return nullptr;
    }
    // DeriveDefines takes the same step after reading the source. Keep the two in line, or a
    // loaded effect would compile its shaders with other defines than a parsed one.
    tokens.ResolvePendingDefines();
    // Ending early is not an error here: the caller still gets the effect, with this mark.
    effect->SetTruncated(tokens.EndedEarly());

    if (!device)
        effect->SetPipelineContext(context);
    else if (context)
        effect->SetPipelineContextAndTest(device, context);
    else
        effect->TestPipelines(device);
    return effect;
}

std::shared_ptr<DefineMap> EffectCompiler::DeriveDefines(bool *endedEarly) const {
    auto defines = std::make_shared<DefineMap>(*defines_);
    std::string text;
    // The result is not checked. Without a file the text is empty, and the preprocessor has
    // nothing to add to the defines.
    opener_->Open(path_, text);
    Preprocessor tokens(text, path_.c_str(), *defines, *opener_);
    tokens.SkipAll();
    tokens.ResolvePendingDefines();
    *endedEarly = tokens.EndedEarly();
    return defines;
}

} // namespace kivo::fx
