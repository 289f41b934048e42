#include "tests/support/Fuzz.h"
#include "tests/support/uikit/RecordingHal.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/richtext/RichText.h"

using namespace cocos2d;

std::vector<std::string> FuzzSeeds() {
    return {"a <color=FF8000FF>b\nc\nd</color><size=9><outline=2 color=000000FF><shadow>é中\U0001F600</shadow></size>",
            "<link=\"x\"><u=FF0000FF>link</u></link><br><img=\"a.png\" scale=0.5><fontname=\"Serif\">w w<b></"};
}

// Also lays the text out, because the markup chooses fonts and sizes.
void FuzzOne(std::span<const uint8_t> input) {
    static auto *const device = new kivo::tests::RecordingHal;
    device->recording = false;
    const std::string markup(input.begin(), input.end());
    ui::RichText::create(markup, "DejaVu Sans", 12, {float(input.size() % 64), 0})->formatText();
    AutoreleasePool::getCurrent()->clear();
}
