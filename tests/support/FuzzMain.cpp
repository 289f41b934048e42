/*
 * Feeds FuzzOne with the seeds and then with random mutations of them until the time is up, or
 * with the one file named on the command line. Run puts each input in `current` before the call,
 * which is how the crash hook can still find and save it. With the address sanitizer the hook is
 * its death callback, otherwise a handler for the fatal signals.
 */
#include "tests/support/Fuzz.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>

#include <fcntl.h>
#include <unistd.h>

namespace {

std::string current;

// Runs in a signal handler or a death callback, so it uses plain system calls. A stream could
// allocate, and hang on a heap lock that the crashed code holds.
void SaveCurrent() {
    int file = open("fuzz-failure.bin", O_CREAT | O_TRUNC | O_WRONLY | O_CLOEXEC, 0644);
    if (file >= 0) {
        ssize_t written = write(file, current.data(), current.size());
        (void)written;
        close(file);
    }
}

[[maybe_unused]] void OnCrash(int signal) {
    SaveCurrent();
    // The default action must be back first, so that the raised signal ends the process instead of
    // calling this handler again.
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void Run(const std::string &input) {
    current = input;
    // Copy the input to a block of exactly its size, so that the address sanitizer finds even a read of one byte too
    // many.
    std::vector<uint8_t> exact(input.begin(), input.end());
    exact.shrink_to_fit();
    FuzzOne(exact);
}

std::string Mutate(std::string text, const std::vector<std::string> &seeds, std::mt19937 &random) {
    static const uint32_t edges[] = {0, 1, 0x7F, 0x80, 0xFF, 0x7FFF, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
    for (int rounds = 1 + random() % 4; rounds > 0; --rounds) {
        // Below the size, or 0 for an empty text, so substr, insert and erase never throw.
        size_t at = text.empty() ? 0 : random() % text.size();
        switch (random() % 7) {
        case 0:
            if (!text.empty()) text[at] = char(random());
            break;
        case 1:
            if (!text.empty()) text[at] = char(text[at] ^ (1 << random() % 8));
            break;
        case 2:
            text.resize(at);
            break;
        case 3: {
            // Overwrites 1, 2 or 4 bytes with a boundary value, low byte first, and stops at the
            // end of the text. 0x7FFF with a width of 2 becomes FF 7F.
            uint32_t value = edges[random() % std::size(edges)];
            size_t width = size_t(1) << random() % 3;
            for (size_t i = 0; i < width && at + i < text.size(); ++i) text[at + i] = char(value >> 8 * i);
            break;
        }
        case 4:
            text.insert(at, text.substr(at, random() % 32));
            break;
        case 5:
            text.erase(at, random() % 16);
            break;
        case 6: {
            const std::string &other = seeds[random() % seeds.size()];
            if (!other.empty()) text = text.substr(0, at) + other.substr(random() % other.size());
            break;
        }
        }
        if (text.size() > 1 << 20) text.resize(1 << 20);
    }
    return text;
}

} // namespace

#if defined(__SANITIZE_ADDRESS__)
extern "C" void __sanitizer_set_death_callback(void (*)());
#endif

int main(int argc, char **argv) {
#if defined(__SANITIZE_ADDRESS__)
    __sanitizer_set_death_callback(SaveCurrent);
#else
    for (int signal : {SIGSEGV, SIGABRT, SIGFPE, SIGBUS, SIGILL}) std::signal(signal, OnCrash);
#endif
    if (argc > 1) { // replay one saved input
        std::ifstream file(argv[1], std::ios::binary);
        Run({std::istreambuf_iterator<char>(file), {}});
        return 0;
    }
    std::vector<std::string> seeds = FuzzSeeds();
    // Mutate and the loop below take remainders by the number of seeds, which must not be zero.
    if (seeds.empty()) seeds.emplace_back();
    for (const std::string &seed : seeds) Run(seed);

    const char *text = std::getenv("KIVO_FUZZ_SECONDS");
    auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(text ? std::atof(text) : 2.0);
    // The fixed seed gives the same sequence of mutations in each run. Only their number depends
    // on the time.
    std::mt19937 random(20140611);
    size_t runs = 0;
    for (; std::chrono::steady_clock::now() < end; ++runs) Run(Mutate(seeds[random() % seeds.size()], seeds, random));
    std::printf("%zu seeds, %zu mutations\n", seeds.size(), runs);
    return 0;
}
