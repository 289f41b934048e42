#include "platform/dialog/TextEditor.h"

#include "platform/Utf8.h"

#include <algorithm>
#include <bit>
#include <cctype>

namespace {

// Each character is stored as its one to four UTF-8 bytes, with the first one in the lowest byte.
using Characters = std::u32string;

using platform::dialog::Key;
constexpr int kShift = 0x100, kNoKey = 0x200;

} // namespace

#define STB_TEXTEDIT_CHARTYPE char32_t
#define STB_TEXTEDIT_UNDOCHARCOUNT 32768
#define STB_TEXTEDIT_STRING Characters
#define STB_TEXTEDIT_STRINGLEN(text) int((text)->size())
#define STB_TEXTEDIT_GETCHAR(text, at) (*(text))[size_t(at)]
#define STB_TEXTEDIT_DELETECHARS(text, at, count) (text)->erase(size_t(at), size_t(count))
#define STB_TEXTEDIT_INSERTCHARS(text, at, added, count) ((text)->insert(size_t(at), added, size_t(count)), true)
#define STB_TEXTEDIT_IS_SPACE(character) ((character) <= ' ' || (character) == '/')
#define STB_TEXTEDIT_NEWLINE U'\n'
// Text is entered through Type, and the widgets do the layout. To the library, it is one row without width.
#define STB_TEXTEDIT_KEYTOTEXT(key) -1
#define STB_TEXTEDIT_LAYOUTROW(row, text, at) (*(row) = {.num_chars = int((text)->size()) - (at)})
#define STB_TEXTEDIT_GETWIDTH(text, row, at) 0.0f
#define STB_TEXTEDIT_K_SHIFT kShift
#define STB_TEXTEDIT_K_LEFT int(Key::Left)
#define STB_TEXTEDIT_K_RIGHT int(Key::Right)
#define STB_TEXTEDIT_K_WORDLEFT int(Key::WordLeft)
#define STB_TEXTEDIT_K_WORDRIGHT int(Key::WordRight)
#define STB_TEXTEDIT_K_TEXTSTART int(Key::Home)
#define STB_TEXTEDIT_K_TEXTEND int(Key::End)
#define STB_TEXTEDIT_K_BACKSPACE int(Key::Backspace)
#define STB_TEXTEDIT_K_DELETE int(Key::Delete)
#define STB_TEXTEDIT_K_UNDO int(Key::Undo)
#define STB_TEXTEDIT_K_REDO int(Key::Redo)
#define STB_TEXTEDIT_K_UP (kNoKey + 0)
#define STB_TEXTEDIT_K_DOWN (kNoKey + 1)
#define STB_TEXTEDIT_K_PGUP (kNoKey + 2)
#define STB_TEXTEDIT_K_PGDOWN (kNoKey + 3)
#define STB_TEXTEDIT_K_LINESTART (kNoKey + 4)
#define STB_TEXTEDIT_K_LINEEND (kNoKey + 5)
#define STB_TEXTEDIT_IMPLEMENTATION
#include <stb/stb_textedit.h>

namespace platform::dialog {

namespace {

Characters Split(std::string_view text, size_t maxCount) {
    Characters characters;
    while (!text.empty() && characters.size() < maxCount) {
        const std::string_view before = text;
        TakeUtf8Character(text);
        char32_t packed = 0;
        for (size_t i = before.size() - text.size(); i--;) packed = packed << 8 | uint8_t(before[i]);
        if (packed) characters += packed;
    }
    return characters;
}

size_t CountBytes(char32_t packed) { return size_t(std::bit_width(uint32_t(packed)) + 7) / 8; }

// Clears the redo history if undoing needs its space. The library's own way to make room writes beyond the end of its
// records.
void EnsureUndoSpace(StbUndoState &undo) {
    if (undo.undo_point &&
        undo.undo_char_point + undo.undo_rec[undo.undo_point - 1].delete_length > undo.redo_char_point)
        stb_textedit_flush_redo(&undo);
}

} // namespace

TextRange FindWord(std::string_view text, size_t at) {
    const auto isLetter = [&](size_t i) { return text[i] & 0x80 || text[i] == '_' || std::isalnum(text[i]); };
    TextRange word{at, at};
    while (word.begin > 0 && isLetter(word.begin - 1)) --word.begin;
    while (word.end < text.size() && isLetter(word.end)) ++word.end;
    return word;
}

struct TextEditor::State : STB_TexteditState {
    Characters characters;
};

TextEditor::TextEditor() : state_(std::make_unique<State>()) { SetText({}); }
TextEditor::~TextEditor() = default;

size_t TextEditor::ByteOf(int character) const {
    size_t bytes = 0;
    for (const char32_t packed : std::u32string_view(state_->characters).substr(0, size_t(character)))
        bytes += CountBytes(packed);
    return bytes;
}

void TextEditor::UpdateText() {
    stb_textedit_clamp(&state_->characters, state_.get());
    text_.clear();
    for (char32_t packed : state_->characters)
        for (; packed; packed >>= 8) text_ += char(packed & 0xFF);
}

size_t TextEditor::GetCaret() const { return ByteOf(state_->cursor); }

TextRange TextEditor::GetSelection() const {
    const auto [first, end] = std::minmax(state_->select_start, state_->select_end);
    return first == end ? TextRange{} : TextRange{ByteOf(first), ByteOf(end)};
}

void TextEditor::SetText(std::string_view text) {
    stb_textedit_initialize_state(state_.get(), true);
    state_->characters = Split(text, limit);
    state_->cursor = int(state_->characters.size());
    UpdateText();
}

void TextEditor::Type(std::string_view text) {
    const size_t kept = state_->characters.size() - size_t(std::abs(state_->select_end - state_->select_start));
    const Characters typed = Split(text, limit - std::min(kept, limit));
    if (typed.empty()) return;
    stb_textedit_paste(&state_->characters, state_.get(), typed.data(), int(typed.size()));
    UpdateText();
}

void TextEditor::Press(Key key, bool shift) {
    if (key == Key::SelectAll) {
        Press(Key::Home);
        return Press(Key::End, true);
    }
    if (key == Key::Undo) EnsureUndoSpace(state_->undostate);
    if (key == Key::Undo || key == Key::Redo) {
        state_->select_start = state_->select_end = 0;
        shift = false;
    }
    stb_textedit_key(&state_->characters, state_.get(), int(key) | (shift ? kShift : 0));
    UpdateText();
}

void TextEditor::MoveCaret(size_t byte, bool extendsSelection) {
    stb_textedit_prep_selection_at_cursor(state_.get());
    size_t character = 0;
    for (size_t passed = 0; passed < byte && character < state_->characters.size(); ++character)
        passed += CountBytes(state_->characters[character]);
    state_->cursor = state_->select_end = int(character);
    if (!extendsSelection) state_->select_start = state_->cursor;
}

} // namespace platform::dialog
