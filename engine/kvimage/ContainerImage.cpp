#include "engine/kvimage/ContainerImage.h"

#include "engine/kvimage/Pyramid.h"

namespace kivo::image {

bool ContainerImage::IsBottomUp() const { return content_.pyramid->IsBottomUp(); }

} // namespace kivo::image
