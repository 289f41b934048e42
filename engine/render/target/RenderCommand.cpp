#include "engine/render/target/RenderCommand.h"

#include "engine/device/KivoDevice.h"
#include "engine/math3d/TextForms.h"
#include "engine/math3d/Vector.h"
#include "engine/render/target/RenderTargetMgr.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::render {
namespace {

std::string JoinNumbers(std::initializer_list<int32_t> numbers) {
    std::string text;
    for (int32_t number : numbers) text += (text.empty() ? "" : ",") + std::to_string(number);
    return text;
}

} // namespace

void RenderCommand::ClearCommands() {
    clear_.reset();
    viewport_.reset();
    hasOwnBackground_ = covers_ = ownsTarget_ = false;
    background_.reset();
}

RenderCommand::ClearCmd &RenderCommand::SwitchClear(uint32_t flag, bool enable) {
    if (!clear_) clear_ = ClearCmd();
    clear_->flags = enable ? clear_->flags | flag : clear_->flags & ~flag;
    return *clear_;
}

void RenderCommand::SetClearDepth(bool enable, float depth) { SwitchClear(device::ClearDepth, enable).depth = depth; }

void RenderCommand::SetClearColor(bool enable, math3d::Color32 color) {
    SwitchClear(device::ClearColor, enable).color = color;
    ownsTarget_ = enable;
}

void RenderCommand::SetClearStencil(bool enable, uint32_t value) {
    SwitchClear(device::ClearStencil, enable).stencil = value;
}

void RenderCommand::SetClearRect(int32_t x, int32_t y, int32_t width, int32_t height) {
    ClearCmd &clear = SwitchClear(0, false);
    std::tie(clear.x, clear.y, clear.width, clear.height) = std::tie(x, y, width, height);
}

bool RenderCommand::ClearsDepth() const { return clear_ && (clear_->flags & device::ClearDepth); }

RenderCommand RenderCommand::WithoutClear(uint32_t flags) const {
    RenderCommand rest = *this;
    if (rest.clear_) rest.clear_->flags &= ~flags;
    if (flags & device::ClearColor) rest.background_.reset();
    return rest;
}

void RenderCommand::Execute() const {
    device::KivoDevice *device = device::KivoDevice::Current();
    if (!device) return;
    if (clear_ && clear_->flags && !(clear_->width && clear_->height))
        device->Clear(clear_->flags, clear_->color, clear_->depth, clear_->stencil);
    if (const RenderTarget *target = RenderTargetMgr::Instance().GetCurrent(); target && viewport_)
        device->SetViewport(target->ToPhysicalPixels(*viewport_));
    if (background_) device->Clear(device::ClearColor, *background_, 1, 0);
}

void RenderCommand::WriteReport(const utils::XmlDoc &parent) const {
    const utils::XmlDoc list = parent.AddChild("RenderCommandList");
    if (clear_) {
        const utils::XmlDoc entry = list.AddChild("ClearCmd");
        const math3d::Color32 color = clear_->color;
        entry->SetAttributeUInt("", "flag", clear_->flags);
        entry->SetAttributeString("", "color", JoinNumbers({color.Alpha(), color.Red(), color.Green(), color.Blue()}));
        entry->SetAttributeString("", "depth", std::to_string(clear_->depth));
        entry->SetAttributeUInt("", "stencil", clear_->stencil);
        entry->SetAttributeString("", "pos", JoinNumbers({clear_->x, clear_->y}));
        entry->SetAttributeString("", "size", JoinNumbers({clear_->width, clear_->height}));
    }
    if (viewport_) {
        const utils::XmlDoc entry = list.AddChild("ViewPortCmd");
        entry->SetAttributeString("", "pos", JoinNumbers({viewport_->x, viewport_->y}));
        entry->SetAttributeString("", "size", JoinNumbers({viewport_->width, viewport_->height}));
        entry->SetAttributeString("", "zrange", math3d::Vector2ToString({viewport_->minDepth, viewport_->maxDepth}));
    }
}

} // namespace kivo::render
