/*
 * Does the work of instant actions on their target or callback, in a single update() that ignores
 * progress.
 */
#include "uikit/action/Instants.h"

#include "uikit/action/ActionManager.h"
#include "uikit/node/Node.h"

namespace cocos2d {

void Show::update(double) { getTarget()->setVisible(true); }
void Hide::update(double) { getTarget()->setVisible(false); }

void RemoveSelf::update(double) {
    Node *target = getTarget();
    if (!target->getParent()) return;
    // The queue holds a reference, so the node outlives its removal until cleanup.
    ActionManager::getInstance()->cleanUpAfterUpdate(target);
    target->removeFromParent(false);
}

void CallFunc::update(double) {
    if (_callback) _callback();
}

} // namespace cocos2d
