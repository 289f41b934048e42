#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::render {

// Replaces techniques by others at each shader level, so that the same material file uses cheaper shaders on a slower
// machine. Thread-safe.
//
//     <Kivo><Effects>
//       <Effect Name="fx\skin.fx::TShader" Level1="common\shader\model.fx::TShader" Level2="..."/>
//     </Effects></Kivo>
class ShaderConfig {
public:
    static ShaderConfig &Instance();

    // Both replace the table. If the file is missing or cannot be parsed, the table does not change.
    bool Open(const char *path);
    bool Parse(std::string_view bytes, const char *path = "in a text");

    // Returns the full name to use at a level. At level 0, this is the name itself. At negative levels, and above the
    // last level in the list, it is the last name in the list. Empty if there is no entry for the name.
    std::optional<std::string> GetLevelName(std::string_view name, int32_t level) const;

    // The renderer's shader level. It applies to techniques that are requested from now on.
    void SetLevel(int32_t level);
    int32_t GetLevel() const { return level_; }
    // Changes with the table and with the level. Never 0.
    uint32_t GetVersion() const { return version_; }

private:
    ShaderConfig() = default;
    ~ShaderConfig() = delete; // lives as long as the process

    mutable std::mutex lock_;
    std::map<std::string, std::vector<std::string>, std::less<>> names_; // each list by level
    std::atomic<int32_t> level_ = 0;
    std::atomic<uint32_t> version_ = 1;
};

} // namespace kivo::render
