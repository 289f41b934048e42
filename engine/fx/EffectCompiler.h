#pragma once

#include <cstddef>
#include <memory>
#include <string>

namespace kivo::fx {

class DefineMap;
class Effect;
class IApplied;
class IncludeOpener;
struct PipelineContext;

// Compiles the text of a kfx source to an effect. Each compiler has its own set of defines.
class EffectCompiler {
public:
    EffectCompiler();
    // Copies the defines.
    explicit EffectCompiler(const DefineMap &defines);

    // The path of the effect file. Used for messages, and to find includes and shader files.
    void SetPath(const std::string &path) { path_ = path; }
    // The opener reads includes and shader files. Null selects the default opener.
    void SetOpener(std::shared_ptr<IncludeOpener> opener);

    bool SetDefine(const std::string &name, int value, bool overwrite);
    void RemoveDefine(const std::string &name);
    void MergeDefines(const DefineMap &defines, bool overwrite);
    void ClearDefines();

    // If `length` is 0, the text ends at its terminating zero. The device and context may be null. If the source has
    // errors, logs them and returns null.
    std::shared_ptr<Effect> Compile(const char *text, size_t length, IApplied *device,
                                    std::shared_ptr<PipelineContext> context) const;

    // Returns the defines that the shaders see when the file is compiled: those of this compiler, and the macros of the
    // source. Only runs the preprocessor. If the file does not exist anymore, returns the defines without macros.
    // `endedEarly` is set if the preprocessor did not reach the end.
    std::shared_ptr<DefineMap> DeriveDefines(bool *endedEarly) const;

private:
    std::string path_;
    std::shared_ptr<DefineMap> defines_;
    std::shared_ptr<IncludeOpener> opener_; // never null
};

} // namespace kivo::fx
