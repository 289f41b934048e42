#include "lanternplay/live/session/StreamLibraries.h"

#include "lanternplay/util/SideLibrary.h"
#include "lanternplay/util/TraceLog.h"

namespace kivo::lanternplay {

namespace {

struct Loader : SideLibrary {
    explicit Loader(const char *file) : SideLibrary(file), name(file) {}
    using SideLibrary::Bind;

    template <class Functions>
    std::optional<Functions> Check(const Functions &functions) const {
        if (IsBound()) return functions;
        TraceLog::Write(TraceLog::kInfo, "Can't load %s", name);
        return std::nullopt;
    }

    const char *const name;
};

} // namespace

#define BIND(function) .function = loader.Bind<decltype(::function)>(#function)

std::optional<StreamLibrary> LoadStreamLibrary() {
    Loader loader("tessplay.dll");
    return loader.Check(StreamLibrary{BIND(ff_open), BIND(ff_close), BIND(ff_set_volume), BIND(ff_set_low_delay),
                                      BIND(ff_add_p2p_frame), BIND(ff_get_buf_len), BIND(ff_version)});
}

std::optional<RelayLibrary> LoadRelayLibrary() {
    Loader loader("meshrelay.dll");
    return loader.Check(
        RelayLibrary{BIND(MeshRelayCreate), BIND(MeshRelayDestroy), BIND(P2PPushNewVpAddress), BIND(P2PSetDelayMode)});
}

} // namespace kivo::lanternplay
