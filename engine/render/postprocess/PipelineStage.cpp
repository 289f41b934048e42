/*
 * Runs one post-processing effect as a list of draw commands, from its XML description to the
 * draws of a frame. Init or one of the built-in setups fills commands_, Load turns file and
 * technique names into materials and geometries, and two switches plus two overrides decide
 * whether the stage is ready. For a run, CanRun waits for the shaders, BindStageTargets turns
 * target names into pointers and textures, and RunCommands draws in list order. The bindings are
 * kept in commands_, so binding has to come before drawing. A stage from InitEsmBlur binds its
 * targets during setup and needs only RunCommands.
 */
#include "engine/render/postprocess/PipelineStage.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/framework/Text.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/Renderer.h"
#include "engine/render/effect/EffectTechnique.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/render/pipeline/EngineParams.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/target/RenderTargetMgr.h"
#include "engine/utils/xml/XmlFields.h"

namespace kivo::render {

using Kind = PipelineCommandKind;

namespace {

// Reserved names that are compared as whole strings. The first two stand for whatever
// BindStageTargets is given for a run. The third is recognized only among the textures: as the
// target of a command it is looked up like an ordinary pipeline target.
constexpr std::string_view kInput = "[StageInput]", kOutput = "[StageOutput]", kSceneDepth = "[SceneDepthTexture]";
constexpr std::pair<std::string_view, Kind> kKinds[] = {
    {"DrawQuad", Kind::DrawQuad}, {"DrawQuadVP", Kind::DrawQuadVP}, {"DrawGeometry", Kind::DrawGeometry}};
// Indexed by texture slot: SetTexture writes the width and height of the texture in slot N to the
// shader parameter at index N. The list must grow together with kTextureSlots.
constexpr const char *kTexSizeNames[StageGeometry::kTextureSlots] = {"TexSize0", "TexSize1", "TexSize2", "TexSize3",
                                                                     "TexSize4", "TexSize5", "TexSize6", "TexSize7"};
constexpr int kDetailLevel = -10; // log level

// Null for a missing technique and for one that cannot draw, so callers test only the material.
MaterialPtr MakeMaterial(const TechniquePtr &technique) {
    const bool works = technique && static_cast<EffectTechnique &>(*technique).CanDrawAsync();
    return works ? Renderer::Instance().CreateMaterialFromTechnique(*technique) : nullptr;
}

TextureSize GetWindowSize() { return {g_renderSwitches.viewport.width, g_renderSwitches.viewport.height}; }

// Center and half size of the view, in the window's clip space.
std::array<float, 4> GetViewArea() {
    const Viewport &window = g_renderSwitches.viewport;
    // Without a clip on the back buffer the view is the whole window, which gives center 0, 0 and
    // half size 1, 1 if the window's viewport starts at 0, 0.
    const Viewport view = RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer)->GetClip().value_or(window);
    const auto width = float(window.width), height = float(window.height);
    // Y is negated because pixels count downwards and clip space upwards. A 400x300 view at the
    // top left of an 800x600 window gives center (400 / 800 - 1, 1 - 300 / 600) = (-0.5, 0.5) and
    // half size (0.5, 0.5).
    return {float(2 * view.x + view.width) / width - 1, 1 - float(2 * view.y + view.height) / height,
            float(view.width) / width, float(view.height) / height};
}

// Returns where the corners of the picture are, in the units of the command's shader: clip space or pixels. These are
// pixels of the window, or of the current viewport if the shader has ViewportTrans.
math3d::Rect GetCorners(const PipelineCommandDesc &command) {
    if (command.kind == Kind::DrawQuadVP) return kClipSpace;
    // The command must have a material here. DrawQuadVP has already returned, because its corners
    // do not depend on the shader.
    const auto &technique = static_cast<const EffectTechnique &>(*command.material->GetTechnique());
    const Viewport area =
        technique.GetSlot(ShaderSemantic::ViewportTrans) ? GetLogicalViewport() : g_renderSwitches.viewport;
    return {float(area.x), float(area.y), float(area.x + area.width), float(area.y + area.height)};
}

// Dynamic resolution fills only the first part of a texture. Computes that part along one axis.
struct FilledPart {
    FilledPart(int32_t window, int32_t target, int32_t texture, float scale) {
        const int32_t filled = ScaleLength(window, scale);
        // Both fractions stay 1 when nothing is scaled down. A command without textures has size 0
        // here and also stops, which avoids the division by zero below.
        if (filled >= window || !texture) return;
        shown = float(filled) / float(window);
        lastTexel = (float(ScaleLength(texture, scale)) - 0.5f) / float(texture);
        // When scaling up, end half a pixel earlier. Otherwise the last pixel would mix in colors from outside the
        // filled part.
        if (target > filled) shown = (float(filled) - 0.5f) / float(window) / (1 - 0.5f / float(target));
    }

