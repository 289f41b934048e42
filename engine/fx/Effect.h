#pragma once

#include "engine/fx/BaseEffect.h"
#include "engine/fx/CheckCode.h"
#include "engine/fx/IPipeline.h"
#include "engine/fx/Param.h"

#include <mutex>
#include <string_view>

namespace kivo::fx {

class DefineTemplate;
class EffectCompiler;
class IApplied;
class IncludeOpener;
class Pass;
struct PipelineContext;

class Technique : public BaseEffect {
public:
    std::shared_ptr<BaseEffect> CreateChild() const override;
};

// One kfx source compiled for one set of defines: techniques, each a list of passes, and the parameters they share.
// Techniques, passes and parameters are numbered from 1; 0 stands for none. A number handed in must exist unless a
// function says otherwise. Built on any one thread, then used by the thread that draws.
class Effect : public BaseEffect {
public:
    // Around a ready pipeline: one technique with one pass, and the pipeline's own parameters.
    static std::shared_ptr<Effect> FromPipeline(std::shared_ptr<IPipeline> pipeline);

    // The compiled form (the bytes of a .kfxo file). `path` locates the shader files and names the cache entries.
    // Opener, define template, context and device may be null. Null, with a log line, when the block is damaged or a
    // shader is missing. Of the shaders' defines the block holds only those of the template; the compiler, if given,
    // supplies all of them once a shader must be compiled.
    static std::shared_ptr<Effect> FromBinary(const void *data, uint32_t size, const std::string &path,
                                              std::shared_ptr<IncludeOpener> opener,
                                              const DefineTemplate *defineTemplate,
                                              std::shared_ptr<PipelineContext> context, IApplied *device,
                                              std::shared_ptr<const EffectCompiler> compiler = nullptr);
    std::shared_ptr<char> ToBinary(uint32_t *size, const DefineTemplate *defineTemplate) const;

    std::shared_ptr<BaseEffect> CreateChild() const override;
    size_t GetMemorySize() const override;

    // The source's path as the factory was given it.
    const std::string &GetPath() const { return path_; }
    void SetPath(const char *path) { path_ = path; }
    const CheckCode &GetCheckCode() const { return checkCode_; }
    void SetCheckCode(const CheckCode &code) { checkCode_ = code; }
    // The source ended early: a missing include, #error, an unknown token between techniques. The effect holds what
    // came before that. Neither it nor its pipelines may go into the cache, where they would outlive the mistake.
    bool IsCutShort() const { return cutShort_; }
    void SetCutShort(bool cutShort) { cutShort_ = cutShort; }
    // To be called before a shader is compiled: it then sees the same defines whether the effect was compiled or came
    // from its compiled form.
    void RestoreDefines();

    // Returns the parameter's number.
    uint32_t AddParam(std::shared_ptr<Param> param);
    const ParamVector &GetParams() const { return params_; }
    uint32_t GetParamCount() const { return uint32_t(params_.size()); }
    uint32_t FindParam(std::string_view name) const;
    uint32_t FindParamBySemantic(std::string_view semantic) const;

    void GetParamDesc(uint32_t param, ParamDesc *desc) const { params_[param - 1]->GetDesc(desc); }
    // The parameter's value storage, as Param::GetData tells; fills the description when one is given.
    void *GetParamData(uint32_t param, ParamDesc *desc = nullptr) const {
        return GetParamDataShared(param, desc).get();
    }
    int32_t *GetParamIntData(uint32_t param) const { return static_cast<int32_t *>(GetParamData(param)); }
    float *GetParamFloatData(uint32_t param) const { return static_cast<float *>(GetParamData(param)); }
    bool *GetParamBoolData(uint32_t param) const { return static_cast<bool *>(GetParamData(param)); }
    char *GetParamRawData(uint32_t param) const { return static_cast<char *>(GetParamData(param)); }
    const std::shared_ptr<void> &GetParamDataShared(uint32_t param, ParamDesc *desc = nullptr) const {
        if (desc) GetParamDesc(param, desc);
        return params_[param - 1]->GetData();
    }
    // The parameter shares the given storage from now on: how textures and shared buffers come in.
    void SetParamData(uint32_t param, std::shared_ptr<void> value) { params_[param - 1]->SetData(std::move(value)); }
    // Lets go of every texture.
    void ResetTextureParams();

    uint32_t GetPassCount(uint32_t technique) const { return GetChild(technique)->GetChildCount(); }
    const std::shared_ptr<Annotation> &GetTechniqueAnnotations(uint32_t technique) const {
        return GetChild(technique)->GetAnnotations();
    }
    Pass *GetPass(uint32_t technique, uint32_t pass) const;
    // False, with the outputs unwritten, when the pass is not of this effect.
    bool FindPassIndex(const Pass *pass, uint32_t *technique, uint32_t *passNumber) const;

    // Sends a pass to the device. False when its pipeline can't be made, or when there is no such pass, as in an effect
    // whose source was cut short: the device then still has the pass before, and the caller must not draw. A pipeline
    // that has failed is tried again only by the three calls below and after a reset of the device. Hot.
    bool ApplyPass(uint32_t technique, uint32_t pass, IApplied *device);
    // For the next draw with the pass that the device still has, with all its states and textures: sends the parameters
    // of these numbers alone. Hot.
    void RepeatPass(const Pass &pass, std::span<const uint32_t> numbers) const;

    // Every pass of the technique has its pipeline.
    bool IsCompiled(uint32_t technique) const;
    // Makes every pass's pipeline ahead of its first use, so that this need only bind it. Any thread.
    void MakePipelines(IApplied &device);
    void MakePipelines(IApplied &device, uint32_t technique);
    // Make and bind them.
    void TestPipelines(IApplied *device);
    void SetPipelineContext(const std::shared_ptr<PipelineContext> &context);
    void SetPipelineContextAndTest(IApplied *device, const std::shared_ptr<PipelineContext> &context);

private:
    friend class Pass;

    template <class Action>
    void ForEachPass(Action action) const;

    ParamVector params_;
    std::string path_;
    CheckCode checkCode_{};
    bool cutShort_ = false;
    std::shared_ptr<const EffectCompiler> compiler_; // has the defines that the compiled form lacks
    std::mutex pipelinesLock_;                       // whoever has it may make a pass's pipeline
};

} // namespace kivo::fx
