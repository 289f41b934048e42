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

// Never destroyed: nodes may be released as late as the process ends.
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
    // Counts as an operation, so that what a chore leaves to do joins this loop and not the stack.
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
