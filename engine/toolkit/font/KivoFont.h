#pragma once

#include "engine/common/module/IBase.h"

#include <cstdint>
#include <string>
#include <vector>

namespace kivo::toolkit {

// Describes the font that a caller wants.
struct FontParam {
    std::string family;
    std::string secondName; // stored, but not used by any font
    float size = 12;        // points for fonts of the system, pixels for those of files
    int kind = 2;           // 5 after a font has been set up with it
    bool italic = false;
    bool bold = false;

    bool operator==(const FontParam &) const = default;
};

// The picture of one character.
struct FontGlyph {
    int width = 0; // pixels
    int rows = 0;
    int left = 0; // from the pen to the picture's left edge
    int top = 0;  // from the baseline up to its top edge
    int pitch = 0;
    int levels = 0;   // a pixel's byte is its coverage, 0 to levels - 1
    int advanceX = 0; // movement of the pen, pixels
    int advanceY = 0;
    std::vector<uint8_t> pixels; // rows * pitch bytes, from the top down
};

// A font family in one style and size. FontManager and Win32FontContext create fonts. Use on one thread at a time.
class KivoFont : public foundation::Implements<KivoFont> {
public:
    static constexpr uint32_t kTypeId = 6012;
    static constexpr const char *kTypeName = "KivoFont";

    // IsValid returns the same result later.
    bool Init(const FontParam &param);

    const FontParam &GetParam() const { return param_; }
    bool IsValid() const { return valid_; }
    // Pixels; 0 until Init succeeds.
    float GetAscent() const { return metrics_.ascent; }
    float GetDescent() const { return metrics_.descent; } // negative: it lies below the baseline
    float GetHeight() const { return metrics_.height; }
    float GetLineSpacing() const { return metrics_.lineSpacing; }

protected:
    struct Metrics {
        float ascent = 0;
        float descent = 0;
        float height = 0;
        float lineSpacing = 0;
    };

    // Sets the metrics, and changes `param` to the properties that the font really has.
    virtual bool Setup(FontParam &param) = 0;

    static constexpr int kReadyKind = 5;

    Metrics metrics_;

private:
    FontParam param_;
    bool valid_ = false;
};

// A font that is installed on the system.
class SystemFont : public foundation::Implements<SystemFont, KivoFont> {
public:
    static constexpr uint32_t kTypeId = 6013;
    static constexpr const char *kTypeName = "SystemFont";
};

} // namespace kivo::toolkit
