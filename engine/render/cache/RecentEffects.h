#pragma once

#include "engine/render/cache/PiecewiseTask.h"
#include "engine/render/effect/Effect.h"

#include <mutex>
#include <vector>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// Which effects the player's last runs have used. The loader thread compiles them while the game loads its first scene,
// so that nothing is compiled in play that has been seen before. The file lies among the player's documents:
//
//     <Kivo>
//       <Effect Name="common\shader\model.kfx" UnusedRuns="0">
//         <Macro Name="GPU_SKIN_ENABLE" Value="TRUE"/>...
//         <Technique Name="TShader"/>
//       </Effect>
//
// The effects of the post-processing's stages come behind that, when the loader has nothing else to do: a game switches
// them on in play. Only the shaders of those that it does are compiled, for each would keep half a megabyte or more in
// the driver. The build makes their list, common\stage_effects.xml, in the same form.
class RecentEffects {
public:
    static RecentEffects &Instance();

    // Any thread. Only the first call since the renderer has started does anything. It comes with the game's first
    // materials: by then the game has chosen its resources.
    void Compile();
    // Whether the loader has some left.
    bool IsCompiling() { return recent_.GetProgress() || stages_.GetProgress(); }
    // Main thread, at the end. What no run has used for a while is left out.
    void Save();
    // Lets go of those that nobody has asked for yet, and compiles no more.
    void Release();
    // For a renderer that starts anew.
    void Reset();

private:
    struct Entry;
    using EntryPtr = std::shared_ptr<const Entry>;

    RecentEffects() = default;
    ~RecentEffects() = delete; // lives as long as the process

    static std::vector<EntryPtr> ReadEntries(const utils::XmlDoc &document);
    void Load();
    // Null when there is none, or nobody wants it any more.
    common::Held<Effect> LoadEntry(const Entry &entry);
    // For one with errors: the game asks for it itself if they are still its own.
    void Forget(const Entry &entry);

    PiecewiseTask recent_{"RecentEffects", common::AsyncPriority::High};
    PiecewiseTask stages_{"StageEffects", common::AsyncPriority::Low};
    std::atomic<bool> hasBegun_ = false;
    std::mutex lock_;               // for what follows
    std::vector<EntryPtr> entries_; // those of the last runs
    std::vector<common::Held<Effect>> held_;
    bool isReleased_ = false;
};

} // namespace kivo::render
