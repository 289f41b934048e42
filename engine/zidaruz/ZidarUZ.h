#pragma once

#include "engine/game/loop/PassiveUI.h"
#include "engine/render/IDeviceCallback.h"
#include "engine/zidaruz/AttachedScenes.h"
#include "engine/zidaruz/IZidarUZ.h"
#include "engine/zidaruz/UiSettings.h"

#include <atomic>
#include <optional>

namespace cocos2d {
class Director;
class Event;
} // namespace cocos2d
namespace kivo::render {
class ICustomStep;
}

namespace kivo::zidaruz {

// The UI kit's seat in the game: it starts the kit, steps it in the tick, queues its drawing in the frame and hands it
// the player's input. A frame shows the world, the scenes before the UI, the UI, and the scenes after it; the
// scripts' filters run over all that.
//
// It keeps no pointer into the kit, for scripts may end the director; the kit is then started again. Main thread only.
class ZidarUZ final : public game::PassiveUI<IZidarUZ>, public render::IDeviceCallback {
public:
    // Lives as long as the process.
    static ZidarUZ &Instance();

    // Without a graphics device the UI stays off, and takes no input.
    bool Init() override;
    // Ends the kit, with all that it holds of the device. Init may follow again.
    void Prerelease();
    // Any thread may ask.
    bool IsShuttingDown() const { return isShuttingDown_; }

    // --- The frame

    void Update() override;
    void PostScriptUpdate() override {}
    // Puts the nodes that follow points of the world in their places.
    void PreRender() override;
    void Render() override;
    void PostRender() override {}
    bool IsDrawingDue() override;

    // Over the UI. Both forms answer the scene's index in its list, or -1.
    int AttachRenderStep(world::IScene *scene, const FrameRect &rect) { return scenesAfter_.Attach(scene, rect); }
    void DetachLastRenderStep() { scenesAfter_.DetachLast(); }
    void DetachAllRenderSteps() { scenesAfter_.DetachAll(); }
    // Under it, in the whole frame.
    int AttachRenderStep0(world::IScene *scene) { return scenesBefore_.Attach(scene); }
    void DetachLastRenderStep0() { scenesBefore_.DetachLast(); }
    void DetachAllRenderSteps0() { scenesBefore_.DetachAll(); }

    void OnDeviceLost() override;
    // The design size stays, and is spread over the new frame.
    void OnDeviceReset() override;

    // --- Input (ZidarUZInput.cpp). It is taken when a listener stops it; a character, when a text field is attached

    bool OnKeyUp(int key, int modifiers) override;
    bool OnKeyDown(int key, int modifiers, bool repeat) override;
    bool OnChar(const std::shared_ptr<toolkit::CharEvent> &event) override;

    // Every button is touch 0, too, one at a time. While that touch is taken, so are the presses of the other buttons;
    // else the newest press takes it over.
    bool OnMouseDown(int button, int modifiers, const Point &point) override;
    bool OnMouseUp(int button, int modifiers, const Point &point) override;
    bool OnMouseMove(int modifiers, const Point &point) override;
    bool OnMouseDrag(int, int modifiers, const Point &point) override { return OnMouseMove(modifiers, point); }
    bool OnMouseWheel(int modifiers, const Point &point, int delta) override;
    bool OnMouseClick(int, int, const Point &, int) override { return isPressHandled_; }

    bool OnTouchesBegan(const TouchList &touches, const TouchList &) override;
    bool OnTouchesMoved(const TouchList &touches, const TouchList &) override;
    bool OnTouchesEnded(const TouchList &touches, const TouchList &) override;
    bool OnTouchesCancelled(const TouchList &touches, const TouchList &) override;
    // Takes the taps that come of a press which it took.
    bool OnGesture(const GesturePtr &event) override;

    const char *GetName() const override { return "zidaruz"; }

private:
    enum class TouchPhase { Began, Moved, Ended, Cancelled };

    ZidarUZ() = default;

    // With its view; null while the UI is off.
    cocos2d::Director *GetDirector();
    void StartKit();
    bool Dispatch(cocos2d::Event &event);
    // The input method stands at the field that is typed into, and that shows what is being composed.
    void FollowInputMethod(const cocos2d::Director &director);
    bool Feed(TouchPhase phase, const toolkit::Touch &touch);
    bool Feed(TouchPhase phase, const TouchList &touches);

    UiSettings settings_;                             // kept, for the configuration goes when the game has started
    std::shared_ptr<render::ICustomStep> renderStep_; // empty while the UI is off
    AttachedScenes scenesBefore_;
    AttachedScenes scenesAfter_;
    std::atomic<bool> isShuttingDown_ = false;
    std::optional<int> touchingButton_;
    bool isTouchTaken_ = false; // that button's
    bool isPressHandled_ = false;
    int gameKey_ = 0; // held, and pressed while nobody typed: the field that it opens does not get its characters
};

} // namespace kivo::zidaruz