    // Fraction of the texture that is stretched over the whole quad.
    float shown = 1;
    float lastTexel = 1; // center of the last filled texel
};

} // namespace

// --- Commands

void PipelineStage::Init(const utils::XmlDoc &element) {
    id_ = xml::String(element, "id");
    // Without the attribute inputFormat_ stays as it is, which means any format. With an empty
    // text ParseTargetFormat returns the usual color format instead, so the two cases differ.
    if (element->HasAttribute({}, "input_format")) {
        inputFormat_ = ParseTargetFormat(xml::String(element, "input_format"));
        if (!inputFormat_) element->Reject({}, "input_format");
    }
    // Lives outside the loop, so that the number also carries over from one command to the next.
    uint32_t slot = 0;
    xml::ForEachChild(element, {}, [&](const utils::XmlDoc &child) {
        const std::string name = xml::Name(child);
        if (name == "Parameters") ReadParameters(child);
        if (name == "Command") ReadCommand(child, slot);
    });
}

// A command without a kind, or a texture without a slot, uses the last one that was read.
void PipelineStage::ReadCommand(const utils::XmlDoc &element, uint32_t &slot) {
    PipelineCommandDesc command;
    // The very first command falls back to DrawQuad. An unknown kind is rejected below, and the
    // command then keeps the kind set here.
    if (!commands_.empty()) command.kind = commands_.back().kind;
    if (const std::string name = xml::String(element, "command"); !name.empty()) {
        const auto known = std::ranges::find(kKinds, name, [](const auto &row) { return row.first; });
        known != std::end(kKinds) ? void(command.kind = known->second) : element->Reject({}, "command");
    }
    command.targetName = xml::String(element, "target");
    // Only "false" in exactly this spelling prevents the clear.
    if (const std::string clears = xml::String(element, "rt_need_clear", "true"); clears == "false")
        command.rtNeedClear = false;
    else if (!sys::EqualsNoCase(clears, "true"))
        element->Reject({}, "rt_need_clear");
    command.materialFile = xml::String(element, "material");
    command.technique = xml::String(element, "technique");

    xml::ForEachChild(element, "Textures", [&](const utils::XmlDoc &texture) {
        // The number is stored before the range check, so after a rejected one the next texture
        // without a sampler is rejected too.
        slot = xml::UInt(texture, "sampler", slot);
        const std::string source = xml::String(texture, "source");
        if (slot < command.textureNames.size())
            command.textureNames[slot] = source;
        else
            texture->Reject({}, "sampler");
    });
    commands_.push_back(std::move(command));
}

bool PipelineStage::Load() {
    // The result is kept whether it was good or bad, so a stage that failed to load is not tried
    // again.
    if (loaded_) return *loaded_;
    if (!(loaded_ = LoadMaterials()).value()) {
        // Being unsupported is not a load failure: Load still returns true then, but no geometries
        // are made, and CanSwitch refuses because supported_ is false.
        common::LogWarning("Pipeline PostProcess [%s] unserialize failed", id_.c_str());
    } else if (CheckSupport(&EffectTechnique::CanDrawAsync)) {
        CreateGeometries();
        common::LogPrint(kDetailLevel, "Pipeline PostProcess [%s] inited", id_.c_str());
    }
    return *loaded_;
}

