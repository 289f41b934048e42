/*
 * Exposes the text classes to scripts in two families: Label with its text field, which derive
 * from Node, and LabelNew with LabelRich, which derive from Sprite. The first part teaches the
 * Python layer two structures. TTFConfig goes both ways as a dict, and FontDefinition goes to
 * scripts alone. Exact turns a Python argument into a C++ value in two steps, Take and then Get,
 * and Value makes a Python object from a C++ value. The method tables rely on these
 * specializations, so they must stand before the tables.
 */
#include "engine/zidaruz/script/Class.h"
#include "uikit/label/LabelRich.h"
#include "uikit/label/TextFieldTTF.h"

namespace kivo::python {

// Scripts use a dict with the names of the fields as keys. A missing field has its default value.
template <>
struct Exact<cocos2d::TTFConfig> {
    // Looks up the known keys and ignores others, so a misspelled key silently leaves its field at
    // the default. For example, {"fontSize": 20} changes fontSize to 20 and nothing else.
    bool Take(PyObject *object) {
        auto take = [object]<class T>(const char *key, T &field) {
            // The reference is borrowed from the dict, so it must not be released here.
            PyObject *item = PyDict_GetItemString(object, key);
            // The type of the field picks the converter, so a new field needs just one more call
            // of take, as long as its type has an Exact.
            Exact<T> argument;
            // A missing key counts as success. The comma expression turns the assignment into
            // true, and it runs only after the item has been accepted, so a refused item leaves
            // the field unchanged.
            return !item || (argument.Take(item) && (field = argument.Get(), true));
        };
        // The check for a dict has to come first, because the lookups need one. The chain stops at
        // the first refused field, and by then the earlier fields may already have been written.
        return PyDict_Check(object) && take("fontFilePath", value.fontFilePath) && take("fontSize", value.fontSize) &&
               take("glyphs", value.glyphs) && take("customGlyphs", value.customGlyphs) &&
               take("distanceFieldEnabled", value.distanceFieldEnabled) && take("outlineSize", value.outlineSize);
    }
    // Use it only after Take has returned true. The reference points into this object and ends
    // with it.
    const cocos2d::TTFConfig &Get() const { return value; }

    // Its initial state supplies the defaults for missing keys.
    cocos2d::TTFConfig value;
};

template <>
struct Value<cocos2d::TTFConfig> {
    // The keys match those that Take reads, so change both together. The temporaries from
    // MakeValue live until the end of the full expression, and the O format takes a reference of
    // its own, so the dict keeps the objects. The enum is cast because the i format reads a plain
    // int from the variable arguments.
    static PyObject *Make(const cocos2d::TTFConfig &config) {
        return Py_BuildValue("{sOsdsisOsOsi}", "fontFilePath", MakeValue(config.fontFilePath).Get(), "fontSize",
                             double(config.fontSize), "glyphs", int(config.glyphs), "customGlyphs",
                             MakeValue(config.customGlyphs).Get(), "distanceFieldEnabled",
                             MakeValue(config.distanceFieldEnabled).Get(), "outlineSize", config.outlineSize);
    }
};

// Scripts get a dict, but cannot pass one.
template <>
struct Exact<cocos2d::FontDefinition> {
    // Refuses any object, so a script argument never becomes a FontDefinition.
    bool Take(PyObject *) { return false; }
    // No successful Take ever comes before this, so the result is just an empty definition of the
    // right type.
    cocos2d::FontDefinition Get() const { return {}; }
};

template <>
struct Value<cocos2d::FontDefinition> {
    // Of the shadow and the stroke, just the enabled flags reach the dict. The format string and
    // the arguments must stay in step, since the compiler does not match them: eight pairs, with s
    // for the key and O or i for the value.
    static PyObject *Make(const cocos2d::FontDefinition &font) {
        return Py_BuildValue("{sOsisisisOsOsOsO}", "fontName", MakeValue(font.fontName).Get(), "fontSize",
                             font.fontSize, "alignment", int(font.alignment), "vertAlignment", int(font.vertAlignment),
                             "dimensions", MakeValue(font.dimensions).Get(), "fontFillColor",
                             MakeValue(font.fontFillColor).Get(), "shadowEnabled", MakeValue(font.shadow.enabled).Get(),
                             "strokeEnabled", MakeValue(font.stroke.enabled).Get());
    }
};

} // namespace kivo::python

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

using Text = const std::string &;
using Across = TextHAlignment;
using Down = TextVAlignment;

