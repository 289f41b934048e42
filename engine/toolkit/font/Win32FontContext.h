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

// A font of the system in one size. Bold and italic are imitated where the family has no such face.
class Win32SystemFont final : public foundation::Implements<Win32SystemFont, SystemFont> {
public:
    static constexpr uint32_t kTypeId = 6027;
    static constexpr const char *kTypeName = "Win32SystemFont";

    // 0: the face that the system has for the family.
    explicit Win32SystemFont(int faceId = 0) : faceId_(faceId) {}

    FT_SizeRec_ *FindSize() const;
    int GetPixelHeight() const { return height_; }
    ImitatedStyle GetImitatedStyle() const { return imitated_; }

protected:
    bool Setup(FontParam &param) override;

private:
    int faceId_;
    int height_ = 0; // pixels
    ImitatedStyle imitated_;
};

// The fonts that are installed on the system, and the one of them whose characters are drawn now. Main thread only.
class Win32FontContext {
public:
    static Win32FontContext &Instance();

    // Null when the system has no font at all; another family comes when it lacks the one that is asked for.
    // With a file, that is drawn as if it were installed.
    std::shared_ptr<Win32SystemFont> CreateFont(const FontParam &param, const std::optional<FreeTypeStub> &file = {});
    std::shared_ptr<Win32SystemFont> CreateFontLike(const SystemFont &font, float size);

    bool SelectFont(std::shared_ptr<Win32SystemFont> font); // null for none; always true
    std::shared_ptr<Win32SystemFont> GetSelectedFont() const { return selected_; }
    // Of the selected font, or of the most usual one that has the character; null without a font. Coverage comes in the
    // next of 5, 17 and 65 levels.
    std::shared_ptr<FontGlyph> GetGlyph(char16_t character, int levels);

    std::vector<std::string> EnumFontFamilies() const;
    // The first face of that family in a file of the machine or of the game's resources, else its first face of all.
    // Nothing for what is no font.
    std::optional<FreeTypeStub> FindInFile(std::string path, const std::string &family);

private:
    friend Win32SystemFont;

    Win32FontContext();

    int FindFace(const FontParam &param, ImitatedStyle &imitated); // 0 for none
    int GetFaceId(const FreeTypeStub &file);
    int FindStandIn(char16_t character); // 0 for none

    std::shared_ptr<FreeTypeFaces> faces_;
    std::map<std::pair<std::string, int>, int> faceIds_; // by file and place in it
    std::map<char16_t, int> standIns_;                   // by what some font has lacked
    std::shared_ptr<Win32SystemFont> selected_;
};

// What text is drawn in when its own font is missing.
const char *GetDefaultFontName();

} // namespace kivo::toolkit
