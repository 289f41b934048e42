#pragma once

#include "uikit/loader/LayoutBuilder.h"

#include <deque>

namespace cocostudio::timeline {
class ActionTimeline;
}

namespace cocos2d {

namespace ui {
class Widget;
}

// Makes trees of nodes from layout files (docs/layouts.md), keeps what has been preloaded for that, and gives widgets
// their pictures a few a frame. Main thread only.
class CSLoader : public Ref {
public:
    static CSLoader *getInstance();
    // With its caches and that of the timelines. Widgets that wait for pictures do not get them.
    static void destroyInstance();

    // --- Building. All are autoreleased; null, with a line in the log, for a file that is missing or refused

    // By the suffix: "csb", "json" or "ExportJson". Any other is null.
    static Node *createNode(const std::string &filename);
    static cocostudio::timeline::ActionTimeline *createTimeline(const std::string &filename);
    // Whatever the suffix.
    Node *createNodeWithFlatBuffersFile(const std::string &filename) { return nodeWithFlatBuffersFile(filename); }
    Node *nodeWithFlatBuffersFile(const std::string &fileName);

    // --- Preparing, of ".csb" files alone. What is refused is not kept

    // Keeps the file's bytes for whoever spells its name so, for as long as the loader lives.
    static void preloadNode(const std::string &filename);
    // Keeps a built tree, of which every later request for that file gets a clone.
    static void addPreloadNodeToCache(const std::string &filename);
    static void removePreloadNodeFromCache(const std::string &filename);
    static void clearPreloadNodeCache();

    // --- Pictures that wait. The settings outlast the loader

    // Off, widgets put off the loading of pictures that are not in memory. On at first.
    static void setIsLoadTexture(bool load) { s_isLoadTexture = load; }
    static bool isLoadTexture() { return s_isLoadTexture; }
    // A step begins no further widget after so many seconds, or so many widgets.
    static void setLoadTextureLimit(float limit_time, int limit_count);
    // The queue holds it until its turn. One that is there already, or cannot wait, is ignored.
    void addDeferredTextureWidget(ui::Widget *widget);
    // The step, 60 times a second while any waits. A widget that nobody else holds is dropped, and does not count.
    void loadDeferredTextures(float seconds);

private:
    CSLoader();
    ~CSLoader() override;

    static inline bool s_isLoadTexture = true;
    static inline float s_loadTextureLimitTime = 0.01f;
    static inline int s_loadTextureLimitCount = 15;

    LayoutCaches _caches;
    std::deque<RefPtr<ui::Widget>> _deferredTextureWidgets;
};

} // namespace cocos2d
