/*
 * Keeps running actions in two containers, a list that update() walks and an index by target for
 * lookups and removal per node. addAction() and removeAction() change both together, and the other
 * ways of removing go through removeAction(). Nodes detached by an action wait in a third list
 * until the walk is over.
 */
#include "uikit/action/ActionManager.h"

#include "uikit/node/Node.h"

namespace cocos2d {

ActionManager *ActionManager::getInstance() {
    static ActionManager *const manager = new ActionManager;
    return manager;
}

ActionManager::ActionManager() = default;
ActionManager::~ActionManager() = default;

Action *ActionManager::addAction(Action *action, Node *target) {
    if (!action || !target) return nullptr;
    if (action->isInUse()) action = action->clone();
    _actions.add(action);
    _byTarget.add(target, action);
    target->_hasHadActions = true;
    action->startWithTarget(target);
    return action;
}

void ActionManager::removeAction(Action *action) {
    if (!action || !_actions.contains(action)) return;
    // Must come before stop(), which clears the target that the index needs.
    _byTarget.remove(action->getTarget(), action);
    action->stop();
    _actions.remove(action);
}

void ActionManager::removeAllActionsFromTarget(Node *target) {
    _byTarget.drain(target, [this](Action *action) { removeAction(action); });
}

void ActionManager::removeAllActions() {
    _actions.walk([this](Action *action) { removeAction(action); });
}

Action *ActionManager::getActionByTag(int tag, const Node *target) const {
    for (Action *action : _byTarget.of(target))
        if (tag != Action::INVALID_TAG && action->getTag() == tag) return action;
    return nullptr;
}

void ActionManager::cleanUpAfterUpdate(Node *node) { _removedNodes.emplace_back(node); }

void ActionManager::update(float seconds) {
    if (_actions.isWalked()) return;
    _actions.walk([&](Action *action) {
        if (!action->getTarget()->isActive()) return;
        // Keeps the node alive if the step drops the last other reference to it.
        const RefPtr target(action->getTarget());
        action->step(seconds);
        // If a callback has already removed the action, removeAction() finds it missing and does
        // nothing. If it has restarted it, the action is no longer done and stays.
        if (action->isDone()) removeAction(action);
    });
    // Taking the list out first lets cleanup() queue further nodes without disturbing this loop;
    // they wait for the next update.
    for (Node *node : std::exchange(_removedNodes, {}))
        if (!node->getParent()) node->cleanup();
}

} // namespace cocos2d
