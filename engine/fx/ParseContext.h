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

// Values by state id. `mask` contains the ids that are set.
struct SamplerStateRecord {
    uint64_t mask = 0;
    std::array<uint32_t, kSamplerStateCount> values{};
};

// The states that a source sets inside the braces of one node.
struct StateScope {
    BaseEffect *target; // the node
    uint64_t renderMask = 0;
    std::array<uint32_t, kRenderStateCount> renderValues{};
    std::vector<SamplerStateRecord> samplers; // by texture unit
};

// The state of the parser while it turns a kfx source into an effect. It contains the number of errors, and the render
// and sampler states of the effect, the current technique, and the current pass.
class ParseContext {
public:
    // Sets the effect's path and the check code of its define template. The effect must outlive the context, and so
    // must the device and pipeline context, which may be null.
    ParseContext(Effect &effect, const std::string &path, std::shared_ptr<IncludeOpener> opener,
                 std::shared_ptr<DefineMap> defines, IApplied *device, PipelineContext *pipelineContext);
    ~ParseContext();

    // Logs an error at a position. Compiling then fails, but continues to find more errors.
    [[gnu::format(printf, 3, 4)]] void Error(const SourcePosition &position, const char *format, ...);
    uint32_t GetErrorCount() const { return errorCount_; }

    Effect &GetEffect() { return effect_; }
    // Returns false if the name exists already.
    bool AddParamName(const std::string &name) { return paramNames_.insert(name).second; }

    // The innermost node that is open, or the effect itself.
    BaseEffect *CurrentObject() { return scopes_.back().target; }
    // Starts a new technique of the effect, or a new pass of the technique. It inherits the states around it.
    BaseEffect *PushChildScope();
    void PopScope() { scopes_.pop_back(); }
    // Stores the current states in the current node. This also changes its children: when a technique reaches its
    // second pass, it overwrites what the first pass has set differently. Stored effects depend on this.
    void ApplyScope();
    void SetRenderState(uint32_t id, uint32_t value);
    void SetSamplerState(uint32_t unit, uint32_t id, uint32_t value);

    // Sets a shader of the current pass. Reads its text, unless the pass already has a pipeline. False if the text
    // cannot be read.
    bool LoadShader(ShaderStage stage, std::string fileName, std::string profile, std::string entryPoint);
    // Looks for the pipeline of the current pass in the cache.
    void LoadCachedPipeline();

private:
    bool ReadCachedShader(const Pass &pass, ShaderStage stage, ShaderSource *source) const;

    uint32_t errorCount_ = 0;
    Effect &effect_;
    std::vector<StateScope> scopes_;
    std::unordered_set<std::string> paramNames_;
    std::shared_ptr<IncludeOpener> opener_;
    std::shared_ptr<DefineMap> defines_;
    std::shared_ptr<DefineTemplate> defineTemplate_; // only set if something is cached
    IApplied *device_;
    PipelineContext *pipelineContext_;
};

} // namespace kivo::fx
