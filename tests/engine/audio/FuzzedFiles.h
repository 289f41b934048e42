#pragma once

#include "platform/sound/System.h"

#include <map>

namespace kivo::tests {

// The sound system without a device. Reads files from memory.
struct FuzzedFiles {
    static inline std::map<std::string, std::string> files;

    static platform::sound::System &GetSystem() {
        static const std::unique_ptr<platform::sound::System> system = [] {
            std::unique_ptr<platform::sound::System> made;
            platform::sound::System::Create({4, {Open, Close, Read, Seek}, false}, made);
            return made;
        }();
        return *system;
    }
    static void Render(size_t frames) {
        std::vector<int16_t> samples(frames * 2);
        GetSystem().Render(samples);
    }

private:
    using Result = platform::sound::Result;
    struct Handle {
        std::string_view bytes;
        size_t position = 0;
    };

    static Result Open(const char *name, bool, uint32_t *size, void **handle) {
        if (!files.contains(name)) return Result::FileNotFound;
        *size = uint32_t(files[name].size());
        *handle = new Handle{files[name]};
        return Result::Ok;
    }
    static Result Close(void *handle) {
        delete static_cast<Handle *>(handle);
        return Result::Ok;
    }
    static Result Read(void *handle, void *buffer, uint32_t count, uint32_t *read) {
        Handle &file = *static_cast<Handle *>(handle);
        file.position += *read = uint32_t(file.bytes.copy(static_cast<char *>(buffer), count, file.position));
        return *read ? Result::Ok : Result::FileEof;
    }
    static Result Seek(void *handle, uint32_t position) {
        static_cast<Handle *>(handle)->position = position;
        return Result::Ok;
    }
};

} // namespace kivo::tests
