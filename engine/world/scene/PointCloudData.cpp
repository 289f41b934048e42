/*
 * Reads baked light into two tables and finds the records for a point in the world. Each cell
 * holds an index into the records, so cells can share one. Read lets Reader fill the private
 * fields from the old or the chunked form, and clears the object if the reader fails. Lookups pass
 * through Locate, which turns a world point into a grid offset, and then GetCell, which checks the
 * indices.
 */
#include "engine/world/scene/PointCloudData.h"

#include "engine/common/ByteReader.h"
#include "engine/common/Truncate.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"

#include <cmath>
#include <numeric>

namespace kivo::world {

using common::LogError;
using math3d::Vector3;

namespace {

// A file starts with the magic number and a version. Chunks follow up to the end of the file, each after its type:
//
//     Header    three counts of cells; the center, the half extents, and the edge of a cell as 7 floats
//     Cells     a count, and this number of record indices
//     Records   a count, and this number of records
//
// An older file has no magic number. It only contains the data of the header, and one record for each cell.
constexpr uint32_t kMagic = 0x50047448, kNewestVersion = 1;
// Files store these as 0, 1 and 2, so the order must not change.
enum class Chunk : uint32_t { Header, Cells, Records };

// Rounds down before the conversion: -0.4 becomes -1, which GetCell rejects, and not 0.
int32_t Floor(float value) { return common::Truncate<int32_t>(std::floor(value)); }
int32_t Ceil(float value) { return common::Truncate<int32_t>(std::ceil(value)); }

} // namespace

class PointCloudData::Reader : public common::ByteReader {
public:
    Reader(PointCloudData &data, std::span<const uint8_t> bytes) : ByteReader(bytes), data_(data) {}

    void ReadOldForm() {
        ReadHeader();
        const auto [x, y, z] = data_.size_;
        const uint64_t layer = uint64_t(x) * uint64_t(y);
        if (layer > Remaining()) return Fail();
        ReadRecords(layer * uint64_t(z));
        // Cell n uses record n: a grid of 4 by 3 by 2 gets the indices 0 to 23.
        data_.cells_.resize(data_.records_.size());
        std::iota(data_.cells_.begin(), data_.cells_.end(), 0u);
    }
    // Returns false if the type is unknown.
    bool ReadChunk() {
        switch (Read<Chunk>()) {
        case Chunk::Header:
            ReadHeader();
            return true;
        case Chunk::Cells:
            ReadCells(Read<uint32_t>());
            return true;
        case Chunk::Records:
            ReadRecords(Read<uint32_t>());
            return true;
        }
        return false;
    }

private:
    Vector3 ReadVector() { return {Read<float>(), Read<float>(), Read<float>()}; }
    void ReadHeader() {
        for (int32_t &count : data_.size_)
            if (Read(count), count < 0) Fail();
        const Vector3 center = ReadVector(), half = ReadVector();
        data_.bounds_ = {center + half, center - half, half};
        // Leaves only positive, finite edges, because lookups divide by unit_.
        if (Read(data_.unit_), !std::isnormal(data_.unit_) || data_.unit_ < 0) Fail();
    }
    void ReadCells(uint32_t count) {
        // Checked before resize, so that a damaged count cannot request a huge buffer: 10 bytes
        // hold at most 2 indices. GetCell tests whether an index has a record, since the records
        // may follow later.
        if (!Ok() || count > Remaining() / sizeof(uint32_t)) return Fail();
        data_.cells_.resize(count);
        for (uint32_t &cell : data_.cells_) Read(cell);
    }
    void ReadRecords(uint64_t count) {
        if (!Ok() || count > Remaining() / sizeof(Record)) return Fail();
        data_.records_.resize(count);
        for (Record &record : data_.records_)
            for (float &coefficient : record) Read(coefficient);
    }

