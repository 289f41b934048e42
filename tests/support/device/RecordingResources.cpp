/*
 * Turns writes to a texture into short texts that a test can compare. The four update methods
 * share one formatter and differ in the word they start with and in whether a third coordinate
 * follows. Only the 2D update also keeps the bytes of the image.
 */
#include "tests/support/device/RecordingResources.h"

#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/VolumeData.h"

#include <cstdio>

namespace kivo::tests {
namespace {

template <class Data>
std::string Describe(const char *kind, uint32_t level, uint32_t x, uint32_t y, int32_t index, const Data &data) {
    // The longest text that the four kinds can give has 81 characters. A much longer kind would be
    // a problem: snprintf returns the length it wanted to write, so the next offset could lie
    // behind the buffer.
    char text[128];
    const int end = std::snprintf(text, sizeof(text), "%s level %u at %u,%u", kind, level, x, y);
    // A negative index means that there is none. For "cube level 1 at 0,0,5: 2x2", the first part
    // is 19 characters long, ",5" adds 2, and the size starts at 21.
    const int size = index < 0 ? 0 : std::snprintf(text + end, sizeof(text) - size_t(end), ",%d", index);
    std::snprintf(text + end + size, sizeof(text) - size_t(end + size), ": %ux%u", data.GetWidth(), data.GetHeight());
    return text;
}

} // namespace

bool RecordingTexture::InitFromDynamicTexture(const std::shared_ptr<dyntex::IDynamicTexture> &texture) {
    // Reads no pixels: a format other than 0 is all it takes to succeed.
    return bool(texture->GetDataProvider()->GetPixelFormat());
}

void RecordingTexture::Update2D(uint32_t level, uint32_t x, uint32_t y, const image::SurfaceData &data, bool) {
    writes.push_back(Describe("2D", level, x, y, -1, data));
    lastBytes.clear();
    // The bytes of a row that count, whereas the pitch of the data is the distance between rows.
    // For 3 pixels of 4 bytes with a pitch of 16, 12 bytes are kept and the second row starts at
    // 16.
    const uint32_t rowSize = data.GetPixelFormat().GetPitch(data.GetWidth(), 0);
    for (uint32_t row = 0; row < data.GetHeight(); ++row) {
        const uint8_t *begin = data.GetData() + size_t(row) * data.GetPitch();
        lastBytes.insert(lastBytes.end(), begin, begin + rowSize);
    }
}
void RecordingTexture::Update3D(uint32_t level, uint32_t x, uint32_t y, uint32_t z, const image::VolumeData &data,
                                bool) {
    // The bytes are not kept here, nor for cubes and arrays, so lastBytes still holds the image of
    // the last 2D update.
    writes.push_back(Describe("3D", level, x, y, int32_t(z), data));
}
void RecordingTexture::UpdateCube(uint32_t level, uint32_t x, uint32_t y, uint32_t face, const image::SurfaceData &data,
                                  bool) {
    writes.push_back(Describe("cube", level, x, y, int32_t(face), data));
}
void RecordingTexture::UpdateArray(uint32_t level, uint32_t x, uint32_t y, uint32_t index,
                                   const image::SurfaceData &data, bool) {
    writes.push_back(Describe("array", level, x, y, int32_t(index), data));
}

} // namespace kivo::tests
