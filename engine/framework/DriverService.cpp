/*
 * Forwards each step to the driver and remembers which services completed it. Init supplies the
 * list for Start and Release, and Start supplies those for Update and Stop, so a step that is
 * called too early finds an empty list.
 */
#include "engine/framework/DriverService.h"

namespace kivo::framework {

StepResult DriverService::Init() {
    ServiceList working = driver_.GetServices();
    StepOutcome outcome;
    StepResult result = driver_.RunStep(ServiceStep::Init, working, outcome);
    // Stored whatever the result is, so that after a partial failure the services that did succeed
    // can still be released.
    initialized_ = std::move(outcome.done);
    releaseOrder_.assign(initialized_.rbegin(), initialized_.rend());
    return result;
}

StepResult DriverService::Start() {
    // RunStep works on a copy, which keeps initialized_ intact.
    ServiceList working = initialized_;
    StepOutcome outcome;
    StepResult result = driver_.RunStep(ServiceStep::Start, working, outcome);
    running_ = std::move(outcome.done);
    // A separate list, so Stop does not depend on what Update leaves in running_.
    stopOrder_.assign(running_.rbegin(), running_.rend());
    return result;
}

StepResult DriverService::Update() {
    if (running_.empty()) return StepResult::Done;
    StepOutcome outcome;
    return driver_.RunStep(ServiceStep::Update, running_, outcome, ServiceDriver::OnStopRequest::Return, 1);
}

StepResult DriverService::Stop() {
    StepOutcome outcome;
    return ServiceDriver::RunPass(ServiceStep::Stop, stopOrder_, outcome);
}

StepResult DriverService::Release() {
    StepOutcome outcome;
    return ServiceDriver::RunPass(ServiceStep::Release, releaseOrder_, outcome);
}

} // namespace kivo::framework
