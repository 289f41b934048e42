#include "uikit/richtext/RichRows.h"

#include "uikit/base/Log.h"
#include "uikit/base/StringUtils.h"
#include "uikit/label/Label.h"
#include "uikit/ui/LabelFont.h"

namespace cocos2d::ui {

namespace {

constexpr float kSlack = 0.1f; // points; if less of a row is used, it counts as empty
constexpr float kUnderlineDrop = 1;

Size getRoom(const Node &node) {
    return {node.getScaleX() * node.getContentSize().width, node.getScaleY() * node.getContentSize().height};
}

RefPtr<Label> makeLabel(const RichElementText::Style &style, const LabelFont &font, const std::string &text) {
    const RefPtr label = makeRef<Label>();
    font.applyTo(*label);
    if (style.outline > 0) label->enableOutline(style.outlineColor, style.outline);
    if (style.shadow) label->enableShadow();
    label->setString(text);
    return label;
}

bool isSecondOfPair(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// Returns the end of a row that starts at `first` and has `room` points left: the first letter whose visible part does
// not fit. Blanks always fit. If the advances of the remaining text fit, all of it fits.
size_t findRowEnd(std::u16string_view text, std::span<const LetterPosition> places, size_t first, float room) {
    std::optional<size_t> firstInkOut;
    bool isAdvanceOut = false;
    float origin = places[first].cell.getMinX();
    for (size_t i = first; i < text.size(); ++i) {
        if (!firstInkOut && places[i].inkRight && *places[i].inkRight - origin > room) firstInkOut = i;
        isAdvanceOut |= places[i].cell.getMaxX() - origin > room;
        if (firstInkOut && isAdvanceOut)
            return *firstInkOut - (*firstInkOut > first && isSecondOfPair(text[*firstInkOut]));
        if (text[i] == '\n') origin = 0;
    }
    return text.size();
}

} // namespace

RichRows::RichRows(std::optional<float> width) : _width(width), _leftSpaceWidth(width.value_or(0)) {}

void RichRows::addNewLine() {
    if (!_width) return;
    _leftSpaceWidth = *_width;
    _rowStarts.push_back(_pieces.size());
}

void RichRows::add(RichElement &element) {
    switch (element.getType()) {
    case RichElement::Type::TEXT:
        return addText(static_cast<RichElementText &>(element));
    case RichElement::Type::IMAGE: {
        const auto &image = static_cast<RichElementImage &>(element);
        Sprite *sprite = Sprite::create(image.getFilePath());
        if (!sprite)
            return logWithLevel(kLogError, "cocos2d: RichText: cannot load image \"%s\"", image.getFilePath().c_str());
        sprite->setColor(image.getColor());
        sprite->setOpacity(image.getOpacity());
        sprite->setScale(image.getScale());
        return addNode(element, sprite);
    }
    case RichElement::Type::CUSTOM:
        return addNode(element, static_cast<RichElementCustomNode &>(element).getCustomNode());
    case RichElement::Type::BR:
        return addNewLine();
    }
}

void RichRows::addNode(RichElement &element, Node *node) {
    if (!node || node->getParent()) return;
    const float width = getRoom(*node).width;
    if (width > _leftSpaceWidth) addNewLine();
    _leftSpaceWidth -= width;
    _pieces.push_back({node, &element});
}

// --- Text

void RichRows::addText(RichElementText &element) {
    const LabelFont font(element.getFontName(), element.getFontSize());
    const RefPtr whole = makeLabel(element.getStyle(), font, element.getText());
    _width ? addWrapped(element, font, *whole) : addLabel(element, *whole);
}

// `whole` is the label of the whole run. It provides the measurements for all rows.
void RichRows::addWrapped(RichElementText &element, const LabelFont &font, Label &whole) {
    std::u16string text;
    StringUtils::UTF8ToUTF16(element.getText(), text);
    const std::vector<LetterPosition> places = whole.getLetterPositions();
    if (text.empty() || places.size() != text.size()) return addLabel(element, whole);

    for (size_t first = 0;; addNewLine()) {
        size_t end = findRowEnd(text, places, first, _leftSpaceWidth);
        const bool isRowEmpty = !(_leftSpaceWidth + kSlack < *_width);
        if (end == first && isRowEmpty) end += first + 1 < text.size() && isSecondOfPair(text[first + 1]) ? 2 : 1;
        if (end - first == text.size()) return addLabel(element, whole);
        if (std::string row; end > first && StringUtils::UTF16ToUTF8(text.substr(first, end - first), row))
            addLabel(element, *makeLabel(element.getStyle(), font, row));
        if (end == text.size()) return;
        first = end;
    }
}

void RichRows::addLabel(RichElementText &element, Label &label) {
    const RichElementText::Style &style = element.getStyle();
    label.setColor(element.getColor());
    label.setOpacity(element.getOpacity());
    label.setTextColor(style.textColor);
    const float width = label.getContentSize().width;
    const Color4B &lineColor = style.underlineColor.a ? style.underlineColor : style.textColor;
    _leftSpaceWidth -= width;
    _pieces.push_back({&label, &element,
                       style.underlineSize > 0
                           ? makeAutoreleased<TextLine>(lineColor, Size(width, float(style.underlineSize)))
                           : nullptr});
}

// --- Positions

RichRows::Metrics RichRows::place(float verticalSpace) const {
    auto getRow = [this](size_t row) {
        const size_t end = row + 1 < _rowStarts.size() ? _rowStarts[row + 1] : _pieces.size();
        return std::span(_pieces).subspan(_rowStarts[row], end - _rowStarts[row]);
    };
    if (!_width) verticalSpace = 0;

    Metrics metrics;
    for (size_t row = 0; row < _rowStarts.size(); ++row) {
        Size size;
        for (const Piece &piece : getRow(row)) {
            const Size room = getRoom(*piece.node);
            size = {size.width + room.width, std::max(size.height, std::ceil(room.height))};
        }
        metrics.widths.push_back(_width ? std::ceil(size.width) : size.width);
        metrics.heights.push_back(size.height);
        metrics.size = {_width.value_or(size.width), metrics.size.height + size.height + verticalSpace};
    }

    float y = metrics.size.height;
    for (size_t row = 0; row < _rowStarts.size(); ++row) {
        y -= metrics.heights[row] + verticalSpace;
        for (float x = 0; const Piece &piece : getRow(row)) {
            piece.node->setAnchorPoint(Vec2::ZERO);
            piece.node->setPosition(std::ceil(x), y);
            if (piece.underline) piece.underline->setPosition(std::ceil(x), y - kUnderlineDrop);
            x += getRoom(*piece.node).width;
        }
    }
    return metrics;
}

} // namespace cocos2d::ui
