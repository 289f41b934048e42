#include "engine/world/scenefile/ChunkGrid.h"

#include "engine/common/ByteText.h"
#include "engine/common/NumberText.h"
#include "engine/common/log/LogPrint.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/scenefile/RingOrder.h"

#include <cfloat>
#include <cmath>
#include <ranges>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr int32_t kReach = ChunkGrid::kReach;
// The largest chunk index and number of rings. The sum of two of them fits into an int.
constexpr float kMaxCoordinate = 1e8f;

std::optional<size_t> GetBit(const ChunkId &chunk) {
    if (chunk.x < -kReach || chunk.x >= kReach || chunk.z < -kReach || chunk.z >= kReach) return {};
    return size_t((chunk.z + kReach) * 2 * kReach + chunk.x + kReach);
}

} // namespace

std::string ChunkId::GetName() const {
    return (lod == 0 ? "" : 'l' + std::to_string(lod) + '_') + std::to_string(x) + '_' + std::to_string(z);
}

std::optional<ChunkId> ChunkId::ParseChunkName(std::string_view name) {
    const size_t mark = name.find('_');
    ChunkId chunk;
    if (mark == name.npos || !common::ReadNumber(name.substr(0, mark), chunk.x) ||
        !common::ReadNumber(name.substr(mark + 1), chunk.z))
        return {};
    return chunk;
}

void ChunkGrid::Read(const utils::XmlDoc &header) {
    // The string contains words of 32 bits, each with 8 hexadecimal digits. The highest digit comes first.
    const std::string digits = xml::String(header, "ChunkRecord");
    fine_.reset();
    for (size_t i = 0; i < std::min(digits.size(), fine_.size() / 4); ++i) {
        const int digit = std::max(common::HexDigitValue(digits[i]), 0);
        for (size_t bit = 0; bit < 4; ++bit) fine_[4 * (i ^ 7) + bit] = digit >> bit & 1;
    }
    SetSize(0, xml::Float(header, "ChunkSize", 640));
    SetSize(1, 3 * GetSize(0));
    SetSize(1, xml::Float(header, "LODChunkSize"));

    const utils::XmlDoc coarse = header.FindChild("LODChunk");
    SetSize(1, xml::Float(coarse, "ChunkSize"));
    const std::string list = xml::String(coarse, "ChunkRecord");
    std::vector<int32_t> numbers;
    for (const auto field : std::views::split(list, ','))
        if (int32_t number; common::ReadNumber({field.begin(), field.end()}, number)) numbers.push_back(number);
    for (size_t i = 0; i + 1 < numbers.size(); i += 2) coarse_.insert({numbers[i], numbers[i + 1], 1});
}

void ChunkGrid::SetSize(int32_t lod, float size) {
    if (size >= 1 && std::isfinite(size)) sizes_[lod != 0] = size;
}

bool ChunkGrid::HasChunk(const ChunkId &chunk) const {
    if (chunk.lod == 1) return coarse_.contains(chunk);
    if (chunk.lod != 0) return common::LogError("invalid LOD for chunk %d, %d", chunk.x, chunk.z), false;
    const std::optional<size_t> bit = GetBit(chunk);
    return bit && fine_[*bit];
}

void ChunkGrid::SetChunkFlag(const ChunkId &chunk, bool on) {
    if (chunk.lod != 0 && chunk.lod != 1) return common::LogError("only support one LOD!");
    if (chunk.lod == 1 && on) coarse_.insert(chunk);
    if (chunk.lod == 1 && !on) coarse_.erase(chunk);
    if (const std::optional<size_t> bit = GetBit(chunk); bit && chunk.lod == 0) fine_[*bit] = on;
}

std::optional<ChunkId> ChunkGrid::WorldToChunk(const Vector3 &position, int32_t lod) const {
    const Vector3 place = (position - origin) / GetSize(lod);
    const float x = std::floor(place.x + 0.5f), z = std::floor(place.z + 0.5f);
    if (!(std::abs(x) <= kMaxCoordinate && std::abs(z) <= kMaxCoordinate)) return {};
    return ChunkId{int32_t(x), int32_t(z), lod};
}

Vector3 ChunkGrid::GetCenter(const ChunkId &chunk) const {
    return origin + Vector3{float(chunk.x), 0, float(chunk.z)} * GetSize(chunk.lod);
}

// The viewer's own chunk is the first ring. On level 0, it is needed at any range.
int32_t ChunkGrid::CountRings(int32_t lod, float range) const {
    const float rings = std::ceil(range / GetSize(lod));
    return rings >= 1 ? int32_t(std::min(rings, kMaxCoordinate)) : lod == 0;
}

std::vector<ChunkId> ChunkGrid::ListAround(const ChunkId &center, float range) const {
    const int32_t reach = CountRings(center.lod, range) - 1;
    const auto turnOf = [&](const ChunkId &chunk) {
        return GetRingTurn(int64_t(chunk.x) - center.x, int64_t(chunk.z) - center.z);
    };
    std::vector<ChunkId> chunks;
    if (center.lod == 0 && fine_.any()) {
        for (int32_t z = std::max(center.z - reach, -kReach); z <= std::min(center.z + reach, kReach); ++z)
            for (int32_t x = std::max(center.x - reach, -kReach); x <= std::min(center.x + reach, kReach); ++x)
                if (HasChunk({x, z})) chunks.push_back({x, z});
    } else if (center.lod != 0) {
        for (const ChunkId &chunk : coarse_)
            if (std::get<0>(turnOf(chunk)) <= reach) chunks.push_back(chunk);
    }
    std::ranges::sort(chunks, {}, turnOf);
    return chunks;
}

AABB ChunkGrid::GetKeptRegion(const ChunkId &center, float range) const {
    const auto rings = float(CountRings(center.lod, range));
    // With many rings, kShare alone would leave out the last ring, which would then be dropped as soon as it is loaded.
    constexpr float kShare = 0.8f;
    const float reach = std::max((center.lod == 0 ? rings - 0.5f : rings) * kShare, rings - 1) * GetSize(center.lod);
    const Vector3 middle = GetCenter(center), half = {reach, center.lod == 0 ? FLT_MAX : reach, reach};
    return {middle + half, middle - half, half};
}

} // namespace kivo::world
