// Reads the pipeline's file. What is wrong in it costs a line in the log and the stage concerned.
#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/game/IResFileSystem.h"
#include "engine/render/material/XmlSerializer.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/postprocess/StageClasses.h"

namespace kivo::render {

namespace {

constexpr const char *kPath = "common\\pipeline\\pipeline.xml";

// Whatever their names.
void ForEachChild(ISerializer &file, const char *parent, const auto &action) {
    const ScopedChild list(file, parent);
    for (int32_t index = 0, count = file.GetChildCount(); index < count; ++index) {
        const ScopedChild child(file, index);
        action();
    }
}

void ReadTarget(ISerializer &element, PipelineTargets &targets) {
    PipelineTargetDesc &desc = targets.Add(element.ReadText("id"));
    const std::string format = element.ReadText("format");
    desc.format = ParseTargetFormat(format);
    if (!desc.format) common::LogError("not support rt format: %s, auto reset to ARGB8", format.c_str());
    desc.multisample = element.ReadBool("multisample", false);
    desc.shareDepth = element.ReadBool("share_depth", false);
    desc.bkColor = element.ReadWord(ParamValueType::Color, "bk_color", 0);
    desc.scale = element.ReadFloat("scale");
    desc.width = element.ReadFloat("width");
    desc.height = element.ReadFloat("height");
    if (element.ReadBool("container", false)) desc.container = std::make_unique<SceneContext>();
}

} // namespace

bool PostProcessPipeline::LoadConfig() {
    ReleaseAll();
    if (!device::KivoDevice::Current()) return false;
    for (std::string_view name : kPipeTargets) targets_.Add(name);
    const bool isRead = ParseConfig();
    targets_.Add(kRedirect).multisample = true;
    return isRead;
}

bool PostProcessPipeline::ParseConfig() {
    game::IResFileSystem *files = common::g_interfaces.resFileSystem;
    const game::FilePtr bytes = files ? files->Open(kPath) : nullptr;
    if (!bytes) {
        common::LogError("Pipeline file is not found! %s", kPath);
        return false;
    }
    XmlSerializer file;
    if (!file.Open({bytes->GetData(), bytes->GetSize()})) {
        common::LogError("Pipeline file is damaged! %s", kPath);
        return false;
    }

    const ScopedChild root(file, "Pipeline");
    restoreSceneDepth_ = file.ReadBool("RestoreSceneDepth", false);
    ForEachChild(file, "Setup", [&] { ReadTarget(file, targets_); });
    ForEachChild(file, "CommandQueue", [&] {
        std::unique_ptr<PipelineStage> stage = CreateStage(file.ReadText("class"));
        if (!stage) return;
        stage->Init(file);
        stages_.push_back(std::move(stage));
    });
    return true;
}

} // namespace kivo::render
