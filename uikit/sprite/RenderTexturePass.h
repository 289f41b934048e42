#pragma once

#include "uikit/render/RenderCommand.h"
#include "uikit/render/TargetSwitch.h"

namespace cocos2d {

class Node;

// One `begin` of a render texture with its `end`; a frame may have several of one texture. The director holds it until
// it is drawn. Its two commands stand round its group, so that they run in pairs whatever is queued within.
class RenderTexturePass : public Ref {
public:
    struct View {
        std::shared_ptr<hal::OffscreenRenderTarget> target;
        bool keepsMatrix = false; // of the director; else the world from its origin on is projected
        Size projected;           // points
        Rect shownPart;           // of what is projected, as fractions
    };

    RenderTexturePass(Node &owner, View view);
    // A script may drop a texture that it has begun.
    ~RenderTexturePass() override;

    void open(IRenderer &renderer);
    // The last pass of that owner, with those that were opened since. Nothing when none is open.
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
