#pragma once

#include "engine/render/material/Effect.h"

#include <mutex>
#include <vector>

namespace kivo::render {

// Which effects the player's last runs have used. The loader thread compiles them while the game loads its first scene,
// so that nothing is compiled in play that has been seen before. The file lies among the player's documents:
//
//     <Kivo>
//       <Effect Name="common\shader\model.kfx" UnusedRuns="0"><Macro Name="GPU_SKIN_ENABLE" Value="TRUE"/>...</Effect>
class RecentEffects {
public:
    static RecentEffects &Instance();

    // Any thread. Only the first call since the renderer has started does anything. It comes with the game's first
    // materials: by then the game has chosen its resources.
    void Compile();
    // Main thread, at the end. What no run has used for a while is left out.
    void Save();
    // Lets go of those that nobody has asked for yet, and compiles no more.
    void Release();
    // For a renderer that starts anew.
    void Reset();

private:
    struct Entry;

    RecentEffects() = default;
    ~RecentEffects() = delete; // lives as long as the process

    void Load();
    void CompileEntry(const Entry &entry);

    std::atomic<bool> hasBegun_ = false;
    std::mutex lock_; // for what follows
    std::vector<std::shared_ptr<const Entry>> entries_;
    std::vector<common::Held<Effect>> compiled_;
    bool isReleased_ = false;
};

} // namespace kivo::render
