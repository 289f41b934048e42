#pragma once

#include "engine/common/module/IClient.h"
#include "platform/Input.h"

namespace kivo::client {

class Ime final : public IIme {
public:
    void Activate() override { platform::EnableInputMethod(true); }
    void Deactivate() override { platform::EnableInputMethod(false); }
};

} // namespace kivo::client
