#include "engine/kvimage/ContainerImage.h"

#include "engine/kvimage/LevelReader.h"
#include "engine/kvimage/Pyramid.h"

namespace kivo::image {

ContainerImage::ContainerImage(ImageFileType fileType, const LevelLayout &layout, std::shared_ptr<Pyramid> pyramid,
                               std::shared_ptr<Pyramid> alphaPyramid)
    : fileType_(fileType), shape_(layout.shape), width_(layout.width), height_(layout.height),
      pyramid_(std::move(pyramid)), alphaPyramid_(std::move(alphaPyramid)) {}

bool ContainerImage::IsBottomUp() const { return pyramid_->IsBottomUp(); }

} // namespace kivo::image
