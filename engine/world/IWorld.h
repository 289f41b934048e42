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

    // Once, when the renderer has its device.
    virtual bool Init(int frameRate) = 0;
    // The length of a frame, told whenever it changes.
    virtual void SetFrameTime(float milliseconds) = 0;
    // Both move the active scene's nodes on their ways, so their times add up to the time that has passed.
    virtual void Update(float milliseconds) = 0;
    virtual void Render(float milliseconds) = 0;
    // Deletes what has been released and waits. Called while the loader thread stands still.
    virtual void ClearGarbage() = 0;

    // --- Scenes. The world owns them until they are released, and updates and draws the active one

    virtual IScene *CreateScene(const math3d::Vector3 &halfSize) = 0;
    // Null: none. False for a scene that is not the world's. The old one goes if no script but the world held it.
    virtual bool SetActiveScene(IScene *scene) = 0;
    virtual IScene *GetActiveScene() const = 0;
    virtual int GetSceneCount() const = 0;
    // Null once it has been released.
    virtual IScene *FindScene(int serial) const = 0;

    // --- Objects without a node, which the caller owns

    // Null for a type that there is not.
    virtual ILight *CreateLight(render::LightType type) = 0;
    // From the element "light" of an XML file. It has a free node, which holds its place and direction.
    virtual ILight *CreateLightFromFile(const char *path) = 0;
    // Null when the renderer makes none.
    virtual IDecalObject *CreateDecal(render::ITexture *texture) = 0;
    // A free node with the effects, models and lights of an object-group file; null when that has none.
    virtual ISpaceNode *LoadObjectGroup(const char *path) = 0;
    // Both are null when the sound cannot be had. See ISpeaker.
    virtual ISpeaker *CreateSpeaker(const char *name, bool isCue, uint32_t soundFlags, bool standalone) = 0;
    virtual IAreaReverb *CreateAreaReverb(const char *preset) = 0;
    // Without meshes for the empty path. Null when the file is broken.
    virtual IModel *CreateModel(const char *path) = 0;
    // At the world's effect level. The caller owns it and its node.
    virtual ISfxBase *CreateSfx(const char *path) = 0;
    virtual IMirror *CreateMirror() = 0;
    // Makes what all effects draw with anew, from its files.
    virtual bool ReloadSfxTechnique() = 0;

    // --- Tracks. Null for a type that there is not, and for a file that is missing or no track

    virtual common::Held<ITrack> CreateTrack(TrackType type) = 0;
    virtual common::Held<ITrack> LoadTrack(const char *path) = 0;

    // --- Settings and facts

    virtual IWorldController &GetWorldController() = 0;
    // Whether terrain takes shadows.
    virtual bool IsShadowMapShaderEnabled() const = 0;
    // Off: objects whose node has NodeFlag::kDetail enter scenes hidden.
    virtual void ShowSceneDetail(bool show) = 0;
    virtual bool IsSceneDetailShown() const = 0;
    // Of the active scene: whether anything pushes its plants. Without one, false.
    virtual void SetVegHitterEnable(bool enable) = 0;
    virtual bool GetVegHitterEnable() const = 0;
    // The file that stands in for a model or an effect that cannot be loaded. An empty path changes nothing.
    virtual void SetResourceReplacement(uint32_t typeId, const char *path) = 0;
    // Called after each step of a move-to; null for none.
    virtual void SetNodeMoveCallback(void (*callback)(ISpaceNode &node)) = 0;
    // Of this frame, so far.
    virtual int GetTotalParticleCount() const = 0;
    virtual int GetRenderParticleCount() const = 0;
    virtual void OutputDebugStatus(const utils::XmlDoc &element, int flags) = 0;

protected:
    ~IWorld() = default;
};

} // namespace kivo::world
