#include "engine/kvmedia/KVMediaPlugin.h"
#include "engine/kvmedia/VideoPlayerWindowed.h"
#include "platform/ScreenCopy.h"
#include "tests/engine/video/VideoFolder.h"
#include "tests/support/VirtualDisplay.h"

#include <future>

// Tests the windowed player and the file picker on a real desktop, with simulated input.

namespace kivo::media {
namespace {

using namespace testing;
using namespace tests;

KVMediaPlugin &Plugin() { return *KVMediaPlugin::Instance(); }

class MediaDesktopTest : public VideoFolder {
protected:
    static void SetUpTestSuite() {
        s_display = std::make_unique<VirtualDisplay>();
        ASSERT_TRUE(s_display->IsReady());
        platform::RegisterWindowClass({"Game", HandleMessage});
    }
    static void TearDownTestSuite() { s_display.reset(); }
    static intptr_t HandleMessage(platform::WindowHandle window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
        s_keys += message == platform::message::KeyDown;
        Plugin().OnMessage({}, window, message, wParam, lParam);
        return platform::DefaultWindowProc(window, message, wParam, lParam);
    }

    void SetUp() override {
        s_keys = 0;
        using namespace platform::style;
        window = platform::CreateWindow("Game", "Game", Caption | Visible, {200, 150, 600, 450});
        ASSERT_TRUE(RunUntil([&] { return platform::GetActiveWindow() == window; }));
    }
    void TearDown() override { platform::DestroyWindow(window); }

    AssertionResult RunUntil(const std::function<bool()> &isSo) {
        return Eventually([&] {
            while (const auto message = platform::TakeMessage()) platform::DispatchMessage(*message);
            Plugin().OnIdle({}, window);
            for (MediaEvent &event : DrainMediaEvents())
                if (event.kind >= MEDIA_EVENT_VIDEOPLAYER_TOUCH_INSIDE) events.push_back(std::move(event));
            return isSo();
        });
    }
    void Act(const std::string &command) {
        auto user = std::async([&] { return std::system(("xdotool " + command).c_str()); });
        EXPECT_TRUE(RunUntil([&] { return user.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
        EXPECT_EQ(user.get(), 0) << command;
    }
    // Runs the command, and returns the only event that it causes.
    MediaEvent Cause(const std::string &command) {
        Act(command);
        EXPECT_TRUE(RunUntil([&] { return !events.empty(); })) << command;
        EXPECT_EQ(events.size(), 1u);
        return std::exchange(events, {}).at(0);
    }
    // Compares the colors at these positions in the main window. Each is a letter: Red, Green, Blue, or '-' for black.
    AssertionResult Shows(std::vector<platform::Point> positions, const std::string &expected) {
        std::string seen;
        return RunUntil([&] {
                   const platform::ScreenPicture picture = platform::CopyWindowOfProcess(platform::CurrentProcessId());
                   seen.clear();
                   for (const auto [x, y] : positions) {
                       const uint32_t pixel =
                           x < picture.size.width ? picture.pixels.at(size_t(y * picture.size.width + x)) : 0;
                       seen += pixel & 0x800000 ? 'R' : pixel & 0x8000 ? 'G' : pixel & 0x80 ? 'B' : '-';
                   }
                   return seen == expected;
               })
               << ": " << seen;
    }

    static inline std::unique_ptr<VirtualDisplay> s_display;
    static inline int s_keys = 0;
    platform::WindowHandle window = 0;
    std::vector<MediaEvent> events;
};

TEST_F(MediaDesktopTest, WindowedPlayerCoversTheWindow) {
    auto game = platform::OverlayWindow::Create(window); // black, where a game would draw
    game->Place({0, 0, 400, 300});
    game->SetVisible(true);
    const auto player = Plugin().CreateWindowedPlayer();
    // 200 x 100: red above blue, and a green stripe on the left.
    ASSERT_TRUE(
        player->Open(MakeClip("a.mkv", "-f lavfi -i color=red:180x50,pad=180:100:0:0:blue,pad=200:100:20:0:lime "
                                       "-frames 1 -c:v ffv1")));
    player->Start();
    player->SetVisible(true);
    const std::vector<platform::Point> positions{{20, 140},  {200, 10},  {200, 70}, {110, 140},
                                                 {200, 149}, {200, 150}, {399, 299}};
    EXPECT_TRUE(Shows(positions, "G-RRRB-"));
    const std::pair<ScaleMode, const char *> modes[] = {
        {SM_NO_SCALE, "---GRB-"}, {SM_NO_BORDER, "RRRRRBB"}, {SM_EXACT_FIT, "GRRRRBB"}};
    for (const auto &[mode, colors] : modes) {
        player->SetScaleMode(mode);
        EXPECT_TRUE(Shows(positions, colors));
    }
    platform::MoveWindow(window, {100, 100});
    platform::ResizeWindow(window, {600, 400});
    EXPECT_TRUE(Shows({{50, 10}, {599, 199}, {599, 399}}, "GRB"));

    player->SetVideoPlayerSize(-10, 100, 200, 100); // half of the stripe lies outside
    const std::vector<platform::Point> edges{{9, 100}, {10, 100}, {189, 199}, {190, 199}, {10, 99}};
    EXPECT_TRUE(Shows(edges, "GRB--"));
    player->SetVisible(false);
    EXPECT_TRUE(Shows(edges, "-----"));
    player->SetVisible(true);
    EXPECT_TRUE(Shows(edges, "GRB--"));

    game.reset();
    const auto click = [](int x, int y) {
        return "search --name '^Game$' mousemove --window %1 " + std::to_string(x) + " " + std::to_string(y) +
               " click 1";
    };
    EXPECT_EQ(Cause(click(300, 150)).kind, MEDIA_EVENT_VIDEOPLAYER_TOUCH_OUTSIDE);
    EXPECT_EQ(Cause(click(100, 150)).kind, MEDIA_EVENT_VIDEOPLAYER_TOUCH_INSIDE);
    Act("key w");
    EXPECT_TRUE(RunUntil([] { return s_keys == 1; })) << "the game keeps the keyboard";

    platform::DestroyWindow(window);
    player->RequestFullScreen();
    player->Render();
    EXPECT_FALSE(Plugin().CreateWindowedPlayer());
}

TEST_F(MediaDesktopTest, FilePickerReturnsAnExistingFile) {
    for (const char *name : {"a.txt", "b.MP4", "clips/c.avi"}) folder.Write(name, "");
    setenv("HOME", folder.Path().c_str(), 1); // where it begins
    const auto open = [&] {
        EXPECT_TRUE(Plugin().StartPickVideo());
        EXPECT_FALSE(Plugin().StartPickVideo());
        Act("search --sync --onlyvisible --name '^Open$' windowactivate --sync");
    };
    const auto pathOf = [](const MediaEvent &event) { return std::get<std::string>(event.payload); };

    open();
    EXPECT_EQ(Cause("key n o Return Escape").kind, MEDIA_EVENT_PICK_VIDEO_CANCELLED);
    open(); // the lines are "../", "clips/" and "b.MP4"
    EXPECT_EQ(pathOf(Cause("search --name '^Open$' mousemove --window %1 100 110 click --repeat 2 --delay 20 1")),
              folder.Path() / "b.MP4");
    open();
    Act("key c l i p s Return type xc.av");
    EXPECT_EQ(pathOf(Cause("key i Home Delete Return")), folder.Path() / "clips/c.avi");
    EXPECT_EQ(s_keys, 0);
    open();
    Plugin().CloseAll();
}

} // namespace
} // namespace kivo::media
