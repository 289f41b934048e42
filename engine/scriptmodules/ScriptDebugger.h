#pragma once

#include "engine/common/SocketDebugger.h"

namespace kivo::python {

// Connects a remote script debugger to its counterpart in the game, the script module `jdb`.
class PySocketDebugger final : public common::SocketDebugger {
public:
    static PySocketDebugger &Instance();

    int Start(uint16_t port) override; // -6 without `jdb`
    bool Accept() override;
    void OnDisconnect() override;
    int Poll() override;

    // Starts or stops the scripts' profiler with the next Poll; its file is profiler.dat.
    void RequestProfiling(bool run) { (run ? wantsStart_ : wantsStop_) = true; }

private:
    void OnWaiting() override;

    bool wantsStart_ = false;
    bool wantsStop_ = false;
};

} // namespace kivo::python