bool PipelineStage::LoadMaterials() {
    Renderer &renderer = Renderer::Instance();
    for (PipelineCommandDesc &command : commands_) {
        // The material file takes precedence, and the technique is used only if there is no file
        // or it gave no material. If the file fails and no technique is named, the loop goes on
        // with a null material, and CheckSupport later marks the stage as unsupported.
        if (!command.materialFile.empty()) command.material = renderer.LoadMaterial(command.materialFile.c_str());
        if (command.material || command.technique.empty()) continue;
        command.material = MakeMaterial(renderer.CreateTechniqueByName(command.technique));
        if (!command.material) return false;
    }
    return true;
}

void PipelineStage::InvalidateEffects() const {
    for (const PipelineCommandDesc &command : commands_) {
        const ITechnique *loaded = command.material ? command.material->GetTechnique() : nullptr;
        // A loaded technique's own key is preferred, because a material from a file may leave
        // command.technique empty. The effect is the part before "::", so "a.fx::T" invalidates
        // "a.fx"; a name without "::" is used whole.
        const std::string &name = loaded ? loaded->GetKeyText() : command.technique;
        if (!name.empty()) TechniqueMgr::Instance().InvalidateEffect(name.substr(0, name.find("::")));
    }
}

// Load passes CanDrawAsync for a first guess that does not wait for shaders, and IsSupported later
// passes CanDraw for the final answer. A command without a material makes the stage unsupported.
// An empty list counts as supported, but BindStageTargets refuses to run it.
bool PipelineStage::CheckSupport(auto canDraw) {
    supported_ = std::ranges::all_of(commands_, [&](const PipelineCommandDesc &command) {
        auto *technique = command.material ? static_cast<EffectTechnique *>(command.material->GetTechnique()) : nullptr;
        return technique && (technique->*canDraw)() && technique->IsSupported();
    });
    if (!supported_) common::LogWarning("Pipeline PostProcess [%s] is not supported", id_.c_str());
    return supported_;
}

bool PipelineStage::IsSupported() {
    // The final check runs once and can only turn a true guess into false. A stage that is already
    // unsupported is not tested again.
    if (supported_ && !std::exchange(isTested_, true)) CheckSupport(&EffectTechnique::CanDraw);
    return supported_;
}

// Asks all techniques, so that the loader thread gets all of them at once. A technique that has waited too long is
// compiled here. That happens to one technique per frame, and the stage still has to wait for the others.
bool PipelineStage::CanRun() {
    // count_if is used because any_of would stop at the first pending technique and leave the rest
    // unrequested. IsSupported comes last, so its check with compiled shaders starts only when
    // nothing is pending.
    return !std::ranges::count_if(commands_, [](const PipelineCommandDesc &command) {
        // A command without a material has nothing to wait for; IsSupported deals with it.
        if (!command.material) return false;
        auto &technique = static_cast<EffectTechnique &>(*command.material->GetTechnique());
        if (RenderMethodEffect::Instance().AreShadersPending(technique)) return true;
        if (!technique.IsCompiled()) technique.CanDraw();
        return false;
    }) && IsSupported();
}

// The vertex format must match GetCorners: clip space positions for DrawQuadVP, pixel positions
// for DrawQuad. For DrawGeometry the derived class decides, and if it returns null, RunCommands
// skips the command.
void PipelineStage::CreateGeometries() {
    for (PipelineCommandDesc &command : commands_)
        command.geometry =
            command.kind == Kind::DrawGeometry
                ? CreateGeometry()
                : StageGeometry::MakeQuads(command.kind == Kind::DrawQuadVP ? MaskPosition : MaskPositionT, 1);
}

bool PipelineStage::InitAsCopy() {
    // The kind stays at its default DrawQuad, which fits the screen positions of the simple
    // technique. No clear is needed, because the quad covers the whole target.
    commands_.push_back({
        .targetName = std::string(kOutput),
        .textureNames = {std::string(kInput)},
        .material = MakeMaterial(Renderer::Instance().GetSimpleTechnique(SimplePosition::Screen, SimpleColor::Texture)),
        .rtNeedClear = false,
    });
    CreateGeometries();
    return supported_ = commands_[0].material && commands_[0].geometry;
}

