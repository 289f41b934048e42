/*
 * Runs the hex, Base32 and Base64 decoders and the CSV functions on arbitrary text, and aborts if
 * a decoder returns more bytes than it asked room for or a CSV line changes in a round trip.
 */
#include "tests/netbase/Helpers.h"
#include "tests/support/Fuzz.h"

using namespace kivo::netbase;
using namespace std::literals;

std::vector<std::string> FuzzSeeds() {
    return {"a,\"b,\"\"c\",\\x41\\n,\r\n0x1F,1.5\n", "Zm9vYg==", "MZXW6YTBOI======", "0fA0"};
}

void FuzzOne(std::span<const uint8_t> input) {
    const auto *text = reinterpret_cast<const char *>(input.data());
    const int size = int(input.size());
    for (auto decode : {netbase_hex_decode, netbase_base32_decode, netbase_base64_decode}) {
        // Without an output buffer, a decoder returns the room it needs.
        std::vector<char> room(decode(nullptr, size, nullptr));
        if (decode(text, size, room.data()) > int(room.size())) std::abort();
    }

    // A line that has been read must survive writing and reading again.
    StringList *fields = netbase_csv_split(text, size);
    Text line;
    netbase_csv_join(fields, &line);
    // An empty line is exempt because it reads back as no fields.
    if (ItemsOf(fields) != ItemsOf(netbase_csv_split(line.data.text, line.size)) && line.size > 0) std::abort();

    CsvReader *reader = netbase_csv_open_text(text, size);
    for (int64_t number; netbase_csv_read_row(reader) >= 0;) netbase_csv_get_int64(reader, 0, &number);
    netbase_csv_close(reader);
}
