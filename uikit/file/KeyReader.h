#pragma once

#include "engine/framework/Text.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace cocos2d {

// A warning, once for each file.
void tellMisspelt(std::string_view word, std::string_view known, const std::string &file);

// Reads a map whose other keys are the affair of the editors that write it. So a slip is only a key that nobody asks
// for and that is nearly one which is missing; the reader's end tells of it.
template <class Map>
class KeyReader {
public:
    KeyReader(const Map &map, const std::string &file) : _map(map), _file(file) {}
    KeyReader(const KeyReader &) = delete;
    ~KeyReader() {
        for (const std::string &known : _asked)
            if (!_map.contains(known))
                for (const auto &[key, value] : _map)
                    if (kivo::sys::IsMisspelt(key, known) && !std::ranges::count(_asked, key))
                        tellMisspelt(key, known, _file);
    }

    // What its type's default is when there is none.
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
