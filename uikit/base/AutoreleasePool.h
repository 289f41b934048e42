#pragma once

#include <vector>

namespace cocos2d {

class Ref;

// Holds references that are released later: the director clears the pool once per tick. Main thread only.
class AutoreleasePool {
public:
    // Lives as long as the process.
    static AutoreleasePool *getCurrent();

    void addObject(Ref *object) { _objects.push_back(object); }
    // Releases the objects added so far. Objects that their destructors add wait for the next call.
    void clear();
    // Clears repeatedly until the pool is empty.
    void drain();

private:
    std::vector<Ref *> _objects;
};

} // namespace cocos2d
