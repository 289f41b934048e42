#include "platform/Window.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>

using namespace platform;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::Field;

// Replaces SDL's function in this program: the first screen is to the right of another one.
extern "C" [[gnu::visibility("default")]] int SDL_GetDisplayBounds(int, int *area) {
    std::ranges::copy(std::array{1280, 100, 1920, 1080}, area);
    return 0;
}

namespace {

std::vector<Message> s_messages;
uint32_t s_refused = 0; // the message that the window refuses while it is created

intptr_t OnMessage(WindowHandle window, uint32_t id, uintptr_t wParam, intptr_t lParam) {
    s_messages.push_back({window, id, wParam, lParam});
    if (id == s_refused) return id == message::Create ? -1 : 0;
    if (id == message::GetSizeLimits) *reinterpret_cast<SizeLimits *>(lParam) = {.minWidth = 200, .minHeight = 100};
    return DefaultWindowProc(window, id, wParam, lParam);
}

class WindowTest : public testing::Test {
protected:
    WindowTest() {
        s_messages.clear();
        s_refused = 0;
        RegisterWindowClass({.name = "Test", .procedure = OnMessage, .cursor = ArrowCursor()});
    }
    ~WindowTest() override {
        if (IsWindow(window_)) DestroyWindow(window_);
        EXPECT_TRUE(UnregisterWindowClass("Test"));
        while (TakeMessage()) {
        }
    }

    void Open(uint32_t windowStyle = style::OverlappedWindow) {
        window_ = CreateWindow("Test", "A title", windowStyle, {100, 50, 740, 530});
    }
    void DispatchAll() {
        while (auto next = TakeMessage()) DispatchMessage(*next);
    }
    static std::vector<uint32_t> ReceivedIds() {
        std::vector<uint32_t> ids;
        for (const Message &received : s_messages) ids.push_back(received.id);
        return ids;
    }

    WindowHandle window_ = 0;
};

TEST_F(WindowTest, ReceivesMessagesDuringItsCreation) {
    Open();
    ASSERT_NE(window_, 0);
    EXPECT_THAT(ReceivedIds(), ElementsAre(message::BeforeCreate, message::Create, message::GetSizeLimits));
    EXPECT_EQ(GetWindowTitle(window_), "A title");
    EXPECT_EQ(GetClientRect(window_), (Rect{100, 50, 740, 530}));
    EXPECT_FALSE(UnregisterWindowClass("Test"));

    s_messages.clear();
    ShowWindow(window_, ShowCommand::Show);
    EXPECT_THAT(s_messages, ElementsAre(Message{window_, message::Size, 0, PackWords(640, 480)},
                                        Message{window_, message::Move, 0, PackWords(100, 50)}));
}

TEST_F(WindowTest, CentersOnTheFirstScreen) { EXPECT_EQ(CenterOnScreen({800, 600}), (Point{1840, 340})); }

TEST_F(WindowTest, IsNotCreatedIfItsProcedureRefuses) {
    for (uint32_t refused : {message::BeforeCreate, message::Create}) {
        s_refused = refused;
        Open();
        EXPECT_EQ(window_, 0) << refused;
    }
    EXPECT_EQ(CreateWindow("Unknown", "", 0, {}), 0);
}

TEST_F(WindowTest, ReportsMovesAndSizesOnce) {
    Open(style::OverlappedWindow | style::Visible);
    DispatchAll();
    s_messages.clear();
    EXPECT_TRUE(MoveWindow(window_, {-30, 60}));
    EXPECT_TRUE(ResizeWindow(window_, {300, 200}));
    EXPECT_FALSE(ResizeWindow(window_, {300, 0}));
    DispatchAll();
    EXPECT_THAT(s_messages, ElementsAre(Message{window_, message::Move, 0, PackWords(-30, 60)},
                                        Message{window_, message::Size, 0, PackWords(300, 200)}));
    EXPECT_TRUE(ResizeWindow(window_, {10, 10}));
    EXPECT_EQ(GetClientSize(window_), (Size{200, 100})) << "its own lower limit";
}

TEST_F(WindowTest, ClosesByDefaultAndInvalidatesItsHandle) {
    Open();
    SendMessage(window_, message::SysCommand, 0xF060);
    EXPECT_THAT(ReceivedIds(), Contains(message::Destroy));
    EXPECT_FALSE(IsWindow(window_));
    EXPECT_EQ(SendMessage(window_, message::BeforeCreate), 0);
    WindowHandle former = window_;
    Open();
    EXPECT_GT(window_, former);
}

} // namespace
