// Reads any answer of a speech service.
#include "engine/voice/speech/SpeechProtocol.h"
#include "tests/support/Fuzz.h"

// One seed for each spelling of the answer's fields, with a huge number, a nested null and an
// escaped surrogate pair to mutate.
std::vector<std::string> FuzzSeeds() {
    return {R"({"err_no": 3300, "err_msg": "bad", "sn": [1e99, {"a": null}]})",
            R"({"ret_code": 0, "ret_msg": "", "result": ["one", "\u4e8c\ud83d\ude00"]})"};
}

void FuzzOne(std::span<const uint8_t> input) {
    kivo::voice::ParseResponse({reinterpret_cast<const char *>(input.data()), input.size()});
}
