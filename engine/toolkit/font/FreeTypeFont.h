#pragma once

#include "engine/toolkit/font/KivoFont.h"

#include <memory>

struct FT_SizeRec_;

namespace kivo::toolkit {

class FreeTypeFaces;

// A font from a file that the game has registered with the FontManager.
class FreeTypeFont final : public foundation::Implements<FreeTypeFont, KivoFont> {
public:
    static constexpr uint32_t kTypeId = 6014;
    static constexpr const char *kTypeName = "FreeTypeFont";

    FreeTypeFont(std::shared_ptr<FreeTypeFaces> faces, int faceId);

    int GetFaceId() const { return faceId_; }
    FreeTypeFaces &GetFaces() const { return *faces_; }
    // Returns the face in the size of this font. Valid until the next call for any font. Null if the file is gone.
    FT_SizeRec_ *FindSize() const;

protected:
    bool Setup(FontParam &param) override;

private:
    std::shared_ptr<FreeTypeFaces> faces_;
    int faceId_;
    int height_ = 0; // pixels
};

} // namespace kivo::toolkit
