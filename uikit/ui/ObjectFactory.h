#pragma once

#include <map>
#include <string>

namespace cocos2d {

class Ref;

// Makes objects by the names of their classes. It knows all widgets from the start. Main thread only.
class ObjectFactory {
public:
    // Answers an autoreleased object.
    using Creator = Ref *(*)();

    // Lives as long as the process.
    static ObjectFactory *getInstance();

    // Null for a name that is not known.
    Ref *createObject(std::string_view name) const;

private:
    ObjectFactory();

    const std::map<std::string, Creator, std::less<>> _creators;
};

} // namespace cocos2d
