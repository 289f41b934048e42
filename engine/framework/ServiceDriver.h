#pragma once

#include "engine/framework/IService.h"

#include <atomic>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace kivo::framework {

enum class ServiceStep { Init, Start, Update, Stop, Release };

// A registered service and its progress.
class ServiceWarpper {
public:
    explicit ServiceWarpper(IService &service) : service_(service) {}
    StepResult Run(ServiceStep step);
    ServiceState GetState() const { return state_; }

private:
    IService &service_;
    ServiceState state_ = ServiceState::Initializing;
};

using ServiceList = std::vector<ServiceWarpper *>;

// The services that have completed a step, in the order of their results.
struct StepOutcome {
    ServiceList done;
    ServiceList failed;
};

// Stores services in the order of their registration, and calls their steps. Not thread-safe.
class ServiceDriver final : public IServiceDriver {
public:
    explicit ServiceDriver(uint32_t pauseMs) : pauseMs_(pauseMs) {}
    ~ServiceDriver() override;

    bool RegisterService(const char *name, IService *service) override;
    void Run() override;
    void RequestStop() override { stopRequested_ = true; }
    StepResult CheckDependency(const char *name, ServiceState state) const override;
    StepResult CheckOptionalDependency(const char *name, ServiceState state) const override;
    ServiceState GetServiceState(const char *name) const override;

    ServiceList GetServices() const;

    // Calls the step once for each service in the list. Removes services that have completed it, and keeps the order of
    // pending ones. The step only fails if no service has completed it.
    static StepResult RunPass(ServiceStep step, ServiceList &working, StepOutcome &outcome);

    static constexpr uint32_t kNoLimit = ~0u;
    enum class OnStopRequest { Return, Continue };
    // Repeats RunPass with the driver's pause in between, until no service is pending.
    StepResult RunStep(ServiceStep step, ServiceList &working, StepOutcome &outcome,
                       OnStopRequest onStop = OnStopRequest::Return, uint32_t passLimit = kNoLimit);

private:
    std::atomic<bool> stopRequested_ = false;
    std::vector<std::unique_ptr<ServiceWarpper>> services_;
    std::map<std::string, ServiceWarpper *, std::less<>> byName_;
    uint32_t pauseMs_;
};

} // namespace kivo::framework
