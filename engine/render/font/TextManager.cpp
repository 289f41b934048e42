/*
 * Turns texts and images into quads in quads_, and keeps the fonts that draw them. Screen texts
 * are held by weak reference, so one disappears when its owner drops it, while queued texts and
 * images are held until EndFrame. DrawAll opens a UI step and draws into it, then Commit uploads
 * the vertices and font pages those draws need, so it must come after the last draw. Between
 * Prerelease and the next Init there is no renderer, and DrawAll does nothing.
 */
#include "engine/render/font/TextManager.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/render/font/Font.h"
#include "engine/render/font/TextDecoder.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/toolkit/font/Win32FontContext.h"

#include <cmath>

namespace kivo::render {

// Allocated with new and not destroyed at exit, which the deleted destructor requires.
TextManager &TextManager::Instance() {
    static TextManager &manager = *new TextManager;
    return manager;
}

TextManager::TextManager() = default;

void TextManager::Init(IRenderer &renderer) {
    renderer_ = &renderer;
    quads_.Init(renderer);
    scene_ = renderer.CreateSceneContext();
}

void TextManager::Prerelease() {
    EndFrame();
    quads_.Release();
    scene_.reset();
    // The list is emptied before the first font is released, so no lookup during the loop can
    // return a font that is going away. The temporary vector keeps the fonts alive until the loop
    // ends.
    for (const auto &font : std::exchange(fonts_, {})) font->Release();
    texts_.clear();
    renderer_ = nullptr;
}

void TextManager::OnDeviceLost() {
    quads_.OnDeviceLost();
    for (const auto &font : fonts_) font->OnDeviceLost();
}

// --- Fonts and texts

FontPtr TextManager::CreateFont(std::string_view name, const FontSource &source) {
    // Names in the list stay unique because this check comes before the only place that adds a
    // font.
    for (const auto &font : fonts_)
        if (font->GetName() == name) return font;
    const auto font = std::make_shared<Font>(std::string(name), source);
    if (renderer_)
        fonts_.push_back(font);
    else
        font->Release(); // otherwise nothing would release it later
    return font;
}

FontPtr TextManager::FindFont(const char *name) const {
    if (!name) common::LogPrint(-20, "Default font is used!");
    const auto found = std::ranges::find(fonts_, std::string_view(name ? name : kDefaultFont), &Font::GetName);
    return found == fonts_.end() ? nullptr : *found;
}

FontPtr TextManager::GetDefaultFont() { return CreateFont(kDefaultFont, {.face = toolkit::GetDefaultFontName()}); }

// Others may still hold the released font. Revive gives them the default font at their next draw.
void TextManager::ReleaseFont(IFont *font) {
    const auto found = std::ranges::find_if(fonts_, [font](const auto &own) { return own.get() == font; });
    if (found == fonts_.end()) return;
    (*found)->Release();
    fonts_.erase(found);
}

TextPtr TextManager::CreateText(TextItem item) {
    auto text = std::make_shared<TextItem>(std::move(item));
    Revive(text->font);
    // Remove expired texts before the list grows. So it is at most twice as long as the number of live texts, even
    // while no frame is drawn.
    if (texts_.size() == texts_.capacity()) std::erase_if(texts_, [](const auto &old) { return old.expired(); });
    texts_.push_back(text);
    return text;
}

IFont &TextManager::GetFont(TextItem &item) { return Revive(item.font); }

// Takes the pointer by reference and writes the replacement into it, so the text or queue entry
// keeps the default font, and the returned reference stays valid as long as that pointer does.
IFont &TextManager::Revive(FontPtr &font) {
    if (!font || font->IsReleased()) font = GetDefaultFont();
    return *font;
}

// --- A frame

void TextManager::AddQuad(ITexture &texture, const math3d::IntRect &texels, const math3d::Rect &area, uint32_t color,
                          float depth) {
    quads_.AddAligned(&texture, ToTextureCoordinates(texture, texels), ToEdges(area), quads_.ConvertColor(color),
                      depth);
}

void TextManager::DrawText(TextItem &item) {
    if (!item.visible) return;
    if (item.text.size() > TextItem::kMaxLength)
        common::LogError("Length of text string(%d) overstep the max length(%d)! Please cut it to some short strings!",
                         int(item.text.size()), int(TextItem::kMaxLength));
    // A three-byte character at offset 1998 would end at 2001, past the limit, so only the 1998
    // bytes before it are drawn.
    GetFont(item).DrawText(CutText(item.text, TextItem::kMaxLength, item.encoding),
                           {.x = item.x, .y = item.y, .color = item.color, .encoding = item.encoding});
}

void TextManager::QueueText(FontPtr font, std::string_view text, const TextDraw &how) {
    // Stores an offset instead of a view, because appending may move the bytes of earlier texts.
    // The size must be read before the append: after "ab", the text "cde" gets start 2 and length
    // 3.
    queuedTexts_.push_back({std::move(font), queuedBytes_.size(), text.size(), how});
    queuedBytes_ += text;
}

void TextManager::QueueImage(const ImageDraw &image) {
    if (image.texture) queuedImages_.push_back({Hold(image.texture), image});
}

// Rounding must come before AddAligned, which floors the edges on devices with a half pixel
// offset. An edge of 28.9999 would become 28 there and lose a column, but rounds to 29.
void TextManager::DrawImage(const ImageDraw &how) {
    const TextureSize size = how.texture->GetSize();
    // The edges are whole numbers, except for rounding errors from the scale.
    const Edges area{std::round(how.x), std::round(how.y), std::round(how.x + float(size.width) * how.scaleX),
                     std::round(how.y + float(size.height) * how.scaleY)};
    quads_.AddAligned(how.texture, ToEdges(kWholeTexture), area, quads_.ConvertColor(how.color), how.depth);
}

void TextManager::DrawQueues() {
    for (const auto &[texture, how] : queuedImages_) DrawImage(how);
    for (auto &[font, start, length, how] : queuedTexts_)
        Revive(font).DrawText(std::string_view(queuedBytes_).substr(start, length), how);
}

void TextManager::DrawAll() {
    if (!renderer_) return;
    scene_->Reset();
    // Flushed quads go to the current step, so this one has to be added before anything is drawn.
    renderer_->AddRenderStep(StepType::UI, kBackBuffer, scene_.get());
    quads_.SetLayer(TextItem::kMainLayer); // the last user may have left another layer, which this step does not show
    DrawQueues();
    // Expired entries are removed first, so that lock() in the loop below does not return null.
    std::erase_if(texts_, [](const auto &text) { return text.expired(); });
    for (const auto &held : texts_)
        if (const TextPtr text = held.lock(); text->layer == TextItem::kMainLayer) DrawText(*text);
    // The last run of quads has not been submitted yet. Without this it would not go into the UI
    // step.
    quads_.Flush();
}

void TextManager::Commit() {
    quads_.Commit();
    for (const auto &font : fonts_) font->UploadPages();
}

// The bytes and the entries that point into them must be cleared together. This also drops the
// references to queued fonts and textures.
void TextManager::EndFrame() {
    queuedTexts_.clear();
    queuedBytes_.clear();
    queuedImages_.clear();
}

} // namespace kivo::render
