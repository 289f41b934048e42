// render.text and render.font, and the functions that make and release fonts.
#include "engine/render/font/TextItem.h"
#include "engine/scriptmodules/WrittenText.h"
#include "engine/scriptmodules/render/Shared.h"
#include "engine/utils/profiling/IMemMonitor.h"

namespace kivo::python::render_module {

using foundation::Encoding;

namespace {

// --- Texts

void CreateText(TextPtr &self, Opt<WrittenText> text, Opt<uint32_t, 0xffffffff> color, Opt<float> x, Opt<float> y,
                Opt<bool, true> isVisible, Opt<Encoding, Encoding::Utf8> encoding) {
    utils::ScopedMemMonitor monitor("Create text");
    self = Renderer().CreateText(text.value.bytes, color, x, y, isVisible, text.value.GetEncoding(encoding));
}

std::pair<float, float> GetSize(TextItem &self) {
    IFont &font = Renderer().GetTextFont(self);
    return {font.GetTextWidth(self.text, 1, self.encoding), font.GetHeight(1)};
}

void SetText(TextItem &self, WrittenText text, Opt<Encoding, Encoding::Utf8> encoding) {
    self.encoding = text.GetEncoding(encoding);
    self.text = std::move(text.bytes);
}

void SetCoord(TextItem &self, std::pair<float, float> place) { std::tie(self.x, self.y) = place; }
void SetColor(TextItem &self, uint32_t color) { self.color = color; }
void SetFont(TextItem &self, const char *name) {
    self.font = Renderer().SetFont(name);
    if (std::string_view(self.font->GetName()) != name)
        WarnAuthor("there is no font %s: render.create_font makes one", name);
}

constexpr Methods<TextPtr> kTextMethods = {
    Method<SetText>("set_text", "set_text(text, encoding = game3d.ENCODING_UTF8)"),
    Method<SetCoord>("set_coord", "set_coord((x, y)); its top left, in pixels"),
    Method<SetColor>("set_color", "set_color(color)"),
    Method<SetFont>("set_font", "set_font(name); as given to create_font"),
};

constexpr Attributes<TextPtr> kTextAttributes = {
    Field<&TextItem::visible>("visible"),
    ReadOnly<GetSize>("size", "the width of all characters in one line, and that line's height"),
    ReadOnly<&TextItem::encoding>("encoding"),
};

// --- Fonts

constexpr Attributes<Font> kFontAttributes = {
    Property<&IFont::GetSize, &IFont::SetSize>("size"),
    Property<&IFont::IsAntiAlias, &IFont::SetAntiAlias>("anti_alias"),
    Property<&IFont::IsItalic, &IFont::SetItalic>("italic"),
    Property<&IFont::IsShadow, &IFont::SetShadow>("shadow", nullptr, "a change makes stroke its opposite"),
    Property<&IFont::IsStroke, &IFont::SetStroke>("stroke", nullptr, "a change makes shadow its opposite"),
    Property<&IFont::GetWeight, &IFont::SetWeight>("weight", "an int is required!"),
    Property<&IFont::GetFeather, &IFont::SetFeather>("feather", "a int is required!"),
    WriteOnly<&IFont::SetFeatherMode>("feather_mode", "a int is required!"),
    Property<[](const IFont &self) { return Long{self.GetStrokeColor()}; }, &IFont::SetStrokeColor>(
        "stroke_color", "a long or int is required!"),
};

constexpr Constant kConstants[] = {
    {"FFM_ALL", FeatherMode::All},
    {"FFM_INNER", FeatherMode::Inner},
    {"FFM_OUTER", FeatherMode::Outer},
};

Font CreateFont(const char *name, const char *face, float size, Opt<bool> isAntiAliased) {
    return {Renderer().CreateFont(name, face, size, isAntiAliased)};
}

Font CreateFontByFilename(const char *name, const char *file, float size, Opt<bool> isAntiAliased, OptText<""> face) {
    return {Renderer().CreateFontByFilename(name, file, size, isAntiAliased, face)};
}

void ReleaseFont(Arg<Font, "a render.font is required!", &PyExc_ValueError> wrapper) {
    Renderer().ReleaseFont(std::exchange(wrapper.value.font, nullptr).get());
}

constexpr PyMethodDef kFunctions[] = {
    Function<CreateFont>("create_font", "create_font(font_name, face_name, size, anti_aliased = False) -> font; the "
                                        "one of that name if there is one"),
    Function<CreateFontByFilename>(
        "create_font_by_filename",
        "create_font_by_filename(font_name, file_name, size, anti_aliased = False, face_name = '') -> font"),
    Function<ReleaseFont>("release_font", "release_font(font); its texts go on with the default font"),
};

} // namespace

void AddTextTypes(PyObject *module) {
    AddType<TextPtr>(module, {.name = "render.text",
                              .doc = "Kivo 3D text\n"
                                     "text(text = '', color = 0xffffffff, x = 0, y = 0, visible = True, encoding = 2); "
                                     "stands on the screen for as long as the object lives",
                              .methods = kTextMethods,
                              .attributes = kTextAttributes,
                              .init = Init<CreateText>,
                              .text = "text"});
    AddType<Font>(module, {.name = "render.font",
                           .doc = "A face in one size and style",
                           .attributes = kFontAttributes,
                           .refusal = {&PyExc_TypeError, "Font should be instantiated by render.create_font or "
                                                         "render.create_font_by_filename!"},
                           .text = "font"});
    AddConstants(module, kConstants);
}

FunctionTable FontFunctions() { return kFunctions; }

} // namespace kivo::python::render_module
