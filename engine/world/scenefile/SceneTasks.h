#pragma once

#include "engine/loading/AsyncRecordTask.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/world/scenefile/ChunkGrid.h"
#include "engine/world/scenefile/SceneBuilder.h"
#include "engine/world/scenefile/StreamedContent.h"

namespace kivo::world {

// Each is needed in a region of its own around a viewer.
enum class StreamKind { Chunk, CoarseChunk, File };
constexpr size_t kStreamKinds = 3;

// Work for a streamed scene: first on the loader thread, then on the main thread. Its progress runs down from
// SceneUnserializer::kNotBegun.
class SceneAsyncTask : public common::AsyncRecordTask {
public:
    AABB worldBox;

    // Main thread, when it has run well. False wants another call in the next frame; see SceneBuilder::Build.
    virtual bool Finish(double deadline) = 0;
    virtual void ReportFailure() const = 0;
    // Main thread.
    virtual void MoveWithScene(const math3d::Vector3 &offset) { worldBox = Moved(worldBox, offset); }
    bool IsFor(const void *) const final { return false; }

protected:
    SceneAsyncTask();
};

// What a streamed node is made of.
struct NodeSource {
    std::string name, path;
    math3d::Matrix placement;
    AABB localBox;
    std::optional<ChunkId> chunk; // else it is a scene file with that id
    int32_t fileId = -1;

    AABB GetWorldBox() const;
    StreamKind GetKind() const;
};

// Reads one file and builds its node. With a collision mesh it goes to the loader thread a second time, for that.
class SceneLoadingTask final : public SceneAsyncTask {
public:
    SceneLoadingTask(NodeSource source, bool collectCollision);

    const NodeSource &GetSource() const { return source_; }
    // When it is finished. Null when the file has given none.
    common::Held<SceneNode> TakeNode();

    void Execute() override;
    bool Finish(double deadline) override;
    void ReportFailure() const override;
    void MoveWithScene(const math3d::Vector3 &offset) override;
    common::SharedString GetName() const override { return path_; }

private:
    const NodeSource source_;
    math3d::Vector3 movedBy_; // since then
    const common::SharedString path_;
    const bool collectCollision_;
    SceneUnserializer file_;
    std::optional<SceneBuilder> builder_;
};

// Builds the navigation tiles that a box touches anew.
class DetourBuildingTask final : public SceneAsyncTask {
public:
    // Null when the navigation has no mesh.
    static DetourBuildingTask *Create(IStreamedNavigation &navigation, const AABB &box, const math3d::Vector3 &origin,
                                      int32_t detourColor);
    // Whether it makes all tiles that an older one is to make.
    bool Replaces(const DetourBuildingTask &older) const;

    void Execute() override;
    bool Finish(double deadline) override;
    void ReportFailure() const override;
    common::SharedString GetName() const override { return "Detour building task!"; }

private:
    DetourBuildingTask() = default;

    std::unique_ptr<IStreamedNavigation::ISegment> segment_;
    bool isBuilt_ = false; // else it was cancelled before it began
};

} // namespace kivo::world
