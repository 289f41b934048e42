#pragma once

#include "engine/kvmedia/MediaEvents.h"

struct _object;

// The script module `media`. Main thread, under the interpreter's lock.
namespace kivo::media {

void CreateMediaModule();
// Calls the scripts' callbacks for everything that has been posted.
void ProcessMediaEvents();
// After this, no callback is called. The players that scripts still hold can be used.
void DropMediaCallbacks();

// Only for the files of this module.
void AddPlayerTypes(_object *module);
void DeliverPlayerEvent(MediaEventKind kind, const VideoPlayerEvent &event);
void DropPlayerCallbacks();

} // namespace kivo::media
