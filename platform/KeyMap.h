#pragma once

#include <cstdint>

struct SDL_Keysym;

namespace platform::detail {

// 0 if the key has no virtual key.
int VirtualKeyOf(const SDL_Keysym &key);
// Returns the keybits that distinguish a key from its twin: right from left, and the separate keys from those on the
// number pad.
intptr_t GetKeyVariantBits(const SDL_Keysym &key);
// Returns the control character that a key types: 8 for Backspace, 1 to 26 for Control with a letter. 0 if there is
// none.
int ControlCharacterOf(int virtualKey, uint32_t sdlModifiers);

} // namespace platform::detail
