#pragma once

#include "uikit/hal/Buffers.h"
#include "uikit/render/IRenderer.h"
#include "uikit/render/QuadBatchMerger.h"
#include "uikit/render/RenderQueue.h"
#include "uikit/render/Vertices.h"

namespace cocos2d {

// Runs the commands that nodes have queued. Consecutive quad commands form a flush: one upload of vertices, one of
// indices, and the few draws that QuadBatchMerger finds. A frame without changes allocates nothing. Main thread only.
class Renderer final : public IRenderer {
public:
    Renderer();
    ~Renderer() override;

    // Before this call, render() only clears the queues.
    void initGLView() override;
    // Ignores the command if there is no such queue.
    void addCommand(RenderCommand *command, int renderQueue) override;
    void addCommand(RenderCommand *command) override;
    void pushGroup(int renderQueueID, const std::optional<Rect> &textureArea = {}) override;
    void popGroup() override;
    std::optional<Rect> getTextureArea() const override;
    // The visible area, in world points.
    Rect getShownArea() const;
    int createRenderQueue() override;
    // Does nothing if one of its own commands calls it.
    void render() override;
    // Also closes groups that are still open.
    void clean() override;
    void setClearColor(const Color4F &clearColor) override { _clearColor = clearColor; }

    int getDrawnBatches() const override { return _drawnBatches; }
    void addDrawnBatches(int number) override { _drawnBatches += number; }
    int getDrawnVertices() const override { return _drawnVertices; }
    void addDrawnVertices(int number) override { _drawnVertices += number; }
    void clearDrawStats() override { _drawnBatches = _drawnVertices = 0; }

    GroupCommandManager *getGroupCommandManager() const override { return _groupCommandManager; }
    bool checkVisibility(const Mat4 &transform, const Size &size) override;
    void recycleBuffers() override;

    // For QuadBatchMerger: one draw with the vertices of the current flush.
    void drawIndexedBatch(const std::shared_ptr<hal::IndexBuffer> &indices, int firstIndex, int triangleCount);

private:
    friend class RenderCommand;

    static void remove(const RenderCommand &command);
    RenderQueue *findQueue(int id) const;
    int getOpenGroup() const { return _commandGroupStack.empty() ? 0 : _commandGroupStack.back(); }
    void visitRenderQueue(RenderQueue &queue);
    void run(RenderCommand &command);
    void batchQuads(const QuadCommand &command);
    void batchMesh(MeshCommand &command);
    void drawBatchedQuads();
    void flush3D();
    void flush();

    // Pointers, because a command may add a queue while another one is being walked.
    std::vector<std::unique_ptr<RenderQueue>> _renderGroups;
    std::vector<int> _commandGroupStack; // empty: queue 0
    const RenderQueue *_runningQueue = nullptr;
    const RefPtr<GroupCommandManager> _groupCommandManager;
    uint32_t _round; // changes with each clean(); unique among all renderers

    std::vector<V3F_C4B_T2F_Quad> _quads; // in world space
    int _numQuads = 0;
    QuadBatchMerger _merger;
    std::shared_ptr<hal::BufferSlots> _vertexSlots; // only set during a flush
    MeshCommand *_lastBatchedMeshCommand = nullptr;

    bool _glViewAssigned = false;
    bool _rendering = false;
    int _drawnBatches = 0;
    int _drawnVertices = 0;
    Color4F _clearColor; // stored, but not used: the UI does not clear colors
};

} // namespace cocos2d
