#pragma once

#include "uikit/base/Mat4.h"
#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"
#include "uikit/render/BlendFunc.h"

#include <functional>
#include <vector>

// What nodes queue while the tree is visited, and the renderer runs afterwards; QuadCommand has a file of its own. A
// command is a member of its node, and is given its `init` anew for each frame.

namespace cocos2d {

class GLProgram;
class IRenderer;
class TextureAtlas;

// One that goes while it is queued takes itself out of the queue.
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

    // Commands run by this number, then as they were added.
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
    uint32_t _queuedInRound = 0; // of the renderer that it was last added to
};

// Calls a function in its turn. One that may run scripts holds its node meanwhile.
class CustomCommand : public RenderCommand {
public:
    CustomCommand() : RenderCommand(Type::CUSTOM_COMMAND) {}

    void execute() const {
        if (func) func();
    }

    std::function<void()> func;
};

// Draws all quads of an atlas, which are in the space of the model-view matrix.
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
    // Only the renderer's own manager is asked, so that the renderer is there.
    int getGroupID(IRenderer &renderer);
    void releaseGroupID(int id) { _unusedIDs.push_back(id); }

private:
    std::vector<int> _unusedIDs;
};

// Runs a queue of its own in its turn; global orders count only within it.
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
    ~GroupCommand() { giveQueueBack(); }

    // With a queue of the director's renderer.
    void init(float globalOrder);
    int getRenderQueueID() const { return _renderQueueID; }

private:
    void giveQueueBack();

    RefPtr<GroupCommandManager> _manager;
    int _renderQueueID = -1;
};

// Draws geometry of its own. Of neighbours with one id, the first alone begins and ends their batch.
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
