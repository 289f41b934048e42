#include "CursorFiles.h"
#include "EventLog.h"
#include "HostedWindow.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/toolkit/IDialogs.h"
#include "engine/toolkit/ResourceOpener.h"
#include "platform/Input.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <thread>

namespace kivo::toolkit {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
namespace message = platform::message;
namespace key = platform::key;
namespace held = platform::heldbits;
using platform::PackWords;

class Win32WindowTest : public testing::Test {
protected:
    void Open(int flags = WindowFlag::Visible | WindowFlag::Resizable,
              HostedWindow::Procedure procedure = HostedWindow::Procedure::Hosts) {
        host_.Open({.width = 640, .height = 480, .x = 20, .y = 30, .flags = flags, .sensitivity = 0.25f}, procedure);
        DispatchAll();
        log_ = EventLog::ListenTo(window_);
    }
    static void DispatchAll() {
        while (auto next = platform::TakeMessage()) platform::DispatchMessage(*next);
    }
    void Post(uint32_t id, uintptr_t wParam = 0, intptr_t lParam = 0) {
        platform::PostMessage(handle_, id, wParam, lParam);
    }
    Lines TakeEvents() {
        DispatchAll();
        return log_->Take();
    }

    HostedWindow host_;
    Win32Window &window_ = host_.window;
    platform::WindowHandle &handle_ = host_.handle;
    std::shared_ptr<EventLog> log_;
};

TEST_F(Win32WindowTest, TurnsKeyMessagesIntoKeyEvents) {
    Open();
    Post(message::KeyDown, 'W');
    Post(message::KeyDown, 'W', platform::keybits::WasDown);
    Post(message::KeyUp, 'W', platform::keybits::WasDown);
    EXPECT_THAT(TakeEvents(), ElementsAre("key down 87 0 0", "key down 87 0 1", "key up 87 0"));

    // Each event must contain the modifier keys that were held at that time, even if all messages waited in the queue.
    Post(message::KeyDown, key::Shift, platform::keybits::RightShift);
    Post(message::KeyDown, key::Control, platform::keybits::Extended);
    Post(message::SysKeyDown, key::Alt);
    Post(message::KeyDown, key::LeftSystem);
    Post(message::KeyUp, key::LeftSystem);
    Post(message::SysKeyUp, key::Alt);
    Post(message::KeyUp, key::Control, platform::keybits::Extended);
    Post(message::KeyUp, key::Shift, platform::keybits::RightShift);
    EXPECT_THAT(TakeEvents(),
                ElementsAre("key down 16 2 0", "key down 17 130 0", "key down 18 386 0", "key down 91 1410 0",
                            "key up 91 386", "key up 18 130", "key up 17 2", "key up 16 0"));
}

TEST_F(Win32WindowTest, TurnsTypedTextIntoCharacters) {
    Open();
    Post(message::Char, 8);
    for (char16_t unit : {u'A', u'中', u'€'}) Post(message::UniChar, unit);
    EXPECT_THAT(TakeEvents(), ElementsAre("char 8", "char 65", "char 20013", "char 8364"));
}

TEST_F(Win32WindowTest, TurnsMouseMessagesIntoMouseEvents) {
    Open();
    Post(message::MouseMove, 0, PackWords(3, 4));
    Post(message::LeftButtonDown, held::Left, PackWords(3, 4));
    Post(message::MouseMove, held::Left, PackWords(-5, 6));
    Post(message::LeftButtonUp, 0, PackWords(-5, 6));
    DispatchAll();
    EXPECT_THAT(log_->Take(), ElementsAre("move 0 3 4", "system 1072", "down 1 0 3 4", "drag 1 0 -5 6", "up 1 0 -5 6"));

    Post(message::RightButtonDown, held::Right, PackWords(1, 1));
    Post(message::MiddleButtonDown, held::Right | held::Middle, PackWords(1, 1));
    Post(message::MouseMove, held::Right | held::Middle, PackWords(2, 2));
    Post(message::RightButtonUp, held::Middle, PackWords(2, 2));
    Post(message::MouseMove, held::Middle, PackWords(3, 3));
    Post(message::MiddleButtonUp, 0, PackWords(3, 3));
    Post(message::MouseWheel, static_cast<uintptr_t>(PackWords(0, -120)), PackWords(20 + 7, 30 + 8));
    EXPECT_THAT(TakeEvents(), ElementsAre("down 2 0 1 1", "down 4 0 1 1", "drag 2 0 2 2", "up 2 0 2 2", "drag 4 0 3 3",
                                          "up 4 0 3 3", "wheel 0 7 8 -120"));
}

TEST_F(Win32WindowTest, ReportsClicksOnlyWithItsOwnProcedure) {
    Open();
    auto clickTwice = [&] {
        for (int i = 0; i < 2; ++i) {
            Post(message::LeftButtonDown, held::Left, PackWords(9, 9));
            Post(message::LeftButtonUp, 0, PackWords(9, 9));
        }
    };
    clickTwice();
    EXPECT_THAT(TakeEvents(), ElementsAre("down 1 0 9 9", "up 1 0 9 9", "down 1 0 9 9", "up 1 0 9 9"));
}

TEST_F(Win32WindowTest, ReportsMovesSizesAndMinimizing) {
    Open();
    Post(message::Move, 0, PackWords(-30, 40));
    Post(message::Size, 0, PackWords(1000, 700));
    EXPECT_THAT(TakeEvents(), ElementsAre("window moved -30 40", "window sized 1000 700"));
    EXPECT_EQ(window_.GetParams().x, -30);
    EXPECT_EQ(window_.GetParams().height, 700);

    Post(message::Size, 1);
    Post(message::Size, 0, PackWords(1000, 700));
    Post(message::Size, 2, PackWords(1920, 1000));
    EXPECT_THAT(TakeEvents(), ElementsAre("window minimized", "window restored", "window sized 1920 1000"));
    Post(message::Size, 1);
    Post(message::Size, 0, PackWords(800, 600));
    EXPECT_THAT(TakeEvents(), ElementsAre("window minimized", "window restored", "window sized 800 600"));

    for (uint32_t id : {message::EnterSizeMove, message::ExitSizeMove, message::MouseLeave}) Post(id);
    Post(message::MouseMove);
    EXPECT_THAT(TakeEvents(), ElementsAre("system 561", "system 562", "system 675", "move 0 0 0", "system 1072"));
}

TEST_F(Win32WindowTest, DeliversPayloadsFromOtherThreadsOnce) {
    Open();
    std::thread([&] { window_.PostWindowMessage(16, std::make_shared<int>(42)); }).join();
    auto posted = platform::TakeMessage();
    ASSERT_TRUE(posted);
    platform::DispatchMessage(*posted);
    platform::DispatchMessage(*posted);
    EXPECT_THAT(log_->Take(), ElementsAre("message 16 42", "message 16 -1"));
}

TEST_F(Win32WindowTest, KeepsATitleThatWasSetBeforeTheWindowExists) {
    Open();
    EXPECT_EQ(platform::GetWindowTitle(handle_), "Game");

    Win32Window early;
    early.Init({});
    EXPECT_TRUE(early.SetTitle("From the settings"));
    early.Attach(handle_);
    EXPECT_EQ(platform::GetWindowTitle(handle_), "From the settings");
}

TEST_F(Win32WindowTest, ArrowKeysSimulateTheAccelerometer) {
    Open(WindowFlag::Visible | WindowFlag::SimulatedAccelerometer);
    const float *tilt = window_.GetAcceleration();
    auto step = [&](int frames) {
        while (frames--) window_.DispatchQueuedEvents();
    };
    Post(message::KeyDown, key::Right);
    Post(message::KeyDown, 'A');
    Post(message::KeyUp, 'A');
    EXPECT_THAT(TakeEvents(), ElementsAre("key up 65 0"));
    step(3);
    EXPECT_THAT(tilt[0], FloatNear(0.75f, 1e-5f));
    step(3);
    EXPECT_EQ(tilt[0], 1);

    Post(message::KeyUp, key::Right);
    Post(message::KeyDown, key::Down);
    EXPECT_THAT(TakeEvents(), ElementsAre());
    step(1);
    EXPECT_THAT(tilt[0], FloatNear(0.75f, 1e-5f));
    EXPECT_THAT(tilt[1], FloatNear(-0.25f, 1e-5f));
    Post(message::KeyUp, key::Down);
    DispatchAll();
    step(4);
    EXPECT_EQ(tilt[0], 0);
    EXPECT_EQ(tilt[1], 0);
    EXPECT_EQ(tilt[2], 0);
}

TEST_F(Win32WindowTest, LimitsItsSize) {
    Open();
    auto limits = [&] {
        platform::SizeLimits asked;
        platform::SendMessage(handle_, message::GetSizeLimits, 0, reinterpret_cast<intptr_t>(&asked));
        return std::array{asked.minWidth, asked.maxWidth, asked.minHeight, asked.maxHeight};
    };
    window_.SetMinMaxSize(-1, 800, -1, 600);
    EXPECT_THAT(limits(), ElementsAre(0, 0, 0, 0)) << "a largest size needs a smallest one";
    window_.SetMinMaxSize(320, 800, 240, -1);
    EXPECT_THAT(limits(), ElementsAre(320, 800, 240, 0));
    EXPECT_TRUE(window_.SetSize(2000, 100));
    EXPECT_EQ(platform::GetClientSize(handle_), (platform::Size{800, 240}));
}

// --- cursor

// Also simulates an archive, which finds its file under any root.
class Folders : public ResourceOpener {
public:
    explicit Folders(std::vector<std::string> roots) : roots_(std::move(roots)) { current = this; }
    const char *GetResourceRoot(int32_t index) const override {
        return size_t(index) < roots_.size() ? roots_[size_t(index)].c_str() : nullptr;
    }
    std::optional<Content> ReadResource(std::string_view path) override {
        if (path != "packed.cur") return std::nullopt;
        const auto packed = std::make_shared<const std::string>(TwoColorCursor());
        return Content{{packed, packed->data()}, packed->size()};
    }

private:
    std::vector<std::string> roots_;
};

TEST_F(Win32WindowTest, ShowsTheCursorOfTheGame) {
    Open();
    tests::TempFolder root;
    root.Write("Cursor/Hand.cur", TwoColorCursor());
    root.Write("Cursor/broken.cur", "no cursor");
    Folders folders({"/nowhere", root.Path().string()});
    auto takesOver = [&] { return window_.WndProc(message::SetCursor, 0, platform::hitClient); };

    EXPECT_FALSE(takesOver()) << "the class's arrow";
    {
        tests::CapturedLog log;
        for (const char *name : {"", "cursor/none.cur", "cursor/none.cur", "cursor/broken.cur"})
            window_.SetSysCursor(name);
        EXPECT_EQ(log.Lines().size(), 2u);
        EXPECT_TRUE(log.Has("[ERROR] Cursor file cursor/none.cur is not found!"));
        EXPECT_TRUE(log.Has("[ERROR] Cursor file cursor/broken.cur holds no cursor!"));
    }
    EXPECT_EQ(platform::TakeMessage(), std::nullopt);
    EXPECT_FALSE(takesOver());
    for (const char *name : {"cursor\\hand.cur", "packed.cur"}) {
        window_.SetSysCursor(name);
        EXPECT_EQ(platform::TakeMessage(), (platform::Message{handle_, message::SetCursor, 0, platform::hitClient}));
        EXPECT_TRUE(takesOver()) << name;
        EXPECT_FALSE(window_.WndProc(message::SetCursor, 0, 2)) << "over the frame";
        Win32Window().Shutdown(); // the shutdown of any window resets the cursor of all windows
        EXPECT_FALSE(takesOver());
    }
    window_.ShowSysMouse(false);
    EXPECT_TRUE(takesOver()) << "hidden";
    window_.ShowSysMouse(true);
}

// --- dialogs

class FakeInputDlg : public IInputDlg {
public:
    bool HasParent() const override { return parent != 0; }
    bool Init(int window) override { return (parent = window) != 0; }
    void SetButtonsHidden(bool hidden) override { calls.push_back(hidden ? "no buttons" : "buttons"); }
    void SetRect(int x, int, int, int) override { calls.push_back("rect " + std::to_string(x)); }
    void SetTextColor(uint32_t) override { calls.push_back("color"); }
    void SetBackgroundColor(uint32_t) override { calls.push_back("background"); }
    void SetText(const std::string &text) override { calls.push_back("text " + text); }
    void SetFontSize(float) override { calls.push_back("font"); }
    void Show(bool) override { calls.push_back("show"); }

