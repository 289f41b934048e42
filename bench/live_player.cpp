// Plays 1080p at 60 frames per second. Measures the way of a frame from SendFrame in the player program to its copy in
// a texture, in units of a memcpy of the same size.

#include "engine/kvruvolive/RuvoLivePlayer.h"
#include "lanternplay/host/LanternPlayImpl.h"

#include <benchmark/benchmark.h>

#include <cstring>

using namespace kivo;
using namespace std::chrono;

constexpr int kFrames = 300, kPixels = 1920 * 1080;

static double Seconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}
static double OfThisThread() { return Seconds(CLOCK_THREAD_CPUTIME_ID); }
static double OfOtherThreads() { return Seconds(CLOCK_PROCESS_CPUTIME_ID) - OfThisThread(); }

// Measures CPU time: of the player program, which stores it in its frames, of the library's thread, and of the copy to
// the texture. The peer copies once per frame, between buffers that have been unused for as long as the frame's own.
static void Frame(benchmark::State &state) {
    OSTREL_RUVO::LanternPlay *library = nullptr;
    ruvolive::RuvoLivePlayer player(
        [&](auto *callback) { return library = lanternplay::CreatePlayer(callback, PUPPET_FOLDER); });
    player.PlayLive("1");
    library->SendCommand("Frames", "100000 1920 1080");
    while (!player.GetDataProvider(dyntex::DeviceType::PixelBuffer)) std::this_thread::yield();
    auto &provider = static_cast<dyntex::IDataProviderPBO &>(*player.GetDataProvider(dyntex::DeviceType::PixelBuffer));

    std::vector<uint32_t> texture(kPixels), from(kPixels, 1), to(kPixels);
    std::set<uint32_t> numbers;
    double program = 0, copy = 0, peer = 0, reader = -OfOtherThreads();
    uint64_t serial = provider.GetFrameSerial();
    for (auto _ : state) {
        while (provider.GetFrameSerial() == serial) std::this_thread::sleep_for(1ms);
        serial = provider.GetFrameSerial();
        const double start = OfThisThread();
        if (provider.HasData()) provider.CopyTo(texture.data(), kPixels * 4);
        const double copied = OfThisThread();
        std::memcpy(to.data(), from.data(), kPixels * 4);
        benchmark::ClobberMemory();
        peer += OfThisThread() - copied;
        copy += copied - start;
        program += double(texture[0]) / CLOCKS_PER_SEC;
        numbers.insert(texture.back());
    }
    reader += OfOtherThreads();
    state.counters["memcpy ms"] = peer / kFrames * 1000;
    for (const auto &[name, time] :
         {std::pair("program", program), {"library", reader}, {"texture", copy}, {"all", program + reader + copy}})
        state.counters[name] = time / peer;
    state.counters["lost"] = double(*numbers.rbegin() - *numbers.begin() + 1 - numbers.size());
}
BENCHMARK(Frame)->Unit(benchmark::kMillisecond)->Iterations(kFrames);
