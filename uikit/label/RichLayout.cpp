#include "uikit/label/RichLayout.h"

#include "uikit/font/FontDefinition.h"

namespace cocos2d::RichDetail {

namespace {

// Sets the x of the atoms, and passes each line to closeLine(atoms, height). Returns the width of the widest line.
int64_t breakLines(std::span<Atom> atoms, const AtlasLines &lines, auto closeLine) {
    const int maxWidth = truncateLength(lines.box.width), base = truncateLength(lines.lineHeight);
    int64_t x = 0, widest = 0;
    int lineHeight = base;
    size_t begin = 0;
    for (size_t index = 0; index < atoms.size(); ++index) {
        Atom &atom = atoms[index];
        if (atom.isMissing) continue;
        const int width = truncateLength(lines.additionalKerning + atom.size.width);
        const int height = truncateLength(atom.size.height);
        if (atom.kind != AtomKind::EOL && (maxWidth == 0 || x + width < maxWidth)) {
            lineHeight = std::max(lineHeight, height);
        } else {
            closeLine(atoms.subspan(begin, index - begin), lineHeight);
            begin = index;
            x = 0;
            lineHeight = truncateLength(float(std::max(base, height)) + lines.extraLineHeight);
        }
        atom.position.x = float(x);
        x += width;
        widest = std::max(widest, x);
    }
    if (begin < atoms.size()) closeLine(atoms.subspan(begin), lineHeight);
    return widest;
}

bool isBelowOrAbove(const Atom &atom, const Vec2 &point) {
    return atom.kind == AtomKind::Char && point.x >= atom.position.x && point.x <= atom.position.x + atom.size.width;
}

// In both labels, an atom extends from its y toward smaller values.
bool isLevelWith(const Atom &atom, const Vec2 &point) {
    return point.y >= atom.position.y - atom.size.height && point.y <= atom.position.y;
}

} // namespace

Extent layOutForTexture(std::span<Atom> atoms, int fontLineHeight, const Size &box) {
    int64_t y = 0;
    int64_t overflow = 0; // height of the lines below the box; each of them moves the images before it up
    const int64_t widest = breakLines(atoms, {float(fontLineHeight), box}, [&](std::span<Atom> line, int height) {
        y += height;
        if (float(y) > box.height) overflow += height;
        for (Atom &atom : line)
            atom.position.y =
                atom.kind == AtomKind::Image ? std::max(0.f, box.height - float(y)) - float(overflow) : float(y);
    });
    for (Atom &atom : atoms)
        if (atom.kind == AtomKind::Image) atom.position.y += float(overflow);
    return {widest, y};
}

// A low character, such as a hyphen, can be clicked in the full height of its row. If the point is on a letter itself,
// that letter comes first, because the spaces of neighbors share an edge.
const Atom *hitInTexture(std::span<const Atom> atoms, const Vec2 &point) {
    const auto isInk = [&](const Atom &atom) { return isBelowOrAbove(atom, point) && isLevelWith(atom, point); };
    if (const auto hit = std::ranges::find_if(atoms, isInk); hit != atoms.end()) return &*hit;
    const auto isInRow = [&](const Atom &atom) {
        return isBelowOrAbove(atom, point) && point.y <= atom.position.y &&
               std::ranges::any_of(atoms, [&](const Atom &other) {
                   return other.kind == AtomKind::Char && other.position.y == atom.position.y &&
                          point.y >= atom.position.y + other.glyphOffset.y;
               });
    };
    const auto hit = std::ranges::find_if(atoms, isInRow);
    return hit == atoms.end() ? nullptr : &*hit;
}

Extent layOutForAtlas(std::span<Atom> atoms, const AtlasLines &lines) {
    const int base = truncateLength(lines.lineHeight);
    const float half = lines.spacing / 2;
    int y = 0;
    const int64_t widest = breakLines(atoms, lines, [&](std::span<Atom> line, int height) {
        y = truncateLength(float(height) + lines.spacing + float(y));
        for (Atom &atom : line)
            if (!atom.isMissing)
                atom.position.y = atom.kind == AtomKind::Char ? float(base - y) - atom.glyphOffset.y + half
                                                              : atom.size.height - float(y) - 1 + half;
    });
    const int height = std::max(y, truncateLength(lines.box.height));
    for (Atom &atom : atoms) atom.position.y += float(height);
    return {widest, height};
}

const Atom *hitInAtlas(std::span<const Atom> atoms, const Vec2 &point) {
    int bottom = INT32_MAX, top = INT32_MIN;
    const Atom *hit = nullptr;
    auto getLineTop = [](const Atom &atom) { return atom.position.y + atom.glyphOffset.y; };
    for (const Atom &atom : atoms) {
        if (isLevelWith(atom, point)) {
            bottom = std::min(bottom, truncateLength(atom.position.y - atom.size.height));
            top = std::max(top, truncateLength(atom.position.y));
        }
        if (!isBelowOrAbove(atom, point)) continue;
        if (!hit) {
            if (point.y >= float(bottom) && point.y <= float(top)) hit = &atom;
        } else if (point.y >= atom.position.y - atom.size.height && point.y <= getLineTop(atom) &&
                   getLineTop(atom) < getLineTop(*hit)) {
            hit = &atom; // Letters that begin low in their line reach into this one.
        }
    }
    return hit;
}

Vec2 getEndOf(const Atom &atom) {
    return atom.position + Vec2{atom.size.width, atom.kind == AtomKind::Image ? atom.size.height : 0};
}

} // namespace cocos2d::RichDetail
