#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/label/RichColorDef.h"

#include <vector>

// The markup of the two rich labels (docs/ui-text.md), and the flat list that it is read into.

namespace cocos2d::RichDetail {

enum class AtomKind : uint8_t { Char = 1, Color, Image, EventStart, EventEnd, EOL };

struct Atom {
    AtomKind kind;
    bool isMissing = false; // the font lacks the character: it takes no space
    char16_t code = 0;
    Color3B color;
    int eventNumber = 0; // run that contains the character or starts at the mark, counted from 1; 0 for none
    int image = 0;       // index in Markup::images
    // The label measures these two: the offset from the pen to a character's bitmap, with y down, and the space that
    // the atom takes.
    Vec2 glyphOffset;
    Size size;
    Vec2 position; // set by the layout
};

struct Image {
    std::string name;
    int emote = -1;   // number of the emote; -1 for other pictures
    int variant = -1; // frame on which the emote stops; -1 if it never stops
};

struct Markup {
    std::vector<Atom> atoms;
    std::vector<std::string> eventNames;
    std::vector<Image> images;

    // Empty for a character outside of all runs.
    std::string getEventName(const Atom &atom) const {
        return atom.eventNumber > 0 ? eventNames[size_t(atom.eventNumber - 1)] : "";
    }
};

enum class Dialect {
    Texture, // LabelRich
    Atlas,   // Label: four more colors, "#n" is the first color, emotes have variants, run names may be non-Latin
};

// What a label keeps from one parse to the next.
struct Pen {
    const RichColorDef::Palette *palette = &RichColorDef::getInstance()->getColorDef("");
    Color3B previousColor = Color3B::WHITE;
    Color3B currentColor = Color3B::WHITE;
};

// Unless the text is empty, the first atom sets the first color.
Markup parseMarkup(std::u16string_view text, Dialect dialect, const Color3B &firstColor, Pen &pen);

std::string getEmoteFrameName(int emote, int frame);

} // namespace cocos2d::RichDetail
