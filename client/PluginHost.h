#pragma once

#include "engine/framework/WorkQueue.h"
#include "engine/toolkit/IPlugin.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace kivo::win32 {

// Orders the program's plug-ins and hands them what happens, in the byte order of their names. The message loop
// holds the host's lock for each pass.
class PluginHost {
public:
    static PluginHost &Instance();

    // False when the name is taken; the first plug-in stays then. Delayed: joins at the next idle step, and the call
    // returns at once from any thread.
    bool RegisterPlugin(const char *name, std::shared_ptr<IPlugin> plugin, bool delayed);
    std::shared_ptr<IPlugin> FindPlugin(const char *name);
    // Any thread. Delivered to every plug-in in the next idle step.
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

    void AdmitDelayed();

    std::recursive_mutex lock_; // a plug-in may look for another one inside its turn
    PluginMap plugins_;
    std::mutex delayedLock_;
    PluginMap delayed_;
    framework::WorkQueue<PluginMessage> messages_;
};

// Makes the main window and runs the message loop until the quit message. Returns the program's exit code: 0, or -1
// when there can be no window.
int RunApplication(const AppParams &params);

} // namespace kivo::win32
