#pragma once

#include "uikit/base/Color.h"
#include "uikit/base/Mat4.h"

#include <optional>

namespace cocos2d {

class GroupCommandManager;
class RenderCommand;

// Where nodes queue their drawing while the tree is visited. A command is borrowed until `render` or `clean`.
class IRenderer {
public:
    virtual ~IRenderer() = default;

    virtual void initGLView() = 0;
    virtual void addCommand(RenderCommand *command, int renderQueue) = 0;
    // To the queue that was pushed last.
    virtual void addCommand(RenderCommand *command) = 0;
    // The queue of a render texture is told which points of the world that shows; any other shows what the queue does
    // that was pushed before it.
    virtual void pushGroup(int renderQueueID, const std::optional<Rect> &textureArea = {}) = 0;
    virtual void popGroup() = 0;
    // Of the queue that was pushed last; while commands run, of theirs. None: it shows the window.
    virtual std::optional<Rect> getTextureArea() const = 0;
    virtual int createRenderQueue() = 0;
    // Draws what is queued, and cleans.
    virtual void render() = 0;
    // Empties the queues.
    virtual void clean() = 0;
    virtual void setClearColor(const Color4F &clearColor) = 0;

    virtual int getDrawnBatches() const = 0;
    virtual void addDrawnBatches(int number) = 0;
    virtual int getDrawnVertices() const = 0;
    virtual void addDrawnVertices(int number) = 0;
    virtual void clearDrawStats() = 0;

    virtual GroupCommandManager *getGroupCommandManager() const = 0;
    // Whether content of that size, placed by that transform, reaches into what is shown.
    virtual bool checkVisibility(const Mat4 &transform, const Size &size) = 0;
    // Ends the frame for the pooled buffers.
    virtual void recycleBuffers() = 0;
};

} // namespace cocos2d
