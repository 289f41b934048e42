#pragma once

#include "engine/kvimage/ImageFileType.h"

#include <memory>
#include <string>

namespace kivo::common {
class AsyncData;
enum class AsyncPriority : int32_t;
} // namespace kivo::common
namespace kivo::device {
class ICaptureCallback;
}

namespace kivo::render {

// For KivoDevice::RequestCapture: the picture goes into a file, which the loader's thread writes. With `task` comes one
// that tells how far it is; the caller releases it when he likes.
std::shared_ptr<device::ICaptureCallback> CreateSaveCapture(std::string path, image::ImageFileType format,
                                                            common::AsyncPriority priority, common::AsyncData **task);

// The pictures that wait for the loader's thread are not written. Returns when the one that is being written is done.
void DropWaitingCaptures();

} // namespace kivo::render
