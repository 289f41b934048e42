#pragma once

#include "uikit/label/LetterBatches.h"

#include <optional>

namespace cocos2d {

class GLProgram;
class Node;
class RenderTexture;

// What lies round the letters of a label: an outline or a glow, and a shadow.
//
// The letters of a TrueType font have their outline or glow in them, and a program draws both. Others get it from
// copies all round; faded, those are first drawn into a texture, so that they fade as one. So is any text that a
// program for pictures is to draw.
class LabelEffects {
public:
    enum class Kind { None, Outline, Glow };
    struct Settings {
        Kind kind = Kind::None;
        Color4B color = Color4B::BLACK;
        int outlineSize = 0;
        std::optional<LetterBatches::Copy> shadow;
    };
    // In place of the kit's own.
    struct CustomProgram {
        RefPtr<GLProgramState> state; // may be null
        bool takesPicture = false;    // of the text with its effects, not the letters
        bool operator==(const CustomProgram &) const = default;
    };
    // What the texels of the letters are.
    enum class Letters { Pictures, Coverage, ScaledCoverage };

    LabelEffects();
    ~LabelEffects();

    // --- Programs

    // Answers the state that the label shows: the custom one, or its own of the program that its letters need.
    RefPtr<GLProgramState> choosePrograms(const Settings &settings, Letters letters, const CustomProgram &custom);
    // Whether choosePrograms may choose that one for letters.
    static bool isOwnProgram(const GLProgram *program);
    // That draws the letters.
    GLProgramState *getTextState() const { return _textState; }
    // Of the text and the effect. Without a program for the effect all colour is in the vertices, so that such labels
    // have one material and are drawn together.
    void setColors(const Settings &settings, const Color4B &text, uint8_t opacity);
    bool hasTextColor() const { return _effectState; }

    // --- Letters

    // Whether drawAsPicture is to draw them. Their quads are opaque then.
    bool isDrawnAsPicture(const Settings &settings, Letters letters, uint8_t opacity) const {
        return _pictureState || (letters == Letters::Pictures && settings.kind != Kind::None && opacity < 255);
    }
    // The shadow, and what stands for an effect that the letters have not in them; that is tinted.
    static std::vector<LetterBatches::Copy> listCopies(const Settings &settings, Letters letters, const Color3B &tint,
                                                       bool areHard);

    void draw(LetterBatches &letters, const Node &label, IRenderer &renderer, const Mat4 &transform, uint32_t flags);
    // The same by way of a texture. That is drawn anew when the letters have changed.
    void drawAsPicture(LetterBatches &letters, bool haveChanged, const Node &label, IRenderer &renderer,
                       const Mat4 &transform, uint32_t flags);

private:
    RefPtr<GLProgramState> _ownState;
    RefPtr<GLProgramState> _textState; // that or a custom one
    RefPtr<GLProgramState> _copiesState;
    RefPtr<GLProgramState> _effectState;
    RefPtr<GLProgramState> _pictureState; // a custom one that takes the text as a picture
    bool _hasCustomState = false;
    bool _drawsEffectApart = false;
    RefPtr<RenderTexture> _picture;
};

} // namespace cocos2d
