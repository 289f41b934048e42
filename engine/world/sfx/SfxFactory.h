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

// Makes effects, knows those that live, and deletes the released ones when the world clears its garbage: until then a
// frame may still draw them. Main thread only.
class SfxFactory final : public ObjectFactory {
public:
    static constexpr int kReferenceLimit = 1000; // on one file; more are taken for a leak
    static constexpr int kMostDying = 10'000;    // of one file, that do not count, for they end by themselves

    static SfxFactory &Instance();
    static bool Start();
    static void Stop();

    // The effect has a free node, and the caller owns both. One that cannot be made gives the replacement, or null.
    ISfxBase *CreateFromData(SharedObject *data, const SfxOptions &options = {});
    ISfxBase *CreateFromFile(const char *path, const SfxOptions &options = {});
    // For a group that is released.
    void Unregister(SfxGroup &group);

    // What all effects draw with is made anew.
    bool ReloadSharedResources();

    // Around the updates of the scenes.
    void BeginFrame();
    void EndFrame();

    // Through which 2D effects are drawn: a unit is a pixel, and the middle of the window is the origin.
    render::ICameraBase &Get2DCamera() const { return *camera_; }

    bool DeleteReleased() override;
    void Shutdown() override;

    int passKind = 0;            // what drawn kinds show: 0 themselves, 1 their wire frame, 2 their overdraw
    int emitterParticleCap = 20; // of an emitter whose record has the level 0, while the world's level is 0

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
