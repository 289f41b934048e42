/*
 * Feeds arbitrary bytes to the reader of binary effects and then uses what it accepts. FuzzSeeds
 * supplies two valid binaries to start from, a rich one and an empty one. FuzzOne reads the input,
 * applies the passes to a fake device, and writes the effect back.
 */
#include "tests/engine/fx/support/FxTestSupport.h"
#include "tests/support/Fuzz.h"

#include "engine/fx/DefineTemplate.h"

using namespace kivo::fx;

namespace {

// Returns the same text for every file.
class AnyFile : public IncludeOpener {
public:
    bool Locate(const std::string &, const std::string &name, std::string &path) override {
        path = name;
        return true;
    }
    bool Open(const std::string &, std::string &text) override {
        // The text must not be empty, because the reader refuses an effect with an empty shader
        // text.
        text.assign(1, 'x');
        return true;
    }
};

std::string BinaryOf(const Effect &effect) {
    uint32_t size = 0;
    auto binary = effect.ToBinary(&size, nullptr);
    // The size is needed because the binary contains zero bytes.
    return {binary.get(), size};
}

} // namespace

std::vector<std::string> FuzzSeeds() { return {BinaryOf(*test::MakeRichEffect()), BinaryOf(Effect())}; }

// Effects that the reader accepts must also work: draw them, and write them again.
void FuzzOne(std::span<const uint8_t> input) {
    static const auto opener = std::make_shared<AnyFile>();
    static const auto defineTemplate = DefineTemplate::FromText(R"({"FOG": {"type": "eitheror", "default": 0}})");
    test::FakeDevice device;
    auto effect = Effect::FromBinary(input.data(), uint32_t(input.size()), "fuzz.fx", opener, defineTemplate.get(),
                                     nullptr, &device);
    if (!effect) return;
    for (uint32_t technique = 1; technique <= effect->GetChildCount(); ++technique)
        for (uint32_t pass = 1; pass <= effect->GetPassCount(technique); ++pass)
            effect->ApplyPass(technique, pass, &device);
    BinaryOf(*effect);
}
