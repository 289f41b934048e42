/*
 * Takes the registered services through their steps. Run hands a list to RunStep, which repeats
 * RunPass until no service is pending or a stop is requested. RunPass sorts the services by
 * result, and those that completed a step become the input of a later one. ServiceWarpper records
 * each result as a state, which services can query by name to wait for one another. The services
 * themselves are not deleted here.
 */
#include "engine/framework/ServiceDriver.h"

#include "engine/framework/Clock.h"

#include <algorithm>

namespace kivo::framework {

StepResult ServiceWarpper::Run(ServiceStep step) {
    static constexpr StepResult (IService::*calls[])() = {&IService::Init, &IService::Start, &IService::Update,
                                                          &IService::Stop, &IService::Release};
    auto call = calls[size_t(step)];
    StepResult result = (service_.*call)();
    switch (result) {
    case StepResult::Done:
        // Depends on the order of both enums: Update is step 2, so Done gives state 5 (Finished),
        // and Pending gives 4 (Running).
        state_ = ServiceState(2 * int32_t(step) + 1);
        break;
    case StepResult::Pending:
        state_ = ServiceState(2 * int32_t(step));
        break;
    case StepResult::Failed:
        state_ = ServiceState::Failed;
        break;
    }
    return result;
}

ServiceDriver::~ServiceDriver() {
    while (!services_.empty()) services_.pop_back();
}

bool ServiceDriver::RegisterService(const char *name, IService *service) {
    if (!service || byName_.contains(name)) return false;
    // The wrapper has its own allocation, so pointers to it stay valid when the vector grows.
    services_.push_back(std::make_unique<ServiceWarpper>(*service));
    byName_.emplace(name, services_.back().get());
    service->SetDriver(*this);
    return true;
}

ServiceList ServiceDriver::GetServices() const {
    ServiceList list;
    for (const auto &service : services_) list.push_back(service.get());
    return list;
}

ServiceState ServiceDriver::GetServiceState(const char *name) const {
    auto found = byName_.find(name);
    return found == byName_.end() ? ServiceState::Failed : found->second->GetState();
}

StepResult ServiceDriver::CheckDependency(const char *name, ServiceState state) const {
    ServiceState current = GetServiceState(name);
    if (current == ServiceState::Failed) return StepResult::Failed;
    // Only the exact state counts: for a caller that waits for Initialized, a service that is
    // already Started is Pending.
    return current == state ? StepResult::Done : StepResult::Pending;
}

StepResult ServiceDriver::CheckOptionalDependency(const char *name, ServiceState state) const {
    StepResult result = CheckDependency(name, state);
    return result == StepResult::Failed ? StepResult::Done : result;
}

StepResult ServiceDriver::RunPass(ServiceStep step, ServiceList &working, StepOutcome &outcome) {
    ServiceList pending;
    for (ServiceWarpper *service : working) {
        switch (service->Run(step)) {
        case StepResult::Done:
            outcome.done.push_back(service);
            break;
        case StepResult::Pending:
            pending.push_back(service);
            break;
        default:
            outcome.failed.push_back(service);
            break;
        }
    }
    working = std::move(pending);
    if (!working.empty()) return StepResult::Pending;
    // An empty list counts as Done, and so does one success among failures.
    return outcome.done.empty() && !outcome.failed.empty() ? StepResult::Failed : StepResult::Done;
}

StepResult ServiceDriver::RunStep(ServiceStep step, ServiceList &working, StepOutcome &outcome, OnStopRequest onStop,
                                  uint32_t passLimit) {
    for (uint32_t pass = 0; pass < passLimit; ++pass) {
        // Checked only between passes, so a request does not cut a pass short.
        if (onStop == OnStopRequest::Return && stopRequested_) return StepResult::Done;
        StepResult result = RunPass(step, working, outcome);
        if (pauseMs_) sys::Sleep(pauseMs_);
        if (result != StepResult::Pending) return result;
    }
    return StepResult::Pending;
}

void ServiceDriver::Run() {
    stopRequested_ = false;
    StepOutcome initialized, started, finished, stopped, released;
    ServiceList all = GetServices();
    RunStep(ServiceStep::Init, all, initialized);
    // RunStep empties its list, so it gets a copy; Release needs the original later.
    ServiceList starting = initialized.done;
    RunStep(ServiceStep::Start, starting, started);
    ServiceList running = started.done;
    RunStep(ServiceStep::Update, running, finished);

    std::ranges::reverse(started.done);
    // Ignores the stop request, because the one that ended the updates would otherwise skip this
    // step, too.
    RunStep(ServiceStep::Stop, started.done, stopped, OnStopRequest::Continue);
    // Includes services that failed in a later step, so they are released as well.
    std::ranges::reverse(initialized.done);
    RunStep(ServiceStep::Release, initialized.done, released, OnStopRequest::Continue);
}

} // namespace kivo::framework
