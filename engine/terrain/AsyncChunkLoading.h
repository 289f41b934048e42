#pragma once

#include "engine/loading/AsyncRecordTask.h"
#include "engine/terrain/ChunkData.h"

namespace kivo::terrain {

// Loads one chunk on the loader thread, with its textures and its collision mesh. Does not access the terrain.
class AsyncChunkLoading final : public common::AsyncRecordTask {
public:
    // Values of GetProgress().
    static constexpr int32_t kQueued = 0xFFFF, kRunning = 0xFFFE, kDone = 0, kFailed = -1,
                             kCancelled = -2; // before it began

    AsyncChunkLoading(ChunkId chunk, const std::string &path, int dimension);

    ChunkId GetChunk() const { return chunk_; }
    // Call when the task is done.
    std::unique_ptr<ChunkData> TakeData() { return std::move(data_); }

    void Execute() override;
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return path_; }

private:
    // Returns null, or an error message.
    const char *Load(ChunkData &data) const;

    const ChunkId chunk_;
    const common::SharedString path_;
    const int dimension_;
    std::unique_ptr<ChunkData> data_;
};

} // namespace kivo::terrain
