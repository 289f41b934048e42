#pragma once

#include "engine/render/font/TextQuads.h"

namespace kivo::render {

class Font;
class ISceneContext;

// Owns the fonts, by name. Draws the screen texts, and the texts and images that are queued for a frame. Main thread
// only.
class TextManager {
public:
    static constexpr char kDefaultFont[] = "default_font";

    static TextManager &Instance();

    // Requires a device.
    void Init(IRenderer &renderer);
    // Releases the fonts. Existing texts are no longer shown.
    void Prerelease();
    void OnDeviceLost();

    // --- Fonts and texts

    // If a font of that name exists, returns it, whatever `source` is.
    FontPtr CreateFont(std::string_view name, const FontSource &source);
    // Null if there is no such font. A null name means the default font.
    FontPtr FindFont(const char *name) const;
    // Creates the font at first use.
    FontPtr GetDefaultFont();
    // Does nothing if the font is not in the list.
    void ReleaseFont(IFont *font);

    TextPtr CreateText(TextItem item);
    // Returns the text's font, or the default font if it has none.
    IFont &GetFont(TextItem &item);

    // --- Order in a frame: BeginFrame, quads and queues, DrawAll, more quads, Commit, EndFrame

    void BeginFrame() { quads_.BeginFrame(); }
    TextQuads &GetQuads() { return quads_; }
    // Draws the part `texels` of a texture, stretched to `area` on the screen.
    void AddQuad(ITexture &texture, const math3d::IntRect &texels, const math3d::Rect &area, uint32_t color,
                 float depth);
    // Draws into the current render step, whatever the text's layer is. Does nothing if the text is not visible.
    void DrawText(TextItem &item);
    // The image must have a texture.
    void DrawImage(const ImageDraw &how);
    void QueueText(FontPtr font, std::string_view text, const TextDraw &how);
    void QueueImage(const ImageDraw &image);
    // Queues a UI step that draws the queued images, then the queued texts, then the screen texts.
    void DrawAll();
    // Call before the render steps run. Uploads new glyphs and the vertices to the device.
    void Commit();
    // Empties the queues.
    void EndFrame();

private:
    struct QueuedText {
        FontPtr font;
        size_t start, length; // in queuedBytes_
        TextDraw how;
    };
    struct QueuedImage {
        TexturePtr held;
        ImageDraw how;
    };

    TextManager();
    ~TextManager() = delete; // lives as long as the process

    void DrawQueues();
    IFont &Revive(FontPtr &font);

    IRenderer *renderer_ = nullptr;
    TextQuads quads_;
    std::unique_ptr<ISceneContext> scene_;
    // All in the order in which they were added.
    std::vector<std::shared_ptr<Font>> fonts_;
    std::vector<std::weak_ptr<TextItem>> texts_;
    std::vector<QueuedText> queuedTexts_;
    std::vector<QueuedImage> queuedImages_;
    std::string queuedBytes_;
};

} // namespace kivo::render
