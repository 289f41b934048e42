#pragma once

#include "engine/kvmedia/MediaEvents.h"

struct _object;

// The script module `media`. Main thread, under the interpreter's lock.
namespace kivo::media {

void CreateMediaModule();
// Calls the scripts back for all that has been posted.
void ProcessMediaEvents();
// No script is called after it; the players that scripts still hold stay usable.
void DropMediaCallbacks();

// Between the module's own files.
void AddPlayerTypes(_object *module);
void DeliverPlayerEvent(MediaEventKind kind, const VideoPlayerEvent &event);
void DropPlayerCallbacks();

} // namespace kivo::media
