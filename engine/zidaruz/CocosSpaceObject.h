#pragma once

#include "engine/world/space/SpaceObject.h"
#include "uikit/base/Geometry.h"

#include <list>

namespace kivo::zidaruz {

// A point of the world that a node of the UI follows on the screen. It draws nothing. The node is known to its script
// object (script/PyCocosSpaceObject.h), by the node's wrapper: when either has gone, nothing follows. Main thread.
class CocosSpaceObject final : public world::SpaceObject<world::ISpaceObject> {
public:
    CocosSpaceObject();

    void Release() override;
    const char *GetTypeName() const override { return "CocosSpaceObject"; }
    uint32_t GetTypeId() const override;
    common::SharedString GetResName() const override { return "no filename"; }

    // Moves the node of each, in the order of their making. The window's size comes in points and in pixels. Hot.
    static void PlaceAll(const cocos2d::Size &points, const cocos2d::Size &pixels);
    // Pixels to the right and down, for all of them.
    static void SetScreenOffset(float x, float y);
    // Lets go of the wrappers of all their nodes.
    static void UnbindAll();

private:
    ~CocosSpaceObject() override;

    void UpdateScreenPosition(const cocos2d::Vec2 &scale, float targetHeight);

    const std::list<CocosSpaceObject *>::iterator place_;
};

} // namespace kivo::zidaruz
