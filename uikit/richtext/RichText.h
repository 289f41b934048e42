#pragma once

#include "uikit/base/LayoutTurn.h"
#include "uikit/richtext/RichRows.h"
#include "uikit/ui/Widget.h"

namespace cocos2d::ui {

// Runs of text, pictures and nodes: in one row, or, when it does not ignore the size that it is given, wrapped at that
// width between any two letters. They are laid out anew before the next drawing when the list of elements, the width or
// that mode has changed. Disabled, it draws nothing.
//
// Its anchor is that of the block of rows, which stands at the widget's origin; the widget's own content begins there.
class RichText : public Widget {
public:
    using ccRichTextTouchCallback = std::function<void(RichElement *, Touch *, Event *)>;

    static RichText *create() { return makeAutoreleased<RichText>(); }
    // From markup (docs/widgets.md), wrapped at that width.
    static RichText *create(const std::string &str, const std::string &fontFile, float fontSize, const Size &size);
    RichText();
    ~RichText() override;
    // The markup's elements come behind those that it has.
    bool initWithStr(std::string str, const std::string &fontFile, float fontSize, const Size &size);

    // Of the changed ones in the running scene, so that their new letters go up with this frame's glyph pages.
    static void formatWaitingTexts();

    // --- Elements. An index that is out of range does nothing

    void pushBackElement(RichElement *element) { insertElement(element, getElementCount()); }
    void insertElement(RichElement *element, int index);
    void removeElement(int index);
    void removeElement(RichElement *element);
    RichElement *getElement(int index) const;
    int getElementCount() const { return int(_richElements.size()); }
    // And lays it out.
    void clear();

    // --- The layout

    // At once, if anything has changed.
    void formatText();
    // Above each row, from the next layout on.
    void setVerticalSpace(float space) { _verticalSpace = space; }
    // Rows exist only during a layout: a RichElementBr is what ends one.
    void addNewLine() {}
    // Of the rows of the last layout.
    const std::vector<float> &getLineHeights() const { return _metrics.heights; }
    const std::vector<float> &getLineWidths() const { return _metrics.widths; }
    // It holds the labels and sprites, each with its element as its user object.
    Node *getVirtualRenderer() const { return _rendererContainer; }

    // --- Touches, while the widget takes them

    // Hears each step of a touch that lies on an element which takes touches; of several, the first.
    void addElementTouchEventListener(ccRichTextTouchCallback callback) { _elementCallback.swap(callback); }
    // A number that is kept for the game's scripts.
    void setTouchPriority(int priority) { _touchPriority = priority; }
    int getTouchPriority() const { return _touchPriority; }

    // --- As a widget

    std::string getDescription() const { return "RichText"; }
    void setAnchorPoint(const Vec2 &anchor) override { _rendererContainer->setAnchorPoint(anchor); }
    const Vec2 &getAnchorPoint() const override { return _rendererContainer->getAnchorPoint(); }
    Size getVirtualRendererSize() const override { return _rendererContainer->getContentSize(); }
    void ignoreContentAdaptWithSize(bool ignore) override;
    void setContentSize(const Size &size) override;
    void onEnter() override;
    using Node::visit;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;

protected:
    bool onTouchBegan(Touch *touch, Event *event) override;
    void onTouchMoved(Touch *touch, Event *event) override;
    void onTouchEnded(Touch *touch, Event *event) override;
    void onTouchCancelled(Touch *touch, Event *event) override;
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    void invalidate();
    void joinWaiting();
    void show(const RichRows::Piece &piece);
    void releaseUserObjects();
    RichElement *findTouched(const Touch &touch) const;
    void reportElement(Touch *touch, Event *event);

    const RefPtr<Node> _rendererContainer;
    std::vector<RefPtr<RichElement>> _richElements;
    std::vector<RichRows::Piece> _pieces;
    RichRows::Metrics _metrics;
    float _verticalSpace = 0;
    int _touchPriority = -1;
    bool _formatTextDirty = true;
    LayoutTurn<RichText> _turn{*this};
    bool _missedVisit = false;
    ccRichTextTouchCallback _elementCallback;
};

} // namespace cocos2d::ui
