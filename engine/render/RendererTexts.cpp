// The renderer's fonts and texts.
#include "engine/render/Renderer.h"
#include "engine/render/font/TextManager.h"

namespace kivo::render {

namespace {

TextManager &Texts() { return TextManager::Instance(); }

} // namespace

// Describes the font by its face alone. CreateFontByFilename fills the same description but adds
// the file.
FontPtr Renderer::CreateFont(const char *name, const char *face, float size, bool antiAlias) {
    return Texts().CreateFont(name, {face, "", size, antiAlias});
}

FontPtr Renderer::CreateFontByFilename(const char *name, const char *file, float size, bool antiAlias,
                                       const char *face) {
    return Texts().CreateFont(name, {face, file, size, antiAlias});
}

// Looks the font up and stores nothing here. An unknown name gives the default font.
FontPtr Renderer::SetFont(const char *name) {
    const FontPtr font = Texts().FindFont(name);
    return font ? font : Texts().GetDefaultFont();
}

void Renderer::ReleaseFont(IFont *font) { Texts().ReleaseFont(font); }

TextPtr Renderer::CreateText(std::string_view text, uint32_t color, float x, float y, bool visible,
                             foundation::Encoding encoding) {
    return Texts().CreateText({std::string(text), color, x, y, visible, encoding});
}

IFont &Renderer::GetTextFont(TextItem &text) { return Texts().GetFont(text); }

// The layer is set before the text is drawn, as the quads need to know it by then. An invisible
// text returns earlier and so leaves the layer alone.
void Renderer::DrawText(TextItem &text) {
    if (!text.visible) return;
    Texts().GetQuads().SetLayer(text.layer);
    Texts().DrawText(text);
}

void Renderer::DrawTexts() { Texts().DrawAll(); }

// The flush comes first, so that quads collected up to now still go out with the old layer.
void Renderer::PushTextLayer(uint8_t layer) {
    Texts().GetQuads().Flush();
    Texts().GetQuads().SetLayer(layer);
}

// The quads of the pushed layer have to go out before the former layer returns, or they would be
// drawn with the wrong one.
void Renderer::PopTextLayer() {
    Texts().GetQuads().Flush();
    Texts().GetQuads().RestoreLayer();
}

void Renderer::SetTextBatch(TextBatch *batch) { Texts().GetQuads().SetBatch(batch); }

} // namespace kivo::render
