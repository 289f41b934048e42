/*
 * Turns parameters into frames for a byte stream and back. A frame is a body between square
 * brackets, and brackets and backslashes inside are escaped, so a raw bracket always marks a
 * boundary. The body is a header followed by parameters, each with a type number before its value.
 * A receiver first extracts and unescapes one body, then parses it.
 */
#include "lanternplay/ipc/IPCMessage.h"

#include "engine/common/ByteWriter.h"

namespace kivo::lanternplay {

namespace {

// Characters, and the letters that represent them after a backslash.
constexpr std::string_view kSpecial = "\\[]", kEscaped = "\\LR";

struct FrameWriter {
    template <class Number>
    void Put(Number number) {
        uint8_t bytes[sizeof number];
        common::StoreNumber(bytes, number);
        for (const uint8_t byte : bytes) {
            // Works on single bytes, so lengths and numbers are escaped too. A byte with the value
            // 91 is a '[' and becomes the two characters \L.
            const size_t special = kSpecial.find(char(byte));
            if (special != kSpecial.npos) frame += '\\';
            frame += special != kSpecial.npos ? kEscaped[special] : char(byte);
        }
    }
    void Put(const IPCHeader &header) {
        for (const uint32_t word : header) Put(word);
    }
    template <class Unit>
    void Put(const std::basic_string<Unit> &text) {
        // Counts units, not bytes: three char16_t units give 3, followed by 6 bytes before
        // escaping.
        Put(uint32_t(text.size()));
        for (const Unit unit : text) Put(unit);
    }
    void Serialize(const IPCParam &param) {
        // The position in the variant is the type number, so the order of its alternatives must
        // match the IPT_ values that Parse expects.
        Put(uint32_t(param.index()));
        std::visit([this](const auto &value) { Put(value); }, param);
    }

    std::string &frame;
};

// The text ends at its first zero.
template <class Unit>
std::basic_string<Unit> ReadText(common::ByteReader &in) {
    // Multiplied in 64 bits, because a count of 0x80000000 with two-byte units would wrap to 0 in
    // 32 bits. All units are consumed here, so the next parameter is found even if the text ends
    // early.
    const std::span<const uint8_t> bytes = in.ReadBytes(uint64_t{in.Read<uint32_t>()} * sizeof(Unit));
    std::basic_string<Unit> text;
    for (size_t at = 0; at < bytes.size() && common::LoadNumber<Unit>(&bytes[at]); at += sizeof(Unit))
        text += common::LoadNumber<Unit>(&bytes[at]);
    return text;
}

IPCParam Parse(common::ByteReader &in) {
    switch (in.Read<uint32_t>()) {
    case IPT_HEADER:
        // Braces guarantee that the three reads happen from left to right.
        return IPCHeader{in.Read<uint32_t>(), in.Read<uint32_t>(), in.Read<uint32_t>()};
    case IPT_INT:
        return in.Read<int32_t>();
    case IPT_BYTE:
        return in.Read<uint8_t>();
    case IPT_STRING:
        return ReadText<char>(in);
    case IPT_WSTRING:
        return ReadText<char16_t>(in);
    default:
        return 0;
    }
}

// Reverses the escaping, so \R becomes ']'. An unknown letter is dropped together with its
// backslash, and so is a backslash at the very end.
void IPCFrameUnescape(std::string_view escaped, std::string &body) {
    body.clear();
    for (size_t at = 0; at < escaped.size(); ++at) {
        if (escaped[at] != '\\')
            body += escaped[at];
        else if (const size_t special = ++at < escaped.size() ? kEscaped.find(escaped[at]) : kEscaped.npos;
                 special != kEscaped.npos)
            body += kSpecial[special];
    }
}

} // namespace

void IPCFrameWrite(std::span<const IPCParam> params, std::string &frame) {
    // Replaces the old contents of `frame`, and the writer then appends to it by reference.
    FrameWriter writer{frame = "["};
    writer.Serialize(IPCHeader{});
    for (const IPCParam &param : params) writer.Serialize(param);
    frame += ']';
}

// Returns how many characters the caller can discard, or 0 if there is no complete frame with a
// body yet.
size_t IPCFrameExtract(std::string_view received, std::string &body) {
    for (size_t end = 0; (end = received.find(']', received.find('[', end))) != received.npos;) {
        // Takes the last '[' before the end, so a frame that was cut off is skipped: "[a[bc]"
        // gives the body "bc" and returns 6.
        const size_t start = received.rfind('[', end) + 1;
        if (start == end) continue;
        IPCFrameUnescape(received.substr(start, end - start), body);
        return end + 1;
    }
    return 0;
}

void IPCMessageParse(std::string_view body, IPCMessage &message) {
    common::ByteReader in(body.data(), body.size());
    const IPCParam first = Parse(in);
    // Without a valid header at the start, the header is all zeros.
    message.header = in.Ok() && first.index() == IPT_HEADER ? std::get<IPCHeader>(first) : IPCHeader{};
    message.params.clear();
    // Parsing continues until a read fails. The parameter of that last attempt is incomplete or
    // absent, and is not stored.
    for (IPCParam param = Parse(in); in.Ok(); param = Parse(in)) message.params.push_back(std::move(param));
}

} // namespace kivo::lanternplay
