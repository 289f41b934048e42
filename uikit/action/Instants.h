#pragma once

#include "uikit/action/Action.h"

#include <functional>

// Actions that take no time: each happens in the tick that reaches it.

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

// Takes the node from its parent. The instants that follow it in a sequence still happen; then the node is cleaned up.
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
