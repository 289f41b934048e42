#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

// Files by the system's own numbers, for code that hands such numbers on. Everything else reads through InputFile.
namespace platform {

int OpenDescriptor(const std::string &path);                        // for reading; -1 when it fails
int64_t ReadDescriptor(int descriptor, void *buffer, size_t size);  // bytes read, 0 at the end, -1 on error
int64_t SeekDescriptor(int descriptor, int64_t offset, int origin); // the new position, -1 on error; origin as SEEK_SET
int64_t GetDescriptorSize(int descriptor);                          // -1 on error
bool CloseDescriptor(int descriptor);
// For one that a library has made: programs that this one starts do not get it.
void KeepFromChildren(int descriptor);

// Before anything is opened: a program that was started with a closed output, say, would write into its first file.
void FillStandardDescriptors();

// Lets this process have many files open, where the system would let it have more than it gives at first: a game may
// come in thousands of archives. Not without bound, for what starts programs closes each number that could be open.
void AllowManyDescriptors();
// Some were kept back for a crash, whose handler may call this.
void UseKeptDescriptors();

} // namespace platform
