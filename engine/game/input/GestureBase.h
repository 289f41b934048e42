#pragma once

#include "engine/game/input/IGesture.h"

#include <map>

namespace kivo::game {

enum class GestureState { Ready, Recognizing, Failed, Success };

// Base class of all gestures. They follow the fingers through four states.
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

    // The first and the latest position of a finger.
    struct Track {
        void Update(const toolkit::Touch &touch);

        Point first;
        Point latest;
        bool hasMoved = false;
    };

    // For the subclasses: whether the touches rule the gesture out, and the state that follows from them. `final` is
    // true when all fingers have been lifted.
    virtual bool ShouldFail() const = 0;
    virtual GestureState Evaluate(bool final) = 0;

    void SetState(GestureState state);

    static int GetFrame();
    static bool IsOver(int sinceFrame, float seconds); // more than `seconds` have passed
    static float SquaredDistance(const Point &a, const Point &b);
    // `ratio` is relative to the smaller side of the window.
    static float SquaredDistance(float ratio);

    static constexpr size_t kMaxTouches = 10; // further ones are ignored

    GestureState state_ = GestureState::Ready;
    int startFrame_ = 0;
    size_t maxTouches_ = 0;         // largest number of simultaneous touches since there was none
    std::map<int, size_t> touches_; // current touches: id and index of the track
    Track tracks_[kMaxTouches];     // keep their values when the touch ends

private:
    void TrackBegan(const TouchList &touches);
    void TrackMoved(const TouchList &touches);
    void TrackEnded(const TouchList &touches);
    GestureState EvaluateTouches();
};

} // namespace kivo::game
