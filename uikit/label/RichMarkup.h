#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/label/RichColorDef.h"

#include <vector>

// The markup of the two rich labels (docs/ui-text.md), and the flat list that it is read into.

namespace cocos2d::RichDetail {

enum class AtomKind : uint8_t { Char = 1, Color, Image, EventStart, EventEnd, EOL };

struct Atom {
    AtomKind kind;
    bool isMissing = false; // a character that the font cannot show: it takes no place
    char16_t code = 0;
    Color3B color;
    int eventNumber = 0; // of the run that a character lies in or a mark starts, from 1; 0 for none
    int image = 0;       // its place in Markup::images
    // The label measures these two: from the pen to a character's bitmap, y down, and the room that the atom takes.
    Vec2 glyphOffset;
    Size size;
    Vec2 position; // the layout's result
};

struct Image {
    std::string name;
    int emote = -1;   // its number, when it is one
    int variant = -1; // the frame that an emote comes to rest on
};

struct Markup {
    std::vector<Atom> atoms;
    std::vector<std::string> eventNames;
    std::vector<Image> images;

    // Empty for a character outside all runs.
    std::string getEventName(const Atom &atom) const {
        return atom.eventNumber > 0 ? eventNames[size_t(atom.eventNumber - 1)] : "";
    }
};

enum class Dialect {
    Texture, // of LabelRich
    Atlas,   // of Label: four more colours, "#n" is the first colour, emotes have variants, run names keep their text
};

// What a label keeps from one parse to the next.
struct Pen {
    const RichColorDef::Palette *palette = &RichColorDef::getInstance()->getColorDef("");
    Color3B previousColor = Color3B::WHITE;
    Color3B currentColor = Color3B::WHITE;
};

// The atoms of a text that is not empty begin with a change to the first colour.
Markup parseMarkup(std::u16string_view text, Dialect dialect, const Color3B &firstColor, Pen &pen);

std::string getEmoteFrameName(int emote, int frame);

} // namespace cocos2d::RichDetail
