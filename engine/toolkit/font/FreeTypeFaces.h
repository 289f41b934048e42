#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

struct FT_FaceRec_;
struct FT_GlyphSlotRec_;
struct FT_SizeRec_;
struct FTC_ManagerRec_;

namespace kivo::toolkit {

struct FontGlyph;

// Where a registered face is stored.
struct FreeTypeStub {
    std::string path; // on disk, or in the game's resources
    int index = 0;    // in the file
};

// Styles that a face does not have, and that are synthesized when it is drawn.
struct SyntheticStyle {
    bool bold = false;
    bool italic = false;
};

struct FaceCloser {
    void operator()(FT_FaceRec_ *face) const;
};
using FacePtr = std::unique_ptr<FT_FaceRec_, FaceCloser>;

// FreeType's cache of open faces. Fonts share it, so that it lives as long as they do. Main thread only.
class FreeTypeFaces {
public:
    // Null when FreeType does not start.
    static std::shared_ptr<FreeTypeFaces> Create();
    ~FreeTypeFaces();
    FreeTypeFaces(const FreeTypeFaces &) = delete;
    FreeTypeFaces &operator=(const FreeTypeFaces &) = delete;

    FacePtr Open(const FreeTypeStub &stub); // null if it is not a font
    // Registers a face under an id other than 0. The cache opens the face when it is needed.
    void Add(int id, FreeTypeStub stub) { stubs_[id] = std::move(stub); }
    const FreeTypeStub &GetStub(int id) const { return stubs_.at(id); }
    // Returns the face at a height in pixels. Valid until the next call. Null if that fails.
    FT_SizeRec_ *FindSize(int id, int height);

    // Draws a character of the face; null when that fails.
    std::shared_ptr<FontGlyph> Render(FT_FaceRec_ *face, uint32_t glyphIndex, SyntheticStyle style = {});

private:
    FreeTypeFaces() = default;

    FTC_ManagerRec_ *cache_ = nullptr;
    std::map<int, FreeTypeStub> stubs_;
};

// Converts a size to whole pixels, limited to what a screen can show.
int ToPixels(float size);

} // namespace kivo::toolkit
