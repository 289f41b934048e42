/*
 * Keeps a map from names to streamed nodes, and a queue of the tasks that load them. Request makes
 * an entry and a task; Update takes finished tasks from the front of the queue, and OnTaskDone
 * attaches the loaded node to the scene. Keep moves nodes that are no longer needed to the cache,
 * from which IsChunkLoaded brings them back, and TrimCache passes the oldest on to DestroySome.
 * When Keep or Discard cancels a task, its entry goes at once but the task stays queued, so a name
 * can have an old task and a new entry. Navigation tasks share the queue, but have no entries.
 */
#include "engine/world/scenefile/StreamedNodes.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/WorldClock.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneListeners.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scenefile/ISceneFiles.h"
#include "engine/world/scenefile/SceneTasks.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

using common::Held;

namespace {

// Milliseconds per frame. A step is always completed once it has started, and a node enters its scene in a single step.
constexpr double kSlice = 1;

StreamKind GetKind(const SceneNode &node) {
    return !node.IsChunk() ? StreamKind::File : node.lod == 0 ? StreamKind::Chunk : StreamKind::CoarseChunk;
}

} // namespace

StreamedNodes::StreamedNodes(Scene &scene, std::function<void(SceneNode &)> onAttached,
                             std::function<void(const AABB &)> onDetached)
    : scene_(scene), onAttached_(std::move(onAttached)), onDetached_(std::move(onDetached)) {}

StreamedNodes::~StreamedNodes() {
    for (const auto &task : tasks_) task->cancelled = true;
    // Starts with the last task, so that the loader thread does not begin another one.
    while (!tasks_.empty()) tasks_.pop_back();
    for (const auto &[name, entry] : entries_) {
        // Without this, releasing a cached node would call OnNodeRelease, which erases from the
        // map that this loop walks. Nodes in use would later call a destroyed listener.
        if (entry.node) entry.node->RemoveListener(this);
        if (entry.state == State::Cached) entry.node->Release();
    }
}

// --- Loading

bool StreamedNodes::IsChunkLoaded(const std::string &name) {
    const auto found = entries_.find(name);
    if (found == entries_.end()) return false;
    // Ownership passes from the cache to Held; AttachChunkNode then overwrites the entry and takes
    // the name out of cached_.
    if (found->second.state == State::Cached) AttachChunkNode(Held<SceneNode>(found->second.node));
    return true;
}

SceneNode *StreamedNodes::FindInUse(const std::string &name) const {
    const auto found = entries_.find(name);
    return found != entries_.end() && found->second.state == State::InUse ? found->second.node : nullptr;
}

void StreamedNodes::Request(NodeSource source, common::AsyncPriority priority) {
    // Name and kind are copied first, because the source is moved into the task.
    const std::string name = source.name;
    const StreamKind kind = source.GetKind();
    Held<SceneAsyncTask> task(new SceneLoadingTask(std::move(source), scene_.IsCollisionAutoBuild()));
    task->priority = priority;
    // The entry has a bare pointer, as tasks_ owns the task. It must therefore be erased or
    // replaced before the task is destroyed.
    entries_[name] = {kind, State::Loading, task.get()};
    SubmitTask(std::move(task));
}

void StreamedNodes::SubmitTask(Held<SceneAsyncTask> task) { tasks_.emplace_back(std::move(task))->StartLoad(); }

// This is also done far from all viewers, because terrain may have disappeared there, or may still exist.
void StreamedNodes::SubmitNavigation(Held<DetourBuildingTask> task) {
    for (const auto &older : tasks_)
        if (const auto *building = dynamic_cast<DetourBuildingTask *>(older.get());
            building && task->Replaces(*building))
            older->cancelled = true;
    SubmitTask(std::move(task));
}

SceneNode *StreamedNodes::AttachChunkNode(Held<SceneNode> node) {
    GraphOperation operation;
    const std::string name(node->GetName().View());
    std::erase(cached_, name);
    entries_[name] = {GetKind(*node), State::InUse, nullptr, node.get()};
    node->AddListener(this);
    // The entry and the listener are set up before this, so if the scene refuses the node and Held
    // lets go of it, OnNodeRelease removes the entry again.
    if (!scene_.GetRootNode()->AddChild(node.get(), false)) {
        common::LogError("failed to add scene node: %s!", name.c_str());
        return nullptr;
    }
    onAttached_(*node);
    return node.release();
}

void StreamedNodes::Update() {
    if (tasks_.empty() && evicted_.empty()) return;
    GraphOperation operation;
    const double deadline = GetRealMs() + kSlice;
    // Old nodes must also be destroyed if there are always new ones.
    if (!isEntryDue_) DestroySome(deadline - kSlice / 2);
    while (!tasks_.empty() && FinishFirstTask(deadline) && !IsPast(deadline)) {
    }
}

bool StreamedNodes::FinishFirstTask(double deadline) {
    SceneAsyncTask &first = *tasks_.front();
    const int32_t progress = first.GetProgress();
    if (progress > 0) return false;
    if (progress < 0)
        first.ReportFailure();
    else if (!isEntryDue_ && !first.Finish(deadline))
        return false;
    // A large node takes the time of a whole slice to enter the scene. If half of this slice is over, it waits for the
    // next frame.
    isEntryDue_ = !isEntryDue_ && progress == 0 && IsPast(deadline - kSlice / 2);
    if (isEntryDue_) return false;

    const Held<SceneAsyncTask> task = std::move(tasks_.front());
    tasks_.pop_front();
    OnTaskDone(*task);
    finishedTasks_ = tasks_.empty() ? 0 : finishedTasks_ + 1;
    return true;
}

