// Plays hundreds of random commands, with constant and varying frame times. After each frame, the bones and the events
// must be what the keys say for that time. `Truth` is a simple reference that shares no code with the player.

#include "tests/support/world/AnimFixture.h"

#include <random>

namespace kivo::tests {
namespace {

using namespace world;
using Values = std::array<double, 4>; // x positions of the bones

struct TrueClip {
    std::string name;
    double length; // milliseconds; 0 is a single pose
    bool loops;
    double event;
    // Start and end position of each bone that the clip moves.
    std::map<uint8_t, std::pair<double, double>> spans;
};

constexpr size_t kCrouch = 3, kCast = 5;
// No end and no event is at the same time as a frame, where rounding would decide the result.
const std::vector<TrueClip> kClips = {
    {"idle", 1007, true, 333.13, {{0, {0, 1}}, {1, {2, 0}}, {2, {1, 3}}, {3, {0, -4}}}},
    {"run", 403, true, 101.37, {{0, {5, 9}}, {1, {3, 4}}, {2, {-2, 2}}, {3, {7, 1}}}},
    {"hit", 151, false, 77.71, {{0, {2, 8}}, {1, {1, 1}}, {2, {0, 9}}, {3, {4, 5}}}},
    {"crouch", 0, false, 0, {{0, {-3, -3}}, {1, {-1, -1}}, {2, {-2, -2}}, {3, {6, 6}}}},
    {"wave", 703, true, 450.93, {{2, {20, 30}}}},
    {"cast", 907, false, 610.39, {{1, {11, 12}}, {2, {40, 50}}}},
};

struct Part {
    size_t clip;
    double start, since; // start time in the clip, and the time when it was played
    double end = 0;      // time of the first frame after the end

    double GetElapsed(double now) const { return start + now - since; }
    bool IsOver(double now) const { return !kClips[clip].loops && GetElapsed(now) >= kClips[clip].length; }
    double GetTime(double now) const {
        const TrueClip &own = kClips[clip];
        return own.loops ? std::fmod(GetElapsed(now), own.length) : std::min(GetElapsed(now), own.length);
    }
    // For layers: the weight, which fades out after the end.
    double GetShare(double now) const { return end > 0 ? std::clamp(1 - 0.003 * (now - end), 0., 1.) : 1; }
    int CountEvents(double now) const {
        const auto countUpTo = [&](double span) {
            const TrueClip &own = kClips[clip];
            return own.length == 0 || span < own.event ? 0 : own.loops ? 1 + int((span - own.event) / own.length) : 1;
        };
        return countUpTo(GetElapsed(now)) - countUpTo(start);
    }
};

struct Play {
    std::vector<Part> parts; // the main clip, and layers that replace it on some bones
    Values rest;             // of bones that no clip moves

    // When a layer has ended, it fades out. The fade stops when the main clip has ended, too.
    double GetShare(const Part &layer, double now) const {
        const Part &main = parts[0];
        return layer.GetShare(main.end > 0 && kClips[main.clip].length > 0 ? std::min(now, main.end) : now);
    }
    Values GetValues(double now) const {
        Values values = rest;
        for (const Part &part : parts) {
            const double length = kClips[part.clip].length, share = &part == &parts[0] ? 1 : GetShare(part, now);
            for (const auto &[bone, span] : kClips[part.clip].spans) {
                const double place = std::lerp(span.first, span.second, length > 0 ? part.GetTime(now) / length : 0);
                values[bone] = std::lerp(values[bone], place, share);
            }
        }
        return values;
    }
    bool IsMoving(double now) const {
        return !parts.empty() && (!parts[0].IsOver(now) || (parts.size() > 1 && GetShare(parts[1], now) > 0));
    }
};

struct Truth {
    double now = 0, fadeStart = 0, fadeTime = 0;
    bool hasPlayed = false;
    Play current{{}, {0, 0, 1, 0}}, previous = current; // the bind pose

