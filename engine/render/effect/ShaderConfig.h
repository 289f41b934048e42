#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::render {

// Which technique stands in for another at each shader level, so that one material file draws with cheaper shaders on a
// weaker machine. Any thread may call.
//
//     <Kivo><Effects>
//       <Effect Name="fx\skin.fx::TShader" Level1="common\shader\model.fx::TShader" Level2="..."/>
//     </Effects></Kivo>
class ShaderConfig {
public:
    static ShaderConfig &Instance();

    // Both replace the table. What is missing or does not parse leaves it as it was.
    bool Open(const char *path);
    bool Parse(std::string_view bytes, const char *path = "in a text");

    // The full name to use at a level: the name itself at 0, the last one that is listed at all higher and at negative
    // levels. Nothing for a name without an entry.
    std::optional<std::string> GetLevelName(std::string_view name, int32_t level) const;

    // The renderer's shader level, which techniques are looked up for. Those that have been handed out stay.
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
