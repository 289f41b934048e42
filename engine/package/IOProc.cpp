#include "engine/package/IOProc.h"

#include "platform/Descriptor.h"
#include "platform/Files.h"

#include <algorithm>
#include <cstdio>
#include <limits>

namespace kivo::package {

BaseIOProc &BaseIOProc::Instance() {
    static BaseIOProc instance;
    return instance;
}

int32_t BaseIOProc::Open(const char *path) { return platform::OpenDescriptor(platform::FindPathNoCase(path)); }

int32_t BaseIOProc::Read(int32_t descriptor, void *buffer, uint32_t size) {
    constexpr uint32_t kMaxResponseSize = std::numeric_limits<int32_t>::max();
    return int32_t(platform::ReadDescriptor(descriptor, buffer, std::min(size, kMaxResponseSize)));
}

bool BaseIOProc::Close(int32_t descriptor) { return platform::CloseDescriptor(descriptor); }

int64_t BaseIOProc::Seek(int32_t descriptor, int64_t offset, SeekOrigin origin) {
    static constexpr int kOrigins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    return platform::SeekDescriptor(descriptor, offset, kOrigins[size_t(origin)]);
}

int64_t BaseIOProc::Size(int32_t descriptor) { return platform::GetDescriptorSize(descriptor); }

} // namespace kivo::package
