// A whole recording, replayed to its end.
#include "engine/game/record/EventRecorder.h"
#include "engine/game/record/EventReplayer.h"
#include "engine/loading/RecordData.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/FakeGame.h"
#include "tests/support/Fuzz.h"
#include "tests/support/TempFolder.h"

using namespace kivo;
using common::DwordRecordData;

static struct Game final : tests::FakeGame {
    Game() { game::SetCurrent(this); }
    int GetLogicFrameCount() const override { return frame; }
    int frame = 0;
    tests::TempFolder folder;
} s_game;

std::vector<std::string> FuzzSeeds() {
    utils::XmlDoc config;
    config.LoadFromMemory(R"(<kivo><client RecordDebug="true"/><configfiles><f Path="a.xml"/></configfiles></kivo>)");
    game::EventRecorder recorder;
    recorder.SetConfig(&config, "kivo.xml");
    recorder.Open("seed.rec");
    for (uint32_t value = 0; value < 4; ++value, ++s_game.frame) {
        recorder.Record(DwordRecordData::kKind, new DwordRecordData(value), &value);
        recorder.EndFrame();
    }
    recorder.Close();
    return {s_game.folder.Read("seed.rec")};
}

void FuzzOne(std::span<const uint8_t> input) {
    s_game.folder.Write("input.rec", std::string(input.begin(), input.end()));
    utils::XmlDoc config;
    config.LoadFromMemory("<kivo/>");
    game::EventReplayer replayer;
    replayer.SetConfig(&config, "kivo.xml");
    replayer.RegisterKind({DwordRecordData::kKind, DwordRecordData::Create});
    if (!replayer.Open("input.rec")) return;
    for (s_game.frame = 0; s_game.frame < 6; ++s_game.frame) replayer.EndFrame();
    replayer.Close();
}
