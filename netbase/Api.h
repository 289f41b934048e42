#pragma once

#include <cstddef>
#include <cstdint>

// What stands between the two is exported under its plain C name.
#define NETBASE_BEGIN _Pragma("GCC visibility push(default)") extern "C" {
#define NETBASE_END                                                                                                    \
    }                                                                                                                  \
    _Pragma("GCC visibility pop")
