#include "engine/collision/PhysicsThread.h"

namespace kivo::collision {

bool PhysicsThread::Start() {
    if (IsRunning()) return true;
    isStopping_ = false;
    return thread_.Start(PhysicsThreadProc, this);
}

void PhysicsThread::Stop() {
    if (!IsRunning()) return;
    Wait();
    isStopping_ = true;
    requested_.Set();
    thread_.Join();
}

void PhysicsThread::Request() {
    isPending_ = true;
    requested_.Set();
}

int32_t PhysicsThread::PhysicsThreadProc(void *self) {
    PhysicsThread &thread = *static_cast<PhysicsThread *>(self);
    while (thread.requested_.Wait() && !thread.isStopping_) {
        thread.work_();
        thread.done_.Set();
    }
    return 0;
}

} // namespace kivo::collision
