// Replays a whole recording.
#include "engine/game/record/EventRecorder.h"
#include "engine/game/record/EventReplayer.h"
#include "engine/loading/RecordData.h"
#include "engine/python/replay/InputRecord.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/FakeGame.h"
#include "tests/support/Fuzz.h"
#include "tests/support/TempFolder.h"

using namespace kivo;
using namespace std::literals;
using common::DwordRecordData;

static struct Game final : tests::FakeGame {
    Game() { game::SetCurrent(this); }
    int GetLogicFrameCount() const override { return frame; }
    int frame = 0;
    tests::TempFolder folder;
} s_game;

struct RawRecord final : common::IRecordData {
    explicit RawRecord(std::string payload) : bytes(std::move(payload)) {}
    void Release() override { delete this; }
    bool Write(common::IRecordSerializer &out) override { return out.Write(bytes.data(), bytes.size()); }
    void Apply(void *) override {}
    std::string ToString() const override { return {}; }
    std::string bytes;
};

// Values that scripts have read: a number, a key, a text, a time, a stack, and a file.
static const std::pair<uint32_t, std::string> kScriptInputs[] = {
    {0x108, "trac8 bytes."},
    {0x105, "trac\1"},
    {0x103, "trac\3\0\0\0abc"s},
    {0x10D, std::string(40, '\1')},
    {0x1FF, "\x08\1\0\0\2\0\0\0ab"s},
    {0x600, "\1"},
    {0x602, "\2\0\0\0\3\0\0\0a\0bc\0"s},
};

std::vector<std::string> FuzzSeeds() {
    utils::XmlDoc config;
    config.LoadFromMemory(R"(<kivo><client RecordDebug="true"/><configfiles><f Path="a.xml"/></configfiles></kivo>)");
    game::EventRecorder recorder;
    recorder.SetConfig(&config, "kivo.xml");
    recorder.Open("seed.rec");
    for (uint32_t value = 0; value < 4; ++value, ++s_game.frame) {
        recorder.Record(DwordRecordData::kKind, new DwordRecordData(value), &value);
        for (const auto &[kind, payload] : kScriptInputs) recorder.Record(kind, new RawRecord(payload), nullptr);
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
    python::RegisterInputReaders(replayer);
    common::g_interfaces.eventRecorder = &replayer;
    if (!replayer.Open("input.rec")) return;
    s_game.frame = 0;
    replayer.ApplyStartUp();
    for (; s_game.frame < 6; ++s_game.frame) replayer.EndFrame();
    replayer.Close();
}
