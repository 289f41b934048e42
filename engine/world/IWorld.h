#pragma once

#include "engine/common/memory/Held.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::render {
class ITexture;
enum class LightType : int32_t;
} // namespace kivo::render
namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class IAreaReverb;
class IDecalObject;
class ILight;
class IMirror;
class IModel;
class IScene;
class ISfxBase;
class ISpaceNode;
class ISpeaker;
class ITrack;
class IWorldController;
enum class TrackType : uint16_t;

// The 3D world. Published as "IWorld_1.51". Times are milliseconds. Main thread only.
class IWorld {
public:
    static IWorld *&ServiceSlot() { return common::g_interfaces.world; }

    // --- For the game

    // Call once, when the renderer has its device.
    virtual bool Init(int frameRate) = 0;
    // Call when the length of a frame changes.
    virtual void SetFrameTime(float milliseconds) = 0;
    // Both advance ISpaceNode::MoveTo in the active scene, so the sum of their times has to be the time that has
    // passed.
    virtual void Update(float milliseconds) = 0;
    virtual void Render(float milliseconds) = 0;
    // Deletes objects that were released earlier. Call only while the loader thread is stopped.
    virtual void ClearGarbage() = 0;

    // --- Scenes. The world owns them until they are released, and updates and draws the active one

    virtual IScene *CreateScene(const math3d::Vector3 &halfSize) = 0;
    // Null leaves no scene active. False if the scene does not belong to the world. The previous scene is destroyed
    // unless a script has a reference to it.
    virtual bool SetActiveScene(IScene *scene) = 0;
    virtual IScene *GetActiveScene() const = 0;
    virtual int GetSceneCount() const = 0;
    // Null once it has been released.
    virtual IScene *FindScene(int serial) const = 0;

    // --- Objects without a node, which the caller owns

    // Null if `type` is not valid.
    virtual ILight *CreateLight(render::LightType type) = 0;
    // Reads the element "light" of an XML file. The light has a node without a parent, which has its position and
    // direction.
    virtual ILight *CreateLightFromFile(const char *path) = 0;
    // Null if the renderer cannot create decals.
    virtual IDecalObject *CreateDecal(render::ITexture *texture) = 0;
    // Returns a node without a parent that contains the effects, models and lights of an object-group file. Null if the
    // file has none.
    virtual ISpaceNode *LoadObjectGroup(const char *path) = 0;
    // Both return null if the sound is not available. See ISpeaker.
    virtual ISpeaker *CreateSpeaker(const char *name, bool isCue, uint32_t soundFlags, bool standalone) = 0;
    virtual IAreaReverb *CreateAreaReverb(const char *preset) = 0;
    // An empty path gives a model without meshes. Null if the file is invalid.
    virtual IModel *CreateModel(const char *path) = 0;
    // Uses the world's effect level. The caller owns the effect and its node.
    virtual ISfxBase *CreateSfx(const char *path) = 0;
    virtual IMirror *CreateMirror() = 0;
    // Reloads the resources that all effects share from their files.
    virtual bool ReloadSfxTechnique() = 0;

    // --- Tracks. Null if the type is not valid, or if the file is missing or not a track

    virtual common::Held<ITrack> CreateTrack(TrackType type) = 0;
    virtual common::Held<ITrack> LoadTrack(const char *path) = 0;

    // --- Settings and status

    virtual IWorldController &GetWorldController() = 0;
    // Whether terrain receives shadows.
    virtual bool IsShadowMapShaderEnabled() const = 0;
    // While it is off, objects whose node has NodeFlag::kDetail are hidden when they enter a scene.
    virtual void ShowSceneDetail(bool show) = 0;
    virtual bool IsSceneDetailShown() const = 0;
    // Whether anything pushes the plants of the active scene. False if there is no active scene.
    virtual void SetVegHitterEnable(bool enable) = 0;
    virtual bool GetVegHitterEnable() const = 0;
    // Sets the file that replaces a model or an effect that cannot be loaded. Ignores an empty path.
    virtual void SetResourceReplacement(uint32_t typeId, const char *path) = 0;
    // Sets a function that is called after each step of ISpaceNode::MoveTo, or null.
    virtual void SetNodeMoveCallback(void (*callback)(ISpaceNode &node)) = 0;
    // Number of particles in this frame so far.
    virtual int GetTotalParticleCount() const = 0;
    virtual int GetRenderParticleCount() const = 0;
    virtual void OutputDebugStatus(const utils::XmlDoc &element, int flags) = 0;

protected:
    ~IWorld() = default;
};

} // namespace kivo::world
