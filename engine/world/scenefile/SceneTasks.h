#pragma once

#include "engine/loading/AsyncRecordTask.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/world/scenefile/ChunkGrid.h"
#include "engine/world/scenefile/SceneBuilder.h"
#include "engine/world/scenefile/StreamedContent.h"

namespace kivo::world {

// Each kind is needed in a different region around a viewer.
enum class StreamKind { Chunk, CoarseChunk, File };
constexpr size_t kStreamKinds = 3;

// A task of a streamed scene, which runs first on the loader thread, and then on the main thread. Its progress counts
// down from SceneUnserializer::kNotBegun.
class SceneAsyncTask : public common::AsyncRecordTask {
public:
    AABB worldBox;

    // Called on the main thread after the task has succeeded on the loader thread. If this returns false, it is called
    // again in the next frame. For `deadline`, see SceneBuilder::Build.
    virtual bool Finish(double deadline) = 0;
    virtual void ReportFailure() const = 0;
    // Main thread.
    virtual void MoveWithScene(const math3d::Vector3 &offset) { worldBox = Moved(worldBox, offset); }
    bool IsFor(const void *) const final { return false; }

protected:
    SceneAsyncTask();
};

// Describes a node that can be streamed.
struct NodeSource {
    std::string name, path;
    math3d::Matrix placement;
    AABB localBox;
    std::optional<ChunkId> chunk; // nothing for a scene file, which has a fileId
    int32_t fileId = -1;

    AABB GetWorldBox() const;
    StreamKind GetKind() const;
};

// Reads one file, and builds its node. If that has a collision mesh, the task returns to the loader thread to finalize
// the mesh.
class SceneLoadingTask final : public SceneAsyncTask {
public:
    SceneLoadingTask(NodeSource source, bool collectCollision);

    const NodeSource &GetSource() const { return source_; }
    // Call when the task has finished. Returns null if the file has no node.
    common::Held<SceneNode> TakeNode();

    void Execute() override;
    bool Finish(double deadline) override;
    void ReportFailure() const override;
    void MoveWithScene(const math3d::Vector3 &offset) override;
    common::SharedString GetName() const override { return path_; }

private:
    const NodeSource source_;
    math3d::Vector3 movedBy_; // movement of the scene since the request
    const common::SharedString path_;
    const bool collectCollision_;
    SceneUnserializer file_;
    std::optional<SceneBuilder> builder_;
};

// Rebuilds the navigation tiles that a box touches.
class DetourBuildingTask final : public SceneAsyncTask {
public:
    // Returns null if the navigation has no mesh.
    static DetourBuildingTask *Create(IStreamedNavigation &navigation, const AABB &box, const math3d::Vector3 &origin,
                                      int32_t detourColor);
    // True if this task builds all tiles that an older one would build.
    bool Replaces(const DetourBuildingTask &older) const;

    void Execute() override;
    bool Finish(double deadline) override;
    void ReportFailure() const override;
    common::SharedString GetName() const override { return "Detour building task!"; }

private:
    DetourBuildingTask() = default;

    std::unique_ptr<IStreamedNavigation::ISegment> segment_;
    bool isBuilt_ = false; // false if it was cancelled before it started
};

} // namespace kivo::world
