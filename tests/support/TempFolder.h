#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>

namespace kivo::tests {

// Creates an empty temporary folder, and makes it the current folder as long as the object exists.
class TempFolder {
public:
    TempFolder() : previous_(std::filesystem::current_path()) {
        std::string name = (std::filesystem::temp_directory_path() / "kivo-test-XXXXXX").string();
        path_ = std::filesystem::canonical(mkdtemp(name.data()));
        std::filesystem::current_path(path_);
    }
    ~TempFolder() {
        std::filesystem::current_path(previous_);
        std::filesystem::remove_all(path_);
    }
    TempFolder(const TempFolder &) = delete;
    TempFolder &operator=(const TempFolder &) = delete;

    const std::filesystem::path &Path() const { return path_; }

    // Names are relative to the folder and use '/'. Creates missing folders.
    void Write(const std::string &name, std::string_view bytes) const {
        std::filesystem::create_directories((path_ / name).parent_path());
        std::ofstream(path_ / name, std::ios::binary).write(bytes.data(), std::streamsize(bytes.size()));
    }
    std::string Read(const std::string &name) const {
        std::ostringstream bytes;
        bytes << std::ifstream(path_ / name, std::ios::binary).rdbuf();
        return bytes.str();
    }

private:
    std::filesystem::path previous_;
    std::filesystem::path path_;
};

} // namespace kivo::tests
