/*
 * Checks how the plug-in host orders, delays and informs its plug-ins, and then runs the whole
 * main loop once. The plug-ins write each call into a shared list of strings, and the tests
 * compare that list with the expected sequence. Most tests use a host of their own, but the last
 * one registers with the global instance, which RunApplication works with.
 */
#include "client/PluginHost.h"

#include <gmock/gmock.h>

#include <functional>
#include <thread>

namespace kivo::win32 {
namespace {

using testing::ElementsAre;

// Records its calls.
class Plugin : public IPlugin {
public:
    // Keeps only a reference to the list, so the list must outlive the plug-in's last call.
    Plugin(std::string name, std::vector<std::string> &calls) : name_(std::move(name)), calls_(calls) {}

    void OnExit(const AppParams &, platform::WindowHandle) override { Record("exit"); }
    void OnIdle(const AppParams &, platform::WindowHandle) override { Record("idle"); }
    bool OnMessage(const AppParams &, platform::WindowHandle, uint32_t message, uintptr_t, intptr_t) override {
        Record(std::to_string(message));
        // Claims just the one message number that a test has put into `handled`.
        return message == handled;
    }
    void OnPostedMessage(const AppParams &, platform::WindowHandle, const char *name, int id,
                         std::shared_ptr<void>) override {
        // Recorded before the callback runs, so anything the callback causes comes later in the
        // list.
        Record(name + std::to_string(id));
        if (onPosted) onPosted();
    }
    const char *GetName() const override { return name_.c_str(); }

    uint32_t handled = 0;
    std::function<void()> onPosted;

private:
    void Record(const std::string &what) { calls_.push_back(name_ + " " + what); }

    std::string name_;
    std::vector<std::string> &calls_;
};

struct PluginHostTest : testing::Test {
    // Returns the new plug-in even if the host refuses it, so a test can compare it with what
    // FindPlugin gives.
    std::shared_ptr<Plugin> Add(const char *name, bool delayed = false) {
        auto plugin = std::make_shared<Plugin>(name, calls);
        host.RegisterPlugin(name, plugin, delayed);
        return plugin;
    }
    // Clears the list first, so the result holds the calls of this one update. The window handle 1
    // is only a number that is passed through.
    std::vector<std::string> Idle() {
        calls.clear();
        host.OnIdle(params, 1);
        return calls;
    }
    AppParams params;
    PluginHost host;
    std::vector<std::string> calls;
};

TEST_F(PluginHostTest, UpdatesPluginsInTheByteOrderOfTheirNames) {
    Add("app");
    auto kivo = Add("Kivo");
    // A name can be taken once: the second registration fails and the first plug-in stays.
    EXPECT_FALSE(host.RegisterPlugin("Kivo", std::make_shared<Plugin>("Kivo", calls), false));
    EXPECT_EQ(host.FindPlugin("Kivo"), kivo);
    EXPECT_EQ(host.FindPlugin("kivo"), nullptr);
    // In byte order, 'K' (75) comes before 'a' (97), although "app" was registered first.
    EXPECT_THAT(Idle(), ElementsAre("Kivo idle", "app idle"));
}

TEST_F(PluginHostTest, DelayedPluginsStartWithTheNextUpdate) {
    auto first = Add("media", true);
    // A second delayed plug-in with the same name is dropped, both while the first is still
    // waiting and, further below, after it has started.
    Add("media", true);
    EXPECT_EQ(host.FindPlugin("media"), nullptr);
    EXPECT_THAT(Idle(), ElementsAre("media idle"));
    Add("media", true);
    EXPECT_THAT(Idle(), ElementsAre("media idle"));
    EXPECT_EQ(host.FindPlugin("media"), first);
}

TEST_F(PluginHostTest, MessagesFromHandlersWaitForTheNextUpdate) {
    auto plugin = Add("Kivo");
    plugin->onPosted = [&] {
        plugin->onPosted = nullptr;
        host.PostPluginMessage("again", 2, nullptr);
    };
    // Posts from another thread. The join makes sure that the message is in the queue before the
    // update.
    std::thread([&] { host.PostPluginMessage("hello", 1, nullptr); }).join();
    EXPECT_THAT(Idle(), ElementsAre("Kivo hello1", "Kivo idle"));
    // The message posted during delivery was not part of the previous update. Within an update,
    // messages come before the idle call.
    EXPECT_THAT(Idle(), ElementsAre("Kivo again2", "Kivo idle"));
}

TEST_F(PluginHostTest, HandledMessagesStillReachAllPlugins) {
    Add("Kivo")->handled = 7;
    Add("app");
    // One plug-in that handles the message is enough for true, but "app" still receives it
    // afterwards.
    EXPECT_TRUE(host.BroadcastMessage(params, 1, 7, 0, 0));
    EXPECT_FALSE(host.BroadcastMessage(params, 1, 8, 0, 0));
    EXPECT_THAT(calls, ElementsAre("Kivo 7", "app 7", "Kivo 8", "app 8"));
}

// Runs the real main loop with a real window. The plug-in ends it.
TEST(RunApplicationTest, CreatesTheWindowAndEndsWithIt) {
    struct Closer final : Plugin {
        using Plugin::Plugin;
        void OnPreCreate(const AppParams &, platform::WindowClass &windowClass, uint32_t &,
                         platform::Rect &client) override {
            windowClass.name = "taken back";
            // The client area is given by its edges: 340 - 20 = 320 wide and 270 - 30 = 240 high.
            client = {20, 30, 340, 270};
        }
        // Replaces the recording version, so idle calls do not show up in `calls`. Size and title
        // are read here because the window no longer exists when RunApplication returns.
        void OnIdle(const AppParams &, platform::WindowHandle window) override {
            size = platform::GetClientSize(window);
            title = platform::GetWindowTitle(window);
            // Posted rather than handled at once, so the window closes through the normal message
            // loop after this call has returned.
            platform::PostMessage(window, platform::message::Close);
        }
        platform::Size size;
        std::string title;
    };
    std::vector<std::string> calls;
    auto closer = std::make_shared<Closer>("closer", calls);
    PluginHost::Instance().RegisterPlugin("closer", closer, false);
    EXPECT_EQ(RunApplication({.title = "A window"}), 0);
    EXPECT_EQ(closer->size, (platform::Size{320, 240}));
    EXPECT_EQ(closer->title, "A window");
    ASSERT_FALSE(calls.empty());
    // Plug-ins receive this message before any other recorded call, and OnExit is the last thing
    // they see.
    EXPECT_EQ(calls.front(), "closer " + std::to_string(platform::message::BeforeCreate));
    EXPECT_EQ(calls.back(), "closer exit");
}

} // namespace
} // namespace kivo::win32
