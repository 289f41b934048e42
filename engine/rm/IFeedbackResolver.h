#pragma once

#include <memory>

namespace kivo::rm {

class KVResource;

// Replaces textures that a draw cannot read because it draws into them. An example is the screen of a monitor that
// appears in its own image.
class IFeedbackResolver {
public:
    // Returns the texture that must be read instead of `texture`. Returns null if `texture` itself can be read. Hot
    // path.
    virtual std::shared_ptr<KVResource> FindReadableCopy(const KVResource &texture) = 0;

protected:
    ~IFeedbackResolver() = default;
};

} // namespace kivo::rm
