#pragma once

#include <cstddef>
#include <cstdint>

// Functions between these two macros are exported from the library, with C linkage.
#define NETBASE_BEGIN _Pragma("GCC visibility push(default)") extern "C" {
#define NETBASE_END                                                                                                    \
    }                                                                                                                  \
    _Pragma("GCC visibility pop")
