#pragma once

#include "engine/render/effect/IShaderMacro.h"

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

namespace kivo::render {

// What all macro sets ask: which values a macro may take, and which number a value stands for. Any thread may call.
class ShaderMacroMgr {
public:
    using Definitions = std::map<std::string, std::vector<std::string>>; // the values of each macro

    static ShaderMacroMgr &Instance();
    static ShaderMacroPtr CreateMacroSet();

    // Both replace the definitions. A file that is missing or broken changes nothing.
    //     <Macros><Macro MacroName="FOG_TYPE"><Option Value="FOG_TYPE_HEIGHT"/>...</Macro>...</Macros>
    bool LoadMacros(std::string_view path);
    bool SetDefinitions(const Definitions &definitions);
    // Everything is valid until there are definitions.
    bool IsValid(std::string_view name, std::string_view value) const;
    // Fills the list, sorted, and answers its length; -1, with the list unchanged, for a macro without a definition.
    int32_t GetMacroValues(std::string_view name, std::vector<std::string> &values) const;

    // The constant of that name in common\shader\macro_const.xml, else the whole number that the text is.
    std::optional<int32_t> GetNumber(std::string_view value);

    // Forgets definitions and constants, for a renderer that starts anew.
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