// The static rows include settings for the whole class, such as the default font, which do not
// belong to one label. enableShadow has three forms: all arguments, a color alone, or none. The
// lambdas are needed for the shorter two because the C++ defaults apply only in a direct call, not
// through a pointer. enableOutline(color) passes -1 as the last argument.
constexpr Methods<Label> kLabel = {
    Static<"create", &Label::create>,
    Static<"createWithTTF", &Label::createWithTTF>,
    Static<"createWithSystemFont", &Label::createWithSystemFont>,
    Static<"createWithBMFont", &Label::createWithBMFont>,
    Static<"createWithCharMap", &Label::createWithCharMap>,
    Static<"setDefaultFont", &Label::setDefaultFont>,
    Static<"getDefaultFont", &Label::getDefaultFont>,
    Static<"enableDistanceField", &Label::enableDistanceField>,
    Static<"isEnableDistanceField", &Label::isEnableDistanceField>,

    Method<"setTTFConfig", &Label::setTTFConfig>,
    Method<"getTTFConfig", &Label::getTTFConfig>,
    Method<"setBMFontFilePath", &Label::setBMFontFilePath>,
    Method<"setCharMap", &Label::setCharMap>,
    Method<"setSystemFontName", &Label::setSystemFontName>,
    Method<"getSystemFontName", &Label::getSystemFontName>,
    Method<"setSystemFontSize", &Label::setSystemFontSize>,
    Method<"getSystemFontSize", &Label::getSystemFontSize>,
    Method<"requestSystemFontRefresh", &Label::requestSystemFontRefresh>,

    Method<"setString", &Label::setString>,
    Method<"getString", &Label::getString>,
    Method<"setDimensions", &Label::setDimensions>,
    Method<"getDimensions", &Label::getDimensions>,
    Method<"setMaxLineWidth", &Label::setMaxLineWidth>,
    Method<"getMaxLineWidth", &Label::getMaxLineWidth>,
    Method<"setHorizontalAlignment", &Label::setHorizontalAlignment>,
    Method<"getHorizontalAlignment", &Label::getHorizontalAlignment>,
    Method<"setVerticalAlignment", &Label::setVerticalAlignment>,
    Method<"getVerticalAlignment", &Label::getVerticalAlignment>,
    Method<"setLineHeight", &Label::setLineHeight>,
    Method<"getLineHeight", &Label::getLineHeight>,
    Method<"setAdditionalKerning", &Label::setAdditionalKerning>,
    Method<"getAdditionalKerning", &Label::getAdditionalKerning>,

    Method<"setTextColor", &Label::setTextColor>,
    Method<"getTextColor", &Label::getTextColor>,
    Method<"enableOutline", Defaults<&Label::enableOutline, -1>>,
    Method<"enableGlow", &Label::enableGlow>,
    Method<"enableShadow", &Label::enableShadow, [](Label &self, const Color4B &color) { self.enableShadow(color); },
           [](Label &self) { self.enableShadow(); }>,
    Method<"disableEffect", &Label::disableEffect>,
    Method<"enableForceDraw", &Label::enableForceDraw>,

    Method<"setRichMode", &Label::setRichMode>,
    Method<"setRichColorDef", &Label::setRichColorDef>,
    Method<"updateContent", &Label::updateContent>,
    Method<"getRealSize", &Label::getRealSize>,
    Method<"getLetter", &Label::getLetter>,
    Method<"getClickEvent", &Label::getClickEvent>,
    Method<"getLastCharPosition", &Label::getLastCharPosition>,
};

// Text, alignment and effects come from the rows of Label, its base in BindLabels.
constexpr Methods<TextFieldTTF> kTextField = {
    Static<"create", &TextFieldTTF::create>,
    Method<"attachWithIME", &TextFieldTTF::attachWithIME>,
    Method<"detachWithIME", &TextFieldTTF::detachWithIME>,
    Method<"getCharCount", &TextFieldTTF::getCharCount>,
    Method<"setPlaceHolder", &TextFieldTTF::setPlaceHolder>,
    Method<"getPlaceHolder", &TextFieldTTF::getPlaceHolder>,
    Method<"setColorSpaceHolder", &TextFieldTTF::setColorSpaceHolder>,
    Method<"getColorSpaceHolder", &TextFieldTTF::getColorSpaceHolder>,
    Method<"setSecureTextEntry", &TextFieldTTF::setSecureTextEntry>,
    Method<"isSecureTextEntry", &TextFieldTTF::isSecureTextEntry>,
};

// Scripts pass 3, 5 or 6 arguments, never 4.
template <class... Rest>
LabelNew *CreateLabelNew(Text text, Text font, float size, Rest... rest) {
    // An empty pack gives the call with 3 arguments, Size and Across give 5, and Down makes 6.
    // Whatever is not passed is filled in by create itself.
    return LabelNew::create(text, font, size, rest...);
}
template <class... Rest>
bool InitWithString(LabelNew &self, Text text, Text font, float size, Rest... rest) {
    // Works like CreateLabelNew, but on an existing label, and passes on whether it succeeded.
    return self.initWithString(text, font, size, rest...);
}

