#pragma once

#include "platform/dialog/Widgets.h"

#include <memory>

namespace platform::dialog {

// A range of bytes in a text.
struct TextRange {
    size_t begin = 0, end = 0;
    bool IsEmpty() const { return begin == end; }
    std::string_view Of(std::string_view text) const { return text.substr(begin, end - begin); }
    bool operator==(const TextRange &) const = default;
};

// The word that contains the byte `at`, or ends before it.
TextRange FindWord(std::string_view text, size_t at);

// A UTF-8 text with its caret, its selection and its undo history. Needs no window. A byte that is not valid UTF-8
// counts as a character and is kept, so that file names of any kind do not change.
class TextEditor {
public:
    TextEditor();
    ~TextEditor();

    const std::string &GetText() const { return text_; }
    size_t GetCaret() const;
    TextRange GetSelection() const;

    // Moves the caret to the end, and clears the undo history.
    void SetText(std::string_view text);
    // Replaces the selection. The text is cut off at the limit.
    void Type(std::string_view text);
    // Moves the caret, deletes, selects all, undoes or redoes; other keys do nothing.
    void Press(Key key, bool shift = false);
    void MoveCaret(size_t byte, bool extendsSelection);

    size_t limit = 30000; // characters

private:
    struct State;
    size_t ByteOf(int character) const;
    void UpdateText();

    std::unique_ptr<State> state_;
    std::string text_; // the characters of state_ as UTF-8
};

} // namespace platform::dialog
