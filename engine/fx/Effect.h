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

// One kfx source, compiled with one set of defines. It contains techniques, which are lists of passes, and the
// parameters that they share. Techniques, passes, and parameters are numbered from 1; 0 means none. Unless a function
// says otherwise, the numbers that it takes must exist. An effect can be created on any thread, but is then only used
// by the rendering thread.
class Effect : public BaseEffect {
public:
    // Creates an effect for an existing pipeline, with one technique, one pass, and the pipeline's own parameters.
    static std::shared_ptr<Effect> FromPipeline(std::shared_ptr<IPipeline> pipeline);

    // Loads the compiled form (the bytes of a .kfxo file). `path` is used to find the shader files and to name the
    // cache entries. The opener, template, context, and device may be null. If the data is damaged or a shader is
    // missing, logs an error and returns null. The data only contains the shader defines that are in the template. If
    // `compiler` is given, it adds the others when a shader has to be compiled.
    static std::shared_ptr<Effect> FromBinary(const void *data, uint32_t size, const std::string &path,
                                              std::shared_ptr<IncludeOpener> opener,
                                              const DefineTemplate *defineTemplate,
                                              std::shared_ptr<PipelineContext> context, IApplied *device,
                                              std::shared_ptr<const EffectCompiler> compiler = nullptr);
    std::shared_ptr<char> ToBinary(uint32_t *size, const DefineTemplate *defineTemplate) const;

    std::shared_ptr<BaseEffect> CreateChild() const override;
    size_t GetMemorySize() const override;

    // The path of the source that was passed to the factory.
    const std::string &GetPath() const { return path_; }
    void SetPath(const char *path) { path_ = path; }
    const CheckCode &GetCheckCode() const { return checkCode_; }
    void SetCheckCode(const CheckCode &code) { checkCode_ = code; }
    // Whether reading the source stopped early, because of a missing include, an #error, or an unknown token between
    // techniques. The effect only contains what came before. It must not be cached, and neither must its pipelines,
    // because the error would remain after the source has been fixed.
    bool IsTruncated() const { return isTruncated_; }
    void SetTruncated(bool isTruncated) { isTruncated_ = isTruncated; }
    // Call before compiling a shader. Makes sure that the shader sees the same defines, whether the effect was compiled
    // from its source or loaded in its compiled form.
    void RestoreDefines();

    // Returns the parameter's number.
    uint32_t AddParam(std::shared_ptr<Param> param);
    const ParamVector &GetParams() const { return params_; }
    uint32_t GetParamCount() const { return uint32_t(params_.size()); }
    uint32_t FindParam(std::string_view name) const;
    uint32_t FindParamBySemantic(std::string_view semantic) const;

    void GetParamDesc(uint32_t param, ParamDesc *desc) const { params_[param - 1]->GetDesc(desc); }
    // Returns the storage of the parameter's value, see Param::GetData. Also fills `desc`, unless it is null.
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
    // Lets the parameter share this storage from now on. Used for textures and shared buffers.
    void SetParamData(uint32_t param, std::shared_ptr<void> value) { params_[param - 1]->SetData(std::move(value)); }
    // Releases all textures.
    void ResetTextureParams();

    uint32_t GetPassCount(uint32_t technique) const { return GetChild(technique)->GetChildCount(); }
    const std::shared_ptr<Annotation> &GetTechniqueAnnotations(uint32_t technique) const {
        return GetChild(technique)->GetAnnotations();
    }
    Pass *GetPass(uint32_t technique, uint32_t pass) const;
    // If the pass does not belong to this effect, returns false and does not change the outputs.
    bool FindPassIndex(const Pass *pass, uint32_t *technique, uint32_t *passNumber) const;

    // Sends a pass to the device. Returns false if its pipeline cannot be created, or if the pass does not exist, as in
    // an effect whose source was cut short. In that case the device still has the previous pass, so the caller must not
    // draw. A failed pipeline is only tried again by TestPipelines, by the functions that set a context, and after a
    // reset of the device. Hot path.
    bool ApplyPass(uint32_t technique, uint32_t pass, IApplied *device);
    // Call before another draw with the same pass, states, and textures. Only sends the parameters with these numbers.
    // Hot path.
    void RepeatPass(const Pass &pass, std::span<const uint32_t> numbers) const;

    // Whether all passes of the technique have their pipelines.
    bool IsCompiled(uint32_t technique) const;
    // Create the pipelines of all passes before they are needed, so that ApplyPass only has to bind them. Thread-safe.
    void MakePipelines(IApplied &device);
    void MakePipelines(IApplied &device, uint32_t technique);
    // Creates and binds the pipelines.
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
    bool isTruncated_ = false;
    std::shared_ptr<const EffectCompiler> compiler_; // has the defines that are missing in the compiled form
    std::mutex pipelinesLock_;                       // held while a pass's pipeline is created
};

} // namespace kivo::fx
