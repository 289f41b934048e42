#pragma once

#include "uikit/label/LetterBatches.h"

#include <optional>

namespace cocos2d {

class GLProgram;
class Node;
class RenderTexture;

// Draws the outline, glow and shadow of a label's letters.
//
// The letters of a TrueType font contain their outline or glow, and one program draws both. For other fonts, copies of
// the letters are drawn around them. If such a label is faded, it is first drawn into a texture, so that it fades as a
// whole. The same is done with every text that is drawn by a program for pictures.
class LabelEffects {
public:
    enum class Kind { None, Outline, Glow };
    struct Settings {
        Kind kind = Kind::None;
        Color4B color = Color4B::BLACK;
        int outlineSize = 0;
        std::optional<LetterBatches::Copy> shadow;
    };
    // Replaces the UI's own program.
    struct CustomProgram {
        RefPtr<GLProgramState> state; // may be null
        bool takesPicture = false;    // gets a picture of the text with its effects instead of the letters
        bool operator==(const CustomProgram &) const = default;
    };
    // What the texels of the letters contain.
    enum class Letters { Pictures, Coverage, ScaledCoverage };

    LabelEffects();
    ~LabelEffects();

    // --- Programs

    // Returns the state for the label: the custom one, or its own state with the program that its letters need.
    RefPtr<GLProgramState> choosePrograms(const Settings &settings, Letters letters, const CustomProgram &custom);
    // True if choosePrograms() may choose this program for letters.
    static bool isOwnProgram(const GLProgram *program);
    // The state that draws the letters.
    GLProgramState *getTextState() const { return _textState; }
    // Sets the colors of the text and the effect. If there is no program for the effect, all colors are in the
    // vertices, so that such labels have the same material and are drawn together.
    void setColors(const Settings &settings, const Color4B &text, uint8_t opacity);
    bool hasTextColor() const { return _effectState; }

    // --- Letters

    // True if the letters must be drawn with drawAsPicture(). Their quads are then opaque.
    bool isDrawnAsPicture(const Settings &settings, Letters letters, uint8_t opacity) const {
        return _pictureState || (letters == Letters::Pictures && settings.kind != Kind::None && opacity < 255);
    }
    // Lists the copies of the letters for the shadow, and for an effect that the letters do not contain. Only the
    // effect is tinted.
    static std::vector<LetterBatches::Copy> listCopies(const Settings &settings, Letters letters, const Color3B &tint,
                                                       bool areHard);

    void draw(LetterBatches &letters, const Node &label, IRenderer &renderer, const Mat4 &transform, uint32_t flags);
    // Draws by way of a texture, which is drawn again when the letters have changed.
    void drawAsPicture(LetterBatches &letters, bool haveChanged, const Node &label, IRenderer &renderer,
                       const Mat4 &transform, uint32_t flags);

private:
    RefPtr<GLProgramState> _ownState;
    RefPtr<GLProgramState> _textState; // _ownState or a custom state
    RefPtr<GLProgramState> _copiesState;
    RefPtr<GLProgramState> _effectState;
    RefPtr<GLProgramState> _pictureState; // custom state that draws the text as a picture
    bool _hasCustomState = false;
    bool _drawsEffectSeparately = false;
    RefPtr<RenderTexture> _picture;
};

} // namespace cocos2d
