#pragma once

#include "uikit/render/RenderCommand.h"
#include "uikit/render/TargetSwitch.h"

namespace cocos2d {

class Node;

// One pair of begin() and end() of a render texture. A frame may have several pairs for one texture. The director keeps
// this object alive until it is drawn. Its two commands surround its group, so that they run in pairs, whatever is
// queued inside.
class RenderTexturePass : public Ref {
public:
    struct View {
        std::shared_ptr<hal::OffscreenRenderTarget> target;
        bool keepsMatrix = false; // the director's matrix; otherwise the world is projected from its origin on
        Size projected;           // points
        Rect shownPart;           // part of the projected area, as fractions
    };

    RenderTexturePass(Node &owner, View view);
    // Closes the pass if it is open, because a script may release a texture between begin() and end().
    ~RenderTexturePass() override;

    void open(IRenderer &renderer);
    // Closes the last pass of this owner, and those that were opened after it. Does nothing if none is open.
    static void close(const Node &owner);

private:
    static const RenderTexturePass *closeInnermost();
    void onBegin();
    void onEnd();

    static inline std::vector<RenderTexturePass *> s_open; // the innermost last

    const RefPtr<Node> _owner;
    const View _view;
    TargetSwitch _switch;
    GroupCommand _groupCommand;
    CustomCommand _beginCommand, _endCommand;
};

} // namespace cocos2d
