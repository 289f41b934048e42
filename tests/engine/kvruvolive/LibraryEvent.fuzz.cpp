#include "tests/engine/kvruvolive/FakeLanternPlay.h"
#include "tests/support/Fuzz.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    return {R"({"type":"onPlayProgress", "curTime": 12.50, "wholeTime": 6e300, "isPause": 0})",
            R"({"type":"onGetVbr","current":"hd","list":["sd",1,null,["x"],"hd"]})", R"([{"type":"onPlayCompleted"}])"};
}

void FuzzOne(std::span<const uint8_t> input) {
    tests::FakeLanternPlay library;
    ruvolive::RuvoLivePlayer player(library.Factory());
    player.PlayVod("");
    library.callback->OnEvent(std::string(input.begin(), input.end()).c_str());
    player.SeekTo(1);
    player.PlayLive("://");
    ruvolive::TakeRuvoLiveEvents();
}
