#pragma once

#include "uikit/action/Action.h"
#include "uikit/base/OwnerIndex.h"

namespace cocos2d {

// Steps the running actions of all nodes, in the order in which they were started. The scheduler gives it the time.
// It holds the actions, but not their nodes. Main thread only.
class ActionManager : public Ref {
public:
    // Lives as long as the process.
    static ActionManager *getInstance();

    // Starts it and answers what runs: a clone when the action is in use. Its first step is in the next update.
    Action *addAction(Action *action, Node *target);
    void removeAction(Action *action);
    void removeAllActionsFromTarget(Node *target);
    void removeAllActions();

    Action *getActionByTag(int tag, const Node *target) const;
    size_t getNumberOfRunningActionsInTarget(const Node *target) const { return _byTarget.of(target).size(); }

    // For an action that takes a node from its parent and wants to finish its step: unless the node has a parent again,
    // it is cleaned up at the end of the update.
    void cleanUpAfterUpdate(Node *node);

    // Hot. Does nothing when one of its own callbacks calls it.
    void update(float seconds);

private:
    ActionManager();
    ~ActionManager() override;

    WalkList<Action> _actions;
    OwnerIndex<Action> _byTarget;
    std::vector<RefPtr<Node>> _removedNodes;
};

} // namespace cocos2d
