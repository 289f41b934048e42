#pragma once

#include "engine/framework/ServiceDriver.h"

namespace kivo::framework {

// All services of a driver as one, a step a call: the client's root service, published as "DriverService_Root".
// Only what completed Start is stopped, and only what completed Init is released, both in reverse order.
class DriverService final : public IService {
public:
    explicit DriverService(ServiceDriver &driver) : driver_(driver) {}

    void SetDriver(IServiceDriver &) override {}
    StepResult Init() override;
    StepResult Start() override;
    // One pass over the running services; Done when none is left.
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
