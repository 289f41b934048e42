#pragma once

#include "uikit/node/Node.h"
#include "uikit/render/QuadCommand.h"
#include "uikit/texture/TextureAtlas.h"

namespace cocos2d {

// A node that shows cells of a texture. The texture is a grid of equal cells, numbered row by row from the top left.
class AtlasNode : public Node {
public:
    Texture2D *getTexture() const { return _textureAtlas->getTexture(); }
    void setBlendFunc(const BlendFunc &blend) { _blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _blendFunc; }

    void draw(IRenderer *renderer, const Mat4 &transform, uint32_t flags) override;

protected:
    // The size of a cell is in points, and must be above 0.
    AtlasNode(Texture2D &texture, const Size &itemSize);

    const Size &getItemSize() const { return _itemSize; }
    // Shows these cells side by side, and adapts the content size. A cell that the texture lacks leaves a gap.
    void setItems(std::span<const int> items);
    void updateColor() override;
    void copyProperties(const Node &source) override;

private:
    const RefPtr<TextureAtlas> _textureAtlas;
    const Size _itemSize;
    BlendFunc _blendFunc;
    QuadCommand _quadCommand;
};

// One line of text. Each byte shows a cell; `startCharMap` is the byte of the first cell.
class LabelAtlas : public AtlasNode {
public:
    // Null without a picture, or if the cells have no size.
    static LabelAtlas *create(const std::string &text, const std::string &charMapFile, int itemWidth, int itemHeight,
                              int startCharMap);
    static LabelAtlas *createWithTexture(const std::string &text, Texture2D *texture, const Size &itemSize,
                                         int startCharMap);
    LabelAtlas(Texture2D &texture, const Size &itemSize, int startCharMap)
        : AtlasNode(texture, itemSize), _mapStartChar(startCharMap) {}

    void setString(const std::string &text);
    const std::string &getString() const { return _string; }

protected:
    Node *createCloneInstance() const override {
        return createWithTexture(_string, getTexture(), getItemSize(), _mapStartChar);
    }

private:
    const int _mapStartChar;
    std::string _string;
};

} // namespace cocos2d
