/*
 * Loads a custom cursor from the game's resources or from loose files, applies it, and reads the
 * program's icon. Load needs ResourceOpener::current to be set. It replaces custom_ only on
 * success, and Apply later hands that cursor to the platform.
 */
#include "engine/toolkit/SystemCursor.h"

#include "engine/common/log/LogOnce.h"
#include "engine/framework/Path.h"
#include "engine/toolkit/CursorFile.h"
#include "engine/toolkit/ResourceOpener.h"
#include "platform/Files.h"
#include "platform/InputFile.h"

namespace kivo::toolkit {

namespace {

using Pictures = std::vector<platform::CursorFrame>;
using Content = ResourceOpener::Content;

Pictures ReadPictures(const std::optional<Content> &file) {
    // A missing file becomes an empty list, so Load can treat it like a file without pictures and
    // go on searching.
    if (!file) return {};
    return ReadCursorFile({reinterpret_cast<const uint8_t *>(file->bytes.get()), file->size});
}

std::optional<Content> ReadFile(const std::string &path) {
    auto file = platform::InputFile::Open(path);
    if (!file) return std::nullopt;
    return Content{file->Map(), size_t(file->GetSize())};
}

} // namespace

bool SystemCursor::Load(const std::string &fileName) {
    ResourceOpener *resources = ResourceOpener::current;
    if (!resources) return false;
    std::optional<Content> file = resources->ReadResource(fileName);
    bool isThere = file.has_value();
    platform::CursorPtr cursor = platform::CreateCursor(ReadPictures(file));
    constexpr int roots = 4;
    // Stops at the first root that yields a cursor. A file that exists but holds none does not end
    // the search.
    for (int index = 0; !cursor && index < roots; ++index) {
        const char *root = resources->GetResourceRoot(index);
        if (!root) continue;
        file = ReadFile(platform::FindPathNoCase(framework::JoinFolder(root, fileName).ToString()));
        // Accumulates over all places, so the error says "is not found" only if no place had the
        // file.
        isThere |= file.has_value();
        cursor = platform::CreateCursor(ReadPictures(file));
    }
    if (!cursor) {
        common::LogErrorOnce("Cursor file " + fileName + (isThere ? " holds no cursor!" : " is not found!"));
        return false;
    }
    custom_ = std::move(cursor);
    return true;
}

bool SystemCursor::Apply() const {
    // With no custom cursor to show, the platform's cursor is left untouched and false tells the
    // caller so. A hidden cursor is applied as null and returns true.
    if (shown_ && !custom_) return false;
    platform::SetCursor(shown_ ? custom_ : nullptr);
    return true;
}

platform::CursorFrame LoadMainIcon() {
    Pictures pictures = ReadPictures(
        ReadFile(framework::JoinPath(framework::GetExecutableDir(), "assets/icon/MAINICON.ico").ToString()));
    // Takes the first picture in the file, or a default frame if the icon is missing or has none.
    return pictures.empty() ? platform::CursorFrame() : std::move(pictures.front());
}

} // namespace kivo::toolkit
