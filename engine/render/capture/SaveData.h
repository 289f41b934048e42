#pragma once

#include "engine/kvimage/ImageFileType.h"
#include "engine/render/capture/ScreenPixels.h"

#include <string>

namespace kivo::common {
class AsyncData;
enum class AsyncPriority : int32_t;
} // namespace kivo::common
namespace kivo::device {
class ICaptureCallback;
}

namespace kivo::render {

// Screenshots, for KivoDevice::RequestCapture: the picture goes to the loader's thread, which writes it into a file or
// into the pixels. With `task` comes one that tells how far it is; the caller releases it when he likes.
std::shared_ptr<device::ICaptureCallback> CreateSaveCapture(std::string path, const ScreenRegion &region,
                                                            image::ImageFileType format, common::AsyncPriority priority,
                                                            common::AsyncData **task);
std::shared_ptr<device::ICaptureCallback> CreateSaveCapture(std::shared_ptr<ScreenPixels> pixels,
                                                            common::AsyncPriority priority, common::AsyncData **task);

// Whether the next frame is to be one.
bool IsScreenshotWaiting();

// The pictures that wait for the loader's thread fail. Returns when none is being written.
void DropWaitingCaptures();

} // namespace kivo::render
