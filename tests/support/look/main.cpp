// look WORD ARGUMENTS...: checks a line about images in a game's file `expected`. See tests/game/play for the words.
// Exits with 0 if the line is true. Otherwise prints what the image contains instead.
#include "engine/common/WholeFile.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "tests/support/headless/Picture.h"

#include <iostream>
#include <sstream>

namespace {

using namespace kivo;
using tests::Picture;
using tests::Rgb;

// Reads the words of the command from left to right. Each call consumes what it returns, so the
// order of calls must match the order of the words. A missing word throws from at(), which main
// reports as a failure.
class Line {
public:
    Line(char **words, char **end) : words_(words, end) {}

    std::string Word() { return words_.at(next_++); }
    uint32_t Number(int base = 10) { return uint32_t(std::stoul(Word(), nullptr, base)); }
    // Optional, so it has to be read last. Without a further word it is 0, an exact match.
    int Tolerance() { return next_ < words_.size() ? int(Number()) : 0; }
    Picture File() {
        const std::string path = Word();
        std::string bytes;
        const bool isRead = common::ReadWholeFile(path, bytes);
        const auto file = isRead ? image::ImageLoader::Instance().Load(bytes.data(), uint32_t(bytes.size())) : nullptr;
        if (!file) throw std::runtime_error(path + " is no picture");
        // Picture counts rows from the top, so an image stored bottom up must be flipped before
        // its pixels are copied.
        if (file->IsBottomUp()) file->GetPyramid()->FlipVertical();
        return Picture(*file->GetPyramid()->GetSurface(0)->GetData());
    }

private:
    const std::vector<std::string> words_;
    size_t next_ = 0;
};

// Returns an empty string if the pictures are alike.
std::string FindDifference(const Picture &a, const Picture &b, int tolerance) {
    if (a.GetWidth() != b.GetWidth() || a.GetHeight() != b.GetHeight()) return "their sizes differ";
    for (uint32_t y = 0; y < a.GetHeight(); ++y)
        for (uint32_t x = 0; x < a.GetWidth(); ++x)
            if (a.At(x, y) != Rgb(b.At(x, y).value, tolerance))
                return (std::ostringstream() << "at " << x << ", " << y << ": " << a.At(x, y) << " and " << b.At(x, y))
                    .str();
    return {};
}

// Returns an empty string if the line is true.
std::string Check(Line line) {
    const std::string word = line.Word();
    const Picture picture = line.File();
    if (word == "alike" || word == "unlike") {
        const Picture other = line.File();
        const std::string difference = FindDifference(picture, other, line.Tolerance());
        // For "unlike" the result is inverted: a difference makes the line true and yields the
        // empty string.
        return word == "alike" ? difference : difference.empty() ? "they are alike" : "";
    }
    // These are the expected width and height for "size". Any other word takes them as a pixel's
    // position, followed by a hexadecimal color and an optional tolerance: 10 4 ff8000 2 accepts
    // 0xfe8102 at 10, 4.
    const uint32_t x = line.Number(), y = line.Number();
    std::ostringstream seen;
    if (word == "size") {
        if (picture.GetWidth() != x || picture.GetHeight() != y)
            seen << "it is " << picture.GetWidth() << " x " << picture.GetHeight();
    } else if (const uint32_t color = line.Number(16); picture.At(x, y) != Rgb(color, line.Tolerance())) {
        seen << "it is " << picture.At(x, y);
    }
    return seen.str();
}

} // namespace

// The function try block turns exceptions, such as for an unreadable file or a pixel outside the
// picture, into a message and exit code 1.
int main(int count, char **arguments) try {
    const std::string fault = Check({arguments + 1, arguments + count});
    std::cout << fault;
    return !fault.empty();
} catch (const std::exception &failure) {
    std::cout << failure.what();
    return 1;
}
