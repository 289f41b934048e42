/*
 * Finds places for rectangles in a texture of fixed size, by one of four algorithms chosen by name
 * through findFactory. The shared base class checks the size, aligns the width and leaves the
 * choice of a place to the subclass. Two algorithms compare places with BestFit, and two keep
 * lines whose rows and columns can be released. init must run before insert, and calling it again
 * forgets all places.
 */
#include "uikit/pack/BinPackAlgorithm.h"

#include "engine/common/RoundUp.h"
#include "uikit/pack/SpanAllocator.h"

#include <algorithm>
#include <optional>

// If several places are equally good, the first in the list wins, so all lists keep their order.

namespace cocos2d {

using kivo::common::RoundUp;

namespace {

int roundDown(int value, int unit) { return value - value % unit; }

// Base class of the four algorithms.
class AlignedPacker : public BinPackAlgorithm_Base {
public:
    bool init(int width, int height, int spacing, int alignX, int alignY) final {
        _width = width, _height = height, _spacing = spacing;
        // An alignment of 0 would make roundDown divide by zero.
        _alignX = std::max(alignX, 1), _alignY = std::max(alignY, 1);
        startOver();
        return true;
    }
    bool insert(int width, int height, BinRect *out) final {
        if (width < 0 || height < 0 || width > _width || height > _height) return false;
        // Aligning can make the width larger than the texture: 9 becomes 12 with an alignment of
        // 4. So place has to check the width again. On failure, out keeps its old value.
        const std::optional<BinRect> rect = place(RoundUp(width, _alignX), height);
        if (rect && out) *out = *rect;
        return rect.has_value();
    }

protected:
    virtual void startOver() = 0;
    // `width` is already aligned.
    virtual std::optional<BinRect> place(int width, int height) = 0;

    // Aligned like the sizes, so that the next item starts on an aligned position: a spacing of 2
    // with an alignment of 4 becomes 4.
    int getSpacingX() const { return RoundUp(_spacing, _alignX); }
    int getSpacingY() const { return RoundUp(_spacing, _alignY); }

    int _width = 0, _height = 0, _spacing = 0, _alignX = 1, _alignY = 1;
};

// Best short side fit: finds the place that leaves the least space on its tighter side. If that is equal, the other
// side decides.
class BestFit {
public:
    // Returns true if this place is better than all before it.
    bool offer(int leftX, int leftY) {
        const std::pair<int, int> left = std::minmax(leftX, leftY);
        // A negative rest means that the item does not fit. Rests of (5, 40) beat (10, 10) because
        // 5 is less than 10, and (5, 30) beats (5, 40). An equal pair is refused, which keeps the
        // first place.
        if (left.first < 0 || (_best && left >= *_best)) return false;
        _best = left;
        return true;
    }

private:
    std::optional<std::pair<int, int>> _best;
};

class BinPackAlgorithm_Lines final : public AlignedPacker {
public:
    bool remove(const BinRect &) override { return false; }

private:
    struct Line {
        int height, y, x;
    };

    void startOver() override {
        _usableWidth = roundDown(_width, _alignX);
        _remainingHeight = roundDown(_height, _alignY);
        _lines.clear();
    }

    std::optional<BinRect> place(int width, int height) override {
        height = RoundUp(height, _alignY);
        BestFit fit;
        auto best = _lines.end();
        for (auto line = _lines.begin(); line != _lines.end(); ++line)
            if (fit.offer(_usableWidth - line->x - width, line->height - height)) best = line;
        // A new line competes as one more place and, being offered last, must be strictly better.
        // For an item of 30 x 10 and a width of 100, a line of height 20 filled up to 40 leaves
        // (10, 30). A new line with 50 rows remaining leaves (40, 70), so the old line wins.
        if (fit.offer(_usableWidth - width, _remainingHeight - height)) {
            best = _lines.insert(_lines.end(), {height, _height - _remainingHeight, 0});
            _remainingHeight = std::max(0, _remainingHeight - height - getSpacingY());
        }
        if (best == _lines.end()) return {};

        const BinRect rect{best->x, best->y, width, height};
        best->x += width + getSpacingX();
        if (best->x >= _usableWidth) _lines.erase(best);
        return rect;
    }

