#pragma once

#include "platform/sound/File.h"

// The sound layer reads through the game's resources, from folders and archives alike. A bank is opened once, however
// many streams play from it. Any thread.
namespace kivo::audio {

platform::sound::Result FModOpen(const char *name, bool isStreamed, uint32_t *size, void **handle);
platform::sound::Result FModClose(void *handle);
platform::sound::Result FModRead(void *handle, void *buffer, uint32_t count, uint32_t *read);
platform::sound::Result FModSeek(void *handle, uint32_t position);

inline constexpr platform::sound::FileCallbacks kFileCallbacks = {FModOpen, FModClose, FModRead, FModSeek};

} // namespace kivo::audio
