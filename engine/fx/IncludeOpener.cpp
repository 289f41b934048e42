#include "engine/fx/IncludeOpener.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"

namespace kivo::fx {

std::shared_ptr<DefaultIncludeOpener> DefaultIncludeOpener::Instance() {
    static const auto instance = std::make_shared<DefaultIncludeOpener>();
    return instance;
}

bool DefaultIncludeOpener::Locate(const std::string &current, const std::string &name, std::string &path) {
    path = framework::JoinFolder(framework::Path(current).GetParent(), name).ToString();
    return true;
}

bool DefaultIncludeOpener::Open(const std::string &path, std::string &text) {
    return common::ReadWholeFile(framework::Path(path).ToString(), text);
}

} // namespace kivo::fx