    int parent = 0;
    Lines calls;
};

TEST_F(Win32WindowTest, ReturnsTextFromTheInputDialogOnce) {
    struct Callback : InputFinishCallback {
        void OnInputFinish(const std::string &text, bool confirmed) override {
            answers.push_back(text + (confirmed ? "+" : "-"));
        }
        Lines answers;
    };
    auto callback = std::make_shared<Callback>();
    Open();
    EXPECT_FALSE(window_.ShowInputView({.callback = callback})) << "there is no such dialog";

    FakeInputDlg dialog;
    Dialogs::Instance().input = &dialog;
    EXPECT_TRUE(window_.ShowInputView({.text = "name", .callback = callback, .x = 5, .width = 100, .height = 20}));
    Dialogs::Instance().input = nullptr;
    EXPECT_EQ(dialog.parent, handle_);
    EXPECT_THAT(dialog.calls, ElementsAre("no buttons", "rect 5", "color", "text name", "font", "show"));

    for (int i = 0; i < 2; ++i)
        Post(WindowMessage::InputFinished, 1, reinterpret_cast<intptr_t>(new std::string("typed")));
    DispatchAll();
    EXPECT_THAT(callback->answers, ElementsAre("typed+"));
}

class FakePickImageDlg : public IPickImageDlg {
public:
    bool HasParent() const override { return parent != 0; }
    bool SetParentWindow(int window) override { return (parent = window) != 0; }
    void SetOptions(const PickImageOptions *options) override { quality = options ? options->quality : -1; }
    void SetSizes(int, int, int bigWidth, int) override { width = bigWidth; }
    void Start() override { ++started; }
    int GetStatus() const override { return 4; }
    std::string GetSmallPath() const override { return "small"; }
    std::string GetBigPath() const override { return ""; }

