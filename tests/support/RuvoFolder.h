#pragma once

#include "platform/Message.h"
#include "platform/Settings.h"
#include "tests/support/TempFolder.h"

#include <chrono>
#include <thread>
#include <vector>

namespace kivo::tests {

// Temporary user folders, with an installed streaming client in `client/`: the bridge library, and a link to the fake
// client for each of its programs.
class RuvoFolder : public TempFolder {
public:
    RuvoFolder() {
        setenv("XDG_CONFIG_HOME", (Path() / "settings").c_str(), 1);
        setenv("APPDATA", (Path() / "data").c_str(), 1);
        platform::WriteSetting("Ostrel/Ruvo", "BodyKey", "000102030405060708090a0b0c0d0E0F");
        std::filesystem::create_directory("client");
        std::filesystem::copy_file(KIVO_BRIDGE_LIBRARY, "client/libruvoipc.so");
        for (const char *name : {"Ruvo", "RuvoMini", "Onset", "PatchRun", "RuvoUpdater"})
            std::filesystem::create_symlink(KIVO_FAKE_RUVO, Client(name));
    }

    std::string Client(const std::string &name = "") const { return Path() / "client" / name; }
    // Waits until the fake client has recorded `count` lines, and returns them all.
    std::vector<std::string> Calls(size_t count) const {
        std::vector<std::string> lines;
        Until([&] {
            std::istringstream text(Read("client/calls.txt"));
            lines.clear();
            for (std::string line; std::getline(text, line) && !text.eof();) lines.push_back(line);
            return lines.size() >= count;
        });
        return lines;
    }

    // Waits until the condition holds, and dispatches messages in the meantime. Returns false after a minute.
    template <class Condition>
    static bool Until(Condition condition) {
        using namespace std::chrono;
        for (const auto end = steady_clock::now() + minutes(1); steady_clock::now() < end;
             std::this_thread::sleep_for(milliseconds(2))) {
            while (const auto message = platform::TakeMessage()) platform::DispatchMessage(*message);
            if (condition()) return true;
        }
        return false;
    }
};

} // namespace kivo::tests
