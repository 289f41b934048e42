#pragma once

#include <string>

namespace kivo::framework {

// Replaces the folder names that settings use: %WORK_DIR% is the current folder, %DOC_DIR% is the folder "Documents" in
// it, and %APP_DIR% is the folder of the executable. If the text contains any '%', creates the "Documents" folder if it
// is missing.
std::string ExpandFolderMacros(std::string text);

} // namespace kivo::framework
