#include "uikit/richtext/RichTextMarkup.h"

#include "engine/common/NumberText.h"

#include <optional>

namespace cocos2d::ui {

namespace {

using Text = std::string_view;

constexpr int kUnderlineSize = 2;

enum class Tag { Size, FontName, Outline, Shadow, Link, Image, Color, Underline, Break };

struct TagName {
    Text name; // a tag only has to begin with it
    Tag tag;
    bool needsValue;
};
constexpr TagName kTags[] = {
    {"size", Tag::Size, true},      {"fontname", Tag::FontName, true}, {"outline", Tag::Outline, true},
    {"shadow", Tag::Shadow, false}, {"link", Tag::Link, true},         {"img", Tag::Image, true},
    {"color", Tag::Color, true},    {"u", Tag::Underline, false},      {"br", Tag::Break, false},
};

std::optional<Text> findAfter(Text text, Text mark) {
    const size_t at = text.find(mark);
    return at == text.npos ? std::nullopt : std::optional(text.substr(at + mark.size()));
}

// Both read as far as possible. The result is 0 if the text is not a number.
float readNumber(Text text) {
    float number = 0;
    kivo::common::ReadNumber(text, number);
    return std::isfinite(number) ? number : 0;
}

Color4B readColor(Text text) {
    const auto rgba = uint32_t(std::strtoul(std::string(text).c_str(), nullptr, 16));
    return {uint8_t(rgba >> 24), uint8_t(rgba >> 16), uint8_t(rgba >> 8), uint8_t(rgba)};
}

// Returns the text between the first two quotes. If there is only one, reads to the end; if there is none, returns
// everything.
std::string readQuoted(Text text) {
    const std::optional<Text> inside = findAfter(text, "\"");
    return std::string(inside ? inside->substr(0, inside->find('"')) : text);
}

class Parser {
public:
    Parser(const std::string &fontFile, float fontSize, float width)
        : _plain{.fontName = fontFile, .fontSize = fontSize, .outlineColor = {}}, _style(_plain), _width(width) {}

    std::vector<RefPtr<RichElement>> parse(Text rest) {
        while (true) {
            addSegment(rest.substr(0, rest.find('<')));
            rest = findAfter(rest, "<").value_or("");
            if (rest.empty()) return std::move(_elements);

            const bool closes = rest.starts_with('/');
            const Text tag = rest.substr(closes);
            const auto known = std::ranges::find_if(kTags, [tag](auto &each) { return tag.starts_with(each.name); });
            if (known == std::end(kTags)) continue; // not a tag: the text continues without the '<'
            const size_t end = tag.find('>');
            if (end == tag.npos) return std::move(_elements);

            const std::optional<Text> value = findAfter(tag.substr(0, end), "=");
            if (closes)
                close(known->tag);
            else if (value || !known->needsValue)
                open(known->tag, value);
            rest = tag.substr(end + 1);
        }
    }

private:
    void open(Tag tag, std::optional<Text> value) {
        switch (tag) {
        case Tag::Size:
            _style.fontSize = float(kivo::common::ReadClamped(*value));
            break;
        case Tag::FontName:
            _style.fontName = readQuoted(*value);
            break;
        case Tag::Outline:
            _style.outline = kivo::common::ReadClamped(*value);
            if (const std::optional<Text> color = findAfter(*value, "=")) _style.outlineColor = readColor(*color);
            break;
        case Tag::Shadow:
            _style.shadow = true;
            break;
        case Tag::Link:
            _link = readQuoted(*value);
            break;
        case Tag::Image:
            addImage(*value);
            break;
        case Tag::Color:
            _style.textColor = readColor(*value);
            break;
        case Tag::Underline:
            _style.underlineSize = kUnderlineSize;
            _style.underlineColor = value ? readColor(*value) : Color4B::WHITE;
            break;
        case Tag::Break:
            _elements.emplace_back(RichElementBr::create());
            break;
        }
    }

    void close(Tag tag) {
        switch (tag) {
        case Tag::Size:
            _style.fontSize = _plain.fontSize;
            break;
        case Tag::FontName:
            _style.fontName = _plain.fontName;
            break;
        case Tag::Outline:
            _style.outline = _plain.outline;
            _style.outlineColor = _plain.outlineColor;
            break;
        case Tag::Shadow:
            _style.shadow = false;
            break;
        case Tag::Link:
            _link.clear();
            break;
        case Tag::Image:
            break;
        case Tag::Color:
            _style.textColor = _plain.textColor;
            break;
        case Tag::Underline:
            _style.underlineSize = _plain.underlineSize;
            _style.underlineColor = _plain.underlineColor;
            break;
        case Tag::Break:
            _elements.emplace_back(RichElementBr::create());
            break;
        }
    }

    void addImage(Text value) {
        RichElementImage *image = RichElementImage::create(readQuoted(value));
        if (const std::optional<Text> scale = findAfter(value, "scale=")) image->setScale(readNumber(*scale));
        add(*image);
    }

    // Only the first line feed ends the row. The label handles the others.
    void addSegment(Text segment) {
        addText(segment.substr(0, segment.find('\n')));
        const std::optional<Text> after = findAfter(segment, "\n");
        if (!after) return;
        Node *blankRow = Node::create();
        blankRow->setContentSize({_width, 1});
        _elements.emplace_back(RichElementCustomNode::create(blankRow));
        addText(*after);
    }

    void addText(Text text) {
        if (text.empty()) return;
        RichElementText::Style style = _style;
        if (style.outline <= 0) {
            style.outline = _plain.outline;
            style.outlineColor = Color4B::BLACK;
        }
        if (style.underlineSize > 0 && style.underlineColor.a == 0) style.underlineColor = style.textColor;
        add(*makeAutoreleased<RichElementText>(std::string(text), std::move(style)));
    }

    void add(RichElement &element) {
        element.setLinkUrl(_link);
        _elements.emplace_back(&element);
    }

    const RichElementText::Style _plain;
    RichElementText::Style _style;
    std::string _link;
    const float _width;
    std::vector<RefPtr<RichElement>> _elements;
};

} // namespace

std::vector<RefPtr<RichElement>> parseRichTextMarkup(std::string_view markup, const std::string &fontFile,
                                                     float fontSize, float width) {
    return Parser(fontFile, fontSize, width).parse(markup);
}

} // namespace cocos2d::ui
