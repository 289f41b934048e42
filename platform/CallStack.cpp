#include "platform/CallStack.h"

#include <cstdlib>
#include <cxxabi.h>
#include <elfutils/libdwfl.h>
#include <memory>
#include <mutex>
#include <pthread.h>
#include <unistd.h>

namespace platform {
namespace {

struct StackRange {
    uintptr_t low = 0;
    uintptr_t high = 0;

    StackRange() {
        pthread_attr_t attributes;
        if (pthread_getattr_np(pthread_self(), &attributes)) return;
        void *address = nullptr;
        size_t size = 0;
        pthread_attr_getstack(&attributes, &address, &size);
        pthread_attr_destroy(&attributes);
        low = uintptr_t(address);
        high = low + size;
    }
};

// What every function pushes on entry.
struct Frame {
    uintptr_t caller; // the frame above this one
    uintptr_t returnAddress;
};

// The program and its libraries as libdw sees them.
class Modules {
public:
    AddressName Find(uintptr_t address) {
        Dwfl_Module *module = dwfl_addrmodule(dwfl_, address);
        if (!module) {
            Report(); // the library may have been loaded since the last report
            module = dwfl_addrmodule(dwfl_, address);
        }
        if (!module) return {};
        AddressName name;
        if (const char *symbol = dwfl_module_addrname(module, address)) name.function = Demangle(symbol);
        const char *file = nullptr;
        const char *mapped = dwfl_module_info(module, nullptr, nullptr, nullptr, nullptr, nullptr, &file, nullptr);
        if (file || mapped) name.module = file ? file : mapped;
        return name;
    }

private:
    void Report() {
        dwfl_report_begin(dwfl_);
        dwfl_linux_proc_report(dwfl_, getpid());
        dwfl_report_end(dwfl_, nullptr, nullptr);
    }
    static std::string Demangle(const char *symbol) {
        int status = 0;
        std::unique_ptr<char, decltype(&std::free)> text(abi::__cxa_demangle(symbol, nullptr, nullptr, &status),
                                                         std::free);
        return text ? text.get() : symbol;
    }
    // Separate files with debug information might be downloaded, so do without them.
    static int NoSeparateDebugInfo(Dwfl_Module *, void **, const char *, Dwarf_Addr, const char *, const char *,
                                   GElf_Word, char **) {
        return -1;
    }

    static constexpr Dwfl_Callbacks callbacks_ = {.find_elf = dwfl_linux_proc_find_elf,
                                                  .find_debuginfo = NoSeparateDebugInfo};
    Dwfl *dwfl_ = dwfl_begin(&callbacks_);
};

} // namespace

[[gnu::no_sanitize("address", "thread", "undefined")]] size_t WalkStack(const void *start, uintptr_t *addresses,
                                                                        size_t count, size_t skip) {
    thread_local const StackRange stack;
    auto frame = static_cast<const Frame *>(start);
    size_t found = 0;
    while (found < count && frame->returnAddress) {
        if (skip) {
            --skip;
        } else {
            addresses[found++] = frame->returnAddress;
        }
        // Foreign code may leave any value in the frame pointer. Follow it only if it leads further up this thread's
        // stack.
        uintptr_t next = frame->caller;
        bool leadsUp = next > uintptr_t(frame) && next >= stack.low && next + sizeof(Frame) <= stack.high;
        if (!leadsUp || next % alignof(Frame)) break;
        frame = reinterpret_cast<const Frame *>(next);
    }
    return found;
}

AddressName FindReturnAddress(uintptr_t address) {
    static std::mutex &mutex = *new std::mutex;
    static Modules &modules = *new Modules;
    std::lock_guard lock(mutex);
    // Look up the call itself: if it ends its function, the return address belongs to the next one.
    return modules.Find(address - 1);
}

} // namespace platform
