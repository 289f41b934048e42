/*
 * Makes the nodes that draw plain shapes, progress displays and streaks available to scripts.
 * Calls reach DrawNode either directly or through small lambdas that arrange the script's
 * arguments for the C++ method. The lambdas serve the methods that scripts can call in two ways: a
 * list of points with or without a count, or a circle with or without scales. Lists with a count
 * pass through First, which keeps the count within the list. BindShapes registers the finished
 * tables.
 */
#include "engine/zidaruz/script/Class.h"
#include "engine/zidaruz/script/Shown.h"
#include "uikit/shape/DrawNode.h"
#include "uikit/shape/MotionStreak.h"
#include "uikit/shape/ProgressTimer.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

using Points = std::vector<Vec2>;

// After a list of points, scripts may pass the number of points to use.
std::span<const Vec2> First(const Points &points, unsigned count) {
    // The smaller number wins: for 3 points, a count of 2 gives 2 points and a count of 5 gives 3.
    // Without the limit, first() would have undefined behavior for a count above the size. The
    // explicit size_t is there because the two arguments can have different types. The span does
    // not own the points, so it is valid only as long as the vector is.
    return std::span(points).first(std::min<size_t>(count, points.size()));
}

// The two forms of a row always differ in their number of arguments: drawPolygon takes four, or
// five with the count after the points. Keep such a difference when adding a form.
constexpr Methods<DrawNode> kDrawNode = {
    Static<"create", &DrawNode::create>,
    Method<"drawDot", &DrawNode::drawDot>,
    Method<"drawSegment", &DrawNode::drawSegment>,
    Method<"drawTriangle", &DrawNode::drawTriangle>,
    Method<"drawPolygon",
           [](DrawNode &self, const Points &corners, const Color4F &fill, float width, const Color4F &border) {
               self.drawPolygon(corners, fill, width, border);
           },
           [](DrawNode &self, const Points &corners, unsigned count, const Color4F &fill, float width,
              const Color4F &border) { self.drawPolygon(First(corners, count), fill, width, border); }>,
    Method<"drawSolidPoly",
           [](DrawNode &self, const Points &corners, const Color4F &color) { self.drawSolidPoly(corners, color); },
           [](DrawNode &self, const Points &corners, unsigned count, const Color4F &color) {
               self.drawSolidPoly(First(corners, count), color);
           }>,
    Method<"drawSolidRect", &DrawNode::drawSolidRect>,
    Method<"drawSolidCircle",
           [](DrawNode &self, const Vec2 &center, float radius, float angle, unsigned segments, const Color4F &color) {
               // A scale of 1 on both axes keeps the circle round, so this form equals the longer
               // one with scaleX and scaleY set to 1.
               self.drawSolidCircle(center, radius, angle, segments, {1, 1}, color);
           },
           [](DrawNode &self, const Vec2 &center, float radius, float angle, unsigned segments, float scaleX,
              float scaleY, const Color4F &color) {
               self.drawSolidCircle(center, radius, angle, segments, {scaleX, scaleY}, color);
           }>,
    Method<"drawPoint", &DrawNode::drawPoint>,
    Method<"drawLine", &DrawNode::drawLine>,
    Method<"drawPoly",
           [](DrawNode &self, const Points &corners, bool closed, const Color4F &color) {
               self.drawPoly(corners, closed, color);
           },
           [](DrawNode &self, const Points &corners, unsigned count, bool closed, const Color4F &color) {
               // The count is the second argument, before closed, so a script that adds a count
               // must insert it there and not append it.
               self.drawPoly(First(corners, count), closed, color);
           }>,
    Method<"drawRect", &DrawNode::drawRect>,
    Method<"drawCircle",
           [](DrawNode &self, const Vec2 &center, float radius, float angle, unsigned segments, bool lineToCenter,
              const Color4F &color) {
               self.drawCircle(center, radius, angle, segments, lineToCenter, {1, 1}, color);
           },
           [](DrawNode &self, const Vec2 &center, float radius, float angle, unsigned segments, bool lineToCenter,
              float scaleX, float scaleY, const Color4F &color) {
               // Scripts pass the scales as two numbers, but C++ takes them as one pair: 2 and 0.5
               // become {2, 0.5}.
               self.drawCircle(center, radius, angle, segments, lineToCenter, {scaleX, scaleY}, color);
           }>,
    Method<"drawQuadBezier", &DrawNode::drawQuadBezier>,
    Method<"drawCubicBezier", &DrawNode::drawCubicBezier>,
    Method<"clear", &DrawNode::clear>,
    Method<"setBlendFunc", &DrawNode::setBlendFunc>,
    Method<"getBlendFunc", &DrawNode::getBlendFunc>,
};

constexpr Methods<ProgressTimer> kProgressTimer = {
    Static<"create", &ProgressTimer::create>,
    Method<"setSprite", &ProgressTimer::setSprite>,
    Method<"getSprite", &ProgressTimer::getSprite>,
    Method<"setType", &ProgressTimer::setType>,
    Method<"getType", &ProgressTimer::getType>,
    Method<"setPercentage", &ProgressTimer::setPercentage>,
    Method<"getPercentage", &ProgressTimer::getPercentage>,
    Method<"setMidpoint", &ProgressTimer::setMidpoint>,
    Method<"getMidpoint", &ProgressTimer::getMidpoint>,
    Method<"setBarChangeRate", &ProgressTimer::setBarChangeRate>,
    Method<"getBarChangeRate", &ProgressTimer::getBarChangeRate>,
    Method<"setReverseDirection", &ProgressTimer::setReverseDirection>,
    Method<"isReverseDirection", &ProgressTimer::isReverseDirection>,
};

constexpr Methods<ProgressTo> kProgressTo = {
    Static<"create", &ProgressTo::create>,
};

// Both forms of create have five parameters and differ only in the last one, a string or a
// Texture2D. Pick therefore needs the full list of types to find the right overload. Only the form
// with the string is wrapped in Shown.
constexpr Methods<MotionStreak> kMotionStreak = {
    Static<"create", Shown<Pick<float, float, float, const Color3B &, const std::string &>(&MotionStreak::create)>,
           Pick<float, float, float, const Color3B &, Texture2D *>(&MotionStreak::create)>,
    Method<"tintWithColor", &MotionStreak::tintWithColor>,
    Method<"reset", &MotionStreak::reset>,
    Method<"setTexture", &MotionStreak::setTexture>,
    Method<"getTexture", &MotionStreak::getTexture>,
    Method<"setBlendFunc", &MotionStreak::setBlendFunc>,
    Method<"getBlendFunc", &MotionStreak::getBlendFunc>,
    Method<"setStroke", &MotionStreak::setStroke>,
    Method<"getStroke", &MotionStreak::getStroke>,
    Method<"setFastMode", &MotionStreak::setFastMode>,
    Method<"isFastMode", &MotionStreak::isFastMode>,
    Method<"setStartingPositionInitialized", &MotionStreak::setStartingPositionInitialized>,
    Method<"isStartingPositionInitialized", &MotionStreak::isStartingPositionInitialized>,
};

} // namespace

void BindShapes() {
    BindClass<DrawNode, Node>(kCore, "DrawNode", kDrawNode);
    BindClass<ProgressTimer, Node>(kCore, "ProgressTimer", kProgressTimer);
    // Gives scripts named values for setType and getType.
    BindEnum<ProgressTimer::Type>();
    BindClass<ProgressTo, ActionInterval>(kCore, "ProgressTo", kProgressTo);
    BindClass<MotionStreak, Node>(kCore, "MotionStreak", kMotionStreak);
}

} // namespace kivo::zidaruz
