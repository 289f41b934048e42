#pragma once

#include "uikit/label/RichMarkup.h"

#include <span>

// Where the atoms of the two rich labels go, and which of them a point hits. Both break between any two atoms, and an
// atom that would end exactly at the edge does not fit. They work in whole units; scripts place things by the results.

namespace cocos2d::RichDetail {

struct Extent {
    int64_t width, height;

    bool operator==(const Extent &) const = default;
};

// --- LabelRich: y counts down, and a character stands on its line's baseline. Images get the top left corners of their
// sprites in the label's space, y up; they hang below their line

// A box without width does not limit the lines. The height is that of the lines alone.
Extent layOutForTexture(std::span<Atom> atoms, int fontLineHeight, const Size &box);
// The first character whose room holds the point: from the baseline up to the highest ink of its row. Or null.
const Atom *hitInTexture(std::span<const Atom> atoms, const Vec2 &point);

// --- Label: y counts up, and every atom has its top edge. Text and images of a line end at its bottom

struct AtlasLines {
    float lineHeight = 0;
    Size box;
    float additionalKerning = 0; // after every atom, marks too
    float spacing = 0;           // half above and half below each line
    float extraLineHeight = 0;   // of each line but the first
};

// The height is at least the box's.
Extent layOutForAtlas(std::span<Atom> atoms, const AtlasLines &lines);
// From the first atom on that is level with the point: the first character above or below it, or the one of a lower
// line that the point is in. Null when there is none.
const Atom *hitInAtlas(std::span<const Atom> atoms, const Vec2 &point);

// --- Both

// Just after it.
Vec2 getEndOf(const Atom &atom);

} // namespace cocos2d::RichDetail
