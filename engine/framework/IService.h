#pragma once

#include <cstdint>

namespace kivo {

enum class StepResult : int32_t {
    Done,
    Failed,  // the service is left out of the following steps
    Pending, // call again in the next pass
};

// The progress of a service. Even states mean that a step is running, and the following odd state that it has finished.
enum class ServiceState : int32_t {
    Initializing,
    Initialized,
    Starting,
    Started,
    Running,
    Finished,
    Stopping,
    Stopped,
    Releasing,
    Released,
    Failed,
};

class IServiceDriver;

// A service that exists as long as the process. A service driver calls Init and Start, then Update once per frame while
// it returns Pending, and finally Stop and Release.
class IService {
public:
    virtual ~IService() = default;
    // Called once, when the service is registered.
    virtual void SetDriver(IServiceDriver &driver) = 0;
    virtual StepResult Init() = 0;
    virtual StepResult Start() = 0;
    virtual StepResult Update() = 0;
    virtual StepResult Stop() = 0;
    virtual StepResult Release() = 0;
    // Deletes the service. Only called by its owner, never by a driver.
    virtual void Destroy() = 0;
};

class IServiceDriver {
public:
    virtual ~IServiceDriver() = default;
    // Does not take ownership. Returns false if the service is null or the name exists already.
    virtual bool RegisterService(const char *name, IService *service) = 0;
    // Runs all services from Init to Release. Ends when all have finished, or when a stop is requested.
    virtual void Run() = 0;
    // Thread-safe.
    virtual void RequestStop() = 0;

    // A service can return the result of these functions from its own step, to wait for another service. The optional
    // version ignores missing and failed services.
    virtual StepResult CheckDependency(const char *name, ServiceState state) const = 0;
    virtual StepResult CheckOptionalDependency(const char *name, ServiceState state) const = 0;
    // Returns Failed if the name is not registered.
    virtual ServiceState GetServiceState(const char *name) const = 0;
};

} // namespace kivo