bool PipelineStage::InitAsDepthCopy() {
    commands_.push_back({
        .kind = Kind::DrawQuadVP,
        .targetName = std::string(kOutput),
        .textureNames = {std::string(kSceneDepth)},
        .material =
            MakeMaterial(Renderer::Instance().CreateTechniqueByFile("common\\pipeline\\scene_depth.fx", "TShader")),
        .rtNeedClear = false,
    });
    CreateGeometries();
    supported_ = commands_[0].material && commands_[0].geometry;
    // Changes the geometry, so it has to follow CreateGeometries and the null check.
    if (supported_) commands_[0].geometry->DrawOnlyDepth();
    return supported_;
}

bool PipelineStage::InitEsmBlur(RenderTarget &target0, RenderTarget &target1, ITexture &texture0, ITexture &texture1) {
    // Makes DrawParts use a scale of 1, because these targets do not follow dynamic resolution.
    inPipeline_ = false;
    const auto add = [&](const char *name, const char *technique, ITexture &from, RenderTarget &to) {
        commands_.push_back({
            .kind = Kind::DrawQuadVP,
            .targetName = name,
            .material = MakeMaterial(
                Renderer::Instance().CreateTechniqueByFile("common\\pipeline\\smooth_shadow.fx", technique)),
            .rtNeedClear = false,
            .target = &to,
        });
        if (!commands_.back().material) return false;
        commands_.back().geometry = StageGeometry::MakeQuads(MaskPosition, 1);
        // Has to come after the material and the geometry: SetTexture returns early without a
        // geometry and writes the texture's size to the material's parameters.
        SetTexture(commands_.back(), 0, &from);
        return true;
    };
    // If the first pass cannot be created, the second is not added. The order matters, since the
    // commands run as listed: horizontal into target 1, then vertical into target 0.
    supported_ = add("esm rt0", "HorBlur", texture0, target1) && add("esm rt1", "VerBlur", texture1, target0);
    return IsSupported();
}

IMaterial *PipelineStage::GetMaterial(int32_t command) const {
    // A negative index turns into a huge unsigned number, so a single comparison rejects both
    // ends.
    return size_t(command) < commands_.size() ? commands_[size_t(command)].material.get() : nullptr;
}

bool PipelineStage::Reads(std::string_view targetName) const {
    // Unused texture slots hold empty names, so an empty name would match nearly any command.
    return !targetName.empty() && std::ranges::any_of(commands_, [&](const PipelineCommandDesc &command) {
        return std::ranges::count(command.textureNames, targetName);
    });
}

bool PipelineStage::BeginsWith(const PipelineStage &other) const {
    const auto writes = [](std::span<const PipelineCommandDesc> commands, const std::string &name) {
        return std::ranges::count(commands, name, &PipelineCommandDesc::targetName) > 0;
    };
    // Only commands before the reading one count as own writes. If `other` writes "A", the result
    // is true when command 0 reads "A" and command 1 writes it, and false when command 0 writes
    // "A" and command 1 reads it.
    for (size_t index = 0; index < commands_.size(); ++index)
        for (const std::string &name : commands_[index].textureNames)
            if (!name.empty() && name != kInput && name != kOutput && writes(other.commands_, name) &&
                !writes(std::span(commands_).first(index), name))
                return true;
    return false;
}

bool PipelineStage::WritesOutput() const {
    return std::ranges::count(commands_, kOutput, &PipelineCommandDesc::targetName);
}

bool PipelineStage::ReadsOutput() const { return Reads(kOutput); }

void PipelineStage::SetParam(int32_t command, const char *name, std::span<const float> values) {
    if (const IMaterial *material = GetMaterial(command); material && !values.empty())
        material->GetParamTable()->SetFloats(name, values.data(), uint32_t(values.size()));
}

// --- On and off

bool PipelineStage::SetActive(bool active, int32_t index) {
    // CanSwitch comes first, so switching on loads the stage even if the index is then refused.
    // The cast also rejects negative indices.
    if (!CanSwitch(active) || size_t(index) >= switches_.size()) return false;
    switches_[size_t(index)] = active;
    if (index == 1) byScene_.reset();
    OnSwitched();
    return true;
}

