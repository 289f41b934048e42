/*
 * Turns a node's position, rotation, scale and anchor into a matrix, and passes the matrices down
 * the tree while drawing. The affine part is cached until _affineDirty is set, and the coordinate
 * conversions and the visit both multiply through applyTo. The conversions climb to the root on
 * each call. The visit keeps _modelViewTransform until a dirty flag, the node's own or one from
 * above, asks for a new one.
 */
#include "uikit/base/Director.h"
#include "uikit/node/Node.h"

#include <cfloat>
#include <numbers>

// Coordinate spaces, and the visit that passes the transforms down the tree.

namespace cocos2d {

void Node::setContentSize(const Size &size) {
    if (size != _contentSize) _dirtyFlags |= FLAGS_CONTENT_SIZE_DIRTY;
    changePlacement(_contentSize, size);
}

// --- Spaces

void Node::updateAffine() const {
    float cosine = 1, sine = 0;
    if (_rotation != 0) {
        // The rotation is in degrees, clockwise. So 90 gives cosine 0 and sine -1, and the x axis
        // points along (0, -1).
        const double counterClockwise = _rotation * (-std::numbers::pi / 180);
        cosine = float(std::cos(counterClockwise));
        sine = float(std::sin(counterClockwise));
    }
    const Vec2 xAxis = Vec2{cosine, sine} * _scale.x, yAxis = Vec2{-sine, cosine} * _scale.y;
    const Vec2 anchor = getAnchorPointInPoints();
    const Vec2 pivot = _ignoreAnchorPointForPosition ? _position + anchor : _position;
    // The anchor must land on the pivot, so it is carried through the axes and subtracted.
    // Position (100, 50), anchor (20, 10), scale 2 and no rotation give the origin (60, 30), or
    // (80, 40) if the position ignores the anchor.
    const Vec2 origin = pivot - xAxis * anchor.x - yAxis * anchor.y;
    _affine = {xAxis.x, xAxis.y, yAxis.x, yAxis.y, origin.x, origin.y};
    _affineDirty = false;
}

inline const Node::Affine &Node::getAffine() const {
    if (_affineDirty) updateAffine();
    return _affine;
}

// Multiplies by the node's own transform, in which only seven numbers can differ from the identity.
inline Mat4 Node::applyTo(const Mat4 &parent) const {
    const Affine &own = getAffine();
    const Mat4::Column x = parent.getColumn(0), y = parent.getColumn(1), z = parent.getColumn(2);
    Mat4 product;
    product.setColumn(0, x * own.a + y * own.b);
    product.setColumn(1, x * own.c + y * own.d);
    product.setColumn(2, z);
    product.setColumn(3, x * own.tx + y * own.ty + z * _positionZ + parent.getColumn(3));
    return product;
}

Mat4 Node::getNodeToParentTransform() const { return applyTo(Mat4::IDENTITY); }

Mat4 Node::getNodeToWorldTransform() const {
    return applyTo(_parent ? _parent->getNodeToWorldTransform() : Mat4::IDENTITY);
}

Vec2 Node::convertToWorldSpace(const Vec2 &nodePoint) const {
    const Vec3 world = getNodeToWorldTransform().transformPoint({nodePoint.x, nodePoint.y, 0});
    return {world.x, world.y};
}

Vec2 Node::convertToNodeSpace(const Vec2 &worldPoint) const {
    const Mat4 world = getNodeToWorldTransform();
    const Vec2 xAxis{world.m[0], world.m[1]}, yAxis{world.m[4], world.m[5]};
    const Vec2 offset = worldPoint - Vec2{world.m[12], world.m[13]};
    const float area = xAxis.cross(yAxis);
    // Axes that are zero or parallel, as with a scale of 0, have no inverse, so the result lies
    // far outside any usual rect. Otherwise axes (2, 0) and (0, 2) with offset (10, 6) give (20,
    // 12) / 4 = (5, 3).
    if (area == 0) return {-FLT_MAX, -FLT_MAX};
    return Vec2{offset.cross(yAxis), xAxis.cross(offset)} / area;
}

Rect Node::getBoundingBox() const {
    const Size size = getContentSize(); // first, because some nodes compute their size only when asked
    return getNodeToParentTransform().transformRect({Vec2::ZERO, size});
}

bool Node::drawsAt(const Vec2 &nodePoint) const {
    const Rect content(Vec2::ZERO, getContentSize());
    return _glProgramState && !content.size.isEmpty() && content.containsPoint(nodePoint);
}

// --- The visit

uint32_t Node::processParentFlags(const Mat4 &parentTransform, uint32_t parentFlags) {
    const uint32_t flags = parentFlags | _dirtyFlags;
    if (flags & FLAGS_DIRTY_MASK) {
        _modelViewTransform = applyTo(parentTransform);
        _dirtyFlags = 0;
    }
    // The children get these flags too, so one changed node makes the visible nodes below it
    // multiply again.
    return flags;
}

// processParentFlags has just cleared _dirtyFlags, and Scene::render starts each camera's visit
// with flags 0. Without putting them back, draw would not hear of the change when a later camera
// sees the node.
inline void Node::drawSelf(IRenderer *renderer, uint32_t flags) {
    if (isVisitableByVisitingCamera())
        draw(renderer, _modelViewTransform, flags);
    else
        _dirtyFlags |= uint8_t(flags & FLAGS_DIRTY_MASK); // for a camera that does see this node
}

void Node::visitContents(IRenderer *renderer, uint32_t flags) {
    _hasHadChildren ? visitChildren(renderer, flags) : drawSelf(renderer, flags);
}

// A separate function, so that nodes without children do not pay for it.
[[gnu::noinline]] void Node::visitChildren(IRenderer *renderer, uint32_t flags) {
    if (_childrenUnsorted) sortAllChildren();
    // Visits the children in a list, and calls `between` after those with a z order below 0.
    auto visitAround = [&](NodeList &children, auto between) {
        bool below = true;
        children.walk([&](Node *child) {
            if (below && child->_localZOrder >= 0) {
                below = false;
                between();
                if (child->_parent != this) return;
            }
            child->visit(renderer, _modelViewTransform, flags);
        });
        // Reached if no child has a z order of 0 or more, also for an empty list, so that the node
        // itself is still drawn.
        if (below) between();
    };
    auto self = [&] { drawSelf(renderer, flags); };
    // The parts are nested in the gap between the children. Children at -1 and 2 with parts at -3
    // and 0 are drawn as child -1, part -3, the node, part 0, child 2.
    visitAround(_children, [&] { _protectedChildren ? visitAround(*_protectedChildren, self) : self(); });
}

void Node::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (_visible) visitContents(renderer, processParentFlags(parentTransform, parentFlags));
}

void Node::visit() {
    const RefPtr self(this);
    const Director *director = Director::getInstance();
    const Mat4 modelView = director->getMatrix(MATRIX_STACK_TYPE::MATRIX_STACK_MODELVIEW);
    visit(director->getRenderer(), modelView, FLAGS_TRANSFORM_DIRTY);
    _dirtyFlags |= FLAGS_TRANSFORM_DIRTY; // the next normal visit has another parent transform
    keepUntilDrawn();
}

void Node::keepUntilDrawn() {
    Director::getInstance()->keepUntilDrawn(this);
    forEachChild([](Node *child) { child->keepUntilDrawn(); });
}

} // namespace cocos2d
