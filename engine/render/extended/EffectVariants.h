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

// One technique for a pass that draws all kinds of geometries: shadows, outlines, depth. It is compiled, at first use,
// for each combination of GPU_SKIN_ENABLE, ALPHA_TEST_ENABLE, SEPARATE_ALPHA_TEX and INSTANCE_TYPE, as far as the
// effect supports them. To be destroyed before the renderer ends. Main thread.
class EffectVariants {
public:
    // No material: that would choose its technique by its own texture, not by the geometry's.
    struct Variant {
        TechniquePtr technique;
        ParamTablePtr values;              // that its next draw takes
        ParamTablePtr given;               // a copy of the table that they were last taken from
        std::optional<uint32_t> awaitedIn; // the last frame that has done without its shaders
    };

    // Forgets the variants so far. Those to come get the macros that it answers, which the caller may change. What
    // can't be loaded is a null technique, as ever.
    IShaderMacro &Load(std::string_view effectPath, std::string_view techniqueName);
    // The effect's defaults, of which users change a clone. Null before Load.
    const IParamTable *GetParamTable() const { return technique_ ? technique_->GetParamTable() : nullptr; }

    // Null for one that does not work. Hot.
    Variant *GetVariant(const RenderGeometry &geometry) { return Find(GetKey(geometry)); }
    // Whether the frame had better do without it: see RenderMethodEffect::PatientScope. All sweeps of a frame over the
    // same geometries get one answer, though the loader thread may finish in between. Hot.
    static bool ShallWaitFor(Variant &variant);
    // Values that it has already cost a comparison, so what a caller has added stays until he sets it again.
    static void Fill(Variant &variant, const IParamTable &values);
    // The variant's table with these values in it, for the caller to add to. Null when the variant does not work.
    IParamTable *Prepare(const RenderGeometry &geometry, const IParamTable &values);
    // With what its table holds, and the states that the device has; nothing with a variant that does not work. In a
    // GeometryPass, or before RenderMethodEffect::EndDraw.
    void Draw(const RenderGeometry &geometry, const DrawTransform &transform);
    // The same for those items of a scene that it `takes`, with these values and at all the places of their instances,
    // unless the frame need not wait for their variant. In a GeometryPass.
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
