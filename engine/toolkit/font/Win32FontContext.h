#pragma once

#include "engine/toolkit/font/FreeTypeFaces.h"
#include "engine/toolkit/font/KivoFont.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace kivo::toolkit {

// A font of the system in one size. Bold and italic are synthesized where the family has no such face.
class Win32SystemFont final : public foundation::Implements<Win32SystemFont, SystemFont> {
public:
    static constexpr uint32_t kTypeId = 6027;
    static constexpr const char *kTypeName = "Win32SystemFont";

    // If `faceId` is 0, uses the face that the system has for the family.
    explicit Win32SystemFont(int faceId = 0) : faceId_(faceId) {}

    FT_SizeRec_ *FindSize() const;
    int GetPixelHeight() const { return height_; }
    SyntheticStyle GetSyntheticStyle() const { return syntheticStyle_; }

protected:
    bool Setup(FontParam &param) override;

private:
    int faceId_;
    int height_ = 0; // pixels
    SyntheticStyle syntheticStyle_;
};

// The fonts that are installed on the system. One of them is selected for drawing characters. Main thread only.
class Win32FontContext {
public:
    static Win32FontContext &Instance();

    // If the system does not have the family, creates a font of another one. Null if there are no fonts at all. With
    // `file`, draws that font as if it were installed.
    std::shared_ptr<Win32SystemFont> CreateFont(const FontParam &param, const std::optional<FreeTypeStub> &file = {});
    std::shared_ptr<Win32SystemFont> CreateFontLike(const SystemFont &font, float size);

    bool SelectFont(std::shared_ptr<Win32SystemFont> font); // null for none; always true
    std::shared_ptr<Win32SystemFont> GetSelectedFont() const { return selected_; }
    // Returns a glyph of the selected font, or, if that lacks the character, of the most common font that has it. Null
    // if there is no font. `levels` is rounded up to 5, 17 or 65 levels of coverage.
    std::shared_ptr<FontGlyph> GetGlyph(char16_t character, int levels);

    std::vector<std::string> EnumFontFamilies() const;
    // Finds the first face of the family in a font file, which is on disk or in the game's resources. If the file does
    // not contain the family, returns its first face. Empty if the file is not a font.
    std::optional<FreeTypeStub> FindInFile(std::string path, const std::string &family);

private:
    friend Win32SystemFont;

    Win32FontContext();

    int FindFace(const FontParam &param, SyntheticStyle &syntheticStyle); // 0 for none
    int GetFaceId(const FreeTypeStub &file);
    int FindFallbackFace(char16_t character); // 0 for none

    std::shared_ptr<FreeTypeFaces> faces_;
    std::map<std::pair<std::string, int>, int> faceIds_; // by file and index in the file
    std::map<char16_t, int> fallbackFaces_;              // by characters that a font has lacked
    std::shared_ptr<Win32SystemFont> selected_;
};

// The font that replaces missing fonts.
const char *GetDefaultFontName();

} // namespace kivo::toolkit
