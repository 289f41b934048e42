/*
 * Feeds the gesture manager with mouse and touch input under a fake clock and checks which sweeps
 * and taps it reports. Activate gives the manager an event, which ends up registered with the fake
 * game. NextFrame then plays the game loop: it asks for success, updates the gestures and advances
 * the frame counter. Time is that counter at ten frames per second, so a test sets each duration
 * exactly. The manager is a singleton, so the fixture has to leave it without active gestures.
 */
#include "engine/common/IEvent.h"
#include "engine/game/input/GestureMgr.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/FakeGame.h"

#include <gmock/gmock.h>

namespace kivo::game {
namespace {

using toolkit::Point;

// Counts its releases.
struct Event final : common::EventBase {
    explicit Event(int &count) : releases(count) {}
    const char *GetTypeName() const override { return ""; }
    bool IsReady() override { return false; }
    void Fire() override {}
    bool IsScriptCall() const override { return false; }
    bool Find(const void *) const override { return false; }
    void Release() override {
        // Counts first, because the base call may end the life of this object.
        ++releases;
        EventBase::Release();
    }
    // Refers to a counter outside the event, so the count can be read after the event is gone.
    int &releases;
};

// A game with ten frames per second, in a window of 1000 x 800.
struct Game final : tests::FakeGame {
    Game() { SetResolution({.clientWidth = 1000, .clientHeight = 800}); }
    int GetFrameRate() const override { return 10; }
    int GetLogicFrameCount() const override { return frame; }
    uint32_t RegisterEvent(common::IEvent *event) override {
        events[++lastId] = event;
        return lastId;
    }
    void CancelDelayExec(uint32_t id) override {
        // Takes the entry out of the map before the release, so an unknown id does nothing and no
        // dangling pointer stays behind.
        if (auto found = events.extract(id)) found.mapped()->Release();
    }
    ~Game() override {
        while (!events.empty()) CancelDelayExec(events.begin()->first);
    }

    int frame = 100;
    uint32_t lastId = 0;
    std::map<uint32_t, common::IEvent *> events;
};

struct GestureTest : testing::Test {
    static constexpr int kSweep = IGestureMgr::kSweep;
    static constexpr int kTaps = IGestureMgr::kTaps;

    GestureTest() { kivo::game::SetCurrent(&game); }
    ~GestureTest() override {
        // The manager outlives the test, so a gesture left active would still be active in the
        // next one.
        gestures.DeactivateGesture(kSweep);
        gestures.DeactivateGesture(kTaps);
        kivo::game::SetCurrent(nullptr);
    }

    // Hands over the event: the test keeps no pointer to it and watches it through the counter.
    void Activate(int type) { gestures.ActivateGesture(type, new Event(releases)); }
    template <class T>
    void Set(int type, const char *name, T value) {
        // The manager gets an untyped pointer, so T has to match the property exactly: int for
        // dir_count, float for min_dist_ratio, Point for start.
        EXPECT_TRUE(gestures.SetGestureProperty(type, name, &value));
    }
    template <class T>
    T Get(int type, const char *name) {
        T value{};
        EXPECT_TRUE(gestures.GetGestureProperty(type, name, &value));
        return value;
    }

    // Ends the frame like the game: fires the events, which report a gesture, and updates the gestures.
    bool NextFrame(int type, int count = 1) {
        bool success = false;
        for (; count > 0; --count) {
            // Unlike ||, the operator |= also asks in the frames after a success, so no frame is
            // skipped.
            success |= gestures.IsGestureSuccess(type);
            gestures.Update();
            ++game.frame;
        }
        return success;
    }
    void Press(Point point) { EXPECT_FALSE(gestures.OnMouseDown(1, 0, point)); }
    void Drag(Point point) { EXPECT_FALSE(gestures.OnMouseDrag(1, 0, point)); }
    // Lifts at (0, 0), so the end of a sweep has to come from the last drag, or the expected end
    // points would not match.
    void Lift() { EXPECT_FALSE(gestures.OnMouseUp(1, 0, {})); }
    // The whole movement arrives as one drag after the given number of frames, so 5 frames make a
    // sweep of 0.5 seconds.
    bool Sweep(Point from, Point to, int frames = 2) {
        Press(from);
        NextFrame(kSweep, frames);
        Drag(to);
        Lift();
        return NextFrame(kSweep);
    }
    // Lifts without ending the frame. The caller decides how long the pause after the tap is.
    void Tap(Point point, int frames = 1) {
        Press(point);
        NextFrame(kTaps, frames);
        Lift();
    }

