#pragma once

#include "engine/kvimage/Converter.h"

#include <map>
#include <vector>

namespace kivo::image {

// Knows a way from one pixel format to another: a single converter, or the shortest chain of them.
class ConverterRegistry {
public:
    static ConverterRegistry &Instance();

    // Empty when no chain leads from one to the other, and for two equal formats. Each step of a chain is logged.
    std::shared_ptr<const Converter> GetConverter(PixelFormat source, PixelFormat target) const;

    // False when the pair is known. Not while other threads convert.
    bool Register(PixelFormat source, PixelFormat target, std::shared_ptr<const Converter> converter);

private:
    using Pair = std::pair<PixelFormat, PixelFormat>;

    ConverterRegistry();
    std::vector<Pair> FindPath(PixelFormat source, PixelFormat target) const;

    std::map<Pair, std::shared_ptr<const Converter>> converters_; // also the graph: a source's targets stand together
};

} // namespace kivo::image
