#pragma once

#include "engine/render/cache/PiecewiseTask.h"
#include "engine/render/effect/Effect.h"

#include <mutex>
#include <vector>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// Remembers which effects the player's last runs have used. The loader thread compiles them while the game loads its
// first scene, so that they do not have to be compiled during play. The file is in the player's documents folder:
//
//     <Kivo>
//       <Effect Name="common\shader\model.kfx" UnusedRuns="0">
//         <Macro Name="GPU_SKIN_ENABLE" Value="TRUE"/>...
//         <Technique Name="TShader"/>
//       </Effect>
//
// After that, when the loader has nothing else to do, it loads the effects of the post-process stages, which games
// switch on during play. Their shaders are compiled only when that happens, because each takes half a megabyte or more
// in the driver. The build creates their list, common\stage_effects.xml, in the same format.
class RecentEffects {
public:
    static RecentEffects &Instance();

    // Starts loading and compiling. Any thread. Does nothing after the first call since the renderer has started.
    // Called for the game's first materials, because by then the game has set up its resources.
    void Compile();
    // True while the loader thread still has effects to load or compile.
    bool IsCompiling() { return recent_.GetProgress() || stages_.GetProgress(); }
    // Call on the main thread at the end of the game. Drops effects that have not been used for several runs.
    void Save();
    // Releases the effects that the game has not requested so far, and compiles no more.
    void Release();
    // Stops and forgets everything, for a renderer that starts again.
    void Reset();

private:
    struct Entry;
    using EntryPtr = std::shared_ptr<const Entry>;

    RecentEffects() = default;
    ~RecentEffects() = delete; // lives as long as the process

    static std::vector<EntryPtr> ReadEntries(const utils::XmlDoc &document);
    void Load();
    // Null if the effect cannot be loaded, or after Release.
    common::Held<Effect> LoadEntry(const Entry &entry);
    // Removes an effect that has errors from the list. If the game still uses it, the game loads it by itself.
    void Remove(const Entry &entry);

    PiecewiseTask recent_{"RecentEffects", common::AsyncPriority::High};
    PiecewiseTask stages_{"StageEffects", common::AsyncPriority::Low};
    std::atomic<bool> hasBegun_ = false;
    std::mutex lock_;               // guards the members below
    std::vector<EntryPtr> entries_; // from the last runs
    std::vector<common::Held<Effect>> held_;
    bool isReleased_ = false;
};

} // namespace kivo::render
