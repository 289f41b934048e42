#pragma once

#include "engine/common/module/IClient.h"
#include "engine/script/Services.h"
#include "engine/toolkit/KivoWindow.h"

namespace kivo::python {

// Lets tables contain member functions of the client's main window.
template <>
struct Service<toolkit::KivoWindow> {
    static toolkit::KivoWindow &Get() { return Require(Service<client::IClient>::Get().GetMainWindow()); }
};

} // namespace kivo::python
