#pragma once

namespace kivo::common {
class AsyncData;
}
namespace kivo::device {
class KivoDevice;
}

// Captures the window into textures. The picture is stretched to the texture's size, with the top row first, as in a
// texture from a file. Main thread only.
namespace kivo::render {

class ITexture;

// Creates a task that keeps a reference to the texture. The caller starts and releases it. Starting it adds it to the
// queue. It fails and logs an error if the texture is not a TextureKind::Normal or cannot be written.
common::AsyncData *CreateCapture2TexData(ITexture &texture);

bool IsCaptureToTextureWaiting();
// Serves the oldest request. Call once per frame, after everything is drawn and before the frame is shown.
void ServeCaptureToTexture(device::KivoDevice &device);
// Lets all waiting requests fail.
void DropCapturesToTexture();

} // namespace kivo::render
