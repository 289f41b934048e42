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

// Connects the UI kit to the game: starts the kit, updates it in each tick, queues its drawing in each frame, and
// passes the player's input to it. A frame contains the world, the scenes before the UI, the UI, and the scenes after
// it. The scripts' filters then process the result.
//
// Does not keep pointers to objects of the kit, because scripts may end the director. The kit is then started again.
// Main thread only.
class ZidarUZ final : public game::PassiveUI<IZidarUZ>, public render::IDeviceCallback {
public:
    // Lives as long as the process.
    static ZidarUZ &Instance();

    // Without a graphics device the UI stays off, and takes no input.
    bool Init() override;
    // Ends the kit and releases everything that it holds of the device. Init may be called again after that.
    void Prerelease();
    // Thread-safe.
    bool IsShuttingDown() const { return isShuttingDown_; }

    // --- The frame

    void Update() override;
    void PostScriptUpdate() override {}
    // Moves the nodes that follow points in the world.
    void PreRender() override;
    void Render() override;
    void PostRender() override {}
    bool IsDrawingDue() override;

    // Scenes that are drawn over the UI. AttachRenderStep and AttachRenderStep0 return the scene's index in its list,
    // or -1.
    int AttachRenderStep(world::IScene *scene, const FrameRect &rect) { return scenesAfter_.Attach(scene, rect); }
    void DetachLastRenderStep() { scenesAfter_.DetachLast(); }
    void DetachAllRenderSteps() { scenesAfter_.DetachAll(); }
    // Scenes that are drawn under the UI, in the whole frame.
    int AttachRenderStep0(world::IScene *scene) { return scenesBefore_.Attach(scene); }
    void DetachLastRenderStep0() { scenesBefore_.DetachLast(); }
    void DetachAllRenderSteps0() { scenesBefore_.DetachAll(); }

    void OnDeviceLost() override;
    // Keeps the design size, and scales it to the new frame.
    void OnDeviceReset() override;

    // --- Input (ZidarUZInput.cpp). An event is taken if a listener stops it, a character if a text field is attached

    bool OnKeyUp(int key, int modifiers) override;
    bool OnKeyDown(int key, int modifiers, bool repeat) override;
    bool OnChar(const std::shared_ptr<toolkit::CharEvent> &event) override;

    // A mouse button also acts as touch 0, one button at a time. If the UI has taken that touch, it also takes the
    // presses of other buttons. Otherwise a new press replaces the touch.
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
    // Takes the taps that result from a press that was taken.
    bool OnGesture(const GesturePtr &event) override;

    const char *GetName() const override { return "zidaruz"; }

private:
    enum class TouchPhase { Began, Moved, Ended, Cancelled };

    ZidarUZ() = default;

    // Returns the director, which has a view. Starts the kit again if a script has ended it. Null while the UI is off.
    cocos2d::Director *GetDirector();
    void StartKit();
    bool Dispatch(cocos2d::Event &event);
    // Places the input method at the active text field, and shows the text that is being composed in the field.
    void UpdateInputMethod(const cocos2d::Director &director);
    bool Feed(TouchPhase phase, const toolkit::Touch &touch);
    bool Feed(TouchPhase phase, const TouchList &touches);

    UiSettings settings_; // a copy, because the game releases its configuration after the start
    std::shared_ptr<render::ICustomStep> renderStep_; // empty while the UI is off
    AttachedScenes scenesBefore_;
    AttachedScenes scenesAfter_;
    std::atomic<bool> isShuttingDown_ = false;
    std::optional<int> touchingButton_;
    bool isTouchHandled_ = false; // by the UI, for touchingButton_
    bool isPressHandled_ = false;
    // The key that is held, if it was pressed while no text field was active. A field that this key opens does not get
    // the key's characters.
    int gameKey_ = 0;
};

} // namespace kivo::zidaruz
