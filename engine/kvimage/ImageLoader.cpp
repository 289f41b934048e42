#include "engine/kvimage/ImageLoader.h"

#include "engine/kvimage/ImageASTC.h"
#include "engine/kvimage/ImageCompBlks.h"
#include "engine/kvimage/ImageDDS.h"
#include "engine/kvimage/ImageFI.h"
#include "engine/kvimage/ImageKTX.h"
#include "engine/kvimage/ImagePKM.h"
#include "engine/kvimage/ImagePVR.h"
#include "engine/kvimage/JpegSegments.h"
#include "engine/kvimage/PixelFormats.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>
#include <string_view>

namespace kivo::image {

namespace {

using namespace std::string_view_literals;

bool IsTGA(std::string_view file) {
    if (file.size() < 18) return false;
    if (file.ends_with("TRUEVISION-XFILE.\0"sv)) return true;
    char type = file[2], depth = file[16];
    return "\1\2\3\x9\xA\xB"sv.find(type) != file.npos && "\x8\x10\x18\x20"sv.find(depth) != file.npos;
}

bool IsWEBP(std::string_view file) { return file.starts_with("RIFF") && file.substr(0, 12).ends_with("WEBP"); }

// Files are tested in this order, because some match several signatures.
struct Signature {
    ImageFileType type;
    size_t minSize;
    std::string_view start;
    bool (*test)(std::string_view file) = nullptr; // instead of `start`
};
constexpr Signature kSignatures[] = {
    {ImageFileType::PNG, 8, "\x89PNG\r\n\x1A\n"},
    {ImageFileType::TGA, 18, "", IsTGA},
    {ImageFileType::BMP, 2, "BM"},
    {ImageFileType::JPG, 4, "", IsCompleteJpeg},
    {ImageFileType::DDS, 4, "DDS "},
    {ImageFileType::KTX, 12, "\xABKTX 11\xBB\r\n\x1A\n"},
    {ImageFileType::PVR, 53, "PVR\3"},
    {ImageFileType::PKM, 3, "PKM"},
    {ImageFileType::GIF, 4, "GIF"},
    {ImageFileType::ASTC, 4, "\x13\xAB\xA1\x5C"},
    {ImageFileType::CompBlks, 8, "CompBlks"},
    {ImageFileType::WEBP, 12, "", IsWEBP},
};

constexpr const char *kTypeNames[] = {"UNKNOWN", "BMP", "JPG", "PNG", "TGA",  "GIF",     "WEBP",
                                      "DDS",     "KTX", "PKM", "PVR", "ASTC", "COMPBLKS"};

} // namespace

ImageLoader &ImageLoader::Instance() {
    static ImageLoader loader;
    return loader;
}

ImageFileType ImageLoader::DetectFileType(std::span<const uint8_t> file) {
    std::string_view text(reinterpret_cast<const char *>(file.data()), file.size());
    for (const Signature &signature : kSignatures)
        if (text.size() >= signature.minSize &&
            (signature.test ? signature.test(text) : text.starts_with(signature.start)))
            return signature.type;
    return ImageFileType::Unknown;
}

std::shared_ptr<Image> ImageLoader::Load(SharedBytes data, uint32_t size) const {
    ImageFileType type = DetectFileType({data.get(), size});
    switch (type) {
    case ImageFileType::Unknown:
        return nullptr;
    case ImageFileType::DDS:
        return ImageDDS::Load(std::move(data), size);
    case ImageFileType::KTX:
        return ImageKTX::Load(std::move(data), size);
    case ImageFileType::PKM:
        return ImagePKM::Load(std::move(data), size);
    case ImageFileType::PVR:
        return ImagePVR::Load(std::move(data), size);
    case ImageFileType::ASTC:
        return ImageASTC::Load(std::move(data), size);
    case ImageFileType::CompBlks:
        return ImageCompBlks::Load(std::move(data), size);
    default:
        return ImageFI::Load(type, {data.get(), size});
    }
}

std::shared_ptr<Image> ImageLoader::Load(std::shared_ptr<const char> file, uint32_t size) const {
    uint8_t *bytes = reinterpret_cast<uint8_t *>(const_cast<char *>(file.get()));
    std::shared_ptr<Image> image = Load(SharedBytes(file, bytes), size);
    bool sharesPixels = image && dynamic_cast<const ContainerImage *>(image.get());
    return sharesPixels && image->IsBottomUp() ? Load(file.get(), size) : image;
}

std::shared_ptr<Image> ImageLoader::Load(const void *data, uint32_t size) const {
    SharedBytes copy(new uint8_t[size]);
    std::copy_n(static_cast<const uint8_t *>(data), size, copy.get());
    return Load(std::move(copy), size);
}

const char *ImageLoader::GetFileTypeName(ImageFileType type) {
    if (size_t(type) >= std::size(kTypeNames)) throw std::out_of_range("bimap<>: invalid key");
    return kTypeNames[size_t(type)];
}

PixelFormat ImageLoader::GetNativePixelFormat(bool alpha) { return alpha ? PF_A8R8G8B8 : PF_R8G8B8; }

} // namespace kivo::image
