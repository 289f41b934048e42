#pragma once

#include "uikit/richtext/RichElement.h"

#include <optional>

namespace cocos2d {
class Label;
}

namespace cocos2d::ui {

class LabelFont;

// One layout of a rich text. Creates labels and sprites for the elements, distributes them over rows, and positions
// them. The time is proportional to the length of the text.
class RichRows {
public:
    // The node that shows an element, or the part of it in one row.
    struct Piece {
        RefPtr<Node> node;
        RefPtr<RichElement> element;
        RefPtr<Node> underline; // may be null
    };
    struct Metrics {
        Size size;
        std::vector<float> heights, widths; // one entry per row
    };

    // Without a width, there is only one row.
    explicit RichRows(std::optional<float> width);

    void add(RichElement &element);
    void addNewLine();

    // Positions the pieces, with (0, 0) at the bottom left. `verticalSpace` is added above each row.
    Metrics place(float verticalSpace) const;
    // In reading order.
    std::vector<Piece> takePieces() { return std::move(_pieces); }

private:
    void addText(RichElementText &element);
    void addWrapped(RichElementText &element, const LabelFont &font, Label &whole);
    void addLabel(RichElementText &element, Label &label);
    void addNode(RichElement &element, Node *node);

    const std::optional<float> _width;
    float _leftSpaceWidth;
    std::vector<Piece> _pieces;
    std::vector<size_t> _rowStarts{0}; // indices in _pieces
};

} // namespace cocos2d::ui
