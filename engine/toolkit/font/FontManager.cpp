#include "engine/toolkit/font/FontManager.h"

#include "engine/common/log/DebugPrintf.h"
#include "engine/framework/Path.h"
#include "engine/toolkit/font/FreeTypeFont.h"
#include "engine/toolkit/font/Win32FontContext.h"

#include <algorithm>
#include <ft2build.h>
#include FT_FREETYPE_H

namespace kivo::toolkit {

using common::DebugPrintf;

namespace {

enum Style { Regular, Bold, Italic, BoldItalic };

Style StyleOf(bool bold, bool italic) { return Style((bold ? Bold : 0) | (italic ? Italic : 0)); }

template <class Font>
std::shared_ptr<Font> As(const std::shared_ptr<KivoFont> &font) {
    void *found;
    if (!font || !font->QueryInterface(Font::kTypeId, &found)) return nullptr;
    return {font, static_cast<Font *>(found)};
}

// Returns the index of the character's glyph, or of a replacement if the face lacks the character. 0 if even that is
// missing.
uint32_t FindGlyph(FT_Face face, uint32_t codePoint) {
    auto complain = [&] { DebugPrintf("[FontManager::GetGlyph]FT_Get_Char_Index failed, code point 0x%x", codePoint); };
    if (uint32_t index = FT_Get_Char_Index(face, codePoint)) return index;
    complain();
    if (codePoint < 0x7F) {
        codePoint = codePoint == ' ' ? 0x3000 : codePoint + 0xFEE0; // its full-width form
        if (uint32_t index = FT_Get_Char_Index(face, codePoint)) return index;
    }
    const uint32_t star = FT_Get_Char_Index(face, '*');
    if (!star) complain();
    return star;
}

} // namespace

FontManager &FontManager::Instance() {
    static auto &manager = *new FontManager; // fonts may live until the process ends
    return manager;
}

void FontManager::Enable(bool on) {
    if (on) {
        if (!faces_) faces_ = FreeTypeFaces::Create();
        return;
    }
    current_ = Win32FontContext::Instance().GetSelectedFont();
    families_.clear();
    faces_.reset();
}

// --- files

int FontManager::AddFontFile(const char *path) {
    const std::string file = framework::ToMachinePath(path);
    if (!faces_) return 0;
    int added = 0, count = 1;
    for (int index = 0; index < count; ++index) added += AddFace(file, index, count);
    return added;
}

bool FontManager::AddFace(const std::string &path, int index, int &faceCount) {
    static constexpr const char *names[] = {"", " Bold", " Italic", " Bold & Italic"};
    FacePtr face = faces_->Open({path, index});
    if (!face || !face->family_name) return false;
    faceCount = int(face->num_faces);
    const Style style =
        StyleOf((face->style_flags & FT_STYLE_FLAG_BOLD) != 0, (face->style_flags & FT_STYLE_FLAG_ITALIC) != 0);
    int &id = families_[face->family_name][style];
    if (id) return false;
    id = nextFaceId_++;
    faces_->Add(id, {path, index});
    DebugPrintf("Install FreeType %s%s", face->family_name, names[style]);
    return true;
}

std::vector<std::string> FontManager::GetFontNames() const {
    std::vector<std::string> names = Win32FontContext::Instance().EnumFontFamilies();
    for (const auto &[name, family] : families_) names.push_back(name);
    names.erase(std::unique(names.begin(), names.end()), names.end());
    return names;
}

// --- fonts

int FontManager::FindFace(const FontParam &param) const {
    static constexpr Style orders[][4] = {
        {Regular, Bold, Italic, BoldItalic},
        {Bold, BoldItalic, Regular, Regular},
        {Italic, BoldItalic, Regular, Regular},
        {BoldItalic, Bold, Italic, Regular},
    };
    auto family = families_.find(param.family);
    if (family == families_.end()) return 0;
    for (Style style : orders[StyleOf(param.bold, param.italic)])
        if (int id = family->second[style]) return id;
    return 0;
}

std::optional<FreeTypeStub> FontManager::FindFile(const FontParam &param) const {
    const int id = FindFace(param);
    return id ? std::optional(faces_->GetStub(id)) : std::nullopt;
}

std::shared_ptr<KivoFont> FontManager::CreateFont(const FontParam &param) {
    if (int id = FindFace(param)) {
        auto font = std::make_shared<FreeTypeFont>(faces_, id);
        if (font->Init(param)) return font;
    }
    return Win32FontContext::Instance().CreateFont(param);
}

std::shared_ptr<KivoFont> FontManager::CreateFontLike(const std::shared_ptr<KivoFont> &font, float size) {
    if (auto model = As<FreeTypeFont>(font)) {
        if (!faces_) return nullptr;
        auto made = std::make_shared<FreeTypeFont>(faces_, model->GetFaceId());
        FontParam param = model->GetParam();
        param.size = size;
        return made->Init(param) ? made : nullptr;
    }
    if (auto model = As<SystemFont>(font)) return Win32FontContext::Instance().CreateFontLike(*model, size);
    return nullptr;
}

bool FontManager::SetCurrentFont(const std::shared_ptr<KivoFont> &font) {
    if (font == current_) return true;
    if (As<FreeTypeFont>(font)) {
        if (!faces_) {
            DebugPrintf("Failed to set current font: FreeTypeFont is disabled");
            return false;
        }
    } else {
        auto system = As<Win32SystemFont>(font);
        if (font && !system) return false;
        Win32FontContext::Instance().SelectFont(system);
    }
    current_ = font;
    return true;
}

std::shared_ptr<FontGlyph> FontManager::GetGlyph(uint32_t codePoint, int levels) {
    auto font = As<FreeTypeFont>(current_);
    if (!font) return current_ ? Win32FontContext::Instance().GetGlyph(char16_t(codePoint), levels) : nullptr;
    FT_Size size = font->IsValid() ? font->FindSize() : nullptr;
    if (!size || FT_Select_Charmap(size->face, FT_ENCODING_UNICODE) != 0) {
        DebugPrintf("[FontManager::GetGlyph]Failed to request ftsize");
        return nullptr;
    }
    const uint32_t index = FindGlyph(size->face, codePoint);
    if (!index) return nullptr;
    auto glyph = font->GetFaces().Render(size->face, index);
    if (!glyph) DebugPrintf("[FontManager::GetGlyph]FT_Load_Glyph failed, index %u, code point 0x%x", index, codePoint);
    return glyph;
}

} // namespace kivo::toolkit
