#pragma once

#include "uikit/base/Mat4.h"
#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"
#include "uikit/render/BlendFunc.h"

#include <functional>
#include <vector>

// The commands that nodes queue while the tree is visited, and that the renderer runs afterwards. QuadCommand has its
// own file. A command is a member of its node, and is initialized again for each frame.

namespace cocos2d {

class GLProgram;
class IRenderer;
class TextureAtlas;

// If a command is destroyed while it is queued, it removes itself from the queue.
class RenderCommand {
public:
    enum class Type : uint8_t {
        UNKNOWN_COMMAND,
        QUAD_COMMAND,
        CUSTOM_COMMAND,
        BATCH_COMMAND,
        GROUP_COMMAND,
        MESH_COMMAND
    };

    // Commands run in ascending order of this number. Equal ones run in the order in which they were added.
    void init(float globalOrder) { _globalOrder = globalOrder; }
    float getGlobalOrder() const { return _globalOrder; }
    Type getType() const { return _type; }

protected:
    explicit RenderCommand(Type type) : _type(type) {}
    RenderCommand(const RenderCommand &) = default;
    RenderCommand &operator=(const RenderCommand &) = default;
    ~RenderCommand();

private:
    friend class Renderer;

    Type _type;
    float _globalOrder = 0;
    uint32_t _queuedInRound = 0; // round of the renderer that it was last added to
};

// Calls a function when its turn comes. If the function may run scripts, it must keep its node alive.
class CustomCommand : public RenderCommand {
public:
    CustomCommand() : RenderCommand(Type::CUSTOM_COMMAND) {}

    void execute() const {
        if (func) func();
    }

    std::function<void()> func;
};

// Draws all quads of an atlas. They are in the space of the model-view matrix.
class BatchCommand : public RenderCommand {
public:
    BatchCommand();
    ~BatchCommand();

    void init(float globalOrder, GLProgram *program, const BlendFunc &blend, TextureAtlas *atlas,
              const Mat4 &modelView);
    void execute() const;

private:
    RefPtr<GLProgram> _program;
    RefPtr<TextureAtlas> _atlas;
    BlendFunc _blend;
    Mat4 _modelView;
};

// Lends a renderer's queues to group commands.
class GroupCommandManager : public Ref {
public:
    // `renderer` must be the one that owns this manager, which may outlive it.
    int getGroupID(IRenderer &renderer);
    void releaseGroupID(int id) { _unusedIDs.push_back(id); }

private:
    std::vector<int> _unusedIDs;
};

// Runs its own queue when its turn comes. Global orders count only within that queue.
//
//     _group.init(getGlobalZOrder());
//     renderer->addCommand(&_group);
//     renderer->pushGroup(_group.getRenderQueueID());
//     ...
//     renderer->popGroup();
class GroupCommand : public RenderCommand {
public:
    GroupCommand() : RenderCommand(Type::GROUP_COMMAND) {}
    GroupCommand(const GroupCommand &) = delete;
    GroupCommand &operator=(const GroupCommand &) = delete;
    ~GroupCommand() { releaseQueue(); }

    // Uses a queue of the director's renderer.
    void init(float globalOrder);
    int getRenderQueueID() const { return _renderQueueID; }

private:
    void releaseQueue();

    RefPtr<GroupCommandManager> _manager;
    int _renderQueueID = -1;
};

// Draws its own geometry. If consecutive commands have the same material id, only the first one begins the batch and
// ends it.
class MeshCommand : public RenderCommand {
public:
    virtual uint32_t getMaterialID() const = 0;
    virtual void preBatchDraw() = 0;
    virtual void batchDraw() = 0;
    virtual void postBatchDraw() = 0;

protected:
    MeshCommand() : RenderCommand(Type::MESH_COMMAND) {}
    ~MeshCommand() = default;
};

} // namespace cocos2d
