/*
 * Keeps the queued commands until render(), which sorts the queues, walks queue 0 and enters the
 * queue of a group command when its turn comes. Quads are moved to world space on the CPU and
 * gathered in one array, and consecutive meshes of one material share a batch. An open batch is
 * finished before a command of another kind runs, which keeps the order. Finally clean() empties
 * the queues and starts a new round, by which remove() tells whether a renderer may still hold a
 * command.
 */
#include "uikit/render/Renderer.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/hal/Renderer.h"
#include "uikit/render/BufferPools.h"
#include "uikit/render/QuadCommand.h"

#include <cfloat>

namespace cocos2d {

namespace {

using Column = Mat4::Column;

// Shared by all renderers. The first round is 1, so a command that was never queued, which has 0,
// matches none.
uint32_t g_rounds = 0;

// Usually one. Never destroyed, because commands may exist until the process ends.
std::vector<Renderer *> &getRenderers() {
    static auto &renderers = *new std::vector<Renderer *>;
    return renderers;
}

// Converts quads to world space and returns their bounding box. NaN does not affect the box. Hot path.
QuadBounds placeQuads(const V3F_C4B_T2F_Quad *quads, int count, const Mat4 &modelView, V3F_C4B_T2F_Quad *placed) {
    const Column x = modelView.getColumn(0), y = modelView.getColumn(1), z = modelView.getColumn(2);
    const Column origin = modelView.getColumn(3);
    Column low = Column{} + FLT_MAX, high = -low;
    auto place = [&](const V3F_C4B_T2F &from, V3F_C4B_T2F &to) {
        const Column point = x * from.vertices.x + y * from.vertices.y + z * from.vertices.z + origin;
        // A comparison with NaN is false, so the old bound has to be the last operand.
        low = point < low ? point : low;
        high = point > high ? point : high;
        std::memcpy(static_cast<void *>(&to), &point, sizeof point); // w overwrites the color, which is set next
        to.colors = from.colors;
        to.texCoords = from.texCoords;
    };
    for (int i = 0; i < count; ++i) {
        place(quads[i].tl, placed[i].tl);
        place(quads[i].bl, placed[i].bl);
        place(quads[i].tr, placed[i].tr);
        place(quads[i].br, placed[i].br);
    }
    return {low[0], low[1], high[0], high[1]};
}

} // namespace

Renderer::Renderer() : _groupCommandManager(makeRef<GroupCommandManager>()), _round(++g_rounds) {
    // This is queue 0, which receives commands while no group is open and which render() starts
    // with.
    createRenderQueue();
    getRenderers().push_back(this);
}

Renderer::~Renderer() { std::erase(getRenderers(), this); }

void Renderer::initGLView() { _glViewAssigned = true; }

// --- Queueing

RenderQueue *Renderer::findQueue(int id) const {
    // A negative id, such as the -1 of a group without a queue, becomes a huge number and fails
    // the same comparison.
    return size_t(id) < _renderGroups.size() ? _renderGroups[size_t(id)].get() : nullptr;
}

void Renderer::addCommand(RenderCommand *command, int renderQueue) {
    RenderQueue *queue = findQueue(renderQueue);
    if (!queue) return;
    queue->push_back(command);
    command->_queuedInRound = _round;
}

void Renderer::addCommand(RenderCommand *command) { addCommand(command, getOpenGroup()); }

void Renderer::pushGroup(int renderQueueID, const std::optional<Rect> &textureArea) {
    // The area must be found before the id is pushed, while the enclosing group is still the open
    // one.
    if (RenderQueue *queue = findQueue(renderQueueID))
        queue->textureArea = textureArea ? textureArea : getTextureArea();
    // An unknown id is pushed too, so that popGroup() stays paired.
    _commandGroupStack.push_back(renderQueueID);
}

void Renderer::popGroup() {
    if (!_commandGroupStack.empty()) _commandGroupStack.pop_back();
}

int Renderer::createRenderQueue() {
    _renderGroups.push_back(std::make_unique<RenderQueue>());
    return int(_renderGroups.size()) - 1;
}

// Searches every queue of the matching renderer, because a command knows its round but not its
// queue.
void Renderer::remove(const RenderCommand &command) {
    for (Renderer *renderer : getRenderers())
        if (renderer->_round == command._queuedInRound)
            for (const auto &queue : renderer->_renderGroups) queue->remove(&command);
}

void Renderer::clean() {
    for (const auto &queue : _renderGroups) queue->clear();
    _commandGroupStack.clear();
    _round = ++g_rounds;
    _merger.clear();
    _numQuads = 0;
    _lastBatchedMeshCommand = nullptr;
}

std::optional<Rect> Renderer::getTextureArea() const {
    const RenderQueue *queue = _runningQueue ? _runningQueue : findQueue(getOpenGroup());
    return queue ? queue->textureArea : std::nullopt;
}

// The design size always covers the whole window, whatever part of it counts as visible.
Rect Renderer::getShownArea() const {
    return getTextureArea().value_or(Rect(Vec2::ZERO, Director::getInstance()->getWinSize()));
}

// Compares the distance of the centers with the sum of the half extents on each axis. If the shown
// area spans x = 0 to 960, an unrotated node 100 wide at x = -90 gives 520 - 50 = 470 < 480 and
// passes. At -100 it gives 480, so touching the edge does not count. A rotated node is judged by
// its bounding box.
bool Renderer::checkVisibility(const Mat4 &transform, const Size &size) {
    const Rect shown = getShownArea();
    const Size half = shown.size / 2;
    const float *m = transform.m, sx = size.width / 2, sy = size.height / 2;
    const float x = m[0] * sx + m[4] * sy + m[12] - shown.getMidX(), reachX = std::abs(m[0] * sx) + std::abs(m[4] * sy);
    const float y = m[1] * sx + m[5] * sy + m[13] - shown.getMidY(), reachY = std::abs(m[1] * sx) + std::abs(m[5] * sy);
    return std::abs(x) - reachX < half.width && std::abs(y) - reachY < half.height;
}

// --- Running

void Renderer::render() {
    if (std::exchange(_rendering, true)) return;
    if (_glViewAssigned) {
        clearDrawStats();
        for (const auto &queue : _renderGroups) queue->sort();
        visitRenderQueue(*_renderGroups[0]);
    }
    clean();
    _rendering = false;
}

void Renderer::visitRenderQueue(RenderQueue &queue) {
    const RenderQueue *outer = std::exchange(_runningQueue, &queue);
    queue.walk([this](RenderCommand &command) {
        if (command.getType() != RenderCommand::Type::QUAD_COMMAND) return run(command);
        // At most one kind of batch is open: quads end the meshes here, and batchMesh() draws the
        // quads first.
        flush3D();
        batchQuads(static_cast<QuadCommand &>(command));
    });
    // Without this, the last quads of queue 0 would be lost, because clean() sets their number to
    // 0.
    flush();
    _runningQueue = outer;
}

// Runs a command of any type except for quads.
void Renderer::run(RenderCommand &command) {
    using enum RenderCommand::Type;
    switch (command.getType()) {
    case CUSTOM_COMMAND:
        flush();
        return static_cast<CustomCommand &>(command).execute();
    case BATCH_COMMAND:
        flush();
        return static_cast<BatchCommand &>(command).execute();
    case GROUP_COMMAND:
        flush();
        if (RenderQueue *queue = findQueue(static_cast<GroupCommand &>(command).getRenderQueueID()))
            visitRenderQueue(*queue);
        return;
    case MESH_COMMAND:
        // No flush() here, because it would end a mesh batch that this command may continue.
        return batchMesh(static_cast<MeshCommand &>(command));
    default:
        return logWithLevel(kLogError, "Unknown commands in renderQueue");
    }
}

// A command with too many quads for one flush is divided.
inline void Renderer::batchQuads(const QuadCommand &command) {
    // 40000 quads become pieces of 16384, 16384 and 7232.
    for (int done = 0, count; done < command.getQuadCount(); done += count) {
        count = std::min(command.getQuadCount() - done, kMaxQuadsPerDraw);
        if (_numQuads + count > kMaxQuadsPerDraw) drawBatchedQuads();
        // Resizing can move the array, so it must come before the address is taken. The size grows
        // in powers of two, for example 300 to 512, up to 16384.
        if (size_t(_numQuads + count) > _quads.size()) _quads.resize(std::bit_ceil(size_t(_numQuads + count)));
        const QuadBounds bounds =
            placeQuads(command.getQuads() + done, count, command.getModelView(), &_quads[size_t(_numQuads)]);
        _merger.addCommand(&command, command.getMaterialID(), count, bounds);
        _numQuads += count;
    }
}

void Renderer::batchMesh(MeshCommand &command) {
    drawBatchedQuads();
    // With the ids 7, 7, 9 the second command only draws, and the third ends the batch of the
    // first and begins its own. The first must live until then, since flush3D() calls
    // postBatchDraw() on it.
    if (!_lastBatchedMeshCommand || _lastBatchedMeshCommand->getMaterialID() != command.getMaterialID()) {
        flush3D();
        command.preBatchDraw();
        _lastBatchedMeshCommand = &command;
    }
    command.batchDraw();
}

void Renderer::drawBatchedQuads() {
    const int count = std::exchange(_numQuads, 0);
    if (count == 0) return;
    const VertexBufferEntry &buffer = VertexBufferPool::getInstance().getBuffer(4 * count);
    // A full flush has 4 * 16384 = 65536 vertices, just what 16-bit indices can address. If the
    // upload fails, its quads are skipped, and the merger must forget them before the next flush.
    if (!buffer.vertexBuffer->update(0, count * int(sizeof(V3F_C4B_T2F_Quad)), _quads.data())) return _merger.clear();
    _vertexSlots = buffer.slots;
    _merger.process(*this);
    _vertexSlots.reset();
}

void Renderer::drawIndexedBatch(const std::shared_ptr<hal::IndexBuffer> &indices, int firstIndex, int triangleCount) {
    hal::g_currentRenderer->drawIndexedPrimitives(hal::PrimitiveType::TRIANGLES, _vertexSlots, indices, firstIndex,
                                                  triangleCount);
}

inline void Renderer::flush3D() {
    // The pointer is cleared before the call, so a flush from inside postBatchDraw() does not end
    // the batch twice.
    if (_lastBatchedMeshCommand) std::exchange(_lastBatchedMeshCommand, nullptr)->postBatchDraw();
}

void Renderer::flush() {
    drawBatchedQuads();
    flush3D();
}

void Renderer::recycleBuffers() {
    VertexBufferPool::getInstance().recycle();
    IndexBufferPool::getInstance().recycle();
}

} // namespace cocos2d
