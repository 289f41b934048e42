#pragma once

#include "engine/render/target/IRenderTarget.h"

#include <map>
#include <string_view>

namespace kivo::render {
class IMaterial;
}

namespace kivo::zidaruz {

class FilterChain;

// Filters that run over what has been drawn into a target, one after the other (FilterChain.h). Main thread.
class ZidarUzPostProcess {
public:
    // Lives as long as the process.
    static ZidarUzPostProcess &instance();

    // "file::technique". Answers the filter's material, borrowed; null, with a line in the log, when there is none.
    render::IMaterial *addFilter(render::TargetId target, const char *techniqueName);
    void removeTarget(render::TargetId target);
    void clearAll();
    // Before the renderer ends. The chains have all that there is of the device.
    void releaseAll() { clearAll(); }

    // Queues the steps of all filters, by rising target id.
    void apply();

private:
    ZidarUzPostProcess();
    ~ZidarUzPostProcess();

    std::map<render::TargetId, std::unique_ptr<FilterChain>> chains_; // none is empty
};

} // namespace kivo::zidaruz
