#pragma once

#include <atomic>
#include <utility>

namespace platform {

// Returns the function, and loads its library if necessary. Never null: ends the program if either is missing.
void *LoadLazyFunction(const char *library, const char *name);

// A function of a library that is not loaded with the program, but on the first call of any of its functions. Give the
// object the function's own name, in the namespace of the callers. Then their code looks as if the library were linked,
// except that default arguments must be written out. A call ends the program if the library or the function is missing.
template <class Function>
class LazyFunction {
public:
    constexpr LazyFunction(const char *library, const char *name) : library_(library), name_(name) {}

    template <class... Arguments>
    decltype(auto) operator()(Arguments &&...arguments) const {
        Function *function = function_.load(std::memory_order_acquire);
        if (!function) [[unlikely]]
            function_.store(function = reinterpret_cast<Function *>(LoadLazyFunction(library_, name_)),
                            std::memory_order_release);
        return function(std::forward<Arguments>(arguments)...);
    }

private:
    const char *library_, *name_;
    mutable std::atomic<Function *> function_ = nullptr;
};

} // namespace platform
