#pragma once

#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/sfx/SfxTypes.h"

#include <memory>

namespace kivo {
class SharedObject;
}
namespace kivo::render {
class ICameraBase;
}

namespace kivo::world {

class ISfxBase;
class SfxFileData;
class SfxGroup;

// Creates effects and keeps track of the live ones. A released effect is deleted only when the world clears its
// garbage, because a frame may still draw it. Main thread only.
class SfxFactory final : public ObjectFactory {
public:
    // Effects that may live at once from one file; more look like a leak. Up to kMaxShuttingDown that are dying out do
    // not count, because they end by themselves.
    static constexpr int kReferenceLimit = 1000;
    static constexpr int kMaxShuttingDown = 10'000;

    static SfxFactory &Instance();
    static bool Start();
    static void Stop();

    // Creates an effect with a node that has no parent yet; the caller owns both. If that fails, returns the
    // replacement effect or null.
    ISfxBase *CreateFromData(SharedObject *data, const SfxOptions &options = {});
    ISfxBase *CreateFromFile(const char *path, const SfxOptions &options = {});
    // Called by a group when it is released.
    void Unregister(SfxGroup &group);

    // Recreates the resources that all effects share.
    bool ReloadSharedResources();

    // Called before and after the scenes are updated.
    void BeginFrame();
    void EndFrame();

    // The camera for 2D effects. One unit is a pixel, and the origin is the middle of the window.
    render::ICameraBase &Get2DCamera() const { return *camera_; }

    bool DeleteReleased() override;
    void Shutdown() override;

    int passKind = 0; // debug view: 0 none, 1 wireframe, 2 overdraw
    // Limit for emitters whose record has level 0, while the world's effect level is 0.
    int emitterParticleCap = 20;

private:
    SfxFactory();
    ~SfxFactory();
    bool MayCreate(const SfxFileData &data) const;
    ISfxBase *CreateGroup(SfxFileData &data, const SfxOptions &options);
    void InitCamera();
    void UpdateCamera();
    void ReportLeaks() override;

    std::vector<SfxGroup *> released_;
    std::unique_ptr<render::ICameraBase> camera_;
};

} // namespace kivo::world