    int parent = 0, quality = 0, width = 0, started = 0;
};

TEST_F(Win32WindowTest, PicksOneImageAtATime) {
    struct Callback : PickImageCallback {
        void OnPickImage(int status, const std::string &smallPath, const std::string &bigPath) override {
            answer = std::to_string(status) + smallPath + bigPath;
        }
        std::string answer;
    };
    auto callback = std::make_shared<Callback>();
    Open();
    FakePickImageDlg picker;
    Dialogs::Instance().pickImage = &picker;
    EXPECT_TRUE(window_.PickImage(32, 32, 512, 512, callback));
    EXPECT_FALSE(window_.PickImageEx({}, callback));
    EXPECT_EQ(picker.width, 512);
    EXPECT_EQ(picker.quality, -1);
    Post(WindowMessage::ImagePicked);
    DispatchAll();
    EXPECT_EQ(callback->answer, "4small");
    EXPECT_TRUE(window_.PickImageEx({.quality = 90}, callback));
    EXPECT_EQ(picker.quality, 90);
    EXPECT_EQ(picker.started, 2);
    Dialogs::Instance().pickImage = nullptr;
}

TEST_F(Win32WindowTest, ReturnsDefaultAnswersWithoutADisplay) {
    Open();
    using enum platform::MessageBoxButtons;
    std::vector<int> answers;
    for (auto buttons : {Ok, OkCancel, AbortRetryIgnore, YesNoCancel, YesNo, RetryCancel})
        answers.push_back(window_.ShowMessageBox({.text = "没有", .caption = "Kivo", .buttons = buttons}));
    EXPECT_THAT(answers, ElementsAre(0, 1, 5, 1, 0, 1));
}

// Must be the last test, because all windows of the process report clicks afterwards.
TEST_F(Win32WindowTest, ReportsClicksWithItsOwnProcedureAndQuits) {
    Open(WindowFlag::Visible, HostedWindow::Procedure::Toolkits);
    auto press = [&](int x) { Post(message::LeftButtonDown, held::Left, PackWords(x, 9)); };
    auto release = [&](int x) { Post(message::LeftButtonUp, 0, PackWords(x, 9)); };
    Lines quick, slow;
    const auto isQuick = [&] {
        const double begin = sys::GetTimeMs();
        press(9), release(9), press(9), release(9);
        quick = TakeEvents();
        press(9), release(10);
        press(11);
        DispatchAll();
        return sys::GetTimeMs() - begin < 200;
    };
    while (!isQuick()) sys::Sleep(400), release(12), TakeEvents(); // on a busy machine, the clicks may be too slow
    sys::Sleep(210);
    release(11);
    slow = TakeEvents();
    EXPECT_THAT(quick, ElementsAre("down 1 0 9 9", "up 1 0 9 9", "click 1 0 9 9 1", "down 1 0 9 9", "click 1 0 9 9 2",
                                   "up 1 0 9 9", "click 1 0 9 9 1"));
    EXPECT_THAT(slow, ElementsAre("down 1 0 9 9", "click 1 0 9 9 2", "up 1 0 10 9", "down 1 0 11 9", "up 1 0 11 9"))
        << "neither at two points nor held long";

    platform::DestroyWindow(handle_);
    EXPECT_EQ(platform::TakeMessage(), (platform::Message{.id = message::Quit}));
}

} // namespace
} // namespace kivo::toolkit