void PipelineStage::Override(StageOverride by, std::optional<bool> on) {
    std::optional<bool> &said = by == StageOverride::Effects ? byEffects_ : byScene_;
    // Repeating the current state does nothing, so the scene's parameter values are not reset by
    // it. Ending an override counts as switching off here and therefore never loads the stage.
    if (said == on || !CanSwitch(on.value_or(false))) return;
    said = on;
    // OnSwitched leaves the defaults out while the scene's override is on, so they are set here,
    // once, and even if the stage is not ready yet.
    if (by == StageOverride::Scene && on == true) SetDefaults();
    OnSwitched();
}

void PipelineStage::OnSwitched() {
    if (!IsReady()) return;
    // An empty override also differs from true, so the defaults are set in that case as well. The
    // offsets follow, and they win if both write the same parameter.
    if (byScene_ != true) SetDefaults();
    FitToWindow();
}

void PipelineStage::SetOn(bool on) {
    // Repeated calls with the same value end here, which keeps Activate and Deactivate paired.
    if (std::exchange(isOn_, on) == on) return;
    if (on) return Activate();
    Deactivate();
    ReleaseStageTargets();
}

// Sets the offsets only if the window's size has changed, so that a script can change them.
void PipelineStage::Prepare() {
    // Allows one new message about a missing target after each change of the pipeline.
    missingReported_ = false;
    if (window_ != GetWindowSize()) FitToWindow();
}

void PipelineStage::FitToWindow() {
    window_ = GetWindowSize();
    SetOffsets(float(window_.width), float(window_.height));
}

void PipelineStage::ReleaseStageTargets() {
    for (PipelineCommandDesc &command : commands_) {
        command.target = nullptr;
        for (uint32_t slot = 0; slot < StageGeometry::kTextureSlots; ++slot) SetTexture(command, slot, nullptr);
    }
}

// --- Running. Targets are looked up for each run, because they may come and go in between

bool PipelineStage::AreTargetsReady() {
    const auto find = [&](const std::string &name) {
        const PipelineTargetDesc *found = PostProcessPipeline::Instance().FindTarget(name);
        // One message per stage, not per target: the flag stays set until the next Prepare,
        // because this check is repeated for each run.
        if (!found && !std::exchange(missingReported_, true)) {
            if (name.empty())
                common::LogError("A command of the stage %s has no target", id_.c_str());
            else
                common::LogError("PipelineTarget %s not found: the stage %s waits for it", name.c_str(), id_.c_str());
        }
        return found;
    };
    for (const PipelineCommandDesc &command : commands_) {
        // A target to write only has to be in the list, while one to read must also have its
        // render target, checked below.
        if (command.targetName != kInput && command.targetName != kOutput && !find(command.targetName)) return false;
        for (const std::string &name : command.textureNames) {
            if (name.empty() || name == kInput || name == kOutput || name == kSceneDepth) continue;
            const PipelineTargetDesc *source = find(name);
            if (!source || !source->target) return false;
            if (source->container && source->container->IsEmpty() && NeedsContents(*source)) return false;
        }
    }
    return true;
}

bool PipelineStage::BindStageTargets(const PipelineTargetDesc &input, const PipelineTargetDesc *output) {
    // The checks finish before anything is changed, so a refused run leaves the old bindings in
    // place.
    if (commands_.empty() || !AreTargetsReady()) return false;
    PostProcessPipeline &pipeline = PostProcessPipeline::Instance();
    const auto find = [&](const std::string &name) {
        return name == kInput ? &input : name == kOutput ? output : pipeline.FindTarget(name);
    };
    for (PipelineCommandDesc &command : commands_) {
        const PipelineTargetDesc *target = find(command.targetName);
        // The lookup is null only for "[StageOutput]" without an output, because AreTargetsReady
        // has already found the other names.
        command.target = target ? target->target : RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer);
        // Must be reset before the textures are set, since SetTexture only ever replaces it with a
        // smaller one.
        command.smallestTexture = {};
        for (uint32_t slot = 0; slot < command.textureNames.size(); ++slot) {
            const std::string &name = command.textureNames[slot];
            if (name == kSceneDepth)
                SetTexture(command, slot, pipeline.GetSceneDepthTexture());
            else if (const PipelineTargetDesc *source = name.empty() ? nullptr : find(name))
                SetTexture(command, slot, source->GetTexture());
        }
    }
    return true;
}

