#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

// File access by file descriptor, for code that passes descriptors on. Everything else uses InputFile.
namespace platform {

int OpenDescriptor(const std::string &path);                        // for reading; -1 when it fails
int64_t ReadDescriptor(int descriptor, void *buffer, size_t size);  // bytes read, 0 at the end, -1 on error
int64_t SeekDescriptor(int descriptor, int64_t offset, int origin); // the new position, -1 on error; origin as SEEK_SET
int64_t GetDescriptorSize(int descriptor);                          // -1 on error
bool CloseDescriptor(int descriptor);
// Child processes will not inherit the descriptor. For descriptors that a library has opened.
void SetCloseOnExec(int descriptor);

// Opens /dev/null in place of standard input, output and error if they are closed. Otherwise, output could end up in
// the first file that the program opens. Call before opening anything.
void FillStandardDescriptors();

// Raises the process's limit of open files, because a game may consist of thousands of archives. The new limit is not
// the highest possible, because code that starts programs closes every descriptor up to the limit.
void RaiseDescriptorLimit();
// Makes some more descriptors available, which RaiseDescriptorLimit has reserved for a crash handler.
void UseReservedDescriptors();

} // namespace platform
