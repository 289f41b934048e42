/*
 * Redirects what is queued between open() and close() into an offscreen target. open() queues a
 * begin command, a group and an end command, then directs later commands into the group until
 * close(). The target is not switched before the renderer runs the queue, where onBegin() and
 * onEnd() do it. s_open mirrors the groups pushed on the renderer, so both must grow and shrink
 * together.
 */
#include "uikit/sprite/RenderTexturePass.h"

#include "uikit/base/Director.h"
#include "uikit/node/Node.h"
#include "uikit/render/IRenderer.h"

namespace cocos2d {

namespace {

constexpr auto kProjection = MATRIX_STACK_TYPE::MATRIX_STACK_PROJECTION;
constexpr float kDepth = 1024; // points before and behind the texture

// Changes a projection so that the given part of its picture fills the target.
Mat4 enlarge(const Rect &part, const Mat4 &projection) {
    if (part == Rect(0, 0, 1, 1)) return projection;
    Mat4 enlarged = Mat4::IDENTITY;
    enlarged.m[0] = 1 / part.size.width;
    enlarged.m[5] = 1 / part.size.height;
    // Brings the middle of the part to the center. For the right half, the middle is 0.75 and the
    // width 0.5, so the scale is 2 and the shift (1 - 1.5) / 0.5 = -1: clip positions 0 to 1
    // become -1 to 1.
    enlarged.m[12] = (1 - 2 * part.getMidX()) / part.size.width;
    enlarged.m[13] = (1 - 2 * part.getMidY()) / part.size.height;
    return enlarged * projection;
}

} // namespace

RenderTexturePass::RenderTexturePass(Node &owner, View view) : _owner(&owner), _view(std::move(view)) {
    _beginCommand.func = [this] { onBegin(); };
    _endCommand.func = [this] { onEnd(); };
}

RenderTexturePass::~RenderTexturePass() {
    while (std::ranges::count(s_open, this)) closeInnermost();
}

// --- Queueing

void RenderTexturePass::open(IRenderer &renderer) {
    const float order = _owner->getGlobalZOrder();
    _beginCommand.init(order);
    _groupCommand.init(order);
    _endCommand.init(order);
    renderer.addCommand(&_beginCommand);
    renderer.addCommand(&_groupCommand);
    // The end command must be queued before pushGroup(), or it would land inside the group.
    renderer.addCommand(&_endCommand);
    const auto &[corner, size] = _view.shownPart;
    const Size &whole = _view.projected;
    renderer.pushGroup(_groupCommand.getRenderQueueID(), Rect(corner.x * whole.width, corner.y * whole.height,
                                                              size.width * whole.width, size.height * whole.height));
    s_open.push_back(this);
}

void RenderTexturePass::close(const Node &owner) {
    auto isOwn = [&owner](const RenderTexturePass *pass) { return pass->_owner == &owner; };
    // Without this check, an owner with no open pass would close everybody else's and then read
    // from an empty vector.
    if (std::ranges::none_of(s_open, isOwn)) return;
    while (!isOwn(closeInnermost())) {
    }
}

const RenderTexturePass *RenderTexturePass::closeInnermost() {
    const RenderTexturePass *pass = s_open.back();
    s_open.pop_back();
    // The entry goes even if there is no director any more, so that s_open keeps no dangling
    // pointer.
    if (const Director *director = Director::findInstance()) director->getRenderer()->popGroup();
    return pass;
}

// --- Running

void RenderTexturePass::onBegin() {
    Director &director = *Director::getInstance();
    const Size &size = _view.projected;
    const Mat4 projection = _view.keepsMatrix
                                ? director.getMatrix(kProjection)
                                : Mat4::createOrthographicOffCenter(0, size.width, 0, size.height, -kDepth, kDepth);
    director.pushMatrix(kProjection);
    director.loadMatrix(kProjection, enlarge(_view.shownPart, projection));
    _switch.enter(_view.target);
}

void RenderTexturePass::onEnd() {
    _switch.leave();
    Director::getInstance()->popMatrix(kProjection);
}

} // namespace cocos2d
