#pragma once

#include "uikit/base/Color.h"
#include "uikit/base/Mat4.h"

#include <optional>

namespace cocos2d {

class GroupCommandManager;
class RenderCommand;

// Nodes queue their draw commands here while the tree is visited. A command must stay valid until render() or clean().
class IRenderer {
public:
    virtual ~IRenderer() = default;

    virtual void initGLView() = 0;
    virtual void addCommand(RenderCommand *command, int renderQueue) = 0;
    // Adds the command to the queue that was pushed last.
    virtual void addCommand(RenderCommand *command) = 0;
    // For the queue of a render texture, `textureArea` is the part of the world that the texture shows. Without it, the
    // queue shows the same as the one that was pushed before it.
    virtual void pushGroup(int renderQueueID, const std::optional<Rect> &textureArea = {}) = 0;
    virtual void popGroup() = 0;
    // The area of the queue that was pushed last, or of the running queue while commands run. Empty if the queue shows
    // the window.
    virtual std::optional<Rect> getTextureArea() const = 0;
    virtual int createRenderQueue() = 0;
    // Draws the queued commands, then calls clean().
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
    // True if any part of content with this size and transform can be seen.
    virtual bool checkVisibility(const Mat4 &transform, const Size &size) = 0;
    // Ends the frame for the pooled buffers.
    virtual void recycleBuffers() = 0;
};

} // namespace cocos2d
