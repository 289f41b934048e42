/*
 * Turns single bytes into UTF-16 units, keeping a lead byte in `lead_` until the next call brings
 * its partner.
 */
#include "engine/toolkit/GbkJoiner.h"

#include "engine/common/ByteReader.h"
#include "engine/framework/EncodingConverter.h"

#include <string>
#include <utility>

namespace kivo::toolkit {

constexpr uint8_t kFirstLeadByte = 0x81;
constexpr uint8_t kFirstTrailByte = 0x40;

char16_t GbkJoiner::Add(uint8_t byte) {
    if (!lead_ && byte >= kFirstLeadByte) {
        lead_ = byte;
        return 0;
    }
    // Clears `lead_` on every path from here, so a bad pair cannot affect later bytes. Before an
    // impossible second byte, the lead byte is dropped.
    char bytes[] = {static_cast<char>(std::exchange(lead_, uint8_t{0})), static_cast<char>(byte)};
    if (!bytes[0] || byte < kFirstTrailByte) return byte;
    std::string units;
    if (!foundation::ConvertText({bytes, 2}, foundation::Encoding::Cp936, foundation::Encoding::Utf16, units))
        return '?';
    return common::LoadNumber<char16_t>(reinterpret_cast<const uint8_t *>(units.data()));
}

} // namespace kivo::toolkit
