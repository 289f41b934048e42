/*
 * Runs the debug window without a user: lines are written, queued messages are dispatched by hand,
 * and the text of the view is compared. Written lines wait until the test's thread dispatches,
 * whichever thread wrote them. The font size goes to a settings file in a temporary folder, and
 * the command history is tested on its own.
 */
#include "engine/log/LogWindow.h"

#include "engine/log/Log.h"
#include "tests/support/Eventually.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace kivo::common {
namespace {

using namespace testing;

class LogWindowTest : public Test {
protected:
    // Must happen before a window exists, so that its settings land in the temporary folder and
    // not in those of the user.
    LogWindowTest() { setenv("XDG_CONFIG_HOME", folder.Path().c_str(), 1); }
    // Returns how many messages were waiting, which lets a test prove that many lines share one
    // message.
    static int DispatchAll() {
        int count = 0;
        for (; auto message = platform::TakeMessage(); ++count) platform::DispatchMessage(*message);
        return count;
    }

    tests::TempFolder folder;
    Log log;
};

TEST_F(LogWindowTest, ShowsLinesWrittenWhileItIsOpen) {
    LogWindow window(log);
    window.Write(0, "", "too early");
    window.Open();
    window.Write(0, "[A] ", "one");
    window.Close();
    window.Write(0, "", "hidden");
    // Opening again keeps the old text and does not repeat the heading. Lines written while closed
    // are lost.
    window.Open();
    std::thread([&] { window.Write(0, "", "two"); }).join();
    DispatchAll();
    EXPECT_EQ(window.GetView().GetText(),
              "======================= Kivo Run-time Debug Window =======================\r\n\r\n"
              "[NOTE] Use ctrl + wheel to change font size.\r\n\r\n[A] one\r\ntwo\r\n");
}

TEST_F(LogWindowTest, PaintsOnceAfterManyLinesAndLimitsItsText) {
    LogWindow window(log);
    log.AddOutput(&window);
    DispatchAll();
    const int paints = window.GetPaintCount();
    for (int i = 0; i < 50000; ++i) log.WriteRaw(0, 0, "line " + std::to_string(i));
    EXPECT_EQ(DispatchAll(), 1);
    EXPECT_TRUE(tests::Eventually([&] { return DispatchAll(), window.GetPaintCount() > paints; }));
    // A reference, so the checks further down see the text as it is then.
    const std::string &text = window.GetView().GetText();
    EXPECT_EQ(text.size(), 32768u);
    EXPECT_THAT(text, EndsWith("line 49998\r\nline 49999\r\n"));
    std::this_thread::sleep_for(std::chrono::milliseconds(40)); // time for a paint that must not come
    DispatchAll();
    EXPECT_EQ(window.GetPaintCount(), paints + 1);

    // With its line break this adds 32768 characters, which brings the text exactly to 65536.
    window.Write(0, "", std::string(32766, 'x'));
    DispatchAll();
    EXPECT_EQ(text.size(), 65536u);
    // Three more characters exceed 65536, so the text is cut to its last 32768: 32763 + 2 + 3.
    window.Write(0, "", "y");
    DispatchAll();
    EXPECT_EQ(text, std::string(32763, 'x') + "\r\ny\r\n");
}

TEST_F(LogWindowTest, SavesItsFontSize) {
    const std::string file = "Kivo/Run-time Debug/Font Size";
    // The case without a file must come first, since each window leaves a file behind.
    const std::pair<const char *, const char *> cases[] = {{nullptr, "12"}, {"29", "29"}, {"-4", "12"}, {"big", "12"}};
    for (const auto &[stored, kept] : cases) {
        if (stored) folder.Write(file, stored);
        LogWindow{log};
        EXPECT_EQ(folder.Read(file), kept);
    }
    // A notch changes the size by 2, and the limits 12 and 30 apply to the size before the step:
    // 29 becomes 31, but 30 stays.
    const int zooms[][3] = {{12, 1, 14}, {30, 1, 30}, {29, 1, 31}, {13, -1, 11}, {12, -1, 12}, {20, 0, 20}};
    for (const auto [size, notches, result] : zooms) EXPECT_EQ(LogWindow::ZoomFont(size, notches), result) << size;
}

TEST(CommandHistory, ContainsTheLast49Commands) {
    CommandHistory history;
    EXPECT_FALSE(history.Step(-1));
    for (int i = 1; i <= 50; ++i) history.Add(std::to_string(i));
    EXPECT_FALSE(history.Step(1));
    // After Add the position is on the newest command, 50, so the first step back gives 49.
    // Command 1 has dropped out.
    for (int i = 49; i >= 2; --i) EXPECT_THAT(history.Step(-1), Pointee(std::to_string(i)));
    EXPECT_FALSE(history.Step(-1));
    EXPECT_THAT(history.Step(1), Pointee(Eq("3")));
}

} // namespace
} // namespace kivo::common
