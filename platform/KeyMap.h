#pragma once

#include <cstdint>

struct SDL_Keysym;

namespace platform::detail {

// 0 for a key that has no virtual key.
int VirtualKeyOf(const SDL_Keysym &key);
// The keybits that tell a key from its twin: the right one of two, the grey one and not the number pad's.
intptr_t TwinBits(const SDL_Keysym &key);
// What a key types without being printable: 8 for backspace, 1 to 26 for Control with a letter. 0 is nothing.
int ControlCharacterOf(int virtualKey, uint32_t sdlModifiers);

} // namespace platform::detail
