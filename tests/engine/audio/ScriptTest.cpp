// Tests the parts of the module `audio` that the game `sound` cannot check.

#include "tests/support/Script.h"
#include "engine/loading/RecordData.h"
#include "engine/scriptmodules/AudioModule.h"
#include "tests/support/FakeRecorder.h"
#include "tests/support/audio/AudioFixture.h"

namespace kivo::tests {
namespace {

const bool usesScripts = UseInterpreter(python::CreateAudioModule);

TEST(AudioScript, WorksWithoutTheAudioService) {
    ASSERT_EQ(Execute("from audio import *"), "");
    ExpectResults({
        {"load_events('a'), unload_events('a'), is_event_exist('a'), play_event('a')", "(None, False, False, False)"},
        {"play_cue('a'), get_music_volume(), get_music_parameter('a')", "(False, 1.0, 0.0)"},
        {"is_mute(), get_sound_path_played(), set_global_reverb(1.5)", "(True, (), False)"},
        {"stop_all_cue()", "RuntimeError: This part of the engine is not available"},
    });
}

TEST(AudioScript, ReplaysWhetherAnEventPlayed) {
    OfflineAudio rig;
    FakeRecorder recorder;
    recorder.RegisterKind({common::BoolRecordData::kKind, common::BoolRecordData::Create});
    struct Game final : FakeGame {
        game::RecordMode GetRecordMode() const override { return common::g_interfaces.eventRecorder->GetMode(); }
    } game;
    common::g_interfaces.taskHost = &game;
    common::g_interfaces.audio = &rig.audio;
    common::g_interfaces.eventRecorder = &recorder;
    rig.folder.Write("tone.wav", WavFile::Tone(500, 1).Bytes());
    rig.folder.Write("p.fev", EventProjectFile{"p", {{"e", "tone.wav"}}}.Bytes());
    ASSERT_EQ(Execute("import audio\naudio.load_events('p.fev')\ne = audio.event('p/e')"), "");

    recorder.mode = game::RecordMode::Recording;
    EXPECT_EQ(Evaluate("e.is_playing(), e.start(), e.is_playing(), e.stop()"), "(0, 1, 1, 1)");
    EXPECT_THAT(recorder.recorded, testing::ElementsAre(1536, 1536));
    recorder.Replay();
    EXPECT_EQ(Evaluate("e.is_playing(), e.is_playing()"), "(0, 1)");

    rig.audio.Prerelease();
    EXPECT_EQ(Evaluate("e.start()"), "False");
    EXPECT_EQ(Execute("del e"), "");
}

} // namespace
} // namespace kivo::tests
