#pragma once

#include "engine/render/effect/IShaderMacro.h"

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

namespace kivo::render {

// Tells all macro sets which values a macro may have, and which number a value stands for. Thread-safe.
class ShaderMacroMgr {
public:
    using Definitions = std::map<std::string, std::vector<std::string>>; // the values of each macro

    static ShaderMacroMgr &Instance();
    static ShaderMacroPtr CreateMacroSet();

    // Both replace the definitions. If the file is missing or broken, nothing changes.
    //     <Macros><Macro MacroName="FOG_TYPE"><Option Value="FOG_TYPE_HEIGHT"/>...</Macro>...</Macros>
    bool LoadMacros(std::string_view path);
    bool SetDefinitions(const Definitions &definitions);
    // Without definitions, everything is valid.
    bool IsValid(std::string_view name, std::string_view value) const;
    // Replaces `values` by the sorted values of a macro, and returns their number. If the macro has no definition,
    // returns -1 and changes nothing.
    int32_t GetMacroValues(std::string_view name, std::vector<std::string> &values) const;

    // Returns the constant with this name in common\shader\macro_const.xml, or else the integer in the text.
    std::optional<int32_t> GetNumber(std::string_view value);

    // Removes definitions and constants, for a renderer that starts again.
    void Reset();

private:
    using Values = std::set<std::string, std::less<>>;
    using Constants = std::map<std::string, int32_t, std::less<>>;

    ShaderMacroMgr() = default;
    ~ShaderMacroMgr() = delete; // lives as long as the process

    static Constants ReadConstants();

    mutable std::mutex lock_; // for the two tables
    std::map<std::string, Values, std::less<>> definitions_;
    std::optional<Constants> constants_; // read at first use
    std::atomic<bool> definitionsLoaded_ = false;
};

} // namespace kivo::render
