#pragma once

#include "platform/dialog/Widgets.h"

#include <memory>

namespace platform::dialog {

// Bytes of a text.
struct TextRange {
    size_t begin = 0, end = 0;
    bool IsEmpty() const { return begin == end; }
    std::string_view Of(std::string_view text) const { return text.substr(begin, end - begin); }
    bool operator==(const TextRange &) const = default;
};

// The word that holds the byte `at` or ends before it.
TextRange FindWord(std::string_view text, size_t at);

// A UTF-8 text with its caret, its selection and what can be undone; it needs no window. A byte that is no UTF-8 counts
// as a character and stays as it is, so that the name of any file comes back unchanged.
class TextEditor {
public:
    TextEditor();
    ~TextEditor();

    const std::string &GetText() const { return text_; }
    size_t GetCaret() const;
    TextRange GetSelection() const;

    // With the caret at its end, and nothing to undo.
    void SetText(std::string_view text);
    // In place of the selection, as far as the limit allows.
    void Type(std::string_view text);
    // Moves the caret, deletes, selects all, undoes or redoes; other keys do nothing.
    void Press(Key key, bool shift = false);
    void MoveCaret(size_t byte, bool extendsSelection);

    size_t limit = 30000; // characters

private:
    struct State;
    size_t ByteOf(int character) const;
    void Spell();

    std::unique_ptr<State> state_;
    std::string text_; // the state's characters, spelt out
};

} // namespace platform::dialog