void StreamedNodes::OnTaskDone(SceneAsyncTask &task) {
    auto *loading = dynamic_cast<SceneLoadingTask *>(&task);
    if (!loading) return;
    Held<SceneNode> node = loading->TakeNode();
    // Keep and Discard have already removed the entry of a task that they cancelled, and a new
    // request may have taken the name since, so a cancelled task must not erase it.
    if (!task.cancelled) entries_.erase(loading->GetSource().name);
    if (node && task.cancelled) evicted_.push_back(std::move(node));
    if (node) AttachChunkNode(std::move(node));
}

float StreamedNodes::GetProgress() const {
    if (tasks_.empty()) return 1;
    // The last tenth of a task is done on the main thread.
    auto done = float(finishedTasks_);
    // For example, one finished task, one that is loaded (0.9), and one that has not begun (0.9 -
    // 1, raised to 0) give 1.9 / 3, about 0.63. A failed task counts as loaded until it is
    // removed.
    for (const auto &task : tasks_)
        done += std::max(0.f, 0.9f - float(std::max(task->GetProgress(), 0)) / SceneUnserializer::kNotBegun);
    return done / float(size_t(finishedTasks_) + tasks_.size());
}

// --- Unloading

std::vector<std::string> StreamedNodes::ListNames() const {
    std::vector<std::string> names;
    for (const auto &[name, entry] : entries_) names.push_back(name);
    return names;
}

void StreamedNodes::Keep(const IsNeeded &isNeeded) {
    GraphOperation operation;
    for (const auto &[name, entry] : entries_)
        if (entry.task && !isNeeded(entry.task->worldBox, entry.kind)) entry.task->cancelled = true;
    // Frees the names for new requests. The tasks themselves stay in the queue until their turn.
    std::erase_if(entries_, [](const auto &named) { return named.second.task && named.second.task->cancelled; });
    std::vector<std::string> leaving;
    for (const auto &[name, entry] : entries_)
        if (entry.state == State::InUse && !isNeeded(entry.node->GetBounding(BoundsSpace::World), entry.kind))
            leaving.push_back(name);
    // Releasing a node changes the map and calls onDetached_, so the names are collected
    // beforehand and looked up again here.
    for (const std::string &name : leaving)
        if (FindInUse(name)) ReleaseChunkNode(name);
}

void StreamedNodes::MoveWithScene(const math3d::Vector3 &offset) {
    // The qualified name is needed because the member function hides the free one.
    for (const std::string &name : cached_) world::MoveWithScene(*entries_.at(name).node, offset);
    for (const auto &task : tasks_) task->MoveWithScene(offset);
}

void StreamedNodes::ReleaseChunkNode(const std::string &name) {
    if (scene_.GetFiles().GetCacheSize() <= 0) return Discard(name);
    Entry &entry = entries_.at(name);
    // Read while the node is still in the scene, for the call of onDetached_ at the end.
    const AABB box = entry.node->GetBounding(BoundsSpace::World);
    entry.state = State::Cached;
    cached_.push_back(name);
    entry.node->RemoveFromParent();
    TrimCache();
    onDetached_(box);
}

void StreamedNodes::TrimCache() {
    while (std::ssize(cached_) > std::max(scene_.GetFiles().GetCacheSize(), 0)) {
        // Ownership goes from the cache to evicted_. As the entry is gone, the name can be
        // requested again while DestroySome is still taking the old node apart.
        SceneNode *node = entries_.extract(cached_.front()).mapped().node;
        cached_.pop_front();
        node->RemoveListener(this);
        evicted_.emplace_back(node);
    }
}

// Releases the children from the last to the first, then the node itself, so that a large node is
// spread over several frames. The time is checked after a step, so even a late call gets one step
// done.
void StreamedNodes::DestroySome(double deadline) {
    while (!evicted_.empty()) {
        const SceneNode &node = *evicted_.back();
        if (node.GetChildCount() > 0)
            node.GetChild(uint32_t(node.GetChildCount() - 1))->Release();
        else
            evicted_.pop_back();
        if (IsPast(deadline)) return;
    }
}

void StreamedNodes::Discard(const std::string &name) {
    const auto found = entries_.find(name);
    if (found == entries_.end()) return;
    if (SceneNode *node = found->second.node) {
        const bool isInUse = found->second.state == State::InUse;
        const AABB box = node->GetBounding(BoundsSpace::World);
        // OnNodeRelease erases the entry, and its name from cached_, so nothing after this may use
        // `found`. The state and the box are read beforehand for the same reason.
        node->Release();
        if (isInUse) onDetached_(box);
        return;
    }
    found->second.task->cancelled = true;
    entries_.erase(found);
}

void StreamedNodes::ClearChunks() {
    GraphOperation operation;
    // Walks a copy of the names and looks each one up again, because Discard erases entries.
    for (const std::string &name : ListNames())
        if (const auto found = entries_.find(name); found != entries_.end() && found->second.kind != StreamKind::File)
            Discard(name);
}

void StreamedNodes::ClearAll() {
    GraphOperation operation;
    for (const std::string &name : ListNames()) Discard(name);
}

void StreamedNodes::DropNavigationTasks() {
    std::erase_if(tasks_, [](const auto &task) { return dynamic_cast<DetourBuildingTask *>(task.get()); });
    if (tasks_.empty()) finishedTasks_ = 0;
    // The flag describes the first task, which may just have been removed. If it stayed set, the
    // next task would skip its Finish.
    isEntryDue_ = false;
}

// Called whenever the node is released, even if this class has not done it.
void StreamedNodes::OnNodeRelease(ISpaceNode &node) {
    const auto found = std::ranges::find_if(entries_, [&](const auto &named) { return named.second.node == &node; });
    if (found == entries_.end()) return;
    std::erase(cached_, found->first);
    entries_.erase(found);
}

} // namespace kivo::world
