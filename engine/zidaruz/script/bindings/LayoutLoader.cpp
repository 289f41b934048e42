/*
 * Lets scripts build node trees from layout files and play the timelines that belong to them.
 * CSLoader creates the nodes and timelines and keeps a cache of preloaded nodes, while
 * ActionTimelineCache creates timeline actions. ActionTimeline has no create row, so scripts get
 * one from createTimeline or createAction, run it on a node and then control it by frames.
 */
#include "engine/zidaruz/script/Class.h"
#include "uikit/loader/ActionTimelineCache.h"
#include "uikit/loader/CSLoader.h"

namespace kivo::zidaruz {

using namespace cocos2d;
using cocostudio::timeline::ActionTimeline, cocostudio::timeline::ActionTimelineCache;

namespace {

// Scripts call these rows on the class itself, apart from createNodeWithFlatBuffersFile, which
// needs the object from getInstance.
constexpr Methods<CSLoader> kLoader = {
    Static<"getInstance", &CSLoader::getInstance>,
    Static<"destroyInstance", &CSLoader::destroyInstance>,
    Static<"createNode", &CSLoader::createNode>,
    Static<"createTimeline", &CSLoader::createTimeline>,
    Method<"createNodeWithFlatBuffersFile", &CSLoader::createNodeWithFlatBuffersFile>,
    Static<"preloadNode", &CSLoader::preloadNode>,
    Static<"addPreloadNodeToCache", &CSLoader::addPreloadNodeToCache>,
    Static<"removePreloadNodeFromCache", &CSLoader::removePreloadNodeFromCache>,
    Static<"clearPreloadNodeCache", &CSLoader::clearPreloadNodeCache>,
    Static<"setIsLoadTexture", &CSLoader::setIsLoadTexture>,
    Static<"isLoadTexture", &CSLoader::isLoadTexture>,
    Static<"setLoadTextureLimit", &CSLoader::setLoadTextureLimit>,
};

// Serves the form without a last frame by using the duration instead. With a duration of 60,
// gotoFrameAndPlay(10, True) plays from frame 10 to frame 60 in a loop.
void PlayToEnd(ActionTimeline &self, int first, bool loop) { self.gotoFrameAndPlay(first, self.getDuration(), loop); }

constexpr Methods<ActionTimeline> kTimeline = {
    Method<"gotoFrameAndPlay", &ActionTimeline::gotoFrameAndPlay, &PlayToEnd>,
    Method<"gotoFrameAndPause", &ActionTimeline::gotoFrameAndPause>,
    Method<"getCurrentFrame", &ActionTimeline::getCurrentFrame>,
    Method<"getDuration", &ActionTimeline::getDuration>,
    Method<"isPlaying", &ActionTimeline::isPlaying>,
};

constexpr Methods<ActionTimelineCache> kTimelineCache = {
    Static<"getInstance", &ActionTimelineCache::getInstance>,
    Static<"destroyInstance", &ActionTimelineCache::destroyInstance>,
    Method<"createAction", &ActionTimelineCache::createAction>,
    Method<"removeAction", &ActionTimelineCache::removeAction>,
};

} // namespace

// Action, the base of ActionTimeline, is bound earlier by BindActions.
void BindLayoutLoader() {
    BindClass<CSLoader, Ref>(kLayoutLoader, "CSLoader", kLoader);
    BindClass<ActionTimeline, Action>(kStudio, "ActionTimeline", kTimeline);
    BindClass<ActionTimelineCache, Ref>(kStudio, "ActionTimelineCache", kTimelineCache);
}

} // namespace kivo::zidaruz
