#pragma once

#include "engine/render/target/IRenderTarget.h"

#include <map>
#include <string_view>

namespace kivo::render {
class IMaterial;
}

namespace kivo::zidaruz {

class FilterChain;

// Filters that process what has been drawn to a target, one after the other (FilterChain.h). Main thread only.
class ZidarUzPostProcess {
public:
    // Lives as long as the process.
    static ZidarUzPostProcess &instance();

    // `techniqueName` is "file::technique". Returns the filter's material, which the filter owns. If there is no such
    // technique, logs that and returns null.
    render::IMaterial *addFilter(render::TargetId target, const char *techniqueName);
    void removeTarget(render::TargetId target);
    void clearAll();
    // Call before the renderer ends. Only the chains hold objects of the device.
    void releaseAll() { clearAll(); }

    // Queues the steps of all filters, by rising target id.
    void apply();

private:
    ZidarUzPostProcess();
    ~ZidarUzPostProcess();

    std::map<render::TargetId, std::unique_ptr<FilterChain>> chains_; // none is empty
};

} // namespace kivo::zidaruz
