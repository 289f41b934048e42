#pragma once

#include "uikit/node/Node.h"

// A part of a RichText. An element does not know its text, so changes are visible after the next layout.

namespace cocos2d::ui {

class RichElement : public Ref {
public:
    // Scripts use these numbers.
    enum class Type { TEXT, IMAGE, CUSTOM, BR };

    bool init(int tag, const Color3B &color, uint8_t opacity);
    // Returns an autoreleased copy.
    virtual RichElement *clone() const = 0;

    Type getType() const { return _type; }
    void setTag(int tag) { _common.tag = tag; }
    int getTag() const { return _common.tag; }
    // The color and opacity of the label or sprite. A custom node keeps its own.
    void setColor(const Color3B &color) { _common.color = color; }
    Color3B getColor() const { return _common.color; }
    void setOpacity(uint8_t opacity) { _common.opacity = opacity; }
    uint8_t getOpacity() const { return _common.opacity; }
    // Whether the text's element listener receives touches on this element. Off by default.
    void setTouchEnabled(bool enabled) { _common.touchEnabled = enabled; }
    bool isTouchEnabled() const { return _common.touchEnabled; }
    // Only stored for the game. The UI does not open it.
    void setLinkUrl(std::string url) { _common.linkUrl = std::move(url); }
    const std::string &getLinkUrl() const { return _common.linkUrl; }

protected:
    struct Common {
        Color3B color;
        uint8_t opacity = 255;
        bool touchEnabled = false;
        int tag = -1;
        std::string linkUrl;
    };

    RichElement(Type type, const Color3B &color) : _common{color}, _type(type) {}

    Common _common;

private:
    const Type _type;
};

// A run of text in one style.
class RichElementText : public RichElement {
public:
    struct Style {
        std::string fontName;
        float fontSize = 0;
        Color4B textColor = Color4B::WHITE;
        int outline = -1; // pixels; no outline unless above 0
        Color4B outlineColor = Color4B::BLACK;
        bool shadow = false;
        int underlineSize = -1; // pixels; no line unless above 0
        Color4B underlineColor; // if its alpha is 0, the text color is used
    };

    static RichElementText *create(int tag, const Color3B &color, uint8_t opacity, const std::string &text,
                                   const std::string &fontName, float fontSize);
    static RichElementText *create(const std::string &text, const std::string &fontFile, float fontSize);
    RichElementText(std::string text, Style style);
    bool init(int tag, const Color3B &color, uint8_t opacity, const std::string &text, const std::string &fontName,
              float fontSize);
    bool init(const std::string &text, const std::string &fontFile, float fontSize);
    RichElementText *clone() const override;

    void setText(const std::string &text) { _text = text; }
    const std::string &getText() const { return _text; }
    const Style &getStyle() const { return _style; }

    void setFontName(const std::string &name) { _style.fontName = name; }
    const std::string &getFontName() const { return _style.fontName; }
    void setFontSize(float size) { _style.fontSize = size; }
    float getFontSize() const { return _style.fontSize; }
    void setTextColor(const Color4B &color) { _style.textColor = color; }
    const Color4B &getTextColor() const { return _style.textColor; }
    void setOutLine(int width) { _style.outline = width; }
    int getOutLine() const { return _style.outline; }
    void setOutLineColor(const Color4B &color) { _style.outlineColor = color; }
    const Color4B &getOutLineColor() const { return _style.outlineColor; }
    void setShadow(bool shadow) { _style.shadow = shadow; }
    bool getShadow() const { return _style.shadow; }
    void setUnderLineColor(const Color4B &color) { _style.underlineColor = color; }
    const Color4B &getUnderLineColor() const { return _style.underlineColor; }
    void setUnderLineSize(int height) { _style.underlineSize = height; }
    int getUnderLineSize() const { return _style.underlineSize; }

private:
    std::string _text;
    Style _style;
};

class RichElementImage : public RichElement {
public:
    static RichElementImage *create(int tag, const Color3B &color, uint8_t opacity, const std::string &filePath);
    static RichElementImage *create(const std::string &filePath) { return create(-1, Color3B::WHITE, 255, filePath); }
    RichElementImage() : RichElement(Type::IMAGE, Color3B::WHITE) {}
    bool init(int tag, const Color3B &color, uint8_t opacity, const std::string &filePath);
    bool init(const std::string &filePath);
    RichElementImage *clone() const override;

    const std::string &getFilePath() const { return _filePath; }
    void setScale(float scale) { _scale = scale; }
    float getScale() const { return _scale; }

private:
    std::string _filePath;
    float _scale = 1;
};

// Shows any node, and holds a reference to it. If the node has a parent already, it is left out of the text.
class RichElementCustomNode : public RichElement {
public:
    static RichElementCustomNode *create(int tag, const Color3B &color, uint8_t opacity, Node *customNode);
    static RichElementCustomNode *create(Node *customNode) { return create(-1, Color3B::BLACK, 255, customNode); }
    RichElementCustomNode() : RichElement(Type::CUSTOM, Color3B::BLACK) {}
    bool init(int tag, const Color3B &color, uint8_t opacity, Node *customNode);
    bool init(Node *customNode);
    // Also clones the node.
    RichElementCustomNode *clone() const override;

    Node *getCustomNode() const { return _customNode; }

private:
    RefPtr<Node> _customNode;
};

// Ends the row, if the text wraps.
class RichElementBr : public RichElement {
public:
    static RichElementBr *create(int tag = -1);
    RichElementBr() : RichElement(Type::BR, Color3B::BLACK) {}
    bool init(int tag = -1);
    RichElementBr *clone() const override;
};

} // namespace cocos2d::ui
