#pragma once

#include "uikit/render/RenderCommand.h"

#include <optional>

namespace cocos2d {

// Commands in the order in which they run: by global order, and equal ones as they were added. The memory is kept for
// the next frame.
class RenderQueue {
public:
    std::optional<Rect> textureArea; // see IRenderer::getTextureArea

    // Hot path.
    void push_back(RenderCommand *command) {
        const float order = command->getGlobalOrder();
        if (order < 0 || order > 0) [[unlikely]] {
            std::vector<Ordered> &list = order < 0 ? _queueNegZ : _queuePosZ;
            list.push_back({order, uint32_t(list.size()), command});
        } else {
            _queue0.push_back(command);
        }
    }
    size_t size() const { return _queueNegZ.size() + _queue0.size() + _queuePosZ.size(); }
    void sort();
    void clear();
    // Replaces the command by a hole.
    void remove(const RenderCommand *command);

    // Visits the commands that were in the queue at the start and still are. A walk inside a walk of the same queue
    // does nothing.
    template <class Visit>
    void walk(Visit visit) {
        if (std::exchange(_walked, true)) return;
        const size_t below = _queueNegZ.size(), level = _queue0.size(), above = _queuePosZ.size();
        walk(_queueNegZ, below, visit);
        walk(_queue0, level, visit);
        walk(_queuePosZ, above, visit);
        _walked = false;
    }

private:
    struct Ordered {
        float order;
        uint32_t arrival;
        RenderCommand *command;
        operator RenderCommand *() const { return command; }
    };

    template <class List, class Visit>
    static void walk(const List &list, size_t count, Visit &visit) {
        for (size_t i = 0; i < count && i < list.size(); ++i)
            if (RenderCommand *command = list[i]) visit(*command);
    }

    std::vector<Ordered> _queueNegZ;
    std::vector<RenderCommand *> _queue0;
    std::vector<Ordered> _queuePosZ;
    bool _walked = false;
};

} // namespace cocos2d
