#pragma once

#include "engine/common/memory/Held.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::render {

class IParamTable;
class IShaderMacro;

// The space of the positions in a simple technique.
enum class SimplePosition : int32_t {
    World,
    Screen,         // pixels of the window
    ScreenFlippedV, // as Screen, but v points up
    WorldInFog,     // as World, but with the scene's fog
};

// The color of the pixels in a simple technique. "Constant" is the draw's color, and "Vertex" that of the vertices.
enum class SimpleColor : int32_t {
    Constant,
    Vertex,
    Texture,
    ConstantTexture,
    VertexTexture,
    VertexTextureGrey,
    VertexConstantAlpha, // the vertex color, its alpha times the constant's
    ConstantVertexAlpha, // the constant color, its alpha times the vertex alpha
    TextureOverVertex,   // the texture over the vertex color, blended by the texture's alpha
    TextureBlend,        // blends from stage 0 to stage 1, by the alpha of the constant color
};
// The same, but the texture's alpha is in a separate texture.
constexpr SimpleColor WithSeparateAlpha(SimpleColor color) { return SimpleColor(int32_t(color) + 10); }

// One entry of an effect's annotation "SasSuportedMacros": "Fog FOG_TYPE Enum FOG_TYPE_LINEAR;".
struct SupportedMacro {
    std::string label; // "UnSupported": the engine sets the macro, and no material saves it
    std::string name;
    std::string control;
    std::string defaultValue;
};

// A technique of an effect, compiled for one set of macros. Shared by all who request this combination. After loading,
// only its display name can change. Any thread may add and release references.
class ITechnique {
public:
    // The only kind that exists.
    static constexpr int32_t kEffectKind = 1;

    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual int32_t GetKind() const = 0;
    virtual bool IsEffectTechnique() const = 0;
    // True if it replaces a technique that could not be loaded.
    virtual bool IsNull() const = 0;
    virtual bool IsSupported() const = 0;

    // "file::technique", by which this technique can be found again.
    virtual const std::string &GetKeyText() const = 0;
    // The full name with which it was requested, before the shader level selected another one, and the hash of that
    // name.
    virtual const std::string &GetRequestedName() const = 0;
    virtual uint32_t GetKeyHash() const = 0;
    // A name for reports. The default is the key text. Main thread.
    virtual const char *GetName() const = 0;
    virtual void SetName(const char *name) = 0;
    virtual const char *GetEffectPath() const = 0;
    virtual const char *GetDescription() const = 0;
    // A number that increases with each new technique, and its lowest byte, by which draws with the same technique are
    // sorted together.
    virtual int32_t GetSerial() const = 0;
    virtual uint8_t GetSortByte() const = 0;

    // The macros that the effect supports, with the values for which it was compiled. To change them, clone the set.
    virtual const IShaderMacro *GetMacroSet() const = 0;
    // Key and text of the macro set with which it was requested. 0 and empty if there was none.
    virtual uint32_t GetMacroKey() const = 0;
    virtual const std::string &GetMacroText() const = 0;
    virtual const char *GetSupportedMacroText() const = 0;
    // Null if there is no such entry.
    virtual const SupportedMacro *GetSupportedMacro(uint32_t index) const = 0;
    virtual const SupportedMacro *FindSupportedMacro(std::string_view name) const = 0;
    // A value of the effect's annotation "SasEffectAttr" ("INSTANCE_SUPPORTED=TRUE;"), or null.
    virtual const char *GetAttribute(std::string_view key) const = 0;

    // If the technique or the parameter has no such annotation, these return false and do not change `out`.
    virtual bool GetAnnotationInt(std::string_view name, int32_t &out) const = 0;
    virtual bool GetAnnotationBool(std::string_view name, bool &out) const = 0;
    virtual bool GetParamAnnotationInt(std::string_view param, std::string_view name, int32_t &out) const = 0;

    // The parameters that materials set, with the effect's defaults. Never null. To change them, clone the table.
    virtual const IParamTable *GetParamTable() const = 0;
    // Position of a sampler stage's texture in this table. -1 if the texture comes from the draw or from the engine.
    virtual int32_t GetSamplerParam(uint32_t stage) const = 0;
    // Whether the first pass switches it on. If not, the material's transparent mode decides.
    virtual bool IsAlphaBlendEnabled() const = 0;
    virtual bool IsDepthWriteEnabled() const = 0;

protected:
    ~ITechnique() = default;
};

// Keeps a reference.
using TechniquePtr = common::Held<ITechnique>;

inline TechniquePtr Hold(ITechnique *technique) { return common::Hold(technique); }

} // namespace kivo::render
