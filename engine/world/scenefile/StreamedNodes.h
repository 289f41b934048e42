#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/space/ISpaceNode.h"

#include <deque>
#include <functional>
#include <map>

namespace kivo::common {
enum class AsyncPriority : int32_t;
}

namespace kivo::world {

class DetourBuildingTask;
class ISceneFiles;
class Scene;
class SceneAsyncTask;
class SceneNode;
enum class StreamKind;
struct NodeSource;

// Manages the streamed nodes of a scene by their names, and the tasks that load them. Tasks end in the order in which
// they were submitted. Creating and destroying objects is spread over several frames. Main thread only.
//
//     absent -> loading -> in use <-> cached -> absent
//                  '-> cancelled: absent again, while its task is ending
class StreamedNodes final : private ISpaceNode::IListener {
public:
    // Returns true if a viewer needs something that has this box in world space.
    using IsNeeded = std::function<bool(const AABB &box, StreamKind kind)>;

    // `onAttached` is called with each node that comes into use, and `onDetached` with the box of each node that is no
    // longer in use.
    StreamedNodes(Scene &scene, std::function<void(SceneNode &)> onAttached,
                  std::function<void(const AABB &)> onDetached);
    // The nodes that are in use stay in the scene.
    ~StreamedNodes();

    // Returns false only if the node is absent. A cached node comes into use.
    bool IsChunkLoaded(const std::string &name);
    SceneNode *FindInUse(const std::string &name) const;
    // Only for a node that is absent.
    void Request(NodeSource source, common::AsyncPriority priority);
    // Returns null if the scene refuses the node.
    SceneNode *AttachChunkNode(common::Held<SceneNode> node);
    // Cancels older tasks if the new one includes all of their tiles.
    void SubmitNavigation(common::Held<DetourBuildingTask> task);

    // Moves nodes in use into the cache if they are not needed, and cancels tasks that are not needed.
    void Keep(const IsNeeded &isNeeded);
    // Moves everything that is not in the scene: cached nodes, and those that are being loaded.
    void MoveWithScene(const math3d::Vector3 &offset);
    // After these three functions, the nodes are absent, regardless of their previous state.
    void Discard(const std::string &name);
    void ClearChunks(); // of both levels
    void ClearAll();
    // Reduces the cache to the size that the scene has set. The oldest nodes go first.
    void TrimCache();
    // Removes all navigation tasks. Waits if the loader thread is running one of them.
    void DropNavigationTasks();

    // Does one frame's share of the work.
    void Update();
    float GetProgress() const;

private:
    enum class State { Loading, InUse, Cached };
    struct Entry {
        StreamKind kind;
        State state = State::Loading;
        SceneAsyncTask *task = nullptr; // while it is loading
        SceneNode *node = nullptr;      // afterwards; owned while it is cached
    };

    void OnNodeRelease(ISpaceNode &node) override;
    void SubmitTask(common::Held<SceneAsyncTask> task);
    std::vector<std::string> ListNames() const;
    void ReleaseChunkNode(const std::string &name);
    bool FinishFirstTask(double deadline);
    void OnTaskDone(SceneAsyncTask &task);
    void DestroySome(double deadline);

    Scene &scene_;
    std::function<void(SceneNode &)> onAttached_;
    std::function<void(const AABB &)> onDetached_;
    std::map<std::string, Entry> entries_;
    std::deque<std::string> cached_;               // the oldest first
    std::vector<common::Held<SceneNode>> evicted_; // to be destroyed
    std::deque<common::Held<SceneAsyncTask>> tasks_;
    bool isEntryDue_ = false; // the first task has finished, and its node is about to enter the scene
    int finishedTasks_ = 0;   // since there were last no tasks
};

} // namespace kivo::world
