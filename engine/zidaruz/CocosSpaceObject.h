#pragma once

#include "engine/world/space/SpaceObject.h"
#include "uikit/base/Geometry.h"

#include <list>

namespace kivo::zidaruz {

// A point in the world that a UI node follows on the screen. It draws nothing itself. Its script object
// (script/PyCocosSpaceObject.h) holds the wrapper of the node. If either of the two is gone, no node follows the point.
// Main thread only.
class CocosSpaceObject final : public world::SpaceObject<world::ISpaceObject> {
public:
    CocosSpaceObject();

    void Release() override;
    const char *GetTypeName() const override { return "CocosSpaceObject"; }
    uint32_t GetTypeId() const override;
    common::SharedString GetResName() const override { return "no filename"; }

    // Moves the nodes of all objects, in the order in which the objects were created. `points` and `pixels` are the
    // size of the window in these units. Hot path.
    static void PlaceAll(const cocos2d::Size &points, const cocos2d::Size &pixels);
    // Moves all nodes by this many pixels to the right and down.
    static void SetScreenOffset(float x, float y);
    // Releases the wrappers of all nodes.
    static void UnbindAll();

private:
    ~CocosSpaceObject() override;

    void UpdateScreenPosition(const cocos2d::Vec2 &scale, float targetHeight);

    const std::list<CocosSpaceObject *>::iterator iterator_;
};

} // namespace kivo::zidaruz
