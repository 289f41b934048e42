#include "engine/kvimage/ConverterRegistry.h"

#include "engine/kvimage/ConverterSequence.h"
#include "engine/kvimage/Converters.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceData.h"

#include <algorithm>
#include <deque>

namespace kivo::image {

namespace {

class FunctionConverter : public Converter {
public:
    explicit FunctionConverter(ConvertFunction *function) : function_(function) {}
    std::shared_ptr<SurfaceData> Convert(const SurfaceData &source, PixelFormat target) const override {
        return function_(source, target);
    }

private:
    ConvertFunction *function_;
};

// The function converts each of the sources to each of the targets.
struct Rule {
    ConvertFunction *function;
    std::vector<PixelFormat> sources, targets;
};

std::vector<Rule> MakeRules() {
    std::vector<PixelFormat> astc;
    for (auto type = CompressionType::ASTC_RGBA_4x4; type <= CompressionType::ASTC_RGBA_12x12;
         type = CompressionType(int(type) + 1))
        astc.push_back(PixelFormat(type));
    const std::vector<PixelFormat> colors = {PF_A8R8G8B8, PF_A8B8G8R8};
    return {
        {ConvertMSBAlpha, {PF_R8G8B8}, {PF_A8R8G8B8}},
        {ConvertMSBAlpha, {PF_B8G8R8}, {PF_A8B8G8R8}},
        {ConvertStripMSBAlpha, {PF_A8R8G8B8}, {PF_R8G8B8}},
        {ConvertStripMSBAlpha, {PF_A8B8G8R8}, {PF_B8G8R8}},
        {ConvertOpaque, {PF_X8R8G8B8}, {PF_A8R8G8B8}},
        {ConvertOpaque, {PF_A8R8G8B8}, {PF_X8R8G8B8}},
        {ConvertSwapChannel24, {PF_R8G8B8}, {PF_B8G8R8}},
        {ConvertSwapChannel24, {PF_B8G8R8}, {PF_R8G8B8}},
        {ConvertSwapChannel32, {PF_A8R8G8B8}, {PF_A8B8G8R8}},
        {ConvertSwapChannel32, {PF_A8B8G8R8}, {PF_A8R8G8B8}},
        {ConvertRevert8888, {PF_R8G8B8A8}, {PF_A8B8G8R8}},
        {ConvertRevert8888, {PF_A8B8G8R8}, {PF_R8G8B8A8}},
        {ConvertRevert4444, {PF_R4G4B4A4}, {PF_A4B4G4R4}},
        {ConvertRevert4444, {PF_A4B4G4R4}, {PF_R4G4B4A4}},
        {ConvertAlphaToTop, {PF_R4G4B4A4}, {PF_A4R4G4B4}},
        {ConvertAlphaToBottom, {PF_A4R4G4B4}, {PF_R4G4B4A4}},
        {ConvertAlphaBitToTop, {PF_R5G5B5A1}, {PF_A1R5G5B5}},
        {Convert1555To8888, {PF_A1R5G5B5}, {PF_A8R8G8B8}},
        {Convert4444To8888, {PF_A4B4G4R4}, {PF_A8B8G8R8}},
        {Convert4444To8888, {PF_A4R4G4B4}, {PF_A8R8G8B8}},
        {Convert4444To8888, {PF_R4G4B4A4}, {PF_R8G8B8A8}},
        {Convert4444To8888, {PF_B4G4R4A4}, {PF_B8G8R8A8}},
        {Convert565To888, {PF_R5G6B5}, {PF_R8G8B8}},
        {Convert565To888, {PF_B5G6R5}, {PF_B8G8R8}},
        {ConvertShortToUbyte, {PF_R16, PF_A16}, {PF_A8}},
        {ConvertSignedShortToUbyte, {PF_R16s, PF_A16s}, {PF_A8}},
        {Convert4ShortTo4Byte, {PF_A16B16G16R16}, {PF_A8B8G8R8}},
        {Convert4ShortTo4Byte, {PF_A16R16G16B16}, {PF_A8R8G8B8}},
        {Convert4ShortTo4Byte, {PF_R16G16B16A16}, {PF_R8G8B8A8}},
        {Convert4ShortTo4ByteSwapped, {PF_B16G16R16A16}, {PF_R8G8B8A8}},
        {Convert3ShortTo3Byte, {PF_B16G16R16}, {PF_B8G8R8}},
        {Convert3ShortTo3Byte, {PF_R16G16B16}, {PF_R8G8B8}},
        {Convert2ShortTo3Ubyte, {PF_G16R16}, {PF_B8G8R8}},
        {Convert2SignedShortTo3Ubyte, {PF_G16sR16s}, {PF_B8G8R8}},
        {Convert8To8888, {PF_A8}, colors},
        {ConvertGreyTo8888, {PF_L8, PF_R16}, colors},
        {Convert1To8, {PF_A1}, {PF_A8}},
        {Convert1To8888, {PF_A1}, colors},
        {ConvertDXTC, {PF_DXT1, PF_DXT1_A1, PF_DXT3, PF_DXT5}, colors},
        {ConvertReinterpret, {PF_DXT1}, {PF_DXT1_A1}},
        {ConvertReinterpret, {PF_DXT1_A1}, {PF_DXT1}},
        {ConvertReinterpret, {PF_A8}, {PF_R8, PF_L8}}, // for devices without alpha-only formats
        {ConvertPVRTC, {PF_PVRTC_2bpp_RGB, PF_PVRTC_2bpp_RGBA, PF_PVRTC_4bpp_RGB, PF_PVRTC_4bpp_RGBA}, colors},
        {ConvertETC, {PF_ETC1, PF_ETC2_RGB8}, {PF_B8G8R8}},
        {ConvertETC, {PF_ETC2_RGB8A1, PF_ETC2_RGBA8}, {PF_A8B8G8R8}},
        {ConvertETC, {PF_EAC_R11}, {PF_R16}},
        {ConvertETC, {PF_EAC_SIGNED_R11}, {PF_R16s}},
        {ConvertETC, {PF_EAC_RG11}, {PF_G16R16}},
        {ConvertETC, {PF_EAC_SIGNED_RG11}, {PF_G16sR16s}},
        {ConvertASTC, astc, {PF_A8B8G8R8, PF_A16B16G16R16, PF_A8R8G8B8, PF_A16R16G16B16}},
        {ConvertATC, {PF_ATC_RGB, PF_ATC_RGBA_EXPLICIT_ALPHA, PF_ATC_RGBA_INTERPOLATED_ALPHA}, {PF_A8R8G8B8}},
        {Convert3DC, {PF_3DC_X, PF_3DC_XY}, {PF_A8R8G8B8}},
    };
}

} // namespace

ConverterRegistry::ConverterRegistry() {
    for (const Rule &rule : MakeRules()) {
        auto converter = std::make_shared<FunctionConverter>(rule.function);
        for (PixelFormat source : rule.sources)
            for (PixelFormat target : rule.targets) Register(source, target, converter);
    }
}

ConverterRegistry &ConverterRegistry::Instance() {
    static ConverterRegistry registry;
    return registry;
}

bool ConverterRegistry::Register(PixelFormat source, PixelFormat target, std::shared_ptr<const Converter> converter) {
    return converters_.try_emplace({source, target}, std::move(converter)).second;
}

std::shared_ptr<const Converter> ConverterRegistry::GetConverter(PixelFormat source, PixelFormat target) const {
    source = source.SetSRGB(false); // colors are used as they are stored
    if (auto direct = converters_.find({source, target}); direct != converters_.end()) return direct->second;
    std::vector<Pair> path = FindPath(source, target);
    if (path.empty()) return nullptr;
    auto sequence = std::make_shared<ConverterSequence>();
    for (const Pair &step : path) {
        ImageLogPrint(0, "Convert From %s To %s", step.first.ToString().c_str(), step.second.ToString().c_str());
        sequence->AddStep(step.second, converters_.at(step));
    }
    return sequence;
}

// Breadth-first search. If several paths have the same length, it returns the first that it finds. Targets are tried in
// the order of their numbers.
std::vector<ConverterRegistry::Pair> ConverterRegistry::FindPath(PixelFormat source, PixelFormat target) const {
    std::map<PixelFormat, PixelFormat> reachedFrom = {{source, {}}};
    std::deque<PixelFormat> queue = {source};
    while (!queue.empty() && !reachedFrom.contains(target)) {
        PixelFormat from = queue.front();
        queue.pop_front();
        for (auto edge = converters_.lower_bound({from, {}}); edge != converters_.end() && edge->first.first == from;
             ++edge)
            if (reachedFrom.try_emplace(edge->first.second, from).second) queue.push_back(edge->first.second);
    }
    std::vector<Pair> path;
    for (PixelFormat to = target; to != source && reachedFrom.contains(to); to = reachedFrom[to])
        path.insert(path.begin(), {reachedFrom[to], to});
    return path;
}

} // namespace kivo::image
