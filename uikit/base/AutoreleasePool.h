#pragma once

#include <vector>

namespace cocos2d {

class Ref;

// References that are given back later: the director clears the pool once a tick. Main thread only.
class AutoreleasePool {
public:
    // Lives as long as the process.
    static AutoreleasePool *getCurrent();

    void addObject(Ref *object) { _objects.push_back(object); }
    // Releases what was added so far. What destructors add meanwhile waits for the next time.
    void clear();
    // Clears until nothing is left.
    void drain();

private:
    std::vector<Ref *> _objects;
};

} // namespace cocos2d
