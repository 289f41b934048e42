#pragma once

#include "engine/loading/AsyncData.h"
#include "engine/render/cache/EffectPreload.h"

#include <mutex>
#include <span>

namespace kivo::render {

// Builds variants of effects on the loader thread before the game needs them; they stay in the effect factory's memory.
// Each run of the task builds one variant and submits the task again, so that no other load waits for the whole list.
class PreloadEffectCacheData final : public common::AsyncData {
public:
    static PreloadEffectCacheData &GetPreloadData();

    // Main thread. Takes the request, which StartLoad then begins; false while another one runs.
    bool Init(std::span<const EffectPreloadEntry> entries);
    EffectPreloadProgress GetPreloadProgress() const;
    // Main thread. Gives up what is left, and waits for the variant that is being built.
    void Stop();

    int32_t GetProgress() override;
    void StartLoad() override;
    void Execute() override;
    bool IsFor(const void *object) const override { return object == this; }
    common::SharedString GetName() const override { return name_; }

private:
    struct Variant {
        std::string effect;
        uint64_t key;
    };

    PreloadEffectCacheData();
    void Destroy() override; // only ends the request: the task lives as long as the process

    const common::SharedString name_ = "PreloadEffectCache";
    mutable std::mutex lock_; // guards what follows; nothing is built under it
    std::vector<Variant> variants_;
    size_t done_ = 0;
    bool isRunning_ = false;
};

// A character that is no hexadecimal digit counts as 0.
uint64_t ParseHexKey(std::string_view text);

} // namespace kivo::render
