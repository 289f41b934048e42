/*
 * Supplies the world, the files and the clock that the track tests build on. A test describes a
 * track as a TrackFile or as parameters, and gets back a handle that owns one reference. It then
 * moves the track with At, which jumps to a time, or After, which plays frames. The destructor
 * shuts the world down and fails the test if anything was left behind.
 */
#pragma once

#include "engine/common/FrameTimeControl.h"
#include "engine/world/track/TrackBase.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/track/TrackParams.h"
#include "tests/support/ResourceFolder.h"
#include "tests/support/TrackFile.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::tests {

inline constexpr float kQuarterTurn = 1.5707963f;
inline constexpr math3d::Vector3 kX = {1, 0, 0}, kY = {0, 1, 0}, kZ = {0, 0, 1};

inline math3d::Quaternion Turn(const math3d::Vector3 &axis, float angle) {
    return math3d::Quaternion().SetAxisAngle(axis, angle);
}

inline world::Transform Placement(const math3d::Vector3 &position, const math3d::Quaternion &turn = {},
                                  const math3d::Vector3 &scale = {1, 1, 1}) {
    world::Transform transform;
    world::TransInfo{position, turn, scale}.ToTransform(transform);
    return transform;
}

// A track from one position to another in one second.
inline TrackFile LineTrack(const math3d::Vector3 &from, const math3d::Vector3 &to) {
    return {.times = {0, 1000}, .segments = {{.positions = {from, to}}}};
}

// A world with a resource folder. Frames take 100 ms. At the end of a test, no track and no track data may be left.
class TrackTest : public WorldTest {
protected:
    TrackTest() {
        FrameTimeControl::Instance().SetFixedFrameTime(100);
        log.Clear();
    }
    ~TrackTest() override {
        // Forgets messages of the test itself, which may have provoked leaks on purpose. The scene
        // must go before the shutdown, and clearing the pointer first prevents a second release.
        log.Clear();
        if (scene) std::exchange(scene, nullptr)->Release();
        world.Shutdown();
        EXPECT_FALSE(log.Has("still in the factory") || log.Has("leak"));
    }

    using Track = common::Held<world::TrackBase>;

    static Track AsBase(world::TrackPtr track) { return Track(world::TrackBase::Of(track.release())); }
    // Writes the track to a new file, and loads it.
    Track Load(const TrackFile &file) {
        // A new name per call keeps two loads of equal content from sharing their data.
        const std::string name = "track" + std::to_string(++fileCount_) + ".trk";
        folder.Write(name, file.Bytes());
        return AsBase(factory.LoadTrack(name.c_str()));
    }
    Track Make(world::TrackType type, const world::TrackParams &params) {
        return AsBase(factory.CreateTrack(&params, type));
    }
    static const world::Transform &At(world::ITrack &track, float time) {
        track.SetTime(time);
        // The result refers to the track's own transform, so copy it to keep or change it.
        return track.GetTransform();
    }
    static const world::Transform &After(world::TrackBase &track, int frames) {
        while (frames-- > 0) track.Update();
        return track.GetTransform();
    }

    ResourceFolder folder;
    world::TrackFactory &factory = world::TrackFactory::Instance();

private:
    int fileCount_ = 0;
};

} // namespace kivo::tests
