/*
 * Handles what commands need beyond their data: leaving the queue on destruction, drawing a
 * texture atlas, and holding a render queue for a group. A group borrows its queue ID from the
 * manager and returns it there for reuse.
 */
#include "uikit/render/RenderCommand.h"

#include "uikit/base/Director.h"
#include "uikit/render/GLStateCache.h"
#include "uikit/render/Renderer.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/texture/TextureAtlas.h"

namespace cocos2d {

RenderCommand::~RenderCommand() {
    if (_queuedInRound) Renderer::remove(*this);
}

// --- Batches

BatchCommand::BatchCommand() : RenderCommand(Type::BATCH_COMMAND) {}
BatchCommand::~BatchCommand() = default;

void BatchCommand::init(float globalOrder, GLProgram *program, const BlendFunc &blend, TextureAtlas *atlas,
                        const Mat4 &modelView) {
    RenderCommand::init(globalOrder);
    _program = program;
    _atlas = atlas;
    _blend = blend;
    _modelView = modelView;
}

void BatchCommand::execute() const {
    // init() accepts a null program or atlas, and the command then draws nothing.
    if (!_program || !_atlas) return;
    _program->use();
    _program->setUniformsForBuiltins(_modelView);
    GL::blendFunc(_blend);
    _atlas->drawQuads();
}

// --- Groups

int GroupCommandManager::getGroupID(IRenderer &renderer) {
    // A new queue is created only when no released ID is left.
    if (_unusedIDs.empty()) return renderer.createRenderQueue();
    const int id = _unusedIDs.back();
    _unusedIDs.pop_back();
    return id;
}

void GroupCommand::init(float globalOrder) {
    RenderCommand::init(globalOrder);
    IRenderer &renderer = *Director::getInstance()->getRenderer();
    // The queue is kept across calls while the manager is the same. Otherwise the ID must go back
    // to the manager that issued it, so the release comes before _manager is replaced.
    if (_manager == renderer.getGroupCommandManager()) return;
    releaseQueue(); // the old queue belongs to a director that has ended
    _manager = renderer.getGroupCommandManager();
    _renderQueueID = _manager->getGroupID(renderer);
}

void GroupCommand::releaseQueue() {
    if (_manager) _manager->releaseGroupID(_renderQueueID);
}

} // namespace cocos2d
