#pragma once

#include <string>

namespace kivo::framework {

// Puts folders in place of the names by which settings know them: %WORK_DIR% is the current folder, %DOC_DIR% the
// folder "Documents" in it, %APP_DIR% that of the program. Any '%' in the text makes the documents' folder if it is
// missing.
std::string ExpandFolderMacros(std::string text);

} // namespace kivo::framework
