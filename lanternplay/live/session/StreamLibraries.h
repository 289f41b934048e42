#pragma once

#include "lanternplay/meshrelay/meshrelay.h"
#include "lanternplay/tessplay/tessplay.h"

#include <optional>

// The functions of the two libraries that are next to the program. Tests use their own implementations.
namespace kivo::lanternplay {

#define FUNCTION(name) decltype(::name) *name
struct StreamLibrary {
    FUNCTION(ff_open);
    FUNCTION(ff_close);
    FUNCTION(ff_set_volume);
    FUNCTION(ff_set_low_delay);
    FUNCTION(ff_add_p2p_frame);
    FUNCTION(ff_get_buf_len);
    FUNCTION(ff_version);
};

struct RelayLibrary {
    FUNCTION(MeshRelayCreate);
    FUNCTION(MeshRelayDestroy);
    FUNCTION(P2PPushNewVpAddress);
    FUNCTION(P2PSetDelayMode);
};
#undef FUNCTION

// Return nothing and log a message if the library or one of its functions is missing.
std::optional<StreamLibrary> LoadStreamLibrary();
std::optional<RelayLibrary> LoadRelayLibrary();

} // namespace kivo::lanternplay
