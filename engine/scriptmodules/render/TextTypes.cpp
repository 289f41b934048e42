// render.text and render.font, and the functions that make and release fonts.
#include "engine/render/font/TextItem.h"
#include "engine/scriptmodules/EncodedText.h"
#include "engine/scriptmodules/render/Shared.h"
#include "engine/utils/profiling/IMemMonitor.h"

namespace kivo::python::render_module {

using foundation::Encoding;

namespace {

// --- Texts

void CreateText(TextPtr &self, Opt<EncodedText> text, Opt<uint32_t, 0xffffffff> color, Opt<float> x, Opt<float> y,
                Opt<bool, true> isVisible, Opt<Encoding, Encoding::Utf8> encoding) {
    utils::ScopedMemMonitor monitor("Create text");
    self = Renderer().CreateText(text.value.bytes, color, x, y, isVisible, text.value.GetEncoding(encoding));
}

std::pair<float, float> GetSize(TextItem &self) {
    IFont &font = Renderer().GetTextFont(self);
    return {font.GetTextWidth(self.text, 1, self.encoding), font.GetHeight(1)};
}

void SetText(TextItem &self, EncodedText text, Opt<Encoding, Encoding::Utf8> encoding) {
    self.encoding = text.GetEncoding(encoding);
    self.text = std::move(text.bytes);
}

void SetCoord(TextItem &self, std::pair<float, float> place) { std::tie(self.x, self.y) = place; }
void SetColor(TextItem &self, uint32_t color) { self.color = color; }
void SetFont(TextItem &self, const char *name) {
    self.font = Renderer().SetFont(name);
    if (std::string_view(self.font->GetName()) != name)
        WarnAuthor("font %s not found: create it with render.create_font", name);
}

constexpr Methods<TextPtr> kTextMethods = {
    Method<SetText>("set_text", "set_text(text, encoding = game3d.ENCODING_UTF8)\n"
                                "Changes the text."),
    Method<SetCoord>("set_coord", "set_coord((x, y))\n"
                                  "Places the top left corner, in pixels."),
    Method<SetColor>("set_color", "set_color(color)\n"
                                  "Sets the color, as 0xAARRGGBB."),
    Method<SetFont>("set_font", "set_font(name)\n"
                                "Sets the font, by the name that it has from create_font."),
};

constexpr Attributes<TextPtr> kTextAttributes = {
    Field<&TextItem::visible>("visible", nullptr, "bool: Whether the text is shown."),
    ReadOnly<GetSize>("size", "tuple, read-only: (width, height) in pixels, as if the text had one line."),
    ReadOnly<&TextItem::encoding>("encoding", "int, read-only: A game3d.ENCODING_ constant."),
};

// --- Fonts

constexpr Attributes<Font> kFontAttributes = {
    Property<&IFont::GetSize, &IFont::SetSize>("size", nullptr, "float: The size of the letters, in points."),
    Property<&IFont::IsAntiAlias, &IFont::SetAntiAlias>(
        "anti_alias", nullptr,
        "bool: Whether the edges are smooth. Affects only letters that have not been shown yet."),
    Property<&IFont::IsItalic, &IFont::SetItalic>("italic", nullptr, "bool: Whether the letters are slanted."),
    Property<&IFont::IsShadow, &IFont::SetShadow>(
        "shadow", nullptr, "bool: Whether the letters have a shadow. Changing it sets stroke to the opposite."),
    Property<&IFont::IsStroke, &IFont::SetStroke>(
        "stroke", nullptr, "bool: Whether the letters have an outline. Changing it sets shadow to the opposite."),
    Property<&IFont::GetWeight, &IFont::SetWeight>("weight", "an int is required!",
                                                   "int: 400 is normal, and from 550 on the letters are bold."),
    Property<&IFont::GetFeather, &IFont::SetFeather>("feather", "a int is required!",
                                                     "int: The width of the soft edge, in pixels."),
    WriteOnly<&IFont::SetFeatherMode>("feather_mode", "a int is required!",
                                      "int, write-only: Where the soft edge is: an FFM_ constant."),
    Property<[](const IFont &self) { return Long{self.GetStrokeColor()}; }, &IFont::SetStrokeColor>(
        "stroke_color", "a long or int is required!", "int: The color of the outline, as 0xAARRGGBB."),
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
    Function<CreateFont>("create_font",
                         "create_font(font_name, face_name, size, anti_aliased = False) -> font\n"
                         "Makes a font of an installed typeface, for example \"DejaVu Sans\", in a size in points. "
                         "Texts find it by font_name. If there is a font with this name, returns that one."),
    Function<CreateFontByFilename>(
        "create_font_by_filename",
        "create_font_by_filename(font_name, file_name, size, anti_aliased = False, face_name = '') -> font\n"
        "Makes a font of a file of the game."),
    Function<ReleaseFont>("release_font", "release_font(font)\n"
                                          "Releases a font. Texts that use it get the default font."),
};

} // namespace

void AddTextTypes(PyObject *module) {
    AddType<TextPtr>(
        module,
        {.name = "render.text",
         .doc = "Kivo 3D text\ntext(text = '', color = 0xffffffff, x = 0, y = 0, visible = True, encoding = 2)\n"
                "A text on the screen. It disappears when nothing refers to it anymore.",
         .methods = kTextMethods,
         .attributes = kTextAttributes,
         .init = Init<CreateText>,
         .text = "text"});
    AddType<Font>(module, {.name = "render.font",
                           .doc = "A typeface in one size and style. create_font makes one.",
                           .attributes = kFontAttributes,
                           .refusal = {&PyExc_TypeError, "Font should be instantiated by render.create_font or "
                                                         "render.create_font_by_filename!"},
                           .text = "font"});
    AddConstants(module, kConstants);
}

FunctionTable FontFunctions() { return kFunctions; }

} // namespace kivo::python::render_module
