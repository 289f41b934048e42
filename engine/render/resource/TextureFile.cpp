#include "engine/render/resource/TextureFile.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/game/ResourceFiles.h"
#include "engine/kvimage/ImageFI.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/render/resource/TextureMgr.h"

#include <cstring>

namespace kivo::render {
namespace {

using image::Pyramid;
using PyramidPtr = std::shared_ptr<Pyramid>;

bool HasTransparentPixels(const image::SurfaceData &pixels) {
    const auto decoded = pixels.Convert(image::PF_A8R8G8B8);
    if (!decoded) return false;
    for (uint32_t y = 0; y < decoded->GetHeight(); ++y) {
        const uint8_t *row = decoded->GetData() + size_t(y) * decoded->GetPitch();
        for (uint32_t x = 0; x < decoded->GetWidth(); ++x)
            if (!row[4 * x + 3]) return true;
    }
    return false;
}

// Changes the format if a DXT1 picture has transparent pixels. A device that does not know of an alpha channel draws
// them black.
void SetOneBitAlphaFormat(const std::string &path, Pyramid &levels) {
    if (levels.GetPixelFormat() != image::PF_DXT1) return;
    const auto top = levels.GetSurface(0);
    if (!top || !top->GetData() || !HasTransparentPixels(*top->GetData())) return;
    common::LogWarning("Texture %s use DXT1 texture with 1bit alpha", path.c_str());
    levels.SetPixelFormat(image::PF_DXT1_A1);
}

// Copies alpha to the color channels. A shader does not know the format of a separate alpha picture. It reads red,
// because compressed alpha pictures are gray.
PyramidPtr WithAlphaAsGrey(PyramidPtr levels) {
    if (levels->GetPixelFormat() != image::PF_A8) return levels;
    levels->SetPixelFormat(image::PF_L8);
    PyramidPtr both = levels->CreateConverted(image::PF_A8L8);
    for (uint32_t level = 0; both && level < both->GetLevelCount(); ++level) {
        const auto pixels = both->GetSurface(level)->GetData();
        for (uint32_t y = 0; y < pixels->GetHeight(); ++y) {
            uint8_t *row = pixels->GetData() + size_t(y) * pixels->GetPitch();
            for (uint32_t x = 0; x < pixels->GetWidth(); ++x) row[2 * x + 1] = row[2 * x];
        }
    }
    return both ? both : levels;
}

// Converts a picture for the device. Null if it cannot be converted to any format that the device supports.
PyramidPtr ConvertForDevice(PyramidPtr levels, const std::string &name, const std::string &path) {
    SetOneBitAlphaFormat(path, *levels);
    device::KivoDevice *device = device::KivoDevice::Current();
    if (device && !device->IsTextureFormatSupported(levels->GetPixelFormat())) {
        // Prefer the native format, because scripts read the pixels as 0xAARRGGBB.
        const image::PixelFormat native = image::ImageLoader::GetNativePixelFormat(true);
        const image::PixelFormat format =
            device->IsTextureFormatSupported(native) ? native : device->GetColorFormat(true);
        const std::string formatName = format.ToString();
        common::LogPrint(common::LogLevel::Info, "Device do not support texture %s format %s, try to convert it to %s",
                         path.c_str(), levels->GetPixelFormat().ToString().c_str(), formatName.c_str());
        levels = levels->CreateConverted(format);
        if (!levels) {
            common::LogWarning("Image %s cannot convert to %s", name.c_str(), formatName.c_str());
            return nullptr;
        }
    }
    if (levels->IsBottomUp()) levels->FlipVertical();
    return levels;
}

// True if the file has no smaller levels, but they can be generated. Compressed pictures stay as their file has them.
bool AreLevelsMissing(const Pyramid &levels) {
    const auto top = levels.GetLevel(0);
    const device::KivoDevice *device = device::KivoDevice::Current();
    const bool mayHaveLevels = !device || device->GetCaps().nonPowerOfTwoTextures || top->IsPowerOfTwo();
    return levels.GetLevelCount() == 1 && top->GetType() == image::ImageShape::Surface && mayHaveLevels &&
           !levels.GetPixelFormat().IsCompressed();
}

void AddSmallerLevels(TextureFile &file, bool allLevels) {
    if (!AreLevelsMissing(*file.levels)) return;
    file.smallerLevels = SmallerLevels::Missing;
    if (!allLevels) return;
    file.smallerLevels = file.levels->GenerateMipmaps() ? SmallerLevels::Generated : SmallerLevels::File;
    if (file.alphaLevels && AreLevelsMissing(*file.alphaLevels)) file.alphaLevels->GenerateMipmaps();
}

enum class Purpose { Drawing, Reading };

TextureFile Read(const std::string &name, const std::string &path, bool allLevels, Purpose purpose) {
    TextureFile result{.path = path};
    const game::FilePtr file = game::OpenOrReport("Texture file", result.path.c_str());
    if (!file) return result;
    const auto image = image::ImageLoader::Instance().Load(file->GetSharedData(), file->GetSize());
    const PyramidPtr levels = image ? image->GetPyramid() : nullptr;
    if (!levels || !levels->GetLevel(0)) {
        common::DumpTraceLog();
        common::LogWarning("Failed to load image %s", result.path.c_str());
        return result;
    }
    result.size = {int32_t(levels->GetLevel(0)->GetWidth()), int32_t(levels->GetLevel(0)->GetHeight())};
    if (purpose == Purpose::Drawing && image->GetFileType() == image::ImageFileType::DDS)
        levels->DropLevels(std::min(TextureMgr::Instance().GetSkipLevel(), levels->GetLevelCount() - 1));
    result.levels = ConvertForDevice(levels, name, result.path);
    if (const PyramidPtr alpha = image->GetPyramid(true); alpha && result.levels)
        result.alphaLevels = ConvertForDevice(WithAlphaAsGrey(alpha), name, result.path);
    if (!result.levels) return result;
    AddSmallerLevels(result, allLevels);
    const bool isDecoded = dynamic_cast<const image::ImageFI *>(image.get()); // else the pixels are the file's own
    if (purpose == Purpose::Drawing && isDecoded) image::FixAlphaEdges(*result.levels->GetSurface(0)->GetData(), false);
    return result;
}

} // namespace

TextureFile ReadTextureFile(const std::string &name, bool allLevels) {
    return Read(name, TextureMgr::Instance().ResolveTextureName(name), allLevels, Purpose::Drawing);
}

TextureFile ReadTextureFileAgain(const std::string &path, bool allLevels) {
    return Read(path, path, allLevels, Purpose::Reading);
}

} // namespace kivo::render
