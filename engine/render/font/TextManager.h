#pragma once

#include "engine/render/font/TextQuads.h"

namespace kivo::render {

class Font;
class ISceneContext;

// Keeps the fonts by their names, and draws the screen's texts and what has been queued for the frame. Main thread.
class TextManager {
public:
    static constexpr char kDefaultFont[] = "default_font";

    static TextManager &Instance();

    // With a device.
    void Init(IRenderer &renderer);
    // Releases the fonts. Texts that are still held show no more.
    void Prerelease();
    void OnDeviceLost();

    // --- Fonts and texts

    // The one of that name if there is one, whatever it was made from.
    FontPtr CreateFont(std::string_view name, const FontSource &source);
    // Null when there is none; a null name is the default font's.
    FontPtr FindFont(const char *name) const;
    // It is made when it is first needed.
    FontPtr GetDefaultFont();
    // Ignores what is not its own.
    void ReleaseFont(IFont *font);

    TextPtr CreateText(TextItem item);
    // Its own, or the default font in its place.
    IFont &GetFont(TextItem &item);

    // --- A frame: BeginFrame, quads and queues, DrawAll, more quads, Commit, EndFrame

    void BeginFrame() { quads_.BeginFrame(); }
    TextQuads &GetQuads() { return quads_; }
    // `texels` of the texture fill `area` of the screen.
    void AddQuad(ITexture &texture, const math3d::IntRect &texels, const math3d::Rect &area, uint32_t color,
                 float depth);
    // Into the current step, whatever its layer. Nothing while it is not visible.
    void DrawText(TextItem &item);
    // It has a texture.
    void DrawImage(const ImageDraw &how);
    void QueueText(FontPtr font, std::string_view text, const TextDraw &how);
    void QueueImage(const ImageDraw &image);
    // Queues a UI step with the queued images, over them the queued texts, and over those the screen's.
    void DrawAll();
    // Before the steps run: sends new glyphs and the vertices to the device.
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
    // Each in the order of their coming.
    std::vector<std::shared_ptr<Font>> fonts_;
    std::vector<std::weak_ptr<TextItem>> texts_;
    std::vector<QueuedText> queuedTexts_;
    std::vector<QueuedImage> queuedImages_;
    std::string queuedBytes_;
};

} // namespace kivo::render
