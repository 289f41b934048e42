/*
 * Sets up a font through its subclass and keeps the resulting parameters.
 */
#include "engine/toolkit/font/KivoFont.h"

#include <utility>

namespace kivo::toolkit {

bool KivoFont::Init(const FontParam &param) {
    // Setup changes a copy, so a failure leaves `param_` untouched.
    FontParam wanted = param;
    valid_ = Setup(wanted);
    if (valid_) param_ = std::move(wanted);
    return valid_;
}

} // namespace kivo::toolkit