    Game game;
    GestureMgr &gestures = GestureMgr::Instance();
    int releases = 0;
};

toolkit::TouchList Fingers(std::initializer_list<int> ids) {
    toolkit::TouchList touches;
    for (int id : ids) touches.push_back(std::make_shared<toolkit::Touch>(toolkit::Touch{.id = id, .x = 10 * id}));
    return touches;
}

TEST_F(GestureTest, DetectsTheDirectionOfASweep) {
    struct Case {
        Point to;
        int ofEight, ofFour;
    };
    constexpr Point from{500, 400};
    // Directions count in steps of 45 degrees from the right, and a growing y gives 2. With four
    // directions, the numbers stay 0, 2, 4 and 6. For example, (700, 550) is 200 to the right and
    // 150 along y, about 37 degrees: nearest to 45 degrees among eight, so 1, but nearest to 0
    // among four. The last case lies just short of a full turn and has to wrap to 0.
    constexpr Case cases[] = {{{700, 400}, 0, 0}, {{700, 550}, 1, 0}, {{500, 600}, 2, 2},
                              {{350, 560}, 3, 2}, {{300, 400}, 4, 4}, {{330, 240}, 5, 4},
                              {{500, 200}, 6, 6}, {{680, 240}, 7, 0}, {{700, 399}, 0, 0}};
    Activate(kSweep);
    for (const Case &test : cases) {
        for (int count : {8, 4, 6}) { // 6 is invalid, and means 4
            Set(kSweep, "dir_count", count);
            EXPECT_TRUE(Sweep(from, test.to));
            EXPECT_EQ(Get<int>(kSweep, "direction"), count == 8 ? test.ofEight : test.ofFour);
        }
        EXPECT_EQ(Get<Point>(kSweep, "start"), from);
        EXPECT_EQ(Get<Point>(kSweep, "end"), test.to);
    }
}

TEST_F(GestureTest, IgnoresShortAndSlowSweeps) {
    Activate(kSweep);
    // The limit is a share of 800, the shorter side of the window: 160 pixels by default, and 0.5
    // * 800 = 400 with the ratio set below.
    EXPECT_FALSE(Sweep({0, 0}, {159, 0})) << "too short";
    EXPECT_TRUE(Sweep({0, 0}, {160, 0}));
    // Six frames are 0.6 seconds. Five frames, or 0.5 seconds, are still fast enough.
    EXPECT_FALSE(Sweep({0, 0}, {200, 0}, 6)) << "too slow";
    EXPECT_TRUE(Sweep({0, 0}, {200, 0}, 5));
    Set(kSweep, "min_dist_ratio", 0.5f);
    EXPECT_FALSE(Sweep({0, 0}, {399, 0}));
    EXPECT_TRUE(Sweep({0, 0}, {400, 0}));
    EXPECT_FALSE(gestures.OnMouseDown(2, 0, {}));
    EXPECT_FALSE(gestures.OnMouseDrag(2, 0, {400, 0}));
    EXPECT_FALSE(gestures.OnMouseUp(2, 0, {}));
    EXPECT_FALSE(NextFrame(kSweep)) << "not the left button";
}

TEST_F(GestureTest, CountsTapsUntilAPause) {
    Activate(kTaps);
    Tap({100, 100});
    EXPECT_FALSE(NextFrame(kTaps, 2));
    Tap({120, 110});
    // The second tap ends in frame 104. The polls in frames 104 to 107 still wait for a third tap,
    // and the one in frame 108 succeeds.
    EXPECT_FALSE(NextFrame(kTaps, 4));
    EXPECT_TRUE(NextFrame(kTaps));
    EXPECT_EQ(Get<int>(kTaps, "taps"), 2);
    // The gesture reports the place of its first tap, not of its last.
    EXPECT_EQ(Get<Point>(kTaps, "point"), (Point{100, 100}));
    EXPECT_FALSE(NextFrame(kTaps, 10)) << "told once";

    Set(kTaps, "max_taps", 1);
    Tap({300, 300});
    // The tap reaches the maximum, so the gesture succeeds without the pause.
    EXPECT_TRUE(NextFrame(kTaps)) << "nothing to wait for";
    EXPECT_EQ(Get<int>(kTaps, "taps"), 1);
}

TEST_F(GestureTest, IgnoresLongAndDistantTaps) {
    Activate(kTaps);
    Set(kTaps, "max_taps", 2);
    // Ten frames are longer than the pause that ends a series of taps.
    auto isRecognized = [&] { return NextFrame(kTaps, 10); };
    Tap({100, 100}, 3);
    EXPECT_FALSE(isRecognized()) << "held too long";
    Tap({100, 100});
    EXPECT_TRUE(isRecognized()) << "a gesture that failed spoils no later one";
    Press({100, 100});
    // Moves 41 pixels, which is beyond the default limit. With the ratio of 0.1 further down, the
    // limit is 80 pixels, and the same distance passes.
    Drag({141, 100});
    Lift();
    EXPECT_FALSE(isRecognized()) << "strayed";
    Tap({100, 100});
    Tap({141, 100});
    EXPECT_FALSE(isRecognized()) << "two taps far from each other";
    Set(kTaps, "max_dist_ratio", 0.1f);
    Tap({100, 100});
    Tap({141, 100});
    EXPECT_TRUE(isRecognized());
}

TEST_F(GestureTest, ASecondFingerCancelsTheGesture) {
    Activate(kTaps);
    auto isRecognized = [&] { return NextFrame(kTaps, 10); };
    // The second finger comes and goes while the first stays down. The end of the first must not
    // count as a tap then.
    gestures.OnTouchesBegan(Fingers({1}), {});
    gestures.OnTouchesBegan(Fingers({2}), {});
    gestures.OnTouchesEnded(Fingers({2}), {});
    gestures.OnTouchesEnded(Fingers({1}), {});
    EXPECT_FALSE(isRecognized());
    gestures.OnTouchesBegan(Fingers({1, 2}), {});
    gestures.OnTouchesEnded(Fingers({1, 2}), {});
    EXPECT_FALSE(isRecognized()) << "both at once";
    gestures.OnTouchesBegan(Fingers({1}), {});
    // A cancel that lists no touches still drops the gesture in progress.
    gestures.OnTouchesCancelled({}, {});
    EXPECT_FALSE(isRecognized()) << "taken back";

    // More fingers than the gesture manager tracks.
    const auto many = Fingers({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12});
    gestures.OnTouchesBegan(many, {});
    gestures.OnTouchesMoved(many, {});
    gestures.OnTouchesEnded(many, {});
    EXPECT_FALSE(isRecognized());
    // The surplus fingers leave no state behind: a single finger can tap again.
    gestures.OnTouchesBegan(Fingers({1}), {});
    gestures.OnTouchesEnded(Fingers({1}), {});
    EXPECT_TRUE(isRecognized());
}

TEST_F(GestureTest, OwnsItsEvents) {
    tests::CapturedLog log;
    Activate(1);
    EXPECT_TRUE(log.Has("Unsupported gesture type: 1!"));
    // The manager gives back an event that it cannot use at once, as the caller has no pointer
    // left to do it.
    EXPECT_EQ(releases, 1);
    float value = 7;
    EXPECT_FALSE(gestures.GetGestureProperty(kSweep, "start", &value));
    EXPECT_FALSE(gestures.SetGestureProperty(kSweep, "dir_count", &value));
    EXPECT_FALSE(gestures.IsGestureSuccess(kSweep));
    // The failed calls leave the caller's value as it was.
    EXPECT_EQ(value, 7);

    Activate(kSweep);
    EXPECT_FALSE(gestures.GetGestureProperty(kSweep, "taps", &value));
    Activate(kSweep);
    EXPECT_EQ(game.events.size(), 2u) << "the first callback stays";
    game.CancelDelayExec(game.lastId); // as a script can
    EXPECT_EQ(releases, 2);
    // Deactivating, even twice, does not release the first event. It stays with the game, which
    // releases it in its destructor.
    gestures.DeactivateGesture(kSweep);
    gestures.DeactivateGesture(kSweep);
    EXPECT_EQ(releases, 2);
    EXPECT_EQ(game.events.size(), 1u);
}

} // namespace
} // namespace kivo::game
