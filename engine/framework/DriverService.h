#pragma once

#include "engine/framework/ServiceDriver.h"

namespace kivo::framework {

// Combines all services of a driver into one, with one step per call. This is the root service of the client, published
// as "DriverService_Root". Services are only stopped if their Start has succeeded, and only released if their Init has
// succeeded, both in reverse order.
class DriverService final : public IService {
public:
    explicit DriverService(ServiceDriver &driver) : driver_(driver) {}

    void SetDriver(IServiceDriver &) override {}
    StepResult Init() override;
    StepResult Start() override;
    // Calls Update once for each running service. Returns Done when none is left.
    StepResult Update() override;
    StepResult Stop() override;
    StepResult Release() override;
    void Destroy() override { delete this; }

    bool RegisterService(const char *name, IService *service) { return driver_.RegisterService(name, service); }

private:
    ServiceDriver &driver_;
    ServiceList initialized_;
    ServiceList running_;
    ServiceList stopOrder_;
    ServiceList releaseOrder_;
};

} // namespace kivo::framework