void PipelineStage::SetTexture(PipelineCommandDesc &command, uint32_t slot, ITexture *texture) {
    if (!command.geometry) return;
    command.geometry->SetTexture(slot, texture);
    if (!texture) return;
    const TextureSize size = texture->GetSize();
    const float numbers[] = {float(size.width), float(size.height)};
    command.material->GetParamTable()->SetFloats(kTexSizeNames[slot], numbers, 2);
    // Width 0 means that no texture was seen yet, and only widths are compared. DrawParts needs
    // the smallest texture because its half texel is the largest: with half of it filled, the last
    // texel's center is at 0.499 for 500 texels and at 0.4995 for 1000, so the smaller limit suits
    // both.
    if (!command.smallestTexture.width || size.width < command.smallestTexture.width) command.smallestTexture = size;
}

void PipelineStage::RunCommands() {
    for (PipelineCommandDesc &command : commands_) {
        if (!command.geometry || !supported_) continue;
        if (command.kind == Kind::DrawGeometry)
            DrawGeometry(command);
        else
            DrawQuad(command);
        if (command.target) command.target->Resolve(); // a script's target may have a texture to copy to
    }
}

bool PipelineStage::BindTarget(const PipelineCommandDesc &command) { return command.target && command.target->Apply(); }

void PipelineStage::DrawQuad(PipelineCommandDesc &command) const {
    // Without a bound target neither the clear nor the draw may happen, as they would hit whatever
    // is bound at the moment.
    if (!BindTarget(command)) return;
    if (command.rtNeedClear) {
        RestoreColorMask();
        command.target->ForceClear();
    }
    DrawParts(command, {&kWholePicture, 1});
}

void PipelineStage::DrawParts(PipelineCommandDesc &command, std::span<const math3d::Rect> parts) const {
    const device::DeviceCaps &caps = device::KivoDevice::Current()->GetCaps();
    // Reads the device's current viewport, so the command's target must already be bound.
    const auto [left, top, right, bottom, nearest, farthest] = D3DDevice::Instance().GetViewport();
    const TextureSize bound{right - left, bottom - top};
    const float scale =
        inPipeline_ && g_renderSwitches.dynamicResolution ? RenderTargetMgr::Instance().GetResolutionScale() : 1;
    const FilledPart across(GetWindowSize().width, bound.width, command.smallestTexture.width, scale);
    const FilledPart down(GetWindowSize().height, bound.height, command.smallestTexture.height, scale);

    QuadMapping mapping{.corners = GetCorners(command),
                        .target = bound,
                        .shown = {across.shown, down.shown},
                        .halfPixel = caps.halfPixelOffset,
                        .bottomFirst = caps.bottomLeftTargets};
    // Uses `shown` as it is now. The mapping is changed only afterwards, to compute the limits for
    // the shader.
    command.geometry->SetQuads(mapping, parts);

    // For shaders that read neighboring pixels: the range of texture coordinates that contains the picture.
    mapping.shown = {across.lastTexel, down.lastTexel};
    const math3d::Vector2 first = mapping.GetTexCoord(0, 0), last = mapping.GetTexCoord(1, 1);
    // With bottomFirst the y coordinates may run the other way, so they are sorted; shaders can
    // rely on minimum before maximum.
    const float area[] = {first.x, std::min(first.y, last.y), last.x, std::max(first.y, last.y)};
    command.material->GetParamTable()->SetVector4("PictureArea", area);
    command.material->GetParamTable()->SetVector4("ViewArea", GetViewArea().data());
    command.geometry->Draw(*command.material);
}

} // namespace kivo::render
