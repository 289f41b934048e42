/*
 * Sets up fonts from registered files: Setup turns the size into pixels, finds the face in the
 * shared cache and copies its metrics. The font does not keep the cache's size object, which later
 * lookups may drop, but finds it again through FindSize.
 */
#include "engine/toolkit/font/FreeTypeFont.h"

#include "engine/toolkit/font/FreeTypeFaces.h"

#include <ft2build.h>
#include FT_FREETYPE_H

namespace kivo::toolkit {

FreeTypeFont::FreeTypeFont(std::shared_ptr<FreeTypeFaces> faces, int faceId)
    : faces_(std::move(faces)), faceId_(faceId) {}

FT_SizeRec_ *FreeTypeFont::FindSize() const { return faces_->FindSize(faceId_, height_); }

bool FreeTypeFont::Setup(FontParam &param) {
    height_ = ToPixels(param.size);
    FT_Size size = FindSize();
    if (!size) return false;
    // Reports the face's own style in place of the wanted one.
    param.bold = (size->face->style_flags & FT_STYLE_FLAG_BOLD) != 0;
    param.italic = (size->face->style_flags & FT_STYLE_FLAG_ITALIC) != 0;
    param.kind = kReadyKind;
    const FT_Size_Metrics &metrics = size->metrics; // in 64ths of a pixel
    metrics_.ascent = float(metrics.ascender) / 64;
    metrics_.descent = float(metrics.descender) / 64;
    metrics_.height = float(metrics.height) / 64;
    // Adds the gap between lines twice: ascent 15, descent -4 and height 22 give 25.
    metrics_.lineSpacing = 2 * metrics_.height - metrics_.ascent + metrics_.descent;
    return true;
}

} // namespace kivo::toolkit
