// Keeps the last message that it receives, until it is fetched.

#include <cstring>
#include <string>

static std::string s_waiting;

extern "C" [[gnu::visibility("default")]] int control(const char *message, int context) {
    s_waiting = message;
    return context + 1;
}

extern "C" [[gnu::visibility("default")]] int fetch(char *buffer, int size) {
    const int length = int(s_waiting.size());
    if (!buffer) return length;
    std::memcpy(buffer, s_waiting.data(), size_t(size));
    s_waiting.clear();
    return length;
}
