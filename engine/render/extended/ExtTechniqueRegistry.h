#pragma once

#include "engine/render/extended/ExtTechnique.h"

#include <map>

namespace kivo::render {

// Knows the extended techniques by their kinds, initialises each when it is first asked for, and takes them all
// through the frame and the device's loss, in the order of their kinds. Main thread.
class ExtTechniqueRegistry {
public:
    static ExtTechniqueRegistry &Instance();

    // The engine's own.
    void RegisterAll();
    // Borrowed until ReleaseAll. It takes the place of one of its kind.
    void Register(ExtTechnique &technique) { entries_[technique.GetKind()] = {&technique}; }
    void ReleaseAll();

    // Null for a kind that there is not; and, with a line in the log, when it can't be initialised or is refused.
    ExtTechnique *GetExtTechnique(int32_t kind, CapsCheck check);
    // Null while nobody has asked for it: it has nothing to draw then.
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
