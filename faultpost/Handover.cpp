#include "faultpost/Handover.h"

#include "engine/common/ByteReader.h"
#include "engine/common/CrashHandover.h"

namespace kivo::faultpost {

using game::CrashHandover;
using Field = CrashHandover::Field;

std::optional<Handover> Handover::Read(std::span<const uint8_t> block) {
    common::ByteReader reader(block);
    auto word = [&](Field field) {
        reader.Seek(uint32_t(field));
        return reader.Read<uint32_t>();
    };
    auto bytes = [&](Field field) -> std::string {
        const uint32_t offset = word(field);
        if (!offset || !reader.Seek(offset)) return {};
        return std::string(reader.ReadText(reader.Read<uint32_t>()));
    };
    auto text = [&](Field field) -> std::string { return bytes(field).c_str(); }; // ends at the first zero
    Handover handover{{int(word(Field::ProcessId)), int(word(Field::ThreadId)), word(Field::ExceptionPointers)},
                      word(Field::DumpType),
                      word(Field::ExceptionCode),
                      text(Field::DumpFile),
                      text(Field::LogFile),
                      text(Field::PlayerInfo),
                      text(Field::RecentLines),
                      bytes(Field::ModuleTable)};
    return reader.Ok() ? std::optional(std::move(handover)) : std::nullopt;
}

std::optional<Handover> Handover::Fetch() {
    platform::SharedBlock block;
    if (!block.Open(CrashHandover::kBlockName)) return std::nullopt;
    const size_t size = std::min<uint64_t>(block.Size(), CrashHandover::kBlockSize);
    void *view = block.Map(0, size);
    if (!view) return std::nullopt;
    auto handover = Read({static_cast<const uint8_t *>(view), size});
    platform::SharedBlock::Unmap(view, size);
    return handover;
}

} // namespace kivo::faultpost
