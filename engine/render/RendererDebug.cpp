// The renderer's debug modes and reports.
#include "engine/render/RenderSwitches.h"
#include "engine/render/Renderer.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "engine/render/material/MaterialGroupDataMgr.h"
#include "engine/render/material/MaterialMgr.h"
#include "engine/render/pipeline/StepQueue.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

namespace {

// Debug settings reach the shaders as macros: the setters store a switch, set the global macro and
// refresh the materials, while SetDebugMacros writes the same switches into a single macro set.
// The reports are XML. The resource report is gathered at once, but the step report is requested
// first, written by a later Render and fetched by another call.
constexpr char kModeMacro[] = "KIVO_DEBUG_MODE";
constexpr char kStaticLightMacro[] = "KIVO_DEBUG_DEFERED_STATIC_LIGHT";

// Null if shaders do not support the mode.
const char *FindMacroValue(DebugMode mode) {
    constexpr const char *values[] = {"KIVO_DEBUG_MODE_NONE", "KIVO_DEBUG_MODE_MTL", "KIVO_DEBUG_MODE_LIT",
                                      "KIVO_DEBUG_MODE_BATCH"};
    // The strings must stay in the order of the enum, because the mode is the index: 3 gives
    // KIVO_DEBUG_MODE_BATCH, while 4 is past the end and gives null.
    return size_t(mode) < std::size(values) ? values[size_t(mode)] : nullptr;
}

void WriteResourceReport(const utils::XmlDoc &report) {
    TextureMgr::Instance().WriteReport(report);
    MaterialMgr::Instance().DumpInfo(report);
    MaterialGroupDataMgr::Instance().DumpInfo(report);
    RenderTargetMgr::Instance().WriteReport(report);
    VertexBufferMgr::Instance().WriteReport(report);
}

} // namespace

void Renderer::SetDebugMode(DebugMode mode) {
    g_renderSwitches.debugMode = mode;
    // A mode without a macro value changes the switch but leaves the global macro as it was.
    if (const char *value = FindMacroValue(mode)) MaterialMgr::Instance().SetGlobalMacro(kModeMacro, value);
    MaterialMgr::Instance().RefreshMaterialMacros();
}

DebugMode Renderer::GetDebugMode() const { return g_renderSwitches.debugMode; }

void Renderer::SetDeferredStaticLightDebug(bool on) {
    g_renderSwitches.staticLightDebug = on;
    MaterialMgr::Instance().SetGlobalMacro(kStaticLightMacro, on ? "TRUE" : "FALSE");
    MaterialMgr::Instance().RefreshMaterialMacros();
}

bool Renderer::IsDeferredStaticLightDebug() const { return g_renderSwitches.staticLightDebug; }

bool Renderer::SetDebugMacros(IShaderMacro *macros) {
    if (!macros) return false;
    const DebugMode mode = g_renderSwitches.debugMode;
    // The table has a string for None, but here None counts as no value, so normal mode adds
    // nothing to the set.
    const char *value = mode == DebugMode::None ? nullptr : FindMacroValue(mode);
    if (value && !macros->SetMacro(kModeMacro, value)) macros->AddMacro(kModeMacro, value);

    const bool staticLights = g_renderSwitches.staticLightDebug;
    // FALSE is written too, so that an earlier TRUE in a declared macro is replaced. An undeclared
    // macro exists as an extra one while the debug view is on and is removed when it is off.
    const bool isDeclared = macros->SetMacro(kStaticLightMacro, staticLights ? "TRUE" : "FALSE");
    if (!isDeclared && staticLights) macros->SetExtraMacro(kStaticLightMacro, "TRUE");
    if (!isDeclared && !staticLights) macros->RemoveExtraMacro(kStaticLightMacro);
    return value || staticLights;
}

bool Renderer::OutputDebugStatus(utils::XmlDoc &document, DebugReport kind) {
    switch (kind) {
    case DebugReport::Resources:
        document.CreateRoot("Kivo");
        WriteResourceReport(document.AddChild("Renderer"));
        return true;
    case DebugReport::RenderSteps:
        // This orders a fresh report from the next Render, while the answer is the text stored
        // earlier. Before the first report the caller gets just the root.
        wantsStepReport_ = true;
        return stepReport_.empty() ? document.CreateRoot("Kivo") : document.LoadFromMemory(stepReport_);
    }
    return false;
}

void Renderer::WriteStepReport() {
    utils::XmlDoc report;
    report.CreateRoot("Kivo");
    steps_->WriteReport(report);
    stepReport_ = report->GetXmlText();
}

} // namespace kivo::render
