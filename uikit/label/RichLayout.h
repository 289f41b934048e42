#pragma once

#include "uikit/label/RichMarkup.h"

#include <span>

// Positions the atoms of the two rich labels, and finds the atom at a point. Lines may break between any two atoms. An
// atom that would end exactly at the edge does not fit. All lengths are truncated to whole units, and scripts depend on
// the results.

namespace cocos2d::RichDetail {

struct Extent {
    int64_t width, height;

    bool operator==(const Extent &) const = default;
};

// --- LabelRich. y counts down. The position of a character is on the baseline of its line. The position of an image is
// the top left corner of its sprite in the label's space, with y up; images extend below their line

// If the box has no width, the lines are not limited. Returns the height of the lines, not that of the box.
Extent layOutForTexture(std::span<Atom> atoms, int fontLineHeight, const Size &box);
// Returns the first character whose space contains the point, or null. The space reaches from the baseline up to the
// highest letter in the row.
const Atom *hitInTexture(std::span<const Atom> atoms, const Vec2 &point);

// --- Label. y counts up. The position of every atom is at its top edge. The text and images of a line are aligned at
// its bottom

struct AtlasLines {
    float lineHeight = 0;
    Size box;
    float additionalKerning = 0; // after every atom, including marks
    float spacing = 0;           // half above and half below each line
    float extraLineHeight = 0;   // for each line except the first
};

// The height is at least that of the box.
Extent layOutForAtlas(std::span<Atom> atoms, const AtlasLines &lines);
// Starts with the first atom at the point's height. Returns the first character above or below the point, or a
// character of a lower line if it contains the point. Null if there is none.
const Atom *hitInAtlas(std::span<const Atom> atoms, const Vec2 &point);

// --- Both

// The position directly after the atom.
Vec2 getEndOf(const Atom &atom);

} // namespace cocos2d::RichDetail
