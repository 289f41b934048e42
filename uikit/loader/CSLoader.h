#pragma once

#include "uikit/loader/LayoutBuilder.h"
#include "uikit/ui/PictureQueue.h"

namespace cocostudio::timeline {
class ActionTimeline;
}

namespace cocos2d {

// Makes trees of nodes from layout files (docs/layouts.md), and keeps what has been preloaded for that. Main
// thread only.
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

    // --- Pictures that wait: see PictureQueue

    static void setIsLoadTexture(bool load) { ui::PictureQueue::getInstance().setLoadsAtOnce(load); }
    static bool isLoadTexture() { return ui::PictureQueue::getInstance().loadsAtOnce(); }
    static void setLoadTextureLimit(float limit_time, int limit_count) {
        ui::PictureQueue::getInstance().setLimits(limit_time, limit_count);
    }
    void addDeferredTextureWidget(ui::Widget *widget) { ui::PictureQueue::getInstance().add(widget); }
    void loadDeferredTextures(float /*seconds*/) { ui::PictureQueue::getInstance().step(); }

private:
    CSLoader();
    ~CSLoader() override;

    LayoutCaches _caches;
};

} // namespace cocos2d
