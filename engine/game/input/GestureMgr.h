/*
 * Declares the singleton that sits among the input layers and passes what it sees to the active
 * gestures. It is both a layer, called by the input handler and once per frame, and the interface
 * through which scripts control gestures. Both sides meet in one map, which holds at most one
 * gesture of each type.
 */
#pragma once

#include "engine/game/IGestureMgr.h"
#include "engine/game/loop/PassiveUI.h"

#include <map>
#include <memory>

namespace kivo::game {

class IGesture;

// The input layer for gestures. It only watches events, and never handles them.
class GestureMgr final : public PassiveUI<IGestureMgr> {
public:
    static GestureMgr &Instance();

    void Update() override;
    bool OnMouseDown(int button, int modifiers, const Point &point) override;
    bool OnMouseUp(int button, int modifiers, const Point &point) override;
    bool OnMouseDrag(int button, int modifiers, const Point &point) override;
    bool OnTouchesBegan(const TouchList &touches, const TouchList &) override;
    bool OnTouchesMoved(const TouchList &touches, const TouchList &) override;
    bool OnTouchesEnded(const TouchList &touches, const TouchList &) override;
    bool OnTouchesCancelled(const TouchList &, const TouchList &) override;
    // Ignored, so that adding the layer as not passing cannot make it hold back input.
    void SetPassing(bool) override {}
    bool IsPassing() const override { return true; }
    const char *GetName() const override { return "gesture"; }

    void ActivateGesture(int type, common::IEvent *event) override;
    void DeactivateGesture(int type) override;
    bool IsGestureSuccess(int type) const override;
    bool GetGestureProperty(int type, const char *name, void *value) const override;
    bool SetGestureProperty(int type, const char *name, const void *value) override;

private:
    struct Active {
        std::unique_ptr<IGesture> gesture;
        uint32_t event = 0; // by id: scripts may cancel the event themselves
    };

    // Both are defined in the source file, because IGesture is incomplete here and the map's
    // unique_ptr needs the whole type to delete it.
    GestureMgr();
    ~GestureMgr();

    std::map<int, Active> active_; // by type
};

} // namespace kivo::game
