#pragma once

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <spawn.h>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

// An invisible X server (Xvfb) with a screen of 1024 x 768 and a window manager, for one test program. xdotool and
// xclip work as usual. Create it before the first window.
class VirtualDisplay {
public:
    VirtualDisplay() {
        int ends[2];
        if (pipe(ends) != 0) return;
        std::string end = std::to_string(ends[1]);
        // The server ends a few seconds after its last client disconnects, which is this program, when it ends.
        // -ardelay: on a busy machine, seconds may pass between pressing and releasing a key. It must not repeat before
        // that.
        Start({"Xvfb", "-terminate", "3", "-displayfd", end.c_str(), "-screen", "0", "1024x768x24", "-nolisten", "tcp",
               "-ardelay", "5000"});
        close(ends[1]);
        char number[16] = "";
        FILE *output = fdopen(ends[0], "r"); // the server writes its display number when it is ready
        ready_ = std::fgets(number, sizeof number, output) != nullptr;
        std::fclose(output);
        std::string display = ":" + std::to_string(std::atoi(number));
        setenv("DISPLAY", display.c_str(), 1);
        setenv("LC_ALL", "C.UTF-8", 1); // allows keys outside of ASCII
        unsetenv("SDL_VIDEODRIVER");
        setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1); // a bus started now would keep the server running
        if (ready_) windowManager_ = Start({"jwm"});
        // The window manager may miss windows that open while it starts.
        for (int tries = 0; windowManager_ && tries < 500; ++tries) {
            if (std::system("xdotool get_num_desktops >/dev/null 2>&1") == 0) break;
            usleep(20'000);
        }
    }
    ~VirtualDisplay() {
        if (!windowManager_) return;
        kill(windowManager_, SIGTERM);
        waitpid(windowManager_, nullptr, 0);
    }
    VirtualDisplay(const VirtualDisplay &) = delete;
    VirtualDisplay &operator=(const VirtualDisplay &) = delete;

    bool IsReady() const { return ready_ && windowManager_; }

private:
    static pid_t Start(std::vector<const char *> arguments) {
        arguments.push_back(nullptr);
        pid_t child = 0;
        auto *list = const_cast<char *const *>(arguments.data());
        return posix_spawnp(&child, arguments[0], nullptr, nullptr, list, environ) == 0 ? child : 0;
    }

    pid_t windowManager_ = 0;
    bool ready_ = false;
};
