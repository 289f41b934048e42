#pragma once

#include "platform/sound/File.h"

// File functions for the sound layer. They read the game's resources, from folders and archives. A sound bank is opened
// only once, even if several streams play from it. Thread-safe.
namespace kivo::audio {

platform::sound::Result FModOpen(const char *name, bool isStreamed, uint32_t *size, void **handle);
platform::sound::Result FModClose(void *handle);
platform::sound::Result FModRead(void *handle, void *buffer, uint32_t count, uint32_t *read);
platform::sound::Result FModSeek(void *handle, uint32_t position);

inline constexpr platform::sound::FileCallbacks kFileCallbacks = {FModOpen, FModClose, FModRead, FModSeek};

} // namespace kivo::audio
