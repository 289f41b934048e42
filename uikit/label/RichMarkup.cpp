#include "uikit/label/RichMarkup.h"

#include "engine/common/ByteText.h"
#include "uikit/base/StringUtils.h"

#include <optional>
#include <utility>

namespace cocos2d::RichDetail {

namespace {

enum class Effect { Hash, Palette, FirstColor, PreviousColor, HexColor, StartRun, EndRun, Picture, LineBreak };

struct Escape {
    char16_t letter;
    Effect effect;
    size_t entry = 0; // of the palette
    std::optional<Dialect> only;
};

// What may follow a '#', besides an emote's digits.
constexpr Escape kEscapes[] = {
    {'#', Effect::Hash},
    {'R', Effect::Palette, 0},
    {'G', Effect::Palette, 1},
    {'B', Effect::Palette, 2},
    {'Y', Effect::Palette, 3},
    {'W', Effect::Palette, 4},
    {'K', Effect::Palette, 5},
    {'U', Effect::Palette, 6, Dialect::Atlas},
    {'O', Effect::Palette, 7, Dialect::Atlas},
    {'P', Effect::Palette, 8, Dialect::Atlas},
    {'D', Effect::Palette, 9, Dialect::Atlas},
    {'n', Effect::Palette, 4, Dialect::Texture},
    {'n', Effect::FirstColor, 0, Dialect::Atlas},
    {'l', Effect::PreviousColor},
    {'c', Effect::HexColor},
    {'E', Effect::StartRun},
    {'e', Effect::EndRun},
    {'p', Effect::Picture},
    {'r', Effect::LineBreak},
};

class Parser {
public:
    Parser(std::u16string_view text, Dialect dialect, const Color3B &firstColor, Pen &pen)
        : _rest(text), _dialect(dialect), _firstColor(firstColor), _pen(pen) {}

    Markup parse() && {
        if (!_rest.empty()) appendColor(_firstColor);
        while (!_rest.empty()) {
            const char16_t unit = take();
            if (unit == '#')
                parseEscape();
            else if (unit == '\n')
                append({AtomKind::EOL});
            else
                appendChar(unit);
        }
        return std::move(_markup);
    }

private:
    // --- Reading

    char16_t take() {
        const char16_t unit = _rest.front();
        _rest.remove_prefix(1);
        return unit;
    }
    bool hasDigitAt(size_t index) const { return index < _rest.size() && _rest[index] >= '0' && _rest[index] <= '9'; }

    // Looks only at the low byte of each unit.
    uint32_t takeHexNumber() {
        uint32_t number = 0;
        for (int count = 0; count < 6 && !_rest.empty(); ++count, take()) {
            const int digit = kivo::common::HexDigitValue(char(_rest.front()));
            if (digit < 0) break;
            number = number << 4 | uint32_t(digit);
        }
        return number;
    }

    // Reads a name in parentheses; the closing one may be missing. Each unit gives its low byte. With `keepsHighUnits`,
    // units above U+00FF give their UTF-8 instead.
    std::optional<std::string> takeName(bool keepsHighUnits) {
        if (!_rest.starts_with('(')) return {};
        take();
        std::string name;
        for (char16_t unit; !_rest.empty() && (unit = take()) != ')';) {
            std::string bytes(1, char(unit));
            if (keepsHighUnits && unit > 0xFF) StringUtils::UTF16ToUTF8({&unit, 1}, bytes);
            name += bytes;
        }
        return name;
    }

    // --- Escapes. If one is unknown, only its '#' is dropped

    void parseEscape() {
        if (hasDigitAt(0)) return parseEmote();
        for (const Escape &escape : kEscapes)
            if (_rest.starts_with(escape.letter) && escape.only.value_or(_dialect) == _dialect) {
                take();
                return apply(escape);
            }
    }

    void apply(const Escape &escape) {
        switch (escape.effect) {
        case Effect::Hash:
            return appendChar('#');
        case Effect::Palette:
            return appendColor(unpackColor((*_pen.palette)[escape.entry]));
        case Effect::FirstColor:
            return appendColor(_firstColor);
        case Effect::PreviousColor:
            return appendColor(_pen.previousColor);
        case Effect::HexColor:
            return appendColor(unpackColor(takeHexNumber()));
        case Effect::StartRun:
            if (const auto name = takeName(_dialect == Dialect::Atlas)) appendEventStart(*name);
            return;
        case Effect::EndRun:
            _eventNumber = 0;
            return append({AtomKind::EventEnd});
        case Effect::Picture:
            if (const auto name = takeName(false)) appendImage({*name});
            return;
        case Effect::LineBreak:
            return append({AtomKind::EOL});
        }
    }

    void parseEmote() {
        int number = 0, variant = -1;
        for (int count = 0; count < 3 && hasDigitAt(0); ++count) number = 10 * number + (take() - '0');
        if (_dialect == Dialect::Atlas && _rest.starts_with('_') && hasDigitAt(1)) {
            take();
            variant = take() - '0';
        }
        appendImage({getEmoteFrameName(number, 0), number, variant});
    }

    // --- Atoms

    void append(const Atom &atom) { _markup.atoms.push_back(atom); }
    void appendChar(char16_t code) { append({.kind = AtomKind::Char, .code = code, .eventNumber = _eventNumber}); }

    void appendColor(Color3B color) {
        _pen.previousColor = std::exchange(_pen.currentColor, color);
        append({.kind = AtomKind::Color, .color = color});
    }

    void appendEventStart(const std::string &name) {
        _markup.eventNames.push_back(name);
        _eventNumber = int(_markup.eventNames.size());
        append({.kind = AtomKind::EventStart, .eventNumber = _eventNumber});
    }

    void appendImage(Image image) {
        append({.kind = AtomKind::Image, .image = int(_markup.images.size())});
        _markup.images.push_back(std::move(image));
    }

    std::u16string_view _rest;
    const Dialect _dialect;
    const Color3B _firstColor;
    Pen &_pen;
    int _eventNumber = 0;
    Markup _markup;
};

} // namespace

Markup parseMarkup(std::u16string_view text, Dialect dialect, const Color3B &firstColor, Pen &pen) {
    return Parser(text, dialect, firstColor, pen).parse();
}

std::string getEmoteFrameName(int emote, int frame) { return StringUtils::format("emote/%d/%05d.png", emote, frame); }

} // namespace cocos2d::RichDetail
