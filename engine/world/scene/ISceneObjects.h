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

// What is in a scene: nodes with objects, the managers that index them by kind, and groups.
class ISceneObjects {
public:
    virtual ISpaceNode *GetRootNode() const = 0;
    virtual ISceneFiles &GetFiles() = 0;
    // Both add below the root's child "DefaultScene". The second gives the object's node; null when it is refused.
    virtual bool AddNode(ISpaceNode *node) = 0;
    virtual ISpaceNode *AddObject(ISpaceObject *object) = 0;
    // Takes the object's node from its parent; the caller owns it.
    virtual bool RemoveObject(ISpaceObject *object) = 0;
    // Moves every child of the root.
    virtual void TranslateAll(const math3d::Vector3 &offset) = 0;

    virtual ILight *CreateLight(render::LightType type) = 0;
    // As the factories of these kinds make them. Null when one is refused.
    virtual IPrimObject *CreatePrimObject(render::PrimitiveKind kind, uint32_t format, bool hasDefaultLook) = 0;
    virtual ISpaceLines *CreateSpaceLines(LineType type, bool hasVertexColors, math3d::Color32 color) = 0;
    virtual ITextObject *CreateTextObject(std::string text, std::shared_ptr<render::IFont> font,
                                          foundation::Encoding encoding) = 0;
    virtual ISimUiObject *CreateSimUiObject(render::ITexture *texture, int32_t depth) = 0;
    virtual ISimUiObject *CreateSimUiObjectEx(render::ITextureGroup &group, int32_t depth) = 0;
    virtual IDecalObject *CreateDecal(render::ITexture *texture) = 0;
    virtual void EnableDecal(bool enable) = 0;
    virtual bool IsDecalEnabled() const = 0;
    // After the renderer's switches for shadows have changed.
    virtual void RefreshLights() = 0;
    virtual ICamera *CreateCamera(bool makeActive) = 0;
    virtual bool SetActiveCamera(ICamera *camera) = 0;
    virtual ICamera *GetActiveCamera() const = 0;
    // What CreateCamera gives a camera.
    virtual void GetDefaultZRange(float &zNear, float &zFar) const = 0;

    // The scene releases the managers that are registered when it ends. One to a type name.
    virtual bool RegisterObjectMgr(IObjectMgr *manager) = 0;
    // Whichever is registered under this one's type name.
    virtual bool UnregisterObjectMgr(IObjectMgr *manager) = 0;
    virtual IObjectMgr *GetObjectMgr(uint32_t typeId) const = 0;
    virtual void PrintStatistics() const = 0;

    // Null when there is none of that name; with `create` only when all 128 places are taken, which is logged. A group
    // without members and without a visibility of its own gives its place to a new one when no other is left.
    virtual IObjectGroup *GetObjectGroup(const char *name, bool create) = 0;
    virtual IObjectGroup *GetObjectGroupAt(uint32_t index) const = 0;
    virtual ILODGroup &GetLODGroup() = 0;

protected:
    ~ISceneObjects() = default;
};

} // namespace kivo::world
