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

// The life of a scene's streamed nodes, by their names, and the tasks that bring them. Tasks end in the order of their
// coming; building and destroying are spread over the frames. Main thread only.
//
//     absent -> loading -> in use <-> cached -> absent
//                  '-> cancelled: absent again, while its task runs out
class StreamedNodes final : private ISpaceNode::IListener {
public:
    // Whether some viewer wants what has that box in the world.
    using IsNeeded = std::function<bool(const AABB &box, StreamKind kind)>;

    // `onAttached` hears of each node that comes into use, and `onLeft` of the box of each that was.
    StreamedNodes(Scene &scene, std::function<void(SceneNode &)> onAttached, std::function<void(const AABB &)> onLeft);
    // Nodes in use stay the scene's.
    ~StreamedNodes();

    // False only for one that is absent. A cached one comes into use.
    bool IsChunkLoaded(const std::string &name);
    SceneNode *FindInUse(const std::string &name) const;
    // For one that is absent.
    void Request(NodeSource source, common::AsyncPriority priority);
    // Null when the scene refuses it.
    SceneNode *AttachChunkNode(common::Held<SceneNode> node);
    // It takes the place of older ones that it makes needless.
    void SubmitNavigation(common::Held<DetourBuildingTask> task);

    // Caches the nodes in use that are not needed, and cancels such tasks.
    void Keep(const IsNeeded &isNeeded);
    // What is not in the scene, and what is on its way.
    void MoveWithScene(const math3d::Vector3 &offset);
    // All three leave it absent, whatever its state.
    void Forget(const std::string &name);
    void ClearChunks(); // of both levels
    void ClearAll();
    // To the scene's cache size, the oldest first.
    void TrimCache();
    // Takes those of the navigation from the loader, which waits for one that runs.
    void DropNavigationTasks();

    // A frame's share of the work.
    void Update();
    float GetProgress() const;

private:
    enum class State { Loading, InUse, Cached };
    struct Entry {
        StreamKind kind;
        State state = State::Loading;
        SceneAsyncTask *task = nullptr; // while it is loading
        SceneNode *node = nullptr;      // afterwards; ours while it is cached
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
    std::function<void(const AABB &)> onLeft_;
    std::map<std::string, Entry> entries_;
    std::deque<std::string> cached_;               // the oldest first
    std::vector<common::Held<SceneNode>> evicted_; // to be destroyed
    std::deque<common::Held<SceneAsyncTask>> tasks_;
    bool isEntryDue_ = false; // the first task is finished
    int finishedTasks_ = 0;   // since there was last none
};

} // namespace kivo::world
