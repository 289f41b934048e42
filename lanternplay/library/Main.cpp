#include "lanternplay/host/LanternPlayImpl.h"
#include "platform/Library.h"

#include <filesystem>

namespace OSTREL_RUVO {

// Determined when the library is loaded, because the host may change the current folder later.
static const std::string s_folder = [] {
    std::error_code ignored;
    return std::filesystem::absolute(platform::LibraryPathOf(&s_folder), ignored).parent_path().string();
}();

LanternPlay *CreateLanternPlay(LanternPlayCallback *callback) {
    return kivo::lanternplay::CreatePlayer(callback, s_folder);
}

} // namespace OSTREL_RUVO
