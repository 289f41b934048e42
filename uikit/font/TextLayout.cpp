#include "uikit/font/TextLayout.h"

#include <cctype>
#include <vector>

namespace cocos2d {

bool isBlank(char16_t code) {
    return code == ' ' || code == '\t' || code == '\r' || code == 0x3000 ||
           (code >= 0x2000 && code <= 0x200B && code != 0x2007);
}

bool isCjk(char16_t code) {
    constexpr std::pair<char16_t, char16_t> kRanges[] = {
        {0x1100, 0x11FF}, // jamo
        {0x2E80, 0x9FFF}, // radicals, punctuation, kana, ideographs
        {0xAC00, 0xD7AF}, // hangul
        {0xF900, 0xFAFF}, // compatibility ideographs
        {0xFE30, 0xFE4F}, // compatibility forms
        {0xFF00, 0xFFEF}, // full and half widths
    };
    return code >= kRanges[0].first &&
           std::ranges::any_of(kRanges, [code](auto range) { return code >= range.first && code <= range.second; });
}

namespace {

struct Line {
    size_t begin, end;
    float width;
    bool isHyphenated = false; // the last cell is a visible soft hyphen
};

// A line may end at a blank, and next to a CJK character. It may not end after an opening mark, before a closing mark,
// or between a number and its unit.
bool mayBreak(char16_t last, char16_t next) {
    constexpr std::u16string_view kUnitsBefore = u"$£¥€№＄￡￥￦", kUnitsBehind = u"%°‰′″℃℉％￠";
    constexpr std::u16string_view kOpening = u"([{‘“〈《「『【〔〖〘〚〝（［｛｟｢";
    constexpr std::u16string_view kClosing =
        u"!),.:;?]}’”…‥‧–—、。々〉》」』】〕〗〙〛〞〟゛゜ゝゞヽヾー・！），．：；？］｝～｠｡｣､･ｰﾞﾟ";
    const auto isDigit = [](char16_t code) { return code >= '0' && code <= '9'; };
    const auto isOf = [](char16_t code, std::u16string_view marks) { return marks.find(code) != marks.npos; };
    const auto isUnit = [&](char16_t code) { return isOf(code, kUnitsBefore) || isOf(code, kUnitsBehind); };
    if (isBlank(last)) return true;
    if (last == kSoftHyphen) return false; // fillLine() handles it
    if (!isCjk(last) && !isCjk(next)) return false;
    if ((isDigit(last) && isUnit(next)) || (isUnit(last) && isDigit(next))) return false;
    return !isOf(last, kOpening) && !isOf(last, kUnitsBefore) && !isOf(next, kClosing) && !isOf(next, kUnitsBehind);
}

// True if the previous cell is a hyphen within a word. A minus sign, a double dash and ":-)" do not count.
bool isBehindHyphen(std::span<const TextCell> cells, size_t next) {
    const auto isOfWord = [](char16_t code) {
        return code < 0x80 ? std::isalnum(code) != 0 : code >= 0xC0 && !(code >= 0x2000 && code < 0x2C00);
    };
    const char16_t last = cells[next - 1].code;
    return (last == '-' || last == 0x2010) && isOfWord(cells[next - 2].code) && isOfWord(cells[next].code);
}

// Sets the pens from `begin` on, until the line is full or ends with a line feed. A line has at least one cell.
Line fillLine(std::span<TextCell> cells, size_t begin, float limit) {
    float x = 0, inkEnd = 0;
    bool hasInk = false;
    Line atLastBreak{begin, begin, 0}, atLastHyphen = atLastBreak;
    size_t next = begin;
    while (next < cells.size()) {
        const size_t index = next++;
        TextCell &cell = cells[index];
        cell.pen.x = x;
        if (cell.code == '\n') break;
        if (index > begin) cell.pen.x += cell.kerning;
        const float end = cell.pen.x + cell.advance;
        cell.isHidden = cell.code == kSoftHyphen;
        if (cell.isHidden) {
            if (hasInk && end <= limit) atLastBreak = {begin, next, end, true};
            continue;
        }
        x = end;
        if (isBlank(cell.code)) continue;
        if (hasInk && mayBreak(cells[index - 1].code, cell.code)) atLastBreak = {begin, index, inkEnd};
        if (index >= begin + 2 && isBehindHyphen(cells, index)) atLastHyphen = {begin, index, inkEnd};
        if (hasInk && x > limit)
            return atLastBreak.end > begin    ? atLastBreak
                   : atLastHyphen.end > begin ? atLastHyphen
                                              : Line{begin, index, inkEnd};
        inkEnd = x;
        hasInk = true;
    }
    return {begin, next, x > limit ? inkEnd : x};
}

// The alignments are 0, 1 and 2, which is also how many halves of `room` come before the text.
float getShift(auto alignment, float room) { return room > 0 ? room * float(alignment) / 2 : 0; }

} // namespace

Size layOutText(std::span<TextCell> cells, const TextBox &box) {
    const float limit = box.dimensions.width > 0 ? box.dimensions.width
                        : box.maxLineWidth > 0   ? box.maxLineWidth
                                                 : INFINITY;
    std::vector<Line> lines;
    float widest = 0;
    for (size_t begin = 0; begin < cells.size(); begin = lines.back().end)
        widest = std::max(widest, lines.emplace_back(fillLine(cells, begin, limit)).width);
    const bool endsWithEmptyLine = !cells.empty() && cells.back().code == '\n';
    const float height = float(lines.size() + endsWithEmptyLine) * box.lineHeight;

    const Size size{box.dimensions.width > 0 ? box.dimensions.width : widest,
                    box.dimensions.height > 0 ? box.dimensions.height : height};
    float top = getShift(box.vertical, size.height - height);
    for (const Line &line : lines) {
        if (line.isHyphenated) cells[line.end - 1].isHidden = false;
        const float left = getShift(box.horizontal, size.width - line.width);
        for (TextCell &cell : cells.subspan(line.begin, line.end - line.begin)) cell.pen = {cell.pen.x + left, top};
        top += box.lineHeight;
    }
    return size;
}

} // namespace cocos2d
