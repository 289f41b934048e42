#pragma once

#include "engine/device/PixelFormat.h"

#include <string>
#include <vector>

namespace kivo::device {

struct DisplayMode {
    static constexpr uint32_t kWindowed = 1;
    static constexpr uint32_t kFullScreen = 2;

    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t flags = 0; // kWindowed, kFullScreen
    uint32_t refreshRate = 0;
    const PixelFormat *format = PixelFormat::UNKNOWN(); // never null
};

struct AdapterInfo {
    uint32_t driverProduct = 0;
    uint32_t driverVersion = 0;
    uint32_t driverSubVersion = 0;
    std::string driverVersionText;
    std::string vendorName;
    std::string description;
    uint32_t currentMode = 0; // mode of the desktop
    std::vector<DisplayMode> modes;

    // If the list has a mode of the same size and format, merges the two: uses the higher refresh rate and combines the
    // flags.
    void AddMode(const DisplayMode &mode);
    // Returns the index of the mode with the wanted size, or of the one with the closest area. If `wanted.format` is
    // UNKNOWN, any format is accepted. Returns 0 if no mode fits.
    uint32_t FindBestMode(const DisplayMode &wanted) const;
    // Returns the current mode if `n` is out of range. `modes` must not be empty.
    const DisplayMode &GetMode(uint32_t n) const { return modes[n < modes.size() ? n : currentMode]; }
};

enum class ApiKind : uint32_t { None, Direct3D9 = 1, GL = 4, GLES = 5, GLES2 = 6, GLES3 = 7 };

// The display adapters that the back end found at startup.
struct AdapterInfoList {
    ApiKind apiKind = ApiKind::None;
    std::string apiName;
    uint32_t currentAdapter = 0;
    std::vector<AdapterInfo> adapters;

    // Returns the current adapter if `n` is out of range. `adapters` must not be empty.
    const AdapterInfo &GetAdapter(uint32_t n) const { return adapters[n < adapters.size() ? n : currentAdapter]; }
};

} // namespace kivo::device
