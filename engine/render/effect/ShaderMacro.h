#pragma once

#include "engine/render/effect/IShaderMacro.h"

#include <vector>

namespace kivo::fx {
class DefineMap;
}

namespace kivo::render {

// The only implementation of IShaderMacro, created by ShaderMacroMgr.
class ShaderMacro final : public IShaderMacro {
public:
    // The text if there are no macros, or no set.
    static const std::string kNoText;

    void Release() override { delete this; }
    ShaderMacroPtr Clone() const override;
    bool AddMacro(std::string_view name, std::string_view value, MacroSource source) override;
    bool SetMacro(std::string_view name, std::string_view value, MacroSource source) override;
    bool OverrideMacro(std::string_view name, std::string_view value, MacroSource source) override;
    void RemoveOverride(std::string_view name) override { Remove(overrides_, name); }
    const char *GetMacro(std::string_view name) const override;
    bool SetExtraMacro(std::string_view name, std::string_view value) override;
    void RemoveExtraMacro(std::string_view name) override { Remove(extras_, name); }
    void CopyFrom(const IShaderMacro &other) override;
    void MergeDeclared(const IShaderMacro &other) override;
    const char *NameAt(int32_t index) const override;
    const std::string &GetText() const override;
    uint32_t GetKey() const override;

    // Copies the values with which `other` compiles an effect, for the macros that both declare, and its extra macros.
    // Overrides of `other` become normal values.
    void TakeValuesFrom(const ShaderMacro &other);

    // Defines each declared macro, and then each override, as a number.
    void ApplyToDefines(fx::DefineMap &defines) const;

private:
    // Equal texts have the same address, because both are from a pool.
    struct MacroEntry {
        const std::string *name;
        const std::string *value;
    };
    using Entries = std::vector<MacroEntry>;

    void Put(Entries &entries, MacroEntry entry);
    void Remove(Entries &entries, std::string_view name);
    void Rebuild() const;

    Entries declared_;
    Entries overrides_;
    Entries extras_;
    mutable bool dirty_ = false;
    mutable uint32_t key_ = 0;
    mutable const std::string *text_ = &kNoText;
};

} // namespace kivo::render