// LabelRich also has these rows, so that its errors contain its own name.
constexpr auto kInit = Method<"init", &LabelNew::init>;
// The three instances accept 3, 5 and 6 arguments, the same counts as the create row has besides
// its empty form.
constexpr auto kInitWithString =
    Method<"initWithString", &InitWithString<>, &InitWithString<Size, Across>, &InitWithString<Size, Across, Down>>;
constexpr auto kInitWithDefinition =
    Method<"initWithStringAndTextDefinition", &LabelNew::initWithStringAndTextDefinition>;
constexpr auto kSetString = Method<"setString", &LabelNew::setString>;
constexpr auto kGetString = Method<"getString", &LabelNew::getString>;
constexpr auto kSetDefinition = Method<"setTextDefinition", &LabelNew::setTextDefinition>;
constexpr auto kGetDefinition = Method<"getTextDefinition", &LabelNew::getTextDefinition>;
constexpr auto kGetDescription = Method<"getDescription", &LabelNew::getDescription>;

// Create takes 0, 3, 5 or 6 arguments. A call with 5 gives the text, font, size, dimensions and
// horizontal alignment. The script name enableOutline calls enableStroke, yet its counterpart is
// called disableStroke. setFontColor has one lambda for each color type, so the type of the
// argument picks the overload. The rows with Defaults pass true as the last argument if it is left
// out.
constexpr Methods<LabelNew> kLabelNew = {
    Static<"create", Pick<>(&LabelNew::create), &CreateLabelNew<>, &CreateLabelNew<Size, Across>,
           &CreateLabelNew<Size, Across, Down>>,
    Static<"createWithFontDefinition", &LabelNew::createWithFontDefinition>,
    kInit,
    kInitWithString,
    kInitWithDefinition,
    kSetString,
    kGetString,
    kSetDefinition,
    kGetDefinition,
    kGetDescription,
    Method<"setFontName", &LabelNew::setFontName>,
    Method<"getFontName", &LabelNew::getFontName>,
    Method<"setFontSize", &LabelNew::setFontSize>,
    Method<"getFontSize", &LabelNew::getFontSize>,
    Method<"setDimensions", &LabelNew::setDimensions>,
    Method<"getDimensions", &LabelNew::getDimensions>,
    Method<"setHorizontalAlignment", &LabelNew::setHorizontalAlignment>,
    Method<"getHorizontalAlignment", &LabelNew::getHorizontalAlignment>,
    Method<"setVerticalAlignment", &LabelNew::setVerticalAlignment>,
    Method<"getVerticalAlignment", &LabelNew::getVerticalAlignment>,
    Method<"setFontColor", [](LabelNew &self, const Color3B &color) { self.setFontColor(color); },
           [](LabelNew &self, const Color4B &color) { self.setFontColor(color); }>,
    Method<"getFontColor", &LabelNew::getFontColor>,
    Method<"enableShadow", Defaults<&LabelNew::enableShadow, true>>,
    Method<"enableOutline", Defaults<&LabelNew::enableStroke, true>>,
    Method<"disableShadow", Defaults<&LabelNew::disableShadow, true>>,
    Method<"disableStroke", Defaults<&LabelNew::disableStroke, true>>,
    Method<"setFontFillColor", Defaults<&LabelNew::setFontFillColor, true>>,
};

// Has its own create, so that scripts get a LabelRich and not a LabelNew. A row added to the
// shared constants above has to be listed in both tables.
constexpr Methods<LabelRich> kLabelRich = {
    Static<"create", &LabelRich::create>,
    kInit,
    kInitWithString,
    kInitWithDefinition,
    kSetString,
    kGetString,
    kSetDefinition,
    kGetDefinition,
    kGetDescription,
    Method<"setRichColorDef", &LabelRich::setRichColorDef>,
    Method<"getClickEvent", &LabelRich::getClickEvent>,
    Method<"getLastCharPosition", &LabelRich::getLastCharPosition>,
    Method<"removeLast", &LabelRich::removeLast>,
};

} // namespace

// Node and Sprite have to be bound already, and BindNode and BindSprites come earlier in
// KIVO_UI_BINDINGS. Here too, Label comes before TextFieldTTF and LabelNew before LabelRich.
void BindLabels() {
    BindEnum<TextHAlignment>();
    BindEnum<TextVAlignment>();
    BindEnum<GlyphCollection>();
    BindClass<Label, Node>(kCore, "Label", kLabel);
    BindClass<TextFieldTTF, Label>(kCore, "TextFieldTTF", kTextField);
    BindClass<LabelNew, Sprite>(kCore, "LabelNew", kLabelNew);
    BindClass<LabelRich, LabelNew>(kCore, "LabelRich", kLabelRich);
}

} // namespace kivo::zidaruz
