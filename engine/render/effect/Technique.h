#pragma once

#include "engine/loading/SharedObject.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ITechnique.h"

#include <vector>

namespace kivo::fx {
class Annotation;
}

namespace kivo::render {

// The name of a technique, and what its effect says about it. EffectTechnique adds the drawing. Created and destroyed
// by TechniqueMgr.
class Technique : public ITechnique, public SharedObject {
public:
    // The request for which a technique is created.
    struct Identity {
        std::string keyText;
        std::string requestedName;
        const IShaderMacro *macros = nullptr; // not owned, only used while loading
    };

    void AddRef() final { SharedObject::AddRef(); }
    void Release() final;

    int32_t GetKind() const final { return kEffectKind; }
    bool IsNull() const final { return isNull_; }
    // Effects have no other requirement for the device than that they compile.
    bool IsSupported() const final { return true; }
    const std::string &GetKeyText() const final { return keyText_; }
    const std::string &GetRequestedName() const final { return requestedName_; }
    uint32_t GetKeyHash() const final;
    const char *GetName() const final { return displayName_.c_str(); }
    void SetName(const char *name) final;
    const char *GetEffectPath() const final { return effectPath_.c_str(); }
    const char *GetDescription() const final { return description_.c_str(); }
    int32_t GetSerial() const final { return serial_; }
    // Different for any 256 techniques in a row.
    uint8_t GetSortByte() const final { return uint8_t(serial_); }
    const IShaderMacro *GetMacroSet() const final { return macroSet_.get(); }
    uint32_t GetMacroKey() const final { return macroKey_; }
    const std::string &GetMacroText() const final { return macroText_; }
    const char *GetSupportedMacroText() const final { return supportedMacroText_.c_str(); }
    const SupportedMacro *GetSupportedMacro(uint32_t index) const final;
    const SupportedMacro *FindSupportedMacro(std::string_view name) const final;
    const char *GetAttribute(std::string_view key) const final;

protected:
    explicit Technique(const Identity &identity);
    ~Technique() override;

    // Reads the annotations of the parameter "GlobalParameter" and of the technique. All arguments may be null.
    void Describe(const fx::Annotation *global, const fx::Annotation *own, const IShaderMacro *macros);

    bool isNull_ = false;

private:
    void ReadAttributes(std::string_view text);

    const int32_t serial_;
    const uint32_t macroKey_;
    const std::string &macroText_;
    const std::string keyText_;
    const std::string requestedName_;
    const std::string effectPath_;
    std::string displayName_;
    std::string description_;
    std::string supportedMacroText_;
    std::vector<SupportedMacro> supportedMacros_;
    std::vector<std::pair<std::string, std::string>> attributes_;
    const ShaderMacroPtr macroSet_;
};

// Parses records of four words, which end with ';'. Returns false at the first invalid record; `records` contains those
// before it.
bool ParseSupportedMacros(std::string_view text, std::vector<SupportedMacro> &records);

} // namespace kivo::render
