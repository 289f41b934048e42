#include "engine/render/font/FontImage.h"

#include "engine/render/font/TextManager.h"

namespace kivo::render {

FontImage::FontImage(ITexture *texture, const math3d::IntRect &rect, TextPoint offset)
    : texture_(texture),
      uv_(texture ? ToTextureCoordinates(*texture, rect) : Edges{}), offset_{offset.x, offset.y, offset.x, offset.y},
      size_{0, 0, float(rect.right - rect.left), float(rect.bottom - rect.top)}, rect_(rect) {}

void FontImage::Draw(TextPoint position, TextPoint size, uint32_t color, float depth) const {
    const float left = position.x + GetOffset().x, top = position.y + GetOffset().y;
    if (texture_)
        TextManager::Instance().AddQuad(*texture_, rect_, {left, top, left + size.x, top + size.y}, color, depth);
}

} // namespace kivo::render
