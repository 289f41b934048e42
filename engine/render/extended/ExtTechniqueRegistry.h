#pragma once

#include "engine/render/extended/ExtTechnique.h"

#include <map>

namespace kivo::render {

// Finds the extended techniques by kind, and initializes each one when it is first requested. Notifies them, in the
// order of their kinds, when views and frames end, and when the device is lost or reset. Main thread only.
class ExtTechniqueRegistry {
public:
    static ExtTechniqueRegistry &Instance();

    // Registers the techniques of the engine.
    void RegisterAll();
    // The technique must exist until ReleaseAll. Replaces a technique of the same kind.
    void Register(ExtTechnique &technique) { entries_[technique.GetKind()] = {&technique}; }
    void ReleaseAll();

    // Null if the kind is unknown. Also null, with a line in the log, if the technique cannot be initialized or is
    // refused.
    ExtTechnique *GetExtTechnique(int32_t kind, CapsCheck check);
    // Null if the technique was never requested, because then it has nothing to draw.
    ExtTechnique *FindInitialized(int32_t kind) const;

    void EndViewsAll();
    void EndFrameAll();
    void DeviceLostAll();
    void DeviceResetAll();

private:
    struct Entry {
        ExtTechnique *technique;
        bool initialized = false;
    };

    std::map<int32_t, Entry> entries_;
};

} // namespace kivo::render
