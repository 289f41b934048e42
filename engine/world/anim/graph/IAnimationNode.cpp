/*
 * Holds what animation nodes share: the link to their animator and the exit-time callback.
 * OnPhaseMoved only queues a callback that is due in s_due. CallDueExitCallbacks later runs the
 * queue, which is common to the nodes of all animators.
 */
#include "engine/world/anim/graph/IAnimationNode.h"

#include "engine/script/PyCallback.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/anim/graph/ExitCallbacks.h"

namespace kivo::world {

static std::vector<python::PyCallback> s_due;

void CallDueExitCallbacks() {
    // Callbacks that become due during these calls wait for the next frame.
    const size_t count = s_due.size();
    // Each callback is moved out before it runs, since a script that queues another one may make
    // the vector reallocate.
    for (size_t i = 0; i < count; ++i) std::exchange(s_due[i], {nullptr, nullptr}).Invoke();
    s_due.erase(s_due.begin(), s_due.begin() + ptrdiff_t(count));
}

IAnimationNode::IAnimationNode(Animator *animator, Type *type) : PyObjectPlus(type), animator_(animator) {
    if (animator) link_ = animator->GetWeakLink();
}

uint32_t IAnimationNode::GetBoneCount() const { return link_.expired() ? 0 : animator_->GetBoneCount(); }

void IAnimationNode::SetExitTimeCallback(float exitPhase, python::Ref callable) {
    const bool isCallable = callable && PyCallable_Check(callable.Get());
    exitPhase_ = exitPhase;
    exitCallable_ = isCallable ? std::move(callable) : python::Ref();
    if (!isCallable) python::Raise(PyExc_TypeError, "Argument callable is not a python callable.");
}

// Moving forwards from 0.9 to 0.1 is a wrap, which passes an exit phase of 0.95 or 0.05, but not
// 0.5. Playing backwards flips the signs, so the same comparisons hold.
void IAnimationNode::OnPhaseMoved(float from, float to, bool isBackwards) const {
    if (!exitCallable_ || from == to) return;
    const float sign = isBackwards ? -1 : 1;
    const bool wasAhead = sign * from < sign * exitPhase_, isReached = sign * exitPhase_ <= sign * to;
    if (sign * from < sign * to ? wasAhead && isReached : wasAhead || isReached)
        s_due.emplace_back(exitCallable_.Get(), nullptr);
}

} // namespace kivo::world
