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

// Compiles the text of one kfx source into an effect, with a define set of its own.
class EffectCompiler {
public:
    EffectCompiler();
    // Copies the defines.
    explicit EffectCompiler(const DefineMap &defines);

    // The effect file's path, for messages and for finding includes and shader files.
    void SetPath(const std::string &path) { path_ = path; }
    // How includes and shader files are read; null stands for the default opener.
    void SetOpener(std::shared_ptr<IncludeOpener> opener);

    bool SetDefine(const std::string &name, int value, bool overwrite);
    void RemoveDefine(const std::string &name);
    void MergeDefines(const DefineMap &defines, bool overwrite);
    void ClearDefines();

    // A length of 0 takes the text up to its terminating zero. Device and context may be null. Null, with the errors
    // logged, when the source has any.
    std::shared_ptr<Effect> Compile(const char *text, size_t length, IApplied *device,
                                    std::shared_ptr<PipelineContext> context) const;

    // What the shaders of the file at the path see when it is compiled: this compiler's defines and the values of the
    // source's macros. Only preprocesses the file, and does without it when it is gone; `endedEarly` tells whether its
    // end was not reached.
    std::shared_ptr<DefineMap> DeriveDefines(bool *endedEarly) const;

private:
    std::string path_;
    std::shared_ptr<DefineMap> defines_;
    std::shared_ptr<IncludeOpener> opener_; // never null
};

} // namespace kivo::fx
