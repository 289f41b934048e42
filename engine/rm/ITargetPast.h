#pragma once

#include <memory>

namespace kivo::rm {

class KVResource;

// No draw can read the texture that it is drawn into, such as the screen of a monitor that stands in its own picture.
class ITargetPast {
public:
    // The texture that is to be read in that one's place. Empty if it may be read. Hot.
    virtual std::shared_ptr<KVResource> FindPast(const KVResource &texture) = 0;

protected:
    ~ITargetPast() = default;
};

} // namespace kivo::rm
