/*
 * Replaces the folder macros one after the other, so a macro inside an inserted folder name is
 * replaced too if its turn comes later.
 */
#include "engine/framework/FolderMacros.h"

#include "engine/framework/Path.h"
#include "engine/framework/Text.h"

namespace kivo::framework {

std::string ExpandFolderMacros(std::string text) {
    // Text without macros causes no disk access.
    if (text.find('%') == text.npos) return text;
    const Path work = GetCurrentDir(), documents = JoinPath(work, "Documents");
    CreateDirectories(documents);
    sys::ReplaceAll(text, "%WORK_DIR%", work.ToString());
    sys::ReplaceAll(text, "%DOC_DIR%", documents.ToString());
    sys::ReplaceAll(text, "%APP_DIR%", GetExecutableDir().ToString());
    return text;
}

} // namespace kivo::framework
