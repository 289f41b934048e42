// Curves and tracks, each compared with the simplest code that does the same arithmetic.

#include "engine/common/FrameTimeControl.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/SpaceNode.h"
#include "engine/world/track/KeyCurve.h"
#include "engine/world/track/TrackData.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/track/TrackSampled.h"
#include "tests/support/FakeRenderer.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

using namespace kivo;
using namespace kivo::world;
using math3d::Vector3;

// Interpolation between keys is timed here in the engine's classes and in plain loops. RandomTimes
// seeds its generator with 1, so calls with the same arguments return the same times and both
// sides of a comparison work on equal input. CurveByHand and CurveSample read the same curve,
// while FrameFlat and StepScene move 10000 objects along the way that MakeWay builds, each from
// its own start time. StepScene serves both FrameOnTracks and FramePaused.
std::vector<float> RandomTimes(size_t count, float end) {
    std::mt19937 random(1);
    std::vector<float> times(count);
    for (float &time : times) time = std::uniform_real_distribution<float>(0, end)(random);
    return times;
}

// --- A thousand samples of a curve of 8 keys

KeyCurve MakeCurve() {
    KeyCurve curve;
    for (float key = 0; key < 8; ++key) curve.AddKey(key / 7, key * key);
    return curve;
}

void CurveByHand(benchmark::State &state) {
    const KeyCurve curve = MakeCurve();
    const std::vector<KeyCurve::Key> keys(curve.GetKeys().begin(), curve.GetKeys().end());
    const std::vector<float> times = RandomTimes(1000, 1);
    for (auto _ : state)
        for (float time : times) {
            // Needs a time from 0 and below 1: earlier, b would be the first key and a would lie
            // before it; at 1, b would be the end. For 0.5 the keys are 3/7 and 4/7 with the
            // values 9 and 16, so the result is 12.5.
            const auto b = std::upper_bound(keys.begin(), keys.end(), time,
                                            [](float t, const KeyCurve::Key &key) { return t < key.time; });
            const auto a = b - 1;
            benchmark::DoNotOptimize(a->value + (time - a->time) / (b->time - a->time) * (b->value - a->value));
        }
}
BENCHMARK(CurveByHand);

void CurveSample(benchmark::State &state) {
    const KeyCurve curve = MakeCurve();
    const std::vector<float> times = RandomTimes(1000, 1);
    for (auto _ : state)
        for (float time : times) benchmark::DoNotOptimize(curve.Sample(time));
}
BENCHMARK(CurveSample);

// --- A frame of nodes that are all on the same track, each at a different time

constexpr size_t kNodeCount = 10000;
constexpr float kFrame = 16, kLength = 100000;

// Ten rounds of a circle. The argument is the number of keys.
TrackData MakeWay(const benchmark::State &state) {
    BoneKeyTrack keys = {.keyCount = uint16_t(state.range(0))};
    std::vector<float> times;
    for (float key = 0; key < keys.keyCount; ++key) {
        // With 10 keys the angle grows by 7 radians per key, more than a full turn, so the path is
        // a polygon of chords instead of a circle. Only the amount of arithmetic matters here.
        const float fraction = key / float(keys.keyCount - 1), angle = 63 * fraction;
        times.push_back(fraction * kLength);
        keys.positions.keys.push_back({100 * std::cos(angle), 0, 100 * std::sin(angle)});
        keys.rotations.keys.push_back(math3d::Quaternion().SetAxisAngle({0, 1, 0}, angle));
    }
    TrackData data;
    data.SetKeys(times, std::move(keys));
    return data;
}

void FrameFlat(benchmark::State &state) {
    const TrackData data = MakeWay(state);
    const std::span<const float> times = data.GetKeyTimes().GetKeys();
    const BoneKeyTrack &keys = data.GetSegments().front();
    struct Mover {
        float time;
        size_t key = 0;
        Transform local, world;
    };
    std::vector<Mover> movers;
    for (float time : RandomTimes(kNodeCount, kLength)) movers.push_back({.time = time, .local = {{time, 1, 2}}});
    for (auto _ : state) {
        for (auto &[time, key, local, world] : movers) {
            // The last key is at kLength, so the wrap keeps times[key + 1] inside the list. key
            // must go back to 0 because the search only moves forward. Keeping it between frames
            // makes the search short: with 10000 keys, about 10 apart, a step of 16 passes one or
            // two.
            if ((time += kFrame) >= kLength) time -= kLength, key = 0;
            while (times[key + 1] <= time) ++key;
            const float t = (time - times[key]) / (times[key + 1] - times[key]);
            const Vector3 &from = keys.positions.keys[key], &to = keys.positions.keys[key + 1];
            math3d::Quaternion turn;
            turn.Slerp(keys.rotations.keys[key], keys.rotations.keys[key + 1], t, true);
            world = {.position = from + (to - from) * t, .flags = Transform::kHasRotation};
            math3d::QuaternionToMatrix3(turn, world.rotation);
            world.Combine(local);
        }
        // Forces the results into memory, or the compiler could leave out the unused transforms.
        benchmark::ClobberMemory();
    }
}
BENCHMARK(FrameFlat)->ArgName("keys")->Arg(10)->Arg(10000)->Unit(benchmark::kMicrosecond);

void StepScene(benchmark::State &state, bool isPaused) {
    tests::FakeRenderer renderer;
    // Set before the scene is created and cleared after its release. The renderer is a local
    // object, and the global pointer would otherwise outlive it.
    common::g_interfaces.renderer = &renderer;
    FrameTimeControl::Instance().SetFixedFrameTime(kFrame);
    TrackData data = MakeWay(state);
    Scene *scene = new Scene({1000, 1000, 1000});
    scene->CreateCamera(true);
    for (float time : RandomTimes(kNodeCount, kLength)) {
        SpaceNode *node = NewSpaceNode();
        scene->AddNode(node);
        // The same offset as local in FrameFlat; the start times below match too.
        node->SetPosition({time, 1, 2});
        const auto track = TrackFactory::Instance().CreateSampledTrack();
        track->BindSegment(data);
        node->AttachToTrack(track.get(), {.startPosition = time});
        if (isPaused) track->Pause();
    }
    for (auto _ : state) scene->Update(kFrame);
    scene->Release();
    common::g_interfaces.renderer = nullptr;
}

void FrameOnTracks(benchmark::State &state) { StepScene(state, false); }
BENCHMARK(FrameOnTracks)->ArgName("keys")->Arg(10)->Arg(10000)->Unit(benchmark::kMicrosecond);

void FramePaused(benchmark::State &state) { StepScene(state, true); }
BENCHMARK(FramePaused)->ArgName("keys")->Arg(10)->Unit(benchmark::kMicrosecond);

} // namespace
