#pragma once

namespace kivo::common {
class AsyncData;
}
namespace kivo::device {
class KivoDevice;
}

// Pictures of the window in textures: stretched to the texture's size, and with the top row first as in one from a
// file. Main thread.
namespace kivo::render {

class ITexture;

// A task that holds the texture, for the caller to start and to release. Starting it puts it into the queue. It fails,
// with an error in the log, for a texture that is no normal one or can't be written.
common::AsyncData *CreateCapture2TexData(ITexture &texture);

bool IsCaptureToTextureWaiting();
// Serves the oldest in the queue. Once a frame, when all has been drawn and before it is shown.
void ServeCaptureToTexture(device::KivoDevice &device);
// Those that still wait fail.
void DropCapturesToTexture();

} // namespace kivo::render
