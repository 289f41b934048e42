#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Forward.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::foundation {
enum class Encoding : int32_t;
}
namespace kivo::render {
class IFont;
class ITexture;
class ITextureGroup;
enum class LightType : int32_t;
enum class PrimitiveKind : uint32_t;
} // namespace kivo::render

namespace kivo::world {

class ICamera;
class IDecalObject;
class ILODGroup;
class ILight;
class IObjectGroup;
class IObjectMgr;
class IPrimObject;
class ISceneFiles;
class ISimUiObject;
class ISpaceLines;
class ISpaceNode;
class ISpaceObject;
class ITextObject;
enum class LineType : uint8_t;

// The contents of a scene: nodes with objects, the managers that index objects by type, and groups.
class ISceneObjects {
public:
    virtual ISpaceNode *GetRootNode() const = 0;
    virtual ISceneFiles &GetFiles() = 0;
    // Both add to the node "DefaultScene", which is a child of the root. AddObject returns the object's node, or null
    // if it is refused.
    virtual bool AddNode(ISpaceNode *node) = 0;
    virtual ISpaceNode *AddObject(ISpaceObject *object) = 0;
    // Removes the object's node from its parent, and passes it to the caller.
    virtual bool RemoveObject(ISpaceObject *object) = 0;
    // Moves every child of the root.
    virtual void TranslateAll(const math3d::Vector3 &offset) = 0;

    virtual ILight *CreateLight(render::LightType type) = 0;
    // These create the object with its factory, and add it to the scene. They return null if that fails.
    virtual IPrimObject *CreatePrimObject(render::PrimitiveKind kind, uint32_t format, bool hasDefaultLook) = 0;
    virtual ISpaceLines *CreateSpaceLines(LineType type, bool hasVertexColors, math3d::Color32 color) = 0;
    virtual ITextObject *CreateTextObject(std::string text, std::shared_ptr<render::IFont> font,
                                          foundation::Encoding encoding) = 0;
    virtual ISimUiObject *CreateSimUiObject(render::ITexture *texture, int32_t depth) = 0;
    virtual ISimUiObject *CreateSimUiObjectEx(render::ITextureGroup &group, int32_t depth) = 0;
    virtual IDecalObject *CreateDecal(render::ITexture *texture) = 0;
    virtual void EnableDecal(bool enable) = 0;
    virtual bool IsDecalEnabled() const = 0;
    // Call after the renderer's shadow settings have changed.
    virtual void RefreshLights() = 0;
    virtual ICamera *CreateCamera(bool makeActive) = 0;
    virtual bool SetActiveCamera(ICamera *camera) = 0;
    virtual ICamera *GetActiveCamera() const = 0;
    // The range that CreateCamera gives to new cameras.
    virtual void GetDefaultZRange(float &zNear, float &zFar) const = 0;

    // The scene releases the managers that are still registered when it ends. There can be one for each type name.
    virtual bool RegisterObjectMgr(IObjectMgr *manager) = 0;
    // Removes the manager that is registered under this one's type name, even if it is another one.
    virtual bool UnregisterObjectMgr(IObjectMgr *manager) = 0;
    virtual IObjectMgr *GetObjectMgr(uint32_t typeId) const = 0;
    virtual void PrintStatistics() const = 0;

    // Returns null if there is no such group. With `create`, this only happens if all 128 places are taken, and is
    // logged. If no place is free, a new group replaces one that has neither members nor a visibility.
    virtual IObjectGroup *GetObjectGroup(const char *name, bool create) = 0;
    virtual IObjectGroup *GetObjectGroupAt(uint32_t index) const = 0;
    virtual ILODGroup &GetLODGroup() = 0;

protected:
    ~ISceneObjects() = default;
};

} // namespace kivo::world
