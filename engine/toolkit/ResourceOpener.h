#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

namespace kivo::toolkit {

// The toolkit's access to the game's resources, where its cursors and fonts are.
class ResourceOpener {
public:
    struct Content {
        std::shared_ptr<const char> bytes;
        size_t size;
    };

    // The root folder of a resource loader. Null if there is no loader with this index.
    virtual const char *GetResourceRoot(int32_t index) const = 0;
    virtual std::optional<Content> ReadResource(std::string_view path) = 0;

    // Null until the game has its file systems. Set on the main thread.
    static inline ResourceOpener *current = nullptr;

protected:
    ~ResourceOpener() {
        if (current == this) current = nullptr;
    }
};

} // namespace kivo::toolkit
