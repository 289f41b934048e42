#pragma once

#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ITechnique.h"

#include <array>
#include <optional>

namespace kivo::render {

class RenderContext;
class RenderGeometry;
struct DrawItem;
struct DrawTransform;

// One technique for a pass that draws all kinds of geometries, such as shadows, outlines or depth. It is compiled at
// first use for each combination of GPU_SKIN_ENABLE, ALPHA_TEST_ENABLE, SEPARATE_ALPHA_TEX and INSTANCE_TYPE that the
// effect supports. Must be destroyed before the renderer ends. Main thread only.
class EffectVariants {
public:
    // Does not contain a material, because that would choose its technique by its own texture instead of the
    // geometry's.
    struct Variant {
        TechniquePtr technique;
        ParamTablePtr values;                     // for its next draw
        ParamTablePtr given;                      // copy of the table that they were last copied from
        std::optional<uint32_t> lastPendingFrame; // last frame in which its shaders were not ready
    };

    // Sets the effect and drops all variants. Returns the macros for new variants, which the caller may change. If the
    // effect cannot be loaded, the technique is a null technique, as usual.
    IShaderMacro &Load(std::string_view effectPath, std::string_view techniqueName);
    // The effect's default values. Clone the table to change them. Null before Load.
    const IParamTable *GetParamTable() const { return technique_ ? technique_->GetParamTable() : nullptr; }

    // Null if the variant does not work. Hot path.
    Variant *GetVariant(const RenderGeometry &geometry) { return Find(GetKey(geometry)); }
    // True if the frame should be drawn without this variant, because its shaders are not ready. See
    // RenderMethodEffect::AsyncShaderScope. All passes of a frame over the same geometries get the same result, even if
    // the loader thread finishes in between. Hot path.
    static bool AreShadersPending(Variant &variant);
    // Copies the values to the variant's table. If they are the same as last time, leaves the table as it is, including
    // values that the caller has added since.
    static void Fill(Variant &variant, const IParamTable &values);
    // Fills the variant's table and returns it, so that the caller can add values. Null if the variant does not work.
    IParamTable *Prepare(const RenderGeometry &geometry, const IParamTable &values);
    // Draws with the values in the variant's table and the device's current states. Draws nothing if the variant does
    // not work. Call within a GeometryPass, or call RenderMethodEffect::EndDraw afterwards.
    void Draw(const RenderGeometry &geometry, const DrawTransform &transform);
    // Draws the items that `takes` accepts, with these values and at the positions of all their instances. Leaves out
    // items whose variant is not ready, see AreShadersPending. Call within a GeometryPass.
    void Draw(std::span<const DrawItem> items, const IParamTable &values, bool (*takes)(const RenderContext &));

private:
    enum Switch : uint32_t { Skin = 1, AlphaTest = 2, SeparateAlpha = 4, Instanced = 8, kKeyCount = 16 };

    uint32_t GetKey(const RenderGeometry &geometry) const;
    Variant Compile(uint32_t key);
    Variant *Find(uint32_t key);

    std::string effectPath_, techniqueName_;
    TechniquePtr technique_;
    ShaderMacroPtr macros_;
    bool knowsSeparateAlpha_ = false;
    std::array<std::optional<Variant>, kKeyCount> variants_;
};

} // namespace kivo::render
