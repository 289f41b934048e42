/*
 * Turns a row of cell numbers into textured quads and draws them with one command. A text is first
 * mapped byte by byte to cell numbers, and each number is then looked up in the grid of the
 * texture. The command points into the quad storage of the atlas, so it needs the pointer and
 * count again whenever the quads are rebuilt.
 */
#include "uikit/sprite/LabelAtlas.h"

#include "uikit/base/Director.h"
#include "uikit/render/IRenderer.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

AtlasNode::AtlasNode(Texture2D &texture, const Size &itemSize)
    : _textureAtlas(TextureAtlas::createWithTexture(&texture, 0)), _itemSize(itemSize),
      _blendFunc(BlendFunc::forAlpha(texture.hasPremultipliedAlpha())) {
    setDefaultProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR_NO_MVP);
}

void AtlasNode::setItems(std::span<const int> items) {
    TextureAtlas &atlas = *_textureAtlas;
    atlas.removeAllQuads();
    // The atlas starts with capacity 0 and only grows here, so a shorter text reuses the storage.
    if (items.size() > size_t(atlas.getCapacity()))
        atlas.resizeCapacity(int(std::min<size_t>(items.size(), INT32_MAX)));

    const float scale = Director::getInstance()->getContentScaleFactor();
    // Texture cells are measured in pixels, quads in points: at scale 2, an item 16 points wide
    // covers 32 pixels.
    const Size whole = getTexture()->getContentSizeInPixels(), cell = _itemSize * scale;
    const Rect picture = getTexture()->getPictureRect();
    // Both sides may be 0, and the quotient then is NaN.
    auto fit = [](float side, float step) {
        // NaN fails the comparison and gives 0. The cap of 32767 keeps `columns * rows` within an
        // int.
        return side / step >= 1 ? int(std::min<float>(side / step, INT16_MAX)) : 0;
    };
    const int columns = fit(picture.size.width, cell.width), rows = fit(picture.size.height, cell.height);
    for (size_t index = 0; index < items.size(); ++index) {
        // Also protects the next line: without columns the product is 0, so every item is skipped
        // before the division.
        if (items[index] < 0 || items[index] >= columns * rows) continue;
        // With 8 columns, item 10 is column 2 of row 1.
        const auto column = float(items[index] % columns), row = float(items[index] / columns);
        const Rect source(picture.origin + Vec2{column * cell.width, row * cell.height}, cell);
        V3F_C4B_T2F_Quad quad;
        // Uses the index and not the quad count, so that a skipped item leaves its gap.
        quad.setCorners({{float(index) * _itemSize.width, 0}, _itemSize});
        quad.setTexCoords(source, whole);
        atlas.updateQuad(quad, atlas.getTotalQuads());
    }
    // The new quads have only corners and texture coordinates so far.
    updateColor();
    setContentSize({float(items.size()) * _itemSize.width, _itemSize.height});
    // The command may still be queued from an extra visit, with a pointer to the old quads.
    _quadCommand.setQuads(atlas.peekQuads(), atlas.getTotalQuads());
}

void AtlasNode::updateColor() {
    const Color4B color(getDisplayedColor(), getDisplayedOpacity());
    for (V3F_C4B_T2F_Quad &quad : std::span(_textureAtlas->getQuads(), size_t(_textureAtlas->getTotalQuads())))
        quad.setColor(getTexture()->hasPremultipliedAlpha() ? color.premultiplied() : color);
}

void AtlasNode::draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) {
    if (!getTexture()->getHalTexture()) return;
    _quadCommand.init(getGlobalZOrder(), getTexture(), getGLProgramState(), _blendFunc, _textureAtlas->peekQuads(),
                      _textureAtlas->getTotalQuads(), transform, flags);
    renderer->addCommand(&_quadCommand);
}

void AtlasNode::copyProperties(const Node &source) {
    Node::copyProperties(source);
    _blendFunc = static_cast<const AtlasNode &>(source)._blendFunc;
}

LabelAtlas *LabelAtlas::create(const std::string &text, const std::string &charMapFile, int itemWidth, int itemHeight,
                               int startCharMap) {
    return createWithTexture(text, Director::getInstance()->getTextureCache()->addImage(charMapFile),
                             {float(itemWidth), float(itemHeight)}, startCharMap);
}

LabelAtlas *LabelAtlas::createWithTexture(const std::string &text, Texture2D *texture, const Size &itemSize,
                                          int startCharMap) {
    // Upholds the constructor's rule that cells have a size, and catches a picture that could not
    // be loaded.
    if (!texture || itemSize.isEmpty()) return nullptr;
    auto *label = makeAutoreleased<LabelAtlas>(*texture, itemSize, startCharMap);
    label->setString(text);
    return label;
}

void LabelAtlas::setString(const std::string &text) {
    _string = text;
    std::vector<int> items;
    // Both sides are bytes from 0 to 255. With a start of 32, 'A' (65) gives 33, and a byte below
    // 32 gives a negative item, which becomes a gap.
    for (const unsigned char letter : text) items.push_back(letter - uint8_t(_mapStartChar));
    setItems(items);
}

} // namespace cocos2d
