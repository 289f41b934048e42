#include "engine/world/label/TextObject.h"

#include "engine/render/IRenderer.h"
#include "engine/render/font/TextItem.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/label/ViewArea.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/IScene.h"

#include <cmath>

namespace kivo::world {

using math3d::Vector2;

TextObjectRegistry &TextObjectRegistry::Instance() {
    static auto &registry = *new TextObjectRegistry;
    return registry;
}

ITextObject *TextObjectRegistry::Create(std::string text, render::FontPtr font, foundation::Encoding encoding) {
    if (!font) return nullptr;
    auto *object = new TextObject(std::move(text), std::move(font), encoding);
    Adopt(*object);
    return object;
}

void TextObjectRegistry::ReportLeaks() { common::LogError("There're %d text objects in the factory!", GetLiveCount()); }

TextObject::TextObject(std::string text, render::FontPtr font, foundation::Encoding encoding)
    : text_(std::move(text)), font_(std::move(font)), encoding_(encoding), size_(font_->GetTextSize(text_, encoding)) {}

void TextObject::Draw(const render::Viewport &area, Part part) {
    if (part == Part::Background && !background_) return;
    const ISpaceNode &node = *GetSpaceNode();
    const ICamera *camera = node.GetScene()->GetActiveCamera();
    Vector2 center;
    if (!camera || !camera->GetRenderCamera().WorldToScreen(node.GetWorldPosition(), center, area)) return;

    // The letters start on whole pixels, so the background has to as well.
    center = FindAnchorPixel(center);
    const Vector2 half{size_.x / 2 * scale_.x, size_.y / 2 * scale_.y};
    const Vector2 backHalf{std::round(2 * half.x * backgroundScale_.x) / 2,
                           std::round(2 * half.y * backgroundScale_.y) / 2};
    const Vector2 reach{background_ && backgroundScale_.x > 1 ? backHalf.x : half.x,
                        background_ && backgroundScale_.y > 1 ? backHalf.y : half.y};
    const bool isInArea = center.x - reach.x <= float(area.x + area.width) && center.x + reach.x >= float(area.x) &&
                          center.y - reach.y <= float(area.y + area.height) && center.y + reach.y >= float(area.y);
    if (!isInArea) return;

    render::ImageDraw behind;
    if (const auto size = background_ ? background_->GetSize() : render::TextureSize(); size.width && size.height)
        behind = {.texture = background_.get(),
                  .x = std::floor(center.x - backHalf.x),
                  .y = std::floor(center.y - backHalf.y),
                  .scaleX = 2 * backHalf.x / float(size.width),
                  .scaleY = 2 * backHalf.y / float(size.height),
                  .depth = area.minDepth};
    const render::TextDraw how{.x = center.x - half.x,
                               .y = center.y - half.y,
                               .color = color_.value,
                               .depth = area.minDepth,
                               .scaleX = scale_.x,
                               .scaleY = scale_.y,
                               .encoding = encoding_};
    part == Part::Background ? font_->DrawText("", how, behind) : font_->DrawText(text_, how);
}

void TextObjectMgr::Render(const render::Viewport *viewport) {
    if (GetObjectCount() == 0) return;
    render::IRenderer &renderer = *common::g_interfaces.renderer;
    const std::optional<render::Viewport> area = FindViewArea(viewport);
    if (!area) return;
    renderer.PushTextLayer(render::TextItem::kLabelLayer);
    // Draw all backgrounds before the texts. Otherwise, every label would cost two draws.
    for (const TextObject::Part part : {TextObject::Part::Background, TextObject::Part::Text})
        ForEachVisible(&TextObject::Draw, *area, part);
    renderer.PopTextLayer();
}

} // namespace kivo::world
