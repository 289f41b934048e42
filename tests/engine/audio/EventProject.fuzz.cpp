// Loads event projects, and plays everything in them.
#include "platform/sound/EventSystem.h"
#include "tests/engine/audio/FuzzedFiles.h"
#include "tests/support/Fuzz.h"
#include "tests/support/SoundFiles.h"

using namespace kivo::tests;
using namespace platform::sound;

std::vector<std::string> FuzzSeeds() {
    BankFile bank{"b.fsb"};
    const std::string tone = WavFile::Tone(500, 0.01).Bytes();
    const EventProjectFile::Parameter level{"level", "Volume"}, speed{"speed", "Pitch", 0.5f, 2};
    const EventProjectFile project{
        .name = "p",
        .events = {{.path = "a/b/c", .source = bank.Add(tone), .is3D = true, .parameters = {level, speed}}},
        .cues = {{.name = "cue", .source = bank.Add(tone), .parameters = {speed}}},
        .reverbs = {{"cave", 8}}};
    FuzzedFiles::files[bank.name] = bank.bytes;
    return {project.Bytes()};
}

void FuzzOne(std::span<const uint8_t> input) {
    static EventSystem events(FuzzedFiles::GetSystem());
    FuzzedFiles::files["p.fev"].assign(input.begin(), input.end());
    Project *project = nullptr;
    std::string reason;
    if (events.Load("p.fev", project, reason) != Result::Ok) return;

    events.GetSystem().SetGlobalReverb(events.FindReverbPreset("cave").value_or(kNoReverb));
    for (Cue &cue : project->GetCues()) cue.Begin();
    events.SetMusicParameter("speed", 1e9f);
    for (int i = 0; i < project->GetEventCount(); ++i) {
        EventInstance instance(*project->FindEvent(project->GetEvent(i)->GetData().name), false);
        instance.Start();
        instance.SetParameter("level", -1);
        FuzzedFiles::Render(64);
    }
    events.Unload(*project);
}
