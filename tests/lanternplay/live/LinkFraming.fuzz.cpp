#include "lanternplay/live/link/LinkFraming.h"
#include "tests/support/Fuzz.h"

using namespace kivo::lanternplay;

static constexpr uint8_t kKey[] = {1, 2, 3};

std::vector<std::string> FuzzSeeds() {
    LinkWriter writer;
    writer.Add(R"({"cmd": 262, "exchange": "abc"})");
    writer.SetKey(kKey);
    for (const std::string &payload : {std::string("{}"), std::string(), std::string(200, 'x')}) writer.Add(payload);
    const auto bytes = writer.GetBytes().GetStretch();
    return {{bytes.begin(), bytes.end()}};
}

// Splits the input into steps, and sets the key after the first frame.
static std::vector<std::string> Read(std::span<const uint8_t> input, size_t step) {
    std::vector<uint8_t> bytes(input.begin(), input.end());
    std::vector<std::string> payloads;
    LinkReader reader;
    for (size_t at = 0; at < bytes.size(); at += step) {
        reader.Add(std::span(bytes).subspan(at, std::min(step, bytes.size() - at)));
        while (reader.PeekSize() > 0) {
            payloads.push_back(reader.Take());
            if (payloads.size() == 1) reader.SetKey(kKey);
        }
    }
    return payloads;
}

// The size of the steps must not change the result.
void FuzzOne(std::span<const uint8_t> input) {
    if (Read(input, 7) != Read(input, input.size())) std::abort();
}
