#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

NETBASE_BEGIN

// The library's clock: it never goes back and never wraps, counts whole milliseconds, and began at the calendar time.
// Any thread.
void netbase_clock_now(int64_t *seconds, int32_t *microseconds);
int64_t netbase_clock_ms();
uint32_t netbase_clock_ms32();
int64_t netbase_clock_us();
int64_t netbase_clock_time(int64_t *seconds); // the calendar's, since 1970
void netbase_sleep_ms(uint32_t milliseconds);

// The memory of threads, timers, locks, poll devices and byte arrays: the heap, unless it is replaced before the first
// of them is made.
void *netbase_net_malloc(size_t size);
void netbase_net_free(void *block);
void netbase_net_set_allocator(void *(*allocate)(size_t), void (*free)(void *));

// Neither has anything to do on this system. 0.
int netbase_net_init();
int netbase_sock_startup();

// The length of the program's path. The buffer is left empty unless it has two bytes more than that.
int netbase_lib_module_path(char *buffer, int size);
void *netbase_lib_load(const char *name); // "X.dll" means libX.so
void *netbase_lib_symbol(void *library, const char *name);
int netbase_lib_free(void *library); // 1 when it was released

NETBASE_END

} // namespace kivo::netbase
