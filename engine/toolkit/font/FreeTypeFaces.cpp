/*
 * Opens font faces from disk or from the game's resources, keeps them in FreeType's cache and
 * draws their glyphs into pictures with one byte per pixel. Add just notes where a face is stored;
 * when FindSize needs a face that is not open, the cache calls back into Open. A face found
 * through FindSize belongs to the cache, while one from a direct call of Open belongs to the
 * caller. Render works in the face's single glyph slot, so the next glyph loaded from that face
 * overwrites it.
 */
#include "engine/toolkit/font/FreeTypeFaces.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/toolkit/ResourceOpener.h"
#include "engine/toolkit/font/KivoFont.h"
#include "platform/Fonts.h"

#include <cmath>
#include <filesystem>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_BITMAP_H
#include FT_CACHE_H
#include FT_SYNTHESIS_H

namespace kivo::toolkit {

using common::LogLevel;
using common::LogPrint;
using platform::GetFreeType;

namespace {

// A resource file of the game, which exists as long as a face reads it.
struct MemoryFile {
    // FreeType keeps a pointer to this struct while the face is open, so it must not move or end
    // before Close.
    FT_StreamRec stream{};
    // Shares ownership of the bytes, which FreeType reads in place through `stream.base` without
    // copying them.
    std::shared_ptr<const char> bytes;

