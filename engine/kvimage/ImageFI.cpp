#include "engine/kvimage/ImageFI.h"

#include "engine/kvimage/BitmapFile.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataFI.h"

namespace kivo::image {

std::shared_ptr<ImageFI> ImageFI::Load(ImageFileType type, std::span<const uint8_t> file) {
    BitmapPtr bitmap = ReadBitmapFile(type, file);
    if (!bitmap) return nullptr;
    auto data = std::make_shared<SurfaceDataFI>(std::move(bitmap));
    return data->GetPixelFormat() ? std::shared_ptr<ImageFI>(new ImageFI(type, std::move(data))) : nullptr;
}

std::shared_ptr<Pyramid> ImageFI::GetPyramid(bool alpha) const {
    return alpha ? nullptr : Pyramid::Create(std::make_shared<Surface>(data_), IsBottomUp());
}

uint32_t ImageFI::GetWidth() const { return data_->GetWidth(); }
uint32_t ImageFI::GetHeight() const { return data_->GetHeight(); }

} // namespace kivo::image
