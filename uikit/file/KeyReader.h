#pragma once

#include "engine/framework/Text.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace cocos2d {

// Logs a warning, but each one only once.
void logMisspelling(std::string_view word, std::string_view known, const std::string &file);

// Reads a map from a file whose other keys belong to the editor that wrote it. So a key is only reported as misspelled
// if the reader has not asked for it, and if it resembles a key that is missing. The destructor does this.
template <class Map>
class KeyReader {
public:
    KeyReader(const Map &map, const std::string &file) : _map(map), _file(file) {}
    KeyReader(const KeyReader &) = delete;
    ~KeyReader() {
        for (const std::string &known : _asked)
            if (!_map.contains(known))
                for (const auto &[key, value] : _map)
                    if (kivo::sys::IsMisspelled(key, known) && !std::ranges::count(_asked, key))
                        logMisspelling(key, known, _file);
    }

    // Returns the default value of the type if the key is missing.
    typename Map::mapped_type operator[](std::string key) {
        const auto found = _map.find(_asked.emplace_back(std::move(key)));
        return found == _map.end() ? typename Map::mapped_type() : found->second;
    }

private:
    const Map &_map;
    const std::string &_file;
    std::vector<std::string> _asked;
};

} // namespace cocos2d
