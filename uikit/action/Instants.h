#pragma once

#include "uikit/action/Action.h"

#include <functional>

// Actions that take no time. Each runs in the tick that reaches it.

namespace cocos2d {

class Show : public ActionInstant {
public:
    static Show *create() { return makeAutoreleased<Show>(); }
    void update(double) override;

private:
    Action *createCloneInstance() const override { return create(); }
};

class Hide : public ActionInstant {
public:
    static Hide *create() { return makeAutoreleased<Hide>(); }
    void update(double) override;

private:
    Action *createCloneInstance() const override { return create(); }
};

// Removes the node from its parent. Instant actions that follow in the same sequence still run. Then the node is
// cleaned up.
class RemoveSelf : public ActionInstant {
public:
    static RemoveSelf *create() { return makeAutoreleased<RemoveSelf>(); }
    void update(double) override;

private:
    Action *createCloneInstance() const override { return create(); }
};

class CallFunc : public ActionInstant {
public:
    static CallFunc *create(std::function<void()> callback) { return makeAutoreleased<CallFunc>(std::move(callback)); }
    explicit CallFunc(std::function<void()> callback) : _callback(std::move(callback)) {}
    void update(double) override;

private:
    Action *createCloneInstance() const override { return create(_callback); }

    const std::function<void()> _callback;
};

} // namespace cocos2d
