#pragma once

#include "uikit/richtext/RichElement.h"

#include <optional>

namespace cocos2d {
class Label;
}

namespace cocos2d::ui {

class LabelFont;

// One layout of a rich text: it makes labels and sprites of the elements, deals them out to rows, and places them. It
// takes a time that grows as the text's length does.
class RichRows {
public:
    // What shows an element, or one row's worth of it.
    struct Piece {
        RefPtr<Node> node;
        RefPtr<RichElement> element;
        RefPtr<Node> underline; // may be null
    };
    struct Metrics {
        Size size;
        std::vector<float> heights, widths; // of the rows
    };

    // Without a width all is one row.
    explicit RichRows(std::optional<float> width);

    void add(RichElement &element);
    void addNewLine();

    // Gives the pieces their places, from (0, 0) at the bottom left. `verticalSpace` lies above each row.
    Metrics place(float verticalSpace) const;
    // In the order of reading.
    std::vector<Piece> takePieces() { return std::move(_pieces); }

private:
    void addText(RichElementText &element);
    void addWrapped(RichElementText &element, const LabelFont &font, Label &whole);
    void addLabel(RichElementText &element, Label &label);
    void addNode(RichElement &element, Node *node);

    const std::optional<float> _width;
    float _leftSpaceWidth;
    std::vector<Piece> _pieces;
    std::vector<size_t> _rowStarts{0}; // in _pieces
};

} // namespace cocos2d::ui