    bool IsFading() const { return now - fadeStart < fadeTime; }
    Values GetValues() const {
        Values values = current.GetValues(now);
        if (!IsFading()) return values;
        const Values from = previous.GetValues(now);
        for (size_t bone = 0; bone < values.size(); ++bone)
            values[bone] = std::lerp(from[bone], values[bone], (now - fadeStart) / fadeTime);
        return values;
    }
    // Keeps the current pose.
    void Stop() {
        current = {{}, GetValues()};
        fadeTime = 0;
    }
    void Begin(const std::vector<size_t> &clips, bool continues, AnimTransit transit) {
        const Values shown = GetValues();
        const bool isFrozen = IsFading() || !current.IsMoving(now) || transit.type == TransitType::Immediate;
        previous = std::exchange(current, {{}, shown});
        for (const size_t clip : clips) {
            const auto old = std::ranges::find(previous.parts, clip, &Part::clip);
            const bool isOld = continues && old != previous.parts.end() && !old->IsOver(now);
            current.parts.push_back({clip, isOld ? old->GetTime(now) : 0, now});
        }
        if (isFrozen) previous = {{}, shown};
        fadeStart = now;
        fadeTime = std::exchange(hasPlayed, true) && transit.type != TransitType::None ? transit.time : 0;
    }
    // Advances the time, and returns the events in it.
    std::multiset<std::string> Step(double milliseconds) {
        std::multiset<std::string> events;
        const auto step = [&](const Part &part) {
            for (int i = part.CountEvents(now + milliseconds) - part.CountEvents(now); i > 0; --i)
                events.insert(kClips[part.clip].name);
        };
        std::ranges::for_each(current.parts, step);
        // A layer still reports events while it fades out, unless it continues in the new play.
        if (IsFading() && previous.parts.size() > 1 && current.parts.size() < 2 && current.parts[0].clip != kCast)
            step(previous.parts[1]);
        now += milliseconds;
        for (Play *play : {&current, &previous})
            for (Part &part : play->parts)
                if (part.end == 0 && part.IsOver(now)) part.end = now;
        return events;
    }
};

struct FrameLengths {
    float shortest, longest;
};

class RandomPlay : public AnimTest, public testing::WithParamInterface<FrameLengths> {
protected:
    void SetUp() override {
        AnimFile file;
        for (const auto &[name, length, loops, event, spans] : kClips) {
            Clip &clip = file.clips.emplace_back(Clip{name, {0}, {}, loops});
            if (length > 0) clip.times.push_back(float(length));
            if (name == kClips[kCast].name) clip.pivotBone = joints[kSpine].name; // so that others show below it
            for (const auto &[bone, span] : spans)
                clip.tracks.push_back(length > 0 ? Slide(joints[bone].name, {float(span.first)}, {float(span.second)})
                                                 : Stay(joints[bone].name, {float(span.first)}));
            file.AddEvents(name, {{name, float(event)}});
        }
        Use(file);
    }
    int Draw(int count) { return int(random_() % unsigned(count)); }

    static std::vector<AnimPlayRequest> CastOver(size_t gait, float start) {
        return {{.anim = AnimIndex(gait), .loop = kClips[gait].loops, .startTime = start},
                {.anim = kCast, .priority = 1, .loop = false, .startTime = start}};
    }
    // Runs a random command, and returns its description for the report.
    std::string Command() {
        constexpr TransitType kTypes[] = {TransitType::Cross, TransitType::Cross, TransitType::Immediate,
                                          TransitType::None};
        const AnimTransit transit = {std::array{53.f, 209.f, 511.f}[size_t(Draw(3))], kTypes[Draw(4)]};
        const std::string how = ' ' + std::to_string(int(transit.time)) + ' ' + std::to_string(int(transit.type));
        const int kind = Draw(10);
        if (kind == 0) {
            player.Stop();
            truth.Stop();
            return "stop";
        }
        const std::vector<Part> &parts = truth.current.parts;
        const auto canGoOn = [&](const Part &part) { return part.clip == kCrouch || !part.IsOver(truth.now); };
        if (kind < 3 && parts.size() == 1 && canGoOn(parts[0])) {
            player.PlayAnimation(kNoAnim, {.startTime = -1});
            return "go on";
        }
        if (kind < 3 && parts.size() == 2 && std::ranges::all_of(parts, canGoOn) && truth.IsFading()) {
            player.PlayRequests(CastOver(parts[0].clip, -1));
            return "go on with both";
        }
        if (kind < 6) {
            const auto gait = size_t(Draw(4));
            const bool continues = Draw(2) && !parts.empty();
            const float start = continues ? -1 : 0;
            player.PlayRequests(CastOver(gait, start), transit);
            truth.Begin({gait, kCast}, continues, transit);
            return "cast over " + kClips[gait].name + (continues ? " on" : "") + how;
        }
        const auto clip = size_t(Draw(int(kClips.size())));
        player.PlayAnimation(AnimIndex(clip), {transit});
        truth.Begin({clip}, false, transit);
        return kClips[clip].name + how;
    }

    Truth truth;

private:
    std::mt19937 random_{1};
};

TEST_P(RandomPlay, PosesAndEventsMatchTheKeys) {
    std::string story;
    for (int command = 0; command < 600; ++command) {
        story += Command() + ", ";
        const bool isHidden = Draw(8) == 0;
        for (int frame = Draw(30); frame >= 0; --frame) {
            const auto [shortest, longest] = GetParam();
            FrameTimeControl::Instance().SetFixedFrameTime(std::lerp(shortest, longest, float(Draw(1000)) / 1000));
            player.Update(!isHidden, placement);
            std::multiset<std::string> events;
            for (const AnimEventRecord &event : player.GetEvents()) events.insert(event.name);
            ASSERT_EQ(events, truth.Step(FrameTimeControl::GetFrameTime())) << story;
            if (isHidden && frame > 0) continue;
            player.RefreshPose();
            const Values expected = truth.GetValues();
            for (uint8_t bone = 0; bone < expected.size(); ++bone)
                ASSERT_NEAR(Local(bone).x, expected[bone], 0.01) << story << "bone " << int(bone);
        }
        if (truth.hasPlayed && !truth.IsFading()) story.clear();
    }
}

INSTANTIATE_TEST_SUITE_P(Frames, RandomPlay,
                         testing::Values(FrameLengths{1000 / 60.f, 1000 / 60.f}, FrameLengths{1000 / 30.f, 1000 / 30.f},
                                         FrameLengths{3, 60}));

} // namespace
} // namespace kivo::tests