    // The descriptor leads back to the whole object. Deleting it also frees `stream` itself, so
    // nothing may use the stream afterwards.
    static void Close(FT_Stream stream) {
        LogPrint(LogLevel::Info, "Release FONT memory %p\n", static_cast<const void *>(stream->base));
        delete static_cast<MemoryFile *>(stream->descriptor.pointer);
    }
};

FT_Face OpenResource(const FreeTypeStub &stub) {
    ResourceOpener *resources = ResourceOpener::current;
    const auto file = resources ? resources->ReadResource(stub.path) : std::nullopt;
    if (!file) {
        LogPrint(LogLevel::Info, "ERROR!!! file %s not found\n", stub.path.c_str());
        return nullptr;
    }
    LogPrint(LogLevel::Info, "FT_New_Memory_Face %s\n", stub.path.c_str());
    auto *memory = new MemoryFile;
    memory->bytes = file->bytes;
    // FreeType's field is not const, but a stream without a read function is only read from
    // memory.
    memory->stream.base = reinterpret_cast<unsigned char *>(const_cast<char *>(memory->bytes.get()));
    memory->stream.size = file->size;
    memory->stream.descriptor.pointer = memory;
    memory->stream.close = MemoryFile::Close; // FreeType also calls this if it refuses the file
    FT_Open_Args source{};
    source.flags = FT_OPEN_STREAM;
    source.stream = &memory->stream;
    FT_Face face = nullptr;
    // On failure, Close has already deleted `memory`; deleting it here too would free it twice.
    return FT_Open_Face(GetFreeType(), &source, stub.index, &face) == 0 ? face : nullptr;
}

// The cache treats the id as opaque and hands it back to the callback, so a number can stand in
// for a pointer.
FTC_FaceID ToFaceId(int id) { return reinterpret_cast<FTC_FaceID>(intptr_t{id}); }

} // namespace

void FaceCloser::operator()(FT_FaceRec_ *face) const { FT_Done_Face(face); }

std::shared_ptr<FreeTypeFaces> FreeTypeFaces::Create() {
    std::shared_ptr<FreeTypeFaces> faces(new FreeTypeFaces);
    // The cache takes over the released face and closes it when it drops it. An id that was not
    // added ends in an error.
    auto open = [](FTC_FaceID id, FT_Library, FT_Pointer self, FT_Face *face) -> FT_Error {
        auto &faces = *static_cast<FreeTypeFaces *>(self);
        auto stub = faces.stubs_.find(int(reinterpret_cast<intptr_t>(id)));
        *face = stub != faces.stubs_.end() ? faces.Open(stub->second).release() : nullptr;
        return *face ? 0 : FT_Err_Cannot_Open_Resource;
    };
    constexpr FT_UInt openFaces = 16,
                      openSizes = 64; // by default the cache keeps two faces, but games alternate between more
    // The cache keeps the raw pointer to the object for its callback, so the object must stay at
    // its address. The 0 selects FreeType's default limit for memory.
    if (FTC_Manager_New(GetFreeType(), openFaces, openSizes, 0, open, faces.get(), &faces->cache_) != 0) return nullptr;
    return faces;
}

FreeTypeFaces::~FreeTypeFaces() {
    if (cache_) FTC_Manager_Done(cache_);
}

// A file on disk wins over a resource of the same path. With `error`, a failed check does not
// throw but counts as no file.
FacePtr FreeTypeFaces::Open(const FreeTypeStub &stub) {
    std::error_code error;
    FT_Face face = nullptr;
    if (!std::filesystem::is_regular_file(stub.path, error)) {
        face = OpenResource(stub);
    } else {
        LogPrint(LogLevel::Info, "FT_New_Face %s\n", stub.path.c_str());
        if (FT_New_Face(GetFreeType(), stub.path.c_str(), stub.index, &face) != 0) return nullptr;
    }
    platform::ChooseRegularWeight(face);
    return FacePtr(face);
}

FT_SizeRec_ *FreeTypeFaces::FindSize(int id, int height) {
    FTC_ScalerRec scaler{};
    scaler.face_id = ToFaceId(id);
    // Since `pixel` is 1, this is in whole pixels instead of fractions of a point. The width stays
    // 0, which means the same as the height.
    scaler.height = FT_UInt(height);
    scaler.pixel = 1;
    FT_Size size = nullptr;
    return FTC_Manager_LookupSize(cache_, &scaler, &size) == 0 ? size : nullptr;
}

std::shared_ptr<FontGlyph> FreeTypeFaces::Render(FT_FaceRec_ *face, uint32_t glyphIndex, SyntheticStyle style) {
    // Only outlines can be slanted. With the font's own hints, it would look half bold in some sizes.
    const int32_t flags = FT_LOAD_TARGET_LIGHT | (style.italic ? FT_LOAD_NO_BITMAP : 0);
    if (FT_Load_Glyph(face, glyphIndex, flags) != 0) return nullptr;
    FT_GlyphSlot slot = face->glyph;
    // Both effects change the slot in place, so they must come before the outline is turned into
    // pixels.
    if (style.bold) FT_GlyphSlot_Embolden(slot);
    if (style.italic) FT_GlyphSlot_Oblique(slot);
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0) return nullptr;
    // Small sizes may be stored as bitmaps with several pixels in a byte.
    const bool isPlain = slot->bitmap.pixel_mode == FT_PIXEL_MODE_GRAY && slot->bitmap.pitch == int(slot->bitmap.width);
    // Initialized even if it stays unused, because FT_Bitmap_Done below needs a valid bitmap in
    // both cases.
    FT_Bitmap converted;
    FT_Bitmap_Init(&converted);
    // An alignment of 1 leaves no padding between rows. A picture with one bit per pixel becomes
    // bytes of 0 and 1 with 2 levels, so callers must respect `levels`.
    if (!isPlain && FT_Bitmap_Convert(GetFreeType(), &slot->bitmap, &converted, 1) != 0) return nullptr;
    const FT_Bitmap &bitmap = isPlain ? slot->bitmap : converted;
    auto glyph = std::make_shared<FontGlyph>();
    glyph->width = int(bitmap.width);
    glyph->rows = int(bitmap.rows);
    glyph->left = slot->bitmap_left;
    glyph->top = slot->bitmap_top;
    glyph->pitch = bitmap.pitch;
    glyph->levels = bitmap.num_grays;
    // The advance has 16 fractional bits, which are cut off: 0x7C000 is 7.75 pixels and gives 7.
    glyph->advanceX = int(slot->linearHoriAdvance >> 16);
    glyph->advanceY = int(slot->linearVertAdvance >> 16);
    // Copies the pixels out of the slot before another glyph replaces them. A blank such as a
    // space has 0 rows and gives an empty vector.
    glyph->pixels.assign(bitmap.buffer, bitmap.buffer + size_t(bitmap.rows) * size_t(bitmap.pitch));
    FT_Bitmap_Done(GetFreeType(), &converted);
    return glyph;
}

// Rounds to the nearest pixel within 1 to 2048: 17.5 gives 18, 0 gives 1 and 5000 gives 2048. NaN
// gives 1, since fmax then returns its other argument.
int ToPixels(float size) {
    constexpr float largest = 2048;
    return int(std::fmin(std::fmax(size, 1), largest) + 0.5f);
}

} // namespace kivo::toolkit
