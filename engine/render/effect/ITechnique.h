#pragma once

#include "engine/common/memory/Held.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::render {

class IParamTable;
class IShaderMacro;

// Where the positions of a simple technique lie.
enum class SimplePosition : int32_t {
    World,
    Screen,         // pixels of the window
    ScreenFlippedV, // and v runs upwards
    WorldInFog,     // as World, but the scene's fog hides it
};

// What the pixels of a simple technique are. "Constant" is the draw's colour, "Vertex" that of the vertices.
enum class SimpleColor : int32_t {
    Constant,
    Vertex,
    Texture,
    ConstantTexture,
    VertexTexture,
    VertexTextureGrey,
    VertexConstantAlpha, // the vertex colour, its alpha times the constant's
    ConstantVertexAlpha, // the other way round
    TextureOverVertex,   // the texture is laid over the vertex colour by its alpha
    TextureBlend,        // from stage 0 to stage 1, as far as the constant's alpha says
};
// The same, with the texture's alpha from a picture of its own.
constexpr SimpleColor WithSeparateAlpha(SimpleColor color) { return SimpleColor(int32_t(color) + 10); }

// One entry of an effect's annotation "SasSuportedMacros": "Fog FOG_TYPE Enum FOG_TYPE_LINEAR;".
struct SupportedMacro {
    std::string label; // "UnSupported": the engine sets the macro, and no material saves it
    std::string name;
    std::string control;
    std::string defaultValue;
};

// One technique of one effect, compiled for one set of macros and shared by all who ask for the three. Nothing in it
// changes after its load but the display name. Any thread may take and drop references.
class ITechnique {
public:
    // The only kind that there is.
    static constexpr int32_t kEffectKind = 1;

    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual int32_t GetKind() const = 0;
    virtual bool IsEffectTechnique() const = 0;
    // It stands in for one that could not be loaded.
    virtual bool IsNull() const = 0;
    virtual bool IsSupported() const = 0;

    // "file::technique": what finds this technique again.
    virtual const std::string &GetKeyText() const = 0;
    // The full name that was asked for when it was loaded, before the shader level chose another, and its hash.
    virtual const std::string &GetRequestedName() const = 0;
    virtual uint32_t GetKeyHash() const = 0;
    // For reports; the key text until somebody sets one. Main thread.
    virtual const char *GetName() const = 0;
    virtual void SetName(const char *name) = 0;
    virtual const char *GetEffectPath() const = 0;
    virtual const char *GetDescription() const = 0;
    // Counts up with every technique that is made, and a byte of it that makes draws of one technique sort together.
    virtual int32_t GetSerial() const = 0;
    virtual uint8_t GetSortByte() const = 0;

    // The macros that the effect supports, with the values that it was compiled for. Users change a clone.
    virtual const IShaderMacro *GetMacroSet() const = 0;
    // Key and text of the set that it was asked for with; 0 and empty without one.
    virtual uint32_t GetMacroKey() const = 0;
    virtual const std::string &GetMacroText() const = 0;
    virtual const char *GetSupportedMacroText() const = 0;
    // Null when there is no such entry.
    virtual const SupportedMacro *GetSupportedMacro(uint32_t index) const = 0;
    virtual const SupportedMacro *FindSupportedMacro(std::string_view name) const = 0;
    // A value of the effect's annotation "SasEffectAttr" ("INSTANCE_SUPPORTED=TRUE;"), or null.
    virtual const char *GetAttribute(std::string_view key) const = 0;

    // False, with `out` unwritten, when the technique, or that parameter, has no such number.
    virtual bool GetAnnotationInt(std::string_view name, int32_t &out) const = 0;
    virtual bool GetAnnotationBool(std::string_view name, bool &out) const = 0;
    virtual bool GetParamAnnotationInt(std::string_view param, std::string_view name, int32_t &out) const = 0;

    // The parameters that materials set, with the effect's defaults. Never null. Users change a clone.
    virtual const IParamTable *GetParamTable() const = 0;
    // Position in that table of the texture that feeds a sampler stage; -1 when the draw or the engine feeds it.
    virtual int32_t GetSamplerParam(uint32_t stage) const = 0;
    // The first pass switches it on. Otherwise the material's transparent mode decides.
    virtual bool IsAlphaBlendEnabled() const = 0;
    virtual bool IsDepthWriteEnabled() const = 0;

protected:
    ~ITechnique() = default;
};

// A reference.
using TechniquePtr = common::Held<ITechnique>;

inline TechniquePtr Hold(ITechnique *technique) { return common::Hold(technique); }

} // namespace kivo::render
