#pragma once

#include "engine/fx/ShaderSource.h"
#include "engine/fx/SourcePosition.h"
#include "engine/fx/States.h"

#include <array>
#include <memory>
#include <string>
#include <unordered_set>
#include <vector>

namespace kivo::fx {

class BaseEffect;
class DefineMap;
class DefineTemplate;
class Effect;
class IApplied;
class IncludeOpener;
class Pass;
struct PipelineContext;

// Values by state id; the mask tells which are set.
struct SamplerStateRecord {
    uint64_t mask = 0;
    std::array<uint32_t, kSamplerStateCount> values{};
};

// The states that a source sets in the braces of one node.
struct StateScope {
    BaseEffect *target; // that node
    uint64_t renderMask = 0;
    std::array<uint32_t, kRenderStateCount> renderValues{};
    std::vector<SamplerStateRecord> samplers; // by texture unit
};

// What the actions of the kfx grammar share while one source becomes one effect: the count of errors, and the states of
// the effect, of the open technique and of the open pass.
class ParseContext {
public:
    // Gives the effect its path and the check code of its define template. All but the defines must outlive the
    // context; device and pipeline context may be null.
    ParseContext(Effect &effect, const std::string &path, std::shared_ptr<IncludeOpener> opener,
                 std::shared_ptr<DefineMap> defines, IApplied *device, PipelineContext *pipelineContext);
    ~ParseContext();

    // Logs what is wrong at a position; the compile then fails, but goes on to find more.
    [[gnu::format(printf, 3, 4)]] void Error(const SourcePosition &position, const char *format, ...);
    uint32_t GetErrorCount() const { return errorCount_; }

    Effect &GetEffect() { return effect_; }
    // False for a name that was there before.
    bool AddParamName(const std::string &name) { return paramNames_.insert(name).second; }

    // The node whose braces are open; the effect outside of all.
    BaseEffect *CurrentObject() { return scopes_.back().target; }
    // Opens a new technique of the effect, or pass of the technique; its states start as those around it.
    BaseEffect *PushChildScope();
    void PopScope() { scopes_.pop_back(); }
    // Gives the current node its states so far. They also reach its children: a technique that comes to its second pass
    // overwrites what the first pass set differently. Stored effects rest on that.
    void ApplyScope();
    void SetRenderState(uint32_t id, uint32_t value);
    void SetSamplerState(uint32_t unit, uint32_t id, uint32_t value);

    // Gives the current pass one of its shaders, and reads its text unless the pass has a pipeline already. False when
    // there is none to read.
    bool LoadShader(ShaderStage stage, std::string fileName, std::string profile, std::string entryPoint);
    // Looks for the current pass's pipeline in the cache.
    void LoadCachedPipeline();

private:
    bool ReadCachedShader(const Pass &pass, ShaderStage stage, ShaderSource *source) const;

    uint32_t errorCount_ = 0;
    Effect &effect_;
    std::vector<StateScope> scopes_;
    std::unordered_set<std::string> paramNames_;
    std::shared_ptr<IncludeOpener> opener_;
    std::shared_ptr<DefineMap> defines_;
    std::shared_ptr<DefineTemplate> defineTemplate_; // only while something is cached
    IApplied *device_;
    PipelineContext *pipelineContext_;
};

} // namespace kivo::fx
