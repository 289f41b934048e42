#include "platform/dialog/TextView.h"

#include <gtest/gtest.h>

#include <random>

namespace platform::dialog {
namespace {

// Returns the text with the selection in brackets and the caret as a bar, for example "a[bc]|".
std::string Describe(const TextEditor &editor) {
    std::string text = editor.GetText();
    const TextRange selection = editor.GetSelection();
    if (selection.IsEmpty()) return text.insert(editor.GetCaret(), "|");
    return text.insert(selection.end, "]").insert(selection.begin, "[");
}

TEST(TextEditor, HandlesKeys) {
    struct Step {
        Step(Key key, bool shift = false) : key(key), shift(shift) {}
        Step(const char *typed) : typed(typed) {}
        Key key{};
        bool shift = false;
        const char *typed = nullptr;
    };
    using enum Key;
    const struct {
        const char *text;
        std::vector<Step> steps;
        const char *result;
    } cases[] = {
        {"名字", {Left, "a"}, "名a|字"},
        {"a名", {Backspace, Backspace, Backspace}, "|"},
        {"名字", {Home, Delete}, "|字"},
        {"one two", {{WordLeft, true}}, "one [two]"},
        {"one two", {{Left, true}, {Left, true}, "en"}, "one ten|"},
        {"one two", {SelectAll, Delete, Undo}, "one two|"},
        {"a", {"b", "c", Undo, Undo, Undo, Redo}, "ab|"},
        {"a\xff\xe5z", {Left, Backspace}, "a\xff|z"},
        {"123456", {"7", "名字"}, "1234567名|"},
        {"12345678", {{Left, true}, "xy"}, "1234567x|"},
        {"ab", {Up, PageDown, Copy}, "ab|"},
    };
    for (const auto &test : cases) {
        TextEditor editor;
        editor.limit = 8;
        editor.SetText(test.text);
        for (const Step &step : test.steps) step.typed ? editor.Type(step.typed) : editor.Press(step.key, step.shift);
        EXPECT_EQ(Describe(editor), test.result);
    }
}

TEST(TextEditor, UndoRestoresOnlyPreviousTexts) {
    std::mt19937 random(7);
    TextEditor editor;
    std::set<std::string> seen{""};
    for (int step = 0; step < 300; ++step) {
        if (random() % 2) {
            editor.Press(random() % 4 ? Key::Undo : Key::Redo);
            ASSERT_TRUE(seen.contains(editor.GetText())) << step;
            continue;
        }
        // The texts are long enough to exceed the memory limit of the undo history.
        editor.MoveCaret(random() % 20000, false);
        editor.MoveCaret(random() % 20000, true);
        random() % 2 ? editor.Press(Key::Delete) : editor.MoveCaret(editor.GetCaret(), false);
        seen.insert(editor.GetText());
        editor.Type(std::string(random() % 15000, char('a' + step % 26)));
        seen.insert(editor.GetText());
    }
}

TEST(EditField, MouseSelectsTextAndTheCaretStaysVisible) {
    EditField field({10, 10, 210, 40});
    field.SetText("one 名字 three");
    const auto behind = [](const char *text) { return Point{10 + theme::kPadding + Canvas::MeasureText(text), 20}; };
    field.OnPress(behind("o"), 1);
    field.OnDrag(behind("one 名"));
    EXPECT_EQ(Describe(field.editor), "o[ne 名]字 three");
    field.OnPress(behind("one 名字 th"), 2);
    EXPECT_EQ(Describe(field.editor), "one 名字 [three]");
    field.OnText(std::string(100, 'w') + "\nsecond line");
    EXPECT_TRUE(field.GetText().ends_with("www"));
    EXPECT_EQ(field.GetCaret()->left, 210 - theme::kPadding);

    field.isMultiLine = true;
    field.area.bottom = 200;
    field.SetText("a\n" + std::string(20, 'w'));
    EXPECT_EQ(field.GetCaret()->top, 10 + theme::kPadding + 2 * Font{}.GetLineHeight()) << "the second line breaks";
}

TEST(Canvas, DrawsApostrophesWithoutAGap) { EXPECT_LT(Canvas::MeasureText("’"), Canvas::MeasureText("m")); }

TEST(TextView, FollowsItsEndUnlessSomethingIsSelected) {
    TextView view({0, 0, 300, 16 + 10 * Font{}.GetLineHeight()}); // ten lines
    for (int i = 0; i < 29; ++i) view.Append("line" + std::to_string(i) + " x\r\n");
    EXPECT_EQ(view.GetFirstLine(), 20);
    view.OnWheel(2);
    EXPECT_EQ(view.GetFirstLine(), 14);
    view.OnPress({10, 8}, 2);
    view.Append("more\r\n");
    EXPECT_EQ(view.GetFirstLine(), 14);
    EXPECT_EQ(view.GetSelection().Of(view.GetText()), "line14");
    view.OnPress({10, 8}, 1);
    view.Append("more\r\n");
    EXPECT_EQ(view.GetFirstLine(), 22);
    view.OnPress({295, 180}, 1); // the thumb
    view.OnDrag({295, -50});
    EXPECT_EQ(view.GetFirstLine(), 0);
}

} // namespace
} // namespace platform::dialog
