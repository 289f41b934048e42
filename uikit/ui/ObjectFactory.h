#pragma once

#include <map>
#include <string>

namespace cocos2d {

class Ref;

// Creates objects by the names of their classes. All widgets are known from the start. Main thread only.
class ObjectFactory {
public:
    // Returns an autoreleased object.
    using Creator = Ref *(*)();

    // Lives as long as the process.
    static ObjectFactory *getInstance();

    // Null if the name is unknown.
    Ref *createObject(std::string_view name) const;

private:
    ObjectFactory();

    const std::map<std::string, Creator, std::less<>> _creators;
};

} // namespace cocos2d
