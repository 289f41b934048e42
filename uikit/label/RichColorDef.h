#pragma once

#include "uikit/base/Color.h"

#include <array>
#include <map>
#include <string>

namespace cocos2d {

// The palettes for the color letters of the markup, by name. Main thread only.
class RichColorDef {
public:
    using Palette = std::array<uint32_t, 10>; // 0xRRGGBB
    static constexpr Palette kDefault = {0xFF0000, 0x00FF00, 0x0000FF, 0xFFFF00, 0xFFFFFF,
                                         0x000000, 0x800080, 0xFFA500, 0xFFC0CB, 0xFFD700};
    static constexpr size_t kTextEntry = 4; // color of a text that uses the palette

    static RichColorDef *getInstance() {
        static RichColorDef palettes;
        return &palettes;
    }

    // Returns the default palette if the name is not registered. The reference stays valid.
    const Palette &getColorDef(const std::string &name) const {
        const auto found = _palettes.find(name);
        return found == _palettes.end() ? kDefault : found->second;
    }
    // Returns false and changes nothing if the name is already registered.
    bool addColorDef(const std::string &name, const Palette &colors = kDefault) {
        return _palettes.emplace(name, colors).second;
    }

private:
    std::map<std::string, Palette> _palettes;
};

constexpr Color3B unpackColor(uint32_t rgb) { return {uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb)}; }

} // namespace cocos2d
