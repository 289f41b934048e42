// The sound layer, compared with OpenAL Soft playing the same scene, and a frame of the audio service with many events.

#include "engine/audio/IAudioEvent.h"
#include "engine/audio/ISound.h"
#include "engine/common/memory/Held.h"
#include "platform/sound/OpenAl.h"
#include "tests/support/audio/AudioFixture.h"
#include "tests/support/heap/HeapCalls.h"

#include <benchmark/benchmark.h>

using namespace kivo;

// Mix and MixBare render blocks of 512 stereo frames from the same looped tone at the same 16
// places, one through the audio service and one through plain OpenAL calls, so their times can be
// set side by side. Update200Events leaves rendering out and times the service's Update alone.
// Files, sounds and events are prepared before the timed loops, because only the work inside the
// loop over state is measured.
constexpr int kSounds = 16, kFrames = 512;
static const tests::WavFile kTone = tests::WavFile::Tone(500, 1, 0.05, 44100);
// The index serves as an angle in radians on a circle with radius 3, so the sounds are equally far
// from the origin and no two share a place. 0 gives (0, 0, 3).
static math3d::Vector3 PlaceOf(int i) { return {3 * std::sin(float(i)), 0, 3 * std::cos(float(i))}; }

static void Mix(benchmark::State &state) {
    tests::OfflineAudio rig(kSounds);
    rig.folder.Write("tone.wav", kTone.Bytes());
    rig.audio.SetGlobalReverbByIndex(0);
    std::vector<common::Held<audio::ISound>> sounds;
    for (int i = 0; i < kSounds; ++i) {
        sounds.emplace_back(rig.audio.CreateSound("tone.wav", audio::kSound3D | audio::kSoundLooped, {}));
        sounds.back()->Set3DAttributes(PlaceOf(i), {});
        sounds.back()->PlaySound();
    }
    rig.audio.Update(); // the reverb starts with this
    int16_t samples[kFrames * 2];
    for (auto _ : state) rig.audio.GetFModSystem()->Render(samples);
}
BENCHMARK(Mix);

static void MixBare(benchmark::State &state) {
    ALCdevice *device = alcLoopbackOpenDeviceSOFT(nullptr);
    // Key and value pairs, ended by the zeros of the empty last pair. HRTF and the limiter are
    // off, so that neither adds to the mixing time.
    const ALCint attributes[][2] = {
        {ALC_FREQUENCY, 48000},     {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT}, {ALC_FORMAT_TYPE_SOFT, ALC_SHORT_SOFT},
        {ALC_HRTF_SOFT, ALC_FALSE}, {ALC_OUTPUT_LIMITER_SOFT, ALC_FALSE},        {}};
    ALCcontext *context = alcCreateContext(device, attributes[0]);
    alcMakeContextCurrent(context);
    ALuint buffer, effect, slot, sources[kSounds];
    alGenBuffers(1, &buffer);
    alBufferData(buffer, AL_FORMAT_MONO16, kTone.samples.data(), ALsizei(kTone.samples.size() * 2), kTone.rate);
    alGenEffects(1, &effect);
    alEffecti(effect, AL_EFFECT_TYPE, AL_EFFECT_EAXREVERB); // starts with the first preset
    alGenAuxiliaryEffectSlots(1, &slot);
    alAuxiliaryEffectSloti(slot, AL_EFFECTSLOT_EFFECT, ALint(effect));
    alGenSources(kSounds, sources);
    for (int i = 0; i < kSounds; ++i) {
        alSourcei(sources[i], AL_BUFFER, ALint(buffer));
        alSourcei(sources[i], AL_LOOPING, AL_TRUE);
        alSourcei(sources[i], AL_SOURCE_RESAMPLER_SOFT, platform::sound::FindResampler());
        // OpenAL's default listener looks along negative z, hence the sign: (0, 0, 3) from PlaceOf
        // becomes (0, 0, -3), straight ahead.
        alSource3f(sources[i], AL_POSITION, PlaceOf(i).x, 0, -PlaceOf(i).z);
        alSource3i(sources[i], AL_AUXILIARY_SEND_FILTER, ALint(slot), 0, AL_FILTER_NULL);
    }
    alSourcePlayv(kSounds, sources);
    int16_t samples[kFrames * 2];
    for (auto _ : state) alcRenderSamplesSOFT(device, samples, kFrames);
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(context);
    alcCloseDevice(device);
}
BENCHMARK(MixBare);

// Looped events, which are culled by their distance to the listener. Half of them are in range and compete for the
// channels.
static void Update200Events(benchmark::State &state) {
    tests::OfflineAudio rig(kSounds);
    rig.folder.Write("tone.wav", kTone.Bytes());
    const tests::EventProjectFile project{
        "p", {{.path = "e", .source = "tone.wav", .isLooped = true, .is3D = true, .maxDistance = 100}}};
    rig.folder.Write("p.fev", project.Bytes());
    rig.audio.LoadEvents("p.fev");
    for (int i = 0; i < 200; ++i) {
        audio::IAudioEvent &event = *rig.audio.CreateEvent("p/e");
        event.SetDistanceCull(true);
        event.Set3DAttributes({float(i), 0, 0}, {});
    }
    // A first update before the count, so that work done once for new events stays out of the
    // result.
    rig.audio.Update();
    size_t allocations = 0;
    for (auto _ : state) {
        const size_t before = tests::heapCalls;
        rig.audio.Update();
        allocations += tests::heapCalls - before;
    }
    // The sum over all iterations, not an average: 2 heap calls per update would show as 2000
    // after 1000 updates.
    state.counters["allocations"] = double(allocations);
}
BENCHMARK(Update200Events);
