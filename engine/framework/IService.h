#pragma once

#include <cstdint>

namespace kivo {

enum class StepResult : int32_t {
    Done,
    Failed,  // the service drops out of what follows
    Pending, // ask again in the next pass
};

// How far a service has come. A step that is under way has an even state, the finished step the odd one after it.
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

// Something that lives as long as the program and is stepped by a service driver: Init, Start, Update once a frame
// while it answers Pending, Stop and Release.
class IService {
public:
    virtual ~IService() = default;
    // Told once, when the service is registered.
    virtual void SetDriver(IServiceDriver &driver) = 0;
    virtual StepResult Init() = 0;
    virtual StepResult Start() = 0;
    virtual StepResult Update() = 0;
    virtual StepResult Stop() = 0;
    virtual StepResult Release() = 0;
    // Deletes the service; for its owner, never called by a driver.
    virtual void Destroy() = 0;
};

class IServiceDriver {
public:
    virtual ~IServiceDriver() = default;
    // The service is borrowed. False when there is none or the name is taken.
    virtual bool RegisterService(const char *name, IService *service) = 0;
    // The whole life of all services, until every one has finished or a stop is asked for.
    virtual void Run() = 0;
    // Any thread may ask.
    virtual void RequestStop() = 0;

    // A service may answer its own step with these, to wait for another one. The optional form lets a missing or
    // failed service pass.
    virtual StepResult CheckDependency(const char *name, ServiceState state) const = 0;
    virtual StepResult CheckOptionalDependency(const char *name, ServiceState state) const = 0;
    // Failed for a name that nobody registered.
    virtual ServiceState GetServiceState(const char *name) const = 0;
};

} // namespace kivo
