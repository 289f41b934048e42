#include <cstdint>
#include <cstdio>

// Adds a line to marks.txt for each mark, with its id in hexadecimal. If the mark has a text, adds that in quotes.
struct [[gnu::visibility("default")]] Scenario {
    static void Mark(int64_t id, const char16_t *text);
};

void Scenario::Mark(int64_t id, const char16_t *text) {
    std::FILE *file = std::fopen("marks.txt", "a");
    std::fprintf(file, text ? "%lx '" : "%lx", id);
    for (const char16_t *unit = text; unit && *unit; ++unit) std::fprintf(file, *unit < 128 ? "%c" : "<%x>", *unit);
    std::fputs(text ? "'\n" : "\n", file);
    std::fclose(file);
}
