#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

NETBASE_BEGIN

// The library's clock. It never goes backwards, never overflows, has a resolution of 1 ms, and starts at the current
// calendar time. Thread-safe.
void netbase_clock_now(int64_t *seconds, int32_t *microseconds);
int64_t netbase_clock_ms();
uint32_t netbase_clock_ms32();
int64_t netbase_clock_us();
int64_t netbase_clock_time(int64_t *seconds); // calendar time, since 1970
void netbase_sleep_ms(uint32_t milliseconds);

// The allocator for threads, timers, locks, poll devices, and byte arrays. By default, this is the heap. It can only be
// replaced before the first of these objects is created.
void *netbase_net_malloc(size_t size);
void netbase_net_free(void *block);
void netbase_net_set_allocator(void *(*allocate)(size_t), void (*free)(void *));

// These have no effect on this system, and return 0.
int netbase_net_init();
int netbase_sock_startup();

// Returns the length of the executable's path. If `size` is less than the length plus 2, `buffer` gets an empty string.
int netbase_lib_module_path(char *buffer, int size);
void *netbase_lib_load(const char *name); // "X.dll" loads libX.so
void *netbase_lib_symbol(void *library, const char *name);
int netbase_lib_free(void *library); // returns 1 if successful

NETBASE_END

} // namespace kivo::netbase
