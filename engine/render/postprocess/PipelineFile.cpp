// Reads the pipeline file. An error in it is logged, and costs at most the stage that contains it.
#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/postprocess/StageClasses.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"

namespace kivo::render {

namespace {

constexpr const char *kPath = "common\\pipeline\\pipeline.xml";
// Names that may stay unread without a warning. From ".scalar" on, they are read only for some classes of stages, or
// only if the class is known.
constexpr std::string_view kNotNeeded[] = {
    "Pipeline.Version", "Pipeline.DefaultPipeline", ".scalar", "<Parameters>", ".id", ".input_format", "<Command>"};

// The entry is added before its attributes are checked, so an unknown format costs only the
// format: the target stays, with `format` empty.
void ReadTarget(const utils::XmlDoc &element, PipelineTargets &targets) {
    PipelineTargetDesc &desc = targets.Add(xml::String(element, "id"));
    const std::string format = xml::String(element, "format");
    desc.format = ParseTargetFormat(format);
    if (!desc.format) {
        common::LogError("not support rt format: %s, auto reset to ARGB8", format.c_str());
        element->Reject({}, "format");
    }
    desc.multisample = xml::Bool(element, "multisample");
    desc.shareDepth = xml::Bool(element, "share_depth");
    desc.bkColor = xml::Color32(element, "bk_color", 0);
    desc.scale = xml::Float(element, "scale");
    desc.width = xml::Float(element, "width");
    desc.height = xml::Float(element, "height");
    // Only a target with a container gets a scene of its own. RenderContainers draws it with the
    // main view's camera before the stages run.
    if (xml::Bool(element, "container")) desc.container = std::make_unique<SceneContext>();
}

} // namespace

// Starts from an empty pipeline. The result only tells whether the file could be read: the
// built-in targets are added even if it could not.
bool PostProcessPipeline::LoadConfig() {
    ReleaseAll();
    if (!device::KivoDevice::Current()) return false;
    // RunStages swaps between the first two of these, so they must exist whatever the file
    // contains.
    for (std::string_view name : kPipeTargets) targets_.Add(name);
    const bool isRead = ParseConfig();
    targets_.Add(kRedirect).multisample = true;
    return isRead;
}

// Returns false only if the file cannot be opened or parsed. With three CommandQueue elements, the
// second of an unknown class, two stages remain and the result is still true.
bool PostProcessPipeline::ParseConfig() {
    game::IResFileSystem *files = common::g_interfaces.resFileSystem;
    const game::FilePtr bytes = files ? files->Open(kPath) : nullptr;
    if (!bytes) {
        common::LogError("Pipeline file is not found! %s", kPath);
        return false;
    }
    const utils::XmlDoc document = game::ParseXmlDocument(bytes.get(), kPath);
    if (!document) {
        common::LogError("Pipeline file is damaged! %s", kPath);
        return false;
    }

    const utils::XmlDoc root = xml::FindTop(document, "Pipeline");
    // If set, Render can draw a late layer against the scene's depth, and then the last stage may
    // not draw straight to the back buffer.
    restoreSceneDepth_ = xml::Bool(root, "RestoreSceneDepth");
    // Targets are read before the first stage is created, wherever the elements stand in the file.
    xml::ForEachChild(root, "Setup", [&](const utils::XmlDoc &element) { ReadTarget(element, targets_); });
    xml::ForEachChild(root, "CommandQueue", [&](const utils::XmlDoc &element) {
        std::unique_ptr<PipelineStage> stage = CreateStage(xml::String(element, "class"));
        // Leaves only the lambda, so the next element is still read.
        if (!stage) return element->Reject({}, "class");
        stage->Init(element);
        stages_.push_back(std::move(stage));
    });
    // Must follow all reading, including each stage's Init, because it reports what is still
    // unread.
    xml::LogDiagnostics("Pipeline file", kPath, document, kNotNeeded);
    return true;
}

} // namespace kivo::render
