#pragma once

#include "engine/framework/WorkQueue.h"
#include "engine/toolkit/IPlugin.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace kivo::win32 {

// Keeps the program's plug-ins and passes all events to them, in the byte order of their names. The message loop holds
// the host's lock during each pass.
class PluginHost {
public:
    static PluginHost &Instance();

    // Returns false, and keeps the first plug-in, if the name is taken. With `delayed`, the plug-in is added in the
    // next idle pass. Such a call works on any thread, never waits for the message loop, and always returns true.
    bool RegisterPlugin(const char *name, std::shared_ptr<IPlugin> plugin, bool delayed);
    std::shared_ptr<IPlugin> FindPlugin(const char *name);
    // Sends a message to all plug-ins in the next idle pass. Any thread.
    void PostPluginMessage(const char *name, int id, std::shared_ptr<void> payload);

    void Lock() { lock_.lock(); }
    void Unlock() { lock_.unlock(); }

    void OnIdle(const AppParams &params, platform::WindowHandle window);
    bool BroadcastMessage(const AppParams &params, platform::WindowHandle window, uint32_t message, uintptr_t wParam,
                          intptr_t lParam);
    void BroadcastPreCreate(const AppParams &params, platform::WindowClass &windowClass, uint32_t &style,
                            platform::Rect &client);
    void BroadcastExit(const AppParams &params, platform::WindowHandle window);

private:
    struct PluginMessage {
        std::string name;
        int id;
        std::shared_ptr<void> payload;
    };
    using PluginMap = std::map<std::string, std::shared_ptr<IPlugin>>;

    void RegisterDelayedPlugins();

    std::recursive_mutex lock_; // recursive, because plug-ins call FindPlugin while they handle events
    PluginMap plugins_;
    std::mutex delayedLock_;
    PluginMap delayed_;
    framework::WorkQueue<PluginMessage> messages_;
};

// Creates the main window and runs the message loop until the quit message. Returns the program's exit code: 0, or -1
// if the window cannot be created.
int RunApplication(const AppParams &params);

} // namespace kivo::win32
