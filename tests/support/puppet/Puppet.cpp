// A player program for tests. It first sends its process id and its video information as an event, and then repeats
// each command as an event. These commands also do something:
//
//     Frames "count width height"   sends 60 frames per second, each filled with its number. If they are wider than 100
//                                   pixels, the first pixel is the processor time that sending the last one has taken
//     Error, Huge, Deaf, Die, Stop

#include "lanternplay/app/PlayerApp.h"

#include <csignal>
#include <thread>
#include <unistd.h>

using namespace kivo::lanternplay;
using namespace std::chrono;

class Puppet final : public PlayerApp {
    void OnStart() override { SendEvent(std::to_string(getpid()) + ' ' + GetVideoInfo()); }
    void OnExit() override {}
    void OnCommand(const std::string &command, const std::string &data) override {
        if (command == "Deaf") pause();
        Post(this, [=, this] {
            SendEvent(command + ' ' + data);
            if (command == "Frames") SendFrames(data);
            if (command == "Error") SendError();
            if (command == "Huge") SendEvent(std::string(IPCService::kMaxMessageSize, 'x'));
            if (command == "Die") raise(SIGKILL);
            if (command == "Stop") Quit();
        });
    }
    void SendFrames(const std::string &data) {
        int count = 0, width = 0, height = 0;
        std::sscanf(data.c_str(), "%d %d %d", &count, &width, &height);
        std::vector<uint32_t> pixels(size_t(width * height));
        const auto start = steady_clock::now();
        std::clock_t cost = 0;
        for (int i = 0; i < count; ++i) {
            std::ranges::fill(pixels, ++number_);
            std::this_thread::sleep_until(start + i * 16667us);
            if (width > 100) pixels[0] = uint32_t(cost);
            cost = -std::clock();
            SendFrame(width, height, pixels.data());
            cost += std::clock();
        }
    }

    uint32_t number_ = 0;
};

int main(int argc, char **argv) { return Puppet().Run(argc, argv); }
