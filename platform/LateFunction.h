#pragma once

#include <atomic>
#include <utility>

namespace platform {

// Never null.
void *FindLateFunction(const char *library, const char *name);

// A function of a library that is loaded with the first call of one of them, not with the program. Give it the
// function's own name, in the namespace of its callers, and their code stays as if it were linked; only default
// arguments must be written out. A call ends the program when there is no such library or function.
template <class Function>
class LateFunction {
public:
    constexpr LateFunction(const char *library, const char *name) : library_(library), name_(name) {}

    template <class... Arguments>
    decltype(auto) operator()(Arguments &&...arguments) const {
        Function *function = function_.load(std::memory_order_acquire);
        if (!function) [[unlikely]]
            function_.store(function = reinterpret_cast<Function *>(FindLateFunction(library_, name_)),
                            std::memory_order_release);
        return function(std::forward<Arguments>(arguments)...);
    }

private:
    const char *library_, *name_;
    mutable std::atomic<Function *> function_ = nullptr;
};

} // namespace platform
