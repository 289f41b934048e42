#include "uikit/font/FontFace.h"

#include "platform/Fonts.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/font/TextLayout.h"

#include <filesystem>
#include <ft2build.h>
#include <set>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H
#include <harfbuzz/hb-ft.h>
#include <harfbuzz/hb-ot.h>

namespace cocos2d {

namespace {

using FacePtr = std::shared_ptr<FontFace>;

// Asking the system for a font takes a millisecond, so the results are cached, too.
struct OpenFaces {
    std::map<std::pair<std::string, int>, FacePtr> byFile;
    std::map<std::string, FacePtr> byFamily;
    std::map<char16_t, FacePtr> byCharacter; // the system's choice; null if no font has it
    std::set<char16_t> nowhere;
};
OpenFaces g_faces;

void reportMissing(const std::string &font) {
    logWithLevel(kLogError, "cocos2d: the font \"%s\" is missing", font.c_str());
}

bool isFileOfMachine(const std::string &name) {
    std::error_code error;
    return name.starts_with('/') && std::filesystem::is_regular_file(name, error);
}

} // namespace

FontFace::~FontFace() {
    hb_font_destroy(_shaper);
    if (_face) FT_Done_Face(_face);
}

bool FontFace::hasOnlySymbols() const { return _face->charmap && _face->charmap->encoding == FT_ENCODING_MS_SYMBOL; }

unsigned FontFace::getGlyph(char16_t code) const {
    const FT_UInt glyph = FT_Get_Char_Index(_face, code);
    return glyph || !hasOnlySymbols() || code > 0xFF ? glyph : FT_Get_Char_Index(_face, 0xF000u + code);
}

// FreeType reads only the old kerning table, which most current fonts lack. So this measures the pair with and without
// kerning. The plain advances are no reference, because a font may also replace the letters by other glyphs.
int FontFace::getKerning(char16_t first, char16_t second) {
    if (!_shaper) {
        hb_face_t *tables = hb_ft_face_create(_face, nullptr);
        _shaper = hb_font_create(tables);
        // In a variable font, the kerning depends on the weight.
        std::vector<FT_Fixed> axes(hb_ot_var_get_axis_count(tables));
        if (!axes.empty() && FT_Get_Var_Design_Coordinates(_face, FT_UInt(axes.size()), axes.data()) == 0) {
            std::vector<float> values;
            for (const FT_Fixed value : axes) values.push_back(float(value) / 0x10000);
            hb_font_set_var_coords_design(_shaper, values.data(), unsigned(values.size()));
        }
        hb_face_destroy(tables);
    }
    const uint16_t letters[]{first, second};
    const auto measure = [&](bool isKerned) {
        hb_buffer_t *pair = hb_buffer_create();
        hb_buffer_add_utf16(pair, letters, 2, 0, 2);
        hb_buffer_set_direction(pair, HB_DIRECTION_LTR);
        hb_buffer_guess_segment_properties(pair);
        const hb_feature_t kerning{HB_TAG('k', 'e', 'r', 'n'), isKerned, HB_FEATURE_GLOBAL_START,
                                   HB_FEATURE_GLOBAL_END};
        hb_shape(_shaper, pair, &kerning, 1);
        unsigned count = 0;
        const hb_glyph_position_t *places = hb_buffer_get_glyph_positions(pair, &count);
        int width = 0;
        for (unsigned i = 0; i < count; ++i) width += places[i].x_advance;
        hb_buffer_destroy(pair);
        return width;
    };
    return measure(true) - measure(false);
}

FacePtr FontFace::load(const std::string &path, int index, bool isOfMachine) {
    if (const auto known = g_faces.byFile.find({path, index}); known != g_faces.byFile.end()) return known->second;
    const auto face = std::make_shared<FontFace>();
    if (isOfMachine)
        FT_New_Face(platform::GetFreeType(), path.c_str(), index, &face->_face);
    else if (FileUtils::getInstance()->readFile(path, face->_bytes))
        FT_New_Memory_Face(platform::GetFreeType(), face->_bytes.getBytes(), FT_Long(face->_bytes.getSize()), index,
                           &face->_face);
    platform::ChooseRegularWeight(face->_face);
    if (face->_face && !face->_face->charmap) FT_Select_Charmap(face->_face, FT_ENCODING_MS_SYMBOL);
    if (face->_face && FT_IS_SCALABLE(face->_face)) return g_faces.byFile[{path, index}] = face;
    logWithLevel(kLogError, "cocos2d: the font \"%s\" is broken", path.c_str());
    return nullptr;
}

FacePtr FontFace::open(const std::string &name) {
    FileUtils &files = *FileUtils::getInstance();
    if (name.empty()) {
        if (const FacePtr face = openOrSubstitute(name)) return face;
    } else if (isFileOfMachine(name)) {
        return load(name, 0, true);
    } else if (files.isFileExist(name)) {
        return load(files.fullPathForFilename(name), 0, false);
    } else if (std::string path; files.getFontPathByName(name, path)) {
        return openOrSubstitute(name);
    }
    reportMissing(name);
    return nullptr;
}

FacePtr FontFace::openOrSubstitute(const std::string &name) {
    const bool isFile = name.find('.') != name.npos;
    const bool exists = isFile && (isFileOfMachine(name) || FileUtils::getInstance()->isFileExist(name));
    if (exists)
        if (const FacePtr face = open(name)) return face;
    const auto [entry, isNew] = g_faces.byFamily.try_emplace(name);
    if (isNew && isFile && !exists) reportMissing(name);
    if (isNew)
        if (const auto file = platform::FindFont(name, false, false))
            entry->second = load(file->path, file->index, true);
    return entry->second;
}

FacePtr FontFace::findWithCharacter(char16_t code) {
    if (g_faces.nowhere.contains(code)) return nullptr;
    // Chinese, Japanese, and Korean texts have thousands of characters. So they share the font of one ideograph, and
    // the system is asked only for characters that this font lacks.
    for (const char16_t asked : {isCjk(code) ? u'一' : code, code}) {
        const auto [entry, isNew] = g_faces.byCharacter.try_emplace(asked);
        FacePtr &face = entry->second;
        if (const auto file = isNew ? platform::FindFontWithCharacter(asked) : std::nullopt)
            face = load(file->path, file->index, true);
        if (face && !face->hasOnlySymbols() && face->hasCharacter(code)) return face;
    }
    g_faces.nowhere.insert(code);
    if (code < 0xD800 || code > 0xDFFF) // not half of a character beyond U+FFFF, which labels never show
        logWithLevel(kLogNotice, "cocos2d: the character U+%04X is not shown: add a font that has it to the game",
                     code); // no warning, because players can type anything in a chat
    return nullptr;
}

void FontFace::purgeCachedData() { g_faces = {}; }

} // namespace cocos2d
