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

// Create a screenshot request for KivoDevice::RequestCapture. The loader thread writes the picture to a file or into
// `pixels`. Unless `task` is null, it receives a task that reports the progress. The caller may release it at any time.
std::shared_ptr<device::ICaptureCallback> CreateSaveCapture(std::string path, const ScreenRegion &region,
                                                            image::ImageFileType format, common::AsyncPriority priority,
                                                            common::AsyncData **task);
std::shared_ptr<device::ICaptureCallback> CreateSaveCapture(std::shared_ptr<ScreenPixels> pixels,
                                                            common::AsyncPriority priority, common::AsyncData **task);

// True if the next frame will be captured.
bool IsScreenshotWaiting();

// Lets the pictures that wait for the loader thread fail. Then waits until none is being written.
void DropWaitingCaptures();

} // namespace kivo::render
