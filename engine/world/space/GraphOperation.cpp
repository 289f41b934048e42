#include "engine/world/space/GraphOperation.h"

#include "engine/script/ScriptLink.h"
#include "engine/world/space/IReachCallback.h"

#include <cstddef>
#include <vector>

namespace kivo::world {

namespace {

struct DeferredCall {
    void (*run)(void *);
    void *argument;
};

// Never destroyed, because nodes may still be released while the process exits.
std::vector<DeferredCall> &DeferredCalls() {
    static auto &calls = *new std::vector<DeferredCall>;
    return calls;
}

} // namespace

void GraphOperation::Defer(void (*call)(void *), void *argument) {
    GraphOperation operation;
    DeferredCalls().push_back({call, argument});
    s_hasDeferredCalls = true;
}

void GraphOperation::ReleaseLater(_object *reference) {
    if (reference) Defer([](void *object) { python::ScriptLink::Drop(static_cast<_object *>(object)); }, reference);
}

void GraphOperation::ReleaseLater(IReachCallback &callback) {
    Defer([](void *argument) { static_cast<IReachCallback *>(argument)->Release(); }, &callback);
}

void GraphOperation::RunDeferred() {
    // Count this loop as an operation, so that calls added by a call join the list instead of running recursively.
    ++s_depth;
    std::vector<DeferredCall> &calls = DeferredCalls();
    for (size_t i = 0; i < calls.size(); ++i) {
        const DeferredCall call = calls[i];
        call.run(call.argument);
    }
    calls.clear();
    s_hasDeferredCalls = false;
    --s_depth;
}

} // namespace kivo::world