    PointCloudData &data_;
};

bool PointCloudData::Load(const char *path) {
    if (!path) return false;
    const game::FilePtr file = common::g_interfaces.resFileSystem->Open(path);
    if (file && Read(game::GetBytes(*file))) return true;
    LogError("Failed to load point cloud data %s", path);
    return false;
}

bool PointCloudData::Read(std::span<const uint8_t> bytes) {
    Reader reader(*this, bytes);
    if (reader.Read<uint32_t>() != kMagic) {
        // Without the magic number, these four bytes were the first count of the header and have
        // to be read again.
        reader.Seek(0);
        reader.ReadOldForm();
    } else if (reader.Read<uint32_t>() > kNewestVersion) {
        LogError("point cloud file version too new to read!");
        return false;
    } else {
        // An unknown type ends the loop, and the result is false although the data read so far
        // stays.
        while (reader.Ok() && reader.Remaining() > 0)
            if (!reader.ReadChunk()) return false;
    }
    // This resets origin, too.
    if (!reader.Ok()) *this = {};
    return reader.Ok();
}

const PointCloudData::Record *PointCloudData::GetCell(int32_t i, int32_t j, int32_t k) const {
    const auto [sizeX, sizeY, sizeZ] = size_;
    if (i < 0 || j < 0 || k < 0 || i >= sizeX || j >= sizeY || k >= sizeZ) return nullptr;
    const uint64_t row = uint64_t(j) + uint64_t(k) * uint64_t(sizeY);
    if (row >= cells_.size()) return nullptr;
    // In a grid of 4 by 3 by 2, the cell (1, 2, 1) is in row 2 + 1 * 3 = 5 and has the index 1 + 5
    // * 4 = 21.
    const uint64_t cell = uint64_t(i) + row * uint64_t(sizeX);
    return cell < cells_.size() && cells_[cell] < records_.size() ? &records_[cells_[cell]] : nullptr;
}

bool PointCloudData::Locate(const Vector3 &point, Vector3 &offset) const {
    const auto isBelow = [](const Vector3 &a, const Vector3 &b) { return a.x < b.x && a.y < b.y && a.z < b.z; };
    const Vector3 local = {point.x - origin.x, point.y - origin.y, origin.z - point.z};
    offset = local - bounds_.min;
    // A point that is outside on a single axis gets through here, so GetCell still has to check
    // the range.
    return !IsEmpty() && !isBelow(local, bounds_.min) && !isBelow(bounds_.max, local);
}

const PointCloudData::Record *PointCloudData::FindCell(const Vector3 &point) const {
    Vector3 offset;
    const auto index = [&](float distance) { return Floor((distance + 0.5f) / unit_); };
    return Locate(point, offset) ? GetCell(index(offset.x), index(offset.y), index(offset.z)) : nullptr;
}

void PointCloudData::FindCorners(const Vector3 &point, Corners &corners) const {
    Vector3 offset;
    if (!Locate(point, offset)) return;
    // With an edge of 2, an offset of 5 lies between cells 2 and 3, while an offset of 4 gives
    // cell 2 twice.
    const auto around = [&](float distance) { return std::array{Floor(distance / unit_), Ceil(distance / unit_)}; };
    const std::array x = around(offset.x), y = around(offset.y), z = around(offset.z);
    for (size_t n = 0; n < corners.size(); ++n)
        if (const Record *record = GetCell(x[n >> 2], y[n >> 1 & 1], z[n & 1])) corners[n] = record;
}

// Moves the first coefficient of each channel behind the next three. For green, packed[4] to
// packed[7] take the record's values 10, 11, 12 and 9, packed[16] to packed[19] take 13 to 16, and
// packed[25] takes 17.
std::array<float, 28> PointCloudData::Pack(const Record &record) {
    std::array<float, 28> packed;
    for (size_t channel = 0; channel < 3; ++channel) {
        const float *own = &record[9 * channel];
        for (size_t i = 0; i < 4; ++i) {
            packed[4 * channel + i] = own[(i + 1) % 4];
            packed[12 + 4 * channel + i] = own[4 + i];
        }
        packed[24 + channel] = own[8];
    }
    packed[27] = 1;
    return packed;
}

} // namespace kivo::world