    int _usableWidth = 0, _remainingHeight = 0;
    std::vector<Line> _lines; // lines that have room left
};

// Lines that release their rows and columns. They fill the texture from the far corner.
template <bool sharesTallerLines>
class ReusedLines final : public AlignedPacker {
public:
    bool remove(const BinRect &rect) override {
        const auto line = std::ranges::find(_lines, rect.y, &Line::y);
        if (line == _lines.end()) return true;
        line->columns.release(uint32_t(rect.x));
        // Only an empty line gives its rows back, and they can then serve a line of another
        // height.
        if (line->columns.isUnused()) {
            _rows.release(uint32_t(line->y));
            _lines.erase(line);
        }
        return true;
    }

private:
    struct Line {
        int y, height;
        SpanAllocator columns;
    };

    void startOver() override {
        _rows.init(uint32_t(_height), 0, uint32_t(_alignY));
        _lines.clear();
    }

    std::optional<BinRect> place(int width, int height) override {
        // The rows were set up with a spacing of 0, so the gap between lines is part of the
        // height: 30 with a spacing of 2 takes 32 rows.
        height = RoundUp(height + _spacing, _alignY);
        Line *best = nullptr;
        for (Line &line : _lines) {
            // For a height of 22 and lines of 32 and 24, the generic version takes the 24, the
            // lowest that is tall enough. The dynamic version needs exactly 22 and opens a new
            // line.
            const bool suits = sharesTallerLines ? line.height >= height : line.height == height;
            if (suits && (!best || line.height < best->height) && line.columns.canFit(uint32_t(width))) best = &line;
        }
        if (!best) best = openLine(width, height);
        if (!best) return {};
        return BinRect{int(best->columns.allocate(uint32_t(width))), best->y, width, height};
    }

    // Reserves no rows for an item that is too wide.
    Line *openLine(int width, int height) {
        SpanAllocator columns{uint32_t(_width), uint32_t(_spacing), uint32_t(_alignX)};
        const uint32_t y = columns.canFit(uint32_t(width)) ? _rows.allocate(uint32_t(height)) : SpanAllocator::kNone;
        return y == SpanAllocator::kNone ? nullptr : &_lines.emplace_back(int(y), height, std::move(columns));
    }

    SpanAllocator _rows;
    std::vector<Line> _lines;
};
using BinPackAlgorithm_LinesDynamic = ReusedLines<false>;
using BinPackAlgorithm_LinesGeneric = ReusedLines<true>;

class BinPackAlgorithm_MaxRects final : public AlignedPacker {
public:
    bool remove(const BinRect &rect) override {
        // Added as it is, without joining its neighbours, so a later item has to fit into a single
        // free rect.
        _free.push_back(rect);
        return true;
    }

private:
    void startOver() override { _free = {{0, 0, roundDown(_width, _alignX), roundDown(_height, _alignY)}}; }

    std::optional<BinRect> place(int width, int height) override {
        height = RoundUp(height, _alignY);
        BestFit fit;
        auto best = _free.end();
        for (auto rect = _free.begin(); rect != _free.end(); ++rect)
            if (fit.offer(rect->w - width, rect->h - height)) best = rect;
        if (best == _free.end()) return {};

        // Copied, because erasing ends the iterator. The rest is split into two pieces that do not
        // overlap: a strip to the right, as high as the item, and everything below at full width.
        // An item of 30 x 20 with a spacing of 2 in a free 100 x 100 leaves 68 x 20 at (32, 0) and
        // 100 x 78 at (0, 22).
        const BinRect cut = *best;
        _free.erase(best);
        const int right = width + getSpacingX(), below = height + getSpacingY();
        if (right < cut.w) _free.push_back({cut.x + right, cut.y, cut.w - right, height});
        if (below < cut.h) _free.push_back({cut.x, cut.y + below, cut.w, cut.h - below});
        return BinRect{cut.x, cut.y, width, height};
    }

    std::vector<BinRect> _free;
};

template <class Packer>
RefPtr<BinPackAlgorithm_Base> make() {
    return RefPtr<BinPackAlgorithm_Base>::adopt(new Packer);
}

constexpr std::pair<std::string_view, BinPackAlgorithm_Base::Factory> kFactories[] = {
    {"Lines", make<BinPackAlgorithm_Lines>},
    {"LinesDynamic", make<BinPackAlgorithm_LinesDynamic>},
    {"Lines_Generic", make<BinPackAlgorithm_LinesGeneric>},
    {"MaxRects", make<BinPackAlgorithm_MaxRects>},
};

} // namespace

BinPackAlgorithm_Base::Factory BinPackAlgorithm_Base::findFactory(std::string_view name) {
    // The name must match exactly, including case and underscore. Callers have to expect null for
    // an unknown one.
    for (const auto &[known, factory] : kFactories)
        if (known == name) return factory;
    return nullptr;
}

} // namespace cocos2d
