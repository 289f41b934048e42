#include "uikit/sprite/MergedSpriteFrameMgr.h"

#include "uikit/event/EventDispatcher.h"

namespace cocos2d {

MergedSpriteFrameMgr *MergedSpriteFrameMgr::getInstance() {
    static MergedSpriteFrameMgr *const manager = new MergedSpriteFrameMgr;
    return manager;
}

void MergedSpriteFrameMgr::reset() {
    EventDispatcher::getInstance()->dispatchCustomEvent("__cc_RESET_MERGED_SPRITEFRAME");
}

} // namespace cocos2d
