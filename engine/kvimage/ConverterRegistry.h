#pragma once

#include "engine/kvimage/Converter.h"

#include <map>
#include <vector>

namespace kivo::image {

// Finds a conversion from one pixel format to another: a single converter, or the shortest chain of them.
class ConverterRegistry {
public:
    static ConverterRegistry &Instance();

    // Returns null if there is no chain, or if both formats are the same. Logs each step of a chain.
    std::shared_ptr<const Converter> GetConverter(PixelFormat source, PixelFormat target) const;

    // Returns false if the pair is registered already. Do not call this while other threads convert.
    bool Register(PixelFormat source, PixelFormat target, std::shared_ptr<const Converter> converter);

private:
    using Pair = std::pair<PixelFormat, PixelFormat>;

    ConverterRegistry();
    std::vector<Pair> FindPath(PixelFormat source, PixelFormat target) const;

    std::map<Pair, std::shared_ptr<const Converter>> converters_; // sorted, so a source's targets are neighbors
};

} // namespace kivo::image
