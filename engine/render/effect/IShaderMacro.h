#pragma once

#include "engine/common/memory/Held.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::render {

class IShaderMacro;

using ShaderMacroPtr = common::Held<IShaderMacro>;

// Whose choice a macro's value is. The macro definitions limit that of the game's files and scripts; what the engine
// decides by itself is no matter of them.
enum class MacroChoice { Engines, Games };

// The macros under which somebody wants an effect compiled. Values are texts: whole numbers, or the names that
// common\shader\macro_const.xml gives to numbers ("TRUE", "FOG_TYPE_HEIGHT"). One thread at a time uses a set; the
// texts of names and values that it hands out live as long as the process.
class IShaderMacro {
public:
    virtual void Release() = 0;
    // Without the extra macros.
    virtual ShaderMacroPtr Clone() const = 0;

    // These three refuse a game's choice that the macro definitions, if there are any, do not allow. Only AddMacro
    // declares a name, and it refuses one that is declared already.
    virtual bool AddMacro(std::string_view name, std::string_view value, MacroChoice choice = MacroChoice::Engines) = 0;
    virtual bool SetMacro(std::string_view name, std::string_view value, MacroChoice choice = MacroChoice::Engines) = 0;
    // Hides the declared value until the override is removed.
    virtual bool OverrideMacro(std::string_view name, std::string_view value,
                               MacroChoice choice = MacroChoice::Engines) = 0;
    virtual void RemoveOverride(std::string_view name) = 0;
    // The override, else the declared value, else null.
    virtual const char *GetMacro(std::string_view name) const = 0;

    // Extra macros enter text and key, and so select another variant, but no shader sees them.
    virtual bool SetExtraMacro(std::string_view name, std::string_view value) = 0;
    virtual void RemoveExtraMacro(std::string_view name) = 0;

    // The other's values for the macros that both declare, and all of its overrides and extras.
    virtual void CopyFrom(const IShaderMacro &other) = 0;
    // Declares what only the other declares.
    virtual void MergeDeclared(const IShaderMacro &other) = 0;
    // In the order of declaration; null behind the last.
    virtual const char *NameAt(int32_t index) const = 0;

    // "(A, 1),(B, TRUE)," and its hash; empty and 0 for a new set. Made when asked for after a change. Equal
    // texts are one object, which lives as long as the process.
    virtual const std::string &GetText() const = 0;
    virtual uint32_t GetKey() const = 0;

protected:
    ~IShaderMacro() = default;
};

} // namespace kivo::render
