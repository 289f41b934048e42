#pragma once

#include "uikit/base/DeferredLayout.h"
#include "uikit/richtext/RichRows.h"
#include "uikit/ui/Widget.h"

namespace cocos2d::ui {

// Runs of text, pictures and nodes. They are in one row if the widget ignores its content size. Otherwise they wrap at
// that width, between any two letters. If the elements, the width or this mode change, the text is laid out again
// before the next drawing. A disabled text draws nothing.
//
// The anchor is that of the block of rows, which is placed at the widget's origin. The widget's own content begins
// there.
class RichText : public Widget {
public:
    using ccRichTextTouchCallback = std::function<void(RichElement *, Touch *, Event *)>;

    static RichText *create() { return makeAutoreleased<RichText>(); }
    // Reads markup (docs/widgets.md), which wraps at the given width.
    static RichText *create(const std::string &str, const std::string &fontFile, float fontSize, const Size &size);
    RichText();
    ~RichText() override;
    // Adds the elements of the markup after the existing ones.
    bool initWithStr(std::string str, const std::string &fontFile, float fontSize, const Size &size);

    // Lays out the changed texts in the running scene, so that their new letters are uploaded with this frame's glyph
    // pages.
    static void formatDirtyTexts();

    // --- Elements. An index that is out of range does nothing

    void pushBackElement(RichElement *element) { insertElement(element, getElementCount()); }
    void insertElement(RichElement *element, int index);
    void removeElement(int index);
    void removeElement(RichElement *element);
    RichElement *getElement(int index) const;
    int getElementCount() const { return int(_richElements.size()); }
    // Also updates the layout.
    void clear();

    // --- The layout

    // Updates the layout immediately if anything has changed.
    void formatText();
    // Space above each row. Takes effect at the next layout.
    void setVerticalSpace(float space) { _verticalSpace = space; }
    // Does nothing, because rows exist only during a layout. Use a RichElementBr to end a row.
    void addNewLine() {}
    // The rows of the last layout.
    const std::vector<float> &getLineHeights() const { return _metrics.heights; }
    const std::vector<float> &getLineWidths() const { return _metrics.widths; }
    // The parent of the labels and sprites. Each of them has its element as its user object.
    Node *getVirtualRenderer() const { return _rendererContainer; }

    // --- Touches, if the widget accepts them

    // Called for every step of a touch on an element that accepts touches. If there are several, the first one is used.
    void addElementTouchEventListener(ccRichTextTouchCallback callback) { _elementCallback.swap(callback); }
    // Only stored for the game's scripts.
    void setTouchPriority(int priority) { _touchPriority = priority; }
    int getTouchPriority() const { return _touchPriority; }

    // --- Widget functions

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
    void scheduleLayout();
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
    DeferredLayout<RichText> _deferredLayout{*this};
    bool _missedVisit = false;
    ccRichTextTouchCallback _elementCallback;
};

} // namespace cocos2d::ui
