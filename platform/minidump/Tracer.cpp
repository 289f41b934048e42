#include "platform/minidump/Tracer.h"

#include <sys/ptrace.h>
#include <sys/user.h>
#include <sys/wait.h>

namespace platform::minidump {

Tracer::~Tracer() {
    for (int thread : stopped_) ptrace(PTRACE_DETACH, thread, nullptr, nullptr);
}

Registers Tracer::Suspend(int thread) {
    if (ptrace(PTRACE_SEIZE, thread, nullptr, nullptr) != 0) return {};
    stopped_.push_back(thread);
    user_regs_struct r;
    if (ptrace(PTRACE_INTERRUPT, thread, nullptr, nullptr) != 0 || waitpid(thread, nullptr, __WALL) != thread ||
        ptrace(PTRACE_GETREGS, thread, nullptr, &r) != 0)
        return {};
    context_ = {};
    greg_t *to = context_.uc_mcontext.gregs;
    // In the order of REG_R8 to REG_CSGSFS.
    for (auto value : {r.r8, r.r9, r.r10, r.r11, r.r12, r.r13, r.r14, r.r15, r.rdi, r.rsi, r.rbp, r.rbx, r.rdx, r.rax,
                       r.rcx, r.rsp, r.rip, r.eflags, r.cs | r.gs << 16 | r.fs << 32 | r.ss << 48})
        *to++ = greg_t(value);
    if (ptrace(PTRACE_GETFPREGS, thread, nullptr, &context_.__fpregs_mem) == 0)
        context_.uc_mcontext.fpregs = &context_.__fpregs_mem;
    return FromContext(context_);
}

} // namespace platform::minidump
