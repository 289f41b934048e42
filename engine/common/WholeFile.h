#pragma once

#include <cstddef>
#include <string>

namespace kivo::common {

// Real files, read and written in one go. Paths are the machine's, with '/'.

// A file that is not found as it is written is looked for without regard to letter case. False, with `content`
// unchanged, when there is no such regular file or it can't be read to its end.
bool ReadWholeFile(const std::string &path, std::string &content);

// Writes beside the target and renames, so that a reader sees the old content or the new one, never a part. Missing
// folders are created. False when any step fails; the old file is then still there.
bool WriteWholeFile(const std::string &path, const void *data, size_t size);

} // namespace kivo::common
