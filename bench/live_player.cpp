// 1080p frames at 60 a second, from SendFrame in a player program to the end of a texture's copy, beside one memcpy.

#include "engine/kvruvolive/RuvoLivePlayer.h"
#include "lanternplay/host/LanternPlayImpl.h"

#include <benchmark/benchmark.h>

using namespace kivo;
using namespace std::chrono;

constexpr int kFrames = 300, kPixels = 1920 * 1080;

// The puppet fills each frame with its number, and writes the time into its first bytes. "ratio" is of the medians; the
// peer copies once after each frame, and so finds the caches as the frame's own copies do.
static void Frame(benchmark::State &state) {
    OSTREL_RUVO::LanternPlay *library = nullptr;
    ruvolive::RuvoLivePlayer player(
        [&](auto *callback) { return library = lanternplay::CreatePlayer(callback, PUPPET_FOLDER); });
    player.PlayLive("1");
    library->SendCommand("Frames", "100000 1920 1080");
    while (!player.GetDataProvider(dyntex::DeviceType::PixelBuffer)) std::this_thread::yield();
    auto &provider = static_cast<dyntex::IDataProviderPBO &>(*player.GetDataProvider(dyntex::DeviceType::PixelBuffer));

    std::vector<uint32_t> texture(kPixels), from(kPixels, 1), to(kPixels);
    std::vector<double> ways, copies;
    std::set<uint32_t> numbers;
    uint64_t serial = provider.GetFrameSerial();
    for (auto _ : state) {
        while (provider.GetFrameSerial() == serial) {
        }
        serial = provider.GetFrameSerial();
        provider.HasData();
        provider.CopyTo(texture.data(), kPixels * 4);
        const auto arrived = steady_clock::now();
        std::memcpy(to.data(), from.data(), kPixels * 4);
        benchmark::ClobberMemory();
        copies.push_back(duration<double>(steady_clock::now() - arrived).count());
        int64_t sent;
        std::memcpy(&sent, texture.data(), sizeof sent);
        ways.push_back(duration<double>(arrived.time_since_epoch() - nanoseconds(sent)).count());
        state.SetIterationTime(ways.back());
        numbers.insert(texture.back());
    }
    for (auto *times : {&ways, &copies}) std::ranges::sort(*times);
    state.counters["memcpy ms"] = copies[kFrames / 2] * 1000;
    state.counters["ratio"] = ways[kFrames / 2] / copies[kFrames / 2];
    state.counters["lost"] = double(*numbers.rbegin() - *numbers.begin() + 1 - numbers.size());
}
BENCHMARK(Frame)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(kFrames);
