#pragma once

#include "engine/common/memory/Held.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::render {

class IShaderMacro;

using ShaderMacroPtr = common::Held<IShaderMacro>;

// Who has chosen a macro's value. The macro definitions limit the values that the game's files and scripts can choose,
// but not those that the engine chooses.
enum class MacroSource { Engine, Game };

// The macros with which an effect is compiled. Values are texts: integers, or the names of numbers in
// common\shader\macro_const.xml ("TRUE", "FOG_TYPE_HEIGHT"). Not thread-safe. The names and values that it returns are
// valid as long as the process runs.
class IShaderMacro {
public:
    virtual void Release() = 0;
    // The copy has no extra macros.
    virtual ShaderMacroPtr Clone() const = 0;

    // These three return false if the macro definitions do not allow a value that the game has chosen. Only AddMacro
    // can declare a name, and it returns false if the name is already declared.
    virtual bool AddMacro(std::string_view name, std::string_view value, MacroSource source = MacroSource::Engine) = 0;
    virtual bool SetMacro(std::string_view name, std::string_view value, MacroSource source = MacroSource::Engine) = 0;
    // Replaces the declared value until the override is removed.
    virtual bool OverrideMacro(std::string_view name, std::string_view value,
                               MacroSource source = MacroSource::Engine) = 0;
    virtual void RemoveOverride(std::string_view name) = 0;
    // Returns the override, or else the declared value, or else null.
    virtual const char *GetMacro(std::string_view name) const = 0;

    // Extra macros are a part of text and key, and so select another variant. But shaders do not see them.
    virtual bool SetExtraMacro(std::string_view name, std::string_view value) = 0;
    virtual void RemoveExtraMacro(std::string_view name) = 0;

    // Copies the values of the macros that both sets declare, and all overrides and extra macros.
    virtual void CopyFrom(const IShaderMacro &other) = 0;
    // Declares the macros that only `other` declares.
    virtual void MergeDeclared(const IShaderMacro &other) = 0;
    // Names in the order of their declaration. Null past the end.
    virtual const char *NameAt(int32_t index) const = 0;

    // The macros as text, "(A, 1),(B, TRUE),", and its hash. A new set has an empty text and 0. Both are updated on
    // demand after a change. Equal texts are the same object, which exists as long as the process runs.
    virtual const std::string &GetText() const = 0;
    virtual uint32_t GetKey() const = 0;

protected:
    ~IShaderMacro() = default;
};

} // namespace kivo::render
