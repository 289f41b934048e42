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
    uint32_t flags = 0; // where the mode can be used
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
    uint32_t currentMode = 0; // the desktop's
    std::vector<DisplayMode> modes;

    // A mode of the same size and format is joined with it: the higher rate, the flags of both.
    void AddMode(const DisplayMode &mode);
    // The mode of the wanted size, or else the one with the nearest area; a wanted format of UNKNOWN is any. 0 when no
    // mode fits.
    uint32_t FindBestMode(const DisplayMode &wanted) const;
    // The current mode for a number that there is not. The list must not be empty.
    const DisplayMode &GetMode(uint32_t n) const { return modes[n < modes.size() ? n : currentMode]; }
};

enum class ApiKind : uint32_t { None, Direct3D9 = 1, GL = 4, GLES = 5, GLES2 = 6, GLES3 = 7 };

// The display adapters as the back end found them when the device started.
struct AdapterInfoList {
    ApiKind apiKind = ApiKind::None;
    std::string apiName;
    uint32_t currentAdapter = 0;
    std::vector<AdapterInfo> adapters;

    // The current adapter for a number that there is not. The list must not be empty.
    const AdapterInfo &GetAdapter(uint32_t n) const { return adapters[n < adapters.size() ? n : currentAdapter]; }
};

} // namespace kivo::device
