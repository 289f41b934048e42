#include "engine/world/label/TextObject.h"

#include "engine/render/IRenderer.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/IScene.h"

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
    : text_(std::move(text)), font_(std::move(font)),
      encoding_(encoding), size_{font_->GetTextWidth(text_, 1, encoding), font_->GetHeight(1)} {}

void TextObject::Draw() {
    const ISpaceNode &node = *GetSpaceNode();
    ICamera *camera = node.GetScene()->GetActiveCamera();
    Vector2 center;
    if (!camera || !camera->WorldToScreen(node.GetWorldPosition(), center, 0)) return;

    const Vector2 half{size_.x / 2 * scale_.x, size_.y / 2 * scale_.y};
    const Vector2 backHalf{half.x * backgroundScale_.x, half.y * backgroundScale_.y};
    const Vector2 reach{background_ && backgroundScale_.x > 1 ? backHalf.x : half.x,
                        background_ && backgroundScale_.y > 1 ? backHalf.y : half.y};
    int32_t width = 0, height = 0;
    common::g_interfaces.renderer->GetViewportSize(width, height);
    const bool isInWindow = center.x - reach.x <= float(width) && center.x + reach.x >= 0 &&
                            center.y - reach.y <= float(height) && center.y + reach.y >= 0;
    if (!isInWindow) return;

    render::ImageDraw behind;
    if (const auto size = background_ ? background_->GetSize() : render::TextureSize(); size.width && size.height)
        behind = {background_.get(), center.x - backHalf.x, center.y - backHalf.y, 2 * backHalf.x / float(size.width),
                  2 * backHalf.y / float(size.height)};
    font_->QueueText(text_,
                     {.x = center.x - half.x,
                      .y = center.y - half.y,
                      .color = color_.value,
                      .scaleX = scale_.x,
                      .scaleY = scale_.y,
                      .encoding = encoding_},
                     behind);
}

} // namespace kivo::world
