#include "engine/world/space/GraphOperation.h"

#include "engine/script/ScriptLink.h"
#include "engine/world/space/IReachCallback.h"

#include <vector>

namespace kivo::world {

namespace {

struct Chore {
    void (*run)(void *);
    void *argument;
};

// Never destroyed, because nodes may still be released while the process exits.
std::vector<Chore> &Chores() {
    static auto &chores = *new std::vector<Chore>;
    return chores;
}

} // namespace

void GraphOperation::Later(void (*chore)(void *), void *argument) {
    GraphOperation operation;
    Chores().push_back({chore, argument});
    s_hasChores = true;
}

void GraphOperation::ReleaseLater(_object *reference) {
    if (reference) Later([](void *object) { python::ScriptLink::Drop(static_cast<_object *>(object)); }, reference);
}

void GraphOperation::ReleaseLater(IReachCallback &callback) {
    Later([](void *argument) { static_cast<IReachCallback *>(argument)->Release(); }, &callback);
}

void GraphOperation::RunChores() {
    // Count this loop as an operation, so that chores added by a chore join the list instead of running recursively.
    ++s_depth;
    std::vector<Chore> &chores = Chores();
    for (size_t i = 0; i < chores.size(); ++i) {
        const Chore chore = chores[i];
        chore.run(chore.argument);
    }
    chores.clear();
    s_hasChores = false;
    --s_depth;
}

} // namespace kivo::world
