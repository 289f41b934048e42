/*
 * Merges duplicate display modes of an adapter and picks the mode that comes closest to a wanted
 * size.
 */
#include "engine/device/AdapterInfoList.h"

#include <algorithm>

namespace kivo::device {

void AdapterInfo::AddMode(const DisplayMode &mode) {
    for (DisplayMode &known : modes) {
        if (known.width != mode.width || known.height != mode.height || known.format != mode.format) continue;
        known.refreshRate = std::max(known.refreshRate, mode.refreshRate);
        known.flags |= mode.flags;
        return;
    }
    modes.push_back(mode);
}

uint32_t AdapterInfo::FindBestMode(const DisplayMode &wanted) const {
    // Multiplies as double, because the product of two 32-bit sizes may overflow.
    auto areaOf = [](const DisplayMode &mode) { return double(mode.width) * mode.height; };
    uint32_t best = 0;
    double bestRatio = -1; // smaller area / larger area; if equal, the first mode wins
    for (uint32_t i = 0; i < modes.size(); ++i) {
        const DisplayMode &mode = modes[i];
        if (wanted.format != PixelFormat::UNKNOWN() && wanted.format != mode.format) continue;
        if (mode.width == wanted.width && mode.height == wanted.height) return i;
        const auto [smaller, larger] = std::minmax({areaOf(mode), areaOf(wanted)});
        // For 1920 x 1080, a mode of 1600 x 1200 scores 0.93 and 2560 x 1440 scores 0.56, so the
        // smaller one wins. Even a ratio of 0 beats the initial -1.
        const double ratio = larger > 0 ? smaller / larger : 0;
        if (ratio <= bestRatio) continue;
        bestRatio = ratio;
        best = i;
    }
    return best;
}

} // namespace kivo::device
