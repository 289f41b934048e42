#include "netbase/system/System.h"

#include "engine/framework/Clock.h"
#include "netbase/Inside.h"
#include "platform/Files.h"
#include "platform/Library.h"

#include <chrono>
#include <ctime>

namespace kivo::netbase {

static void *(*s_allocate)(size_t) = std::malloc;
static void (*s_free)(void *) = std::free;

int64_t netbase_clock_ms() {
    using namespace std::chrono;
    const int64_t steady = duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
    static const int64_t offsetSeconds = std::time(nullptr) - steady / 1000;
    return steady + offsetSeconds * 1000;
}

void netbase_clock_now(int64_t *seconds, int32_t *microseconds) {
    const int64_t now = netbase_clock_ms();
    StoreResult(seconds, now / 1000);
    StoreResult(microseconds, now % 1000 * 1000);
}

uint32_t netbase_clock_ms32() { return uint32_t(netbase_clock_ms()); }
int64_t netbase_clock_us() { return netbase_clock_ms() * 1000; }
int64_t netbase_clock_time(int64_t *seconds) { return std::time(seconds); }
void netbase_sleep_ms(uint32_t milliseconds) { sys::Sleep(milliseconds); }

void *netbase_net_malloc(size_t size) { return s_allocate(size); }
void netbase_net_free(void *block) { s_free(block); }

void netbase_net_set_allocator(void *(*allocate)(size_t), void (*free)(void *)) {
    s_allocate = allocate ? allocate : std::malloc;
    s_free = free ? free : std::free;
}

int netbase_net_init() { return 0; }
int netbase_sock_startup() { return 0; }

int netbase_lib_module_path(char *buffer, int size) {
    const std::string path = platform::ProgramPath();
    if (size > 0) {
        WriteText(buffer, path.size() + 1 < size_t(size) ? path : "");
        buffer[size - 1] = 0;
    }
    return path.empty() ? -1 : int(path.size());
}

void *netbase_lib_load(const char *name) { return name ? platform::LoadLibrary(name) : nullptr; }
void *netbase_lib_symbol(void *library, const char *name) { return platform::FindSymbol(library, name); }
int netbase_lib_free(void *library) { return platform::FreeLibrary(library); }

} // namespace kivo::netbase
