#pragma once

#include "engine/game/input/IGesture.h"

#include <map>

namespace kivo::game {

enum class GestureState { Ready, Recognizing, Failed, Success };

// What all gestures share: they follow the fingers through four states.
//
//     Ready --first touch--> Recognizing --last touch lifted--> Success --next update--> Ready
//                                      `--> Failed --last touch lifted--> Ready
//
// Time is counted in frames of the game, distance in pixels of its window.
class GestureBase : public IGesture {
public:
    void OnTouchesBegan(const TouchList &touches) override;
    void OnTouchesMoved(const TouchList &touches) override;
    void OnTouchesEnded(const TouchList &touches) override;
    void OnTouchesCancelled() override;
    void Update() override;
    bool IsSuccess() const override { return state_ == GestureState::Success; }

protected:
    using Point = toolkit::Point;

    // Where a finger came down and where it was seen last.
    struct Track {
        void Follow(const toolkit::Touch &touch);

        Point first;
        Point latest;
        bool hasMoved = false;
    };

    // What each type decides for itself: whether the touches rule it out, and the state they lead to, `final` once all
    // of them are lifted.
    virtual bool ShouldFail() const = 0;
    virtual GestureState Evaluate(bool final) = 0;

    void SetState(GestureState state);

    static int GetFrame();
    static bool IsOver(int sinceFrame, float seconds); // more than so many have passed
    static float SquaredDistance(const Point &a, const Point &b);
    // The ratio is a share of the window's smaller side.
    static float SquaredDistance(float ratio);

    static constexpr size_t kMaxTouches = 10; // further ones are ignored

    GestureState state_ = GestureState::Ready;
    int startFrame_ = 0;
    size_t maxTouches_ = 0;         // the most that were down at once since the last time that none was
    std::map<int, size_t> touches_; // what is down: the touch's id and its track
    Track tracks_[kMaxTouches];     // stay as they are when the touch is lifted

private:
    void TrackBegan(const TouchList &touches);
    void TrackMoved(const TouchList &touches);
    void TrackEnded(const TouchList &touches);
    GestureState Judge();
};

} // namespace kivo::game
