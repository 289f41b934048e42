#pragma once

#include "uikit/loader/LayoutBuilder.h"
#include "uikit/ui/PictureQueue.h"

namespace cocostudio::timeline {
class ActionTimeline;
}

namespace cocos2d {

// Creates trees of nodes from layout files (docs/layouts.md), and caches what has been preloaded. Main thread only.
class CSLoader : public Ref {
public:
    static CSLoader *getInstance();
    // Also clears the caches of layouts and timelines. Widgets that wait for pictures do not get them.
    static void destroyInstance();

    // --- Building. The results are autoreleased. If a file is missing or refused, these log an error and return null

    // The suffix gives the format: "csb", "json" or "ExportJson". Null for any other suffix.
    static Node *createNode(const std::string &filename);
    static cocostudio::timeline::ActionTimeline *createTimeline(const std::string &filename);
    // Reads a binary layout, whatever its suffix.
    Node *createNodeWithFlatBuffersFile(const std::string &filename) { return nodeWithFlatBuffersFile(filename); }
    Node *nodeWithFlatBuffersFile(const std::string &fileName);

    // --- Preloading, only for ".csb" files. Files that are refused are not cached

    // Caches the file's bytes for as long as the loader exists. They are only used for requests with exactly the same
    // name.
    static void preloadNode(const std::string &filename);
    // Caches a finished tree. Every later request for this file gets a clone of it.
    static void addPreloadNodeToCache(const std::string &filename);
    static void removePreloadNodeFromCache(const std::string &filename);
    static void clearPreloadNodeCache();

    // --- Pictures that load later, see PictureQueue

    static void setIsLoadTexture(bool load) { ui::PictureQueue::getInstance().setLoadsImmediately(load); }
    static bool isLoadTexture() { return ui::PictureQueue::getInstance().loadsImmediately(); }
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
