#include "engine/toolkit/SystemCursor.h"

#include "engine/framework/Path.h"
#include "engine/toolkit/CursorFile.h"
#include "engine/toolkit/ResourceOpener.h"
#include "platform/Files.h"
#include "platform/InputFile.h"

namespace kivo::toolkit {

static std::vector<platform::CursorFrame> LoadPictures(const std::string &path) {
    auto file = platform::InputFile::Open(path);
    if (!file) return {};
    auto bytes = file->Map();
    return ReadCursorFile({reinterpret_cast<const uint8_t *>(bytes.get()), size_t(file->GetSize())});
}

bool SystemCursor::Load(const std::string &fileName) {
    const ResourceOpener *resources = ResourceOpener::current;
    constexpr int roots = 4;
    for (int index = 0; resources && index < roots; ++index) {
        const char *root = resources->GetResourceRoot(index);
        if (!root) continue;
        std::string path = platform::FindPathNoCase(framework::JoinFolder(root, fileName).ToString());
        if (auto cursor = platform::CreateCursor(LoadPictures(path))) {
            custom_ = std::move(cursor);
            return true;
        }
    }
    return false;
}

bool SystemCursor::Apply() const {
    if (shown_ && !custom_) return false;
    platform::SetCursor(shown_ ? custom_ : nullptr);
    return true;
}

platform::CursorFrame LoadMainIcon() {
    auto pictures =
        LoadPictures(framework::JoinPath(framework::GetExecutableDir(), "assets/icon/MAINICON.ico").ToString());
    return pictures.empty() ? platform::CursorFrame() : std::move(pictures.front());
}

} // namespace kivo::toolkit
