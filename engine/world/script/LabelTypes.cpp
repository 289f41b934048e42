// world.textobject and world.simuiobject

#include "engine/render/IRenderer.h"
#include "engine/script/Extend.h"
#include "engine/script/Mistakes.h"
#include "engine/scriptmodules/EncodedText.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/world/label/SimUiObjectMgr.h"
#include "engine/world/label/TextObject.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"

namespace kivo::world {

using namespace python;
using foundation::Encoding;
using math3d::Color32;
using math3d::Vector2;

namespace {

using EncodingArg = Opt<Encoding, Encoding::Utf8>;

render::FontPtr RequireFont(const char *name) {
    render::FontPtr font = common::g_interfaces.renderer->SetFont(name);
    if (!font) Raise(PyExc_RuntimeError, "There is no font for the text!");
    if (*name && font->GetName() != std::string_view(name))
        WarnAuthor("font %s not found: create it with render.create_font", name);
    return font;
}

template <class I, auto get>
NumberPair GetPair(const I &self) {
    return {(self.*get)()};
}

// --- Texts

constexpr char kDeadText[] = "Invalid textobject which has been destroyed!";
struct PyTextObject : PyKind<PyTextObject, ITextObject, PyVisibleObject, kDeadText> {};

void CreateText(PyTextObject &self, EncodedText text, const char *fontName, Opt<PyObject *> place,
                EncodingArg encoding) {
    RequireWorld();
    GraphOperation operation;
    IScene *scene = place.value ? &PyScene::Require(place) : nullptr;
    const render::FontPtr font = RequireFont(fontName);
    ITextObject *object = scene ? scene->CreateTextObject(text.bytes, font, text.GetEncoding(encoding))
                                : TextObjectRegistry::Instance().Create(text.bytes, font, Encoding::Utf8);
    if (!object) Raise(PyExc_RuntimeError, "The text could not be made!");
    self.Bind(*object);
}

std::tuple<int, int, int> GetTextColor(const ITextObject &self) {
    return {self.GetColor().Red(), self.GetColor().Green(), self.GetColor().Blue()};
}
void SetTextColor(ITextObject &self, ScriptColor color) {
    self.SetColor(WithAlpha(color.value.ToARGB32(), self.GetColor().Alpha()));
}
int GetTextAlpha(const ITextObject &self) { return self.GetColor().Alpha(); }
void SetTextAlpha(ITextObject &self, Bits alpha) { self.SetColor(WithAlpha(self.GetColor(), alpha)); }

void SetBackground(ITextObject &self, PyObject *texture) {
    self.SetBgnTexture(texture == Py_None ? nullptr
                                          : &ReadValue<render::ITexture>(texture, "a render.texture is required!"));
}

constexpr Methods<PyTextObject> kTextMethods = {
    Method<SetBackground>("set_bgn_texture", "set_bgn_texture(texture)\n"
                                             "Shows a texture behind the text. None removes it."),
};

constexpr Attributes<PyTextObject> kTextAttributes = {
    Property<GetTextColor, SetTextColor>("color", nullptr,
                                         "tuple: (red, green, blue) from 0 to 255. You can also set 0xRRGGBB."),
    Property<GetTextAlpha, SetTextAlpha>("alpha", nullptr, "int: From 0, invisible, to 255."),
    Property<GetPair<ITextObject, &ITextObject::GetScale>, &ITextObject::SetScale, NumberPair>(
        "scale", nullptr, "tuple: The factors for width and height."),
    Property<GetPair<ITextObject, &ITextObject::GetBgnScale>, &ITextObject::SetBgnScale, NumberPair>(
        "bgn_scale", nullptr, "tuple: The factors for width and height of the background texture."),
    ReadOnly<&ITextObject::GetWidth>("width", "float, read-only: The width of the text in pixels."),
    ReadOnly<&ITextObject::GetHeight>("height", "float, read-only: The height of the text in pixels."),
};

// --- Panels

using Panel = ISimUiObject;
constexpr char kDeadPanel[] = "Invalid simuiobject which has been destroyed!";
struct PySimUiObject : PyKind<PySimUiObject, Panel, PyVisibleObject, kDeadPanel> {};

void CreatePanel(PySimUiObject &self, PyObject *pictures, Opt<PyObject *> place, Opt<int32_t> depth) {
    RequireWorld();
    GraphOperation operation;
    constexpr char kError[] = "Invalid argument 0,not a texture or texture group!";
    render::ITexture *texture = Instance<Texture>::Check(pictures) ? &ReadValue<render::ITexture>(pictures) : nullptr;
    render::ITextureGroup *group = texture ? nullptr : &ReadValue<render::ITextureGroup>(pictures, kError);
    SimUiObjectRegistry &registry = SimUiObjectRegistry::Instance();
    Panel *panel = nullptr;
    if (!place.value || place.value == Py_None)
        panel = group ? registry.CreateFromTextureGroup(*group, depth) : registry.CreateFromTexture(texture, depth);
    else if (IScene &scene = PyScene::Require(place); group)
        panel = scene.CreateSimUiObjectEx(*group, depth);
    else
        panel = scene.CreateSimUiObject(texture, depth);
    if (!panel) Raise(PyExc_RuntimeError, "The simple UI object could not be made!");
    self.Bind(*panel);
}

int32_t AddImage(Self<PySimUiObject> self, Arguments arguments) {
    if (arguments.Count() < 3) Raise(PyExc_TypeError, "incorrect argument count!");
    Vector2 position;
    int layer = 0;
    if (arguments.Count() < 6) {
        const char *clip = nullptr;
        arguments.Parse("sff|i", &clip, &position.x, &position.y, &layer);
        return self->AddImageUi(clip, position, layer);
    }
    int left = 0, top = 0, width = 0, height = 0;
    arguments.Parse("iiiiff|i", &left, &top, &width, &height, &position.x, &position.y, &layer);
    return self->AddImageUi({float(left), float(top)}, {float(width), float(height)}, position, layer);
}

int32_t AddText(Panel &self, EncodedText text, const char *fontName, float x, float y, EncodingArg encoding) {
    return self.AddTextUi(text.bytes, RequireFont(fontName), {x, y}, text.GetEncoding(encoding), INT32_MAX);
}

// Warns if the part does not exist or does not accept the value: images have no text, and texts no image.
bool Expect(int32_t id, bool isDone) {
    if (!isDone) WarnAuthor("part %d of the simuiobject not found, or it does not accept this value", id);
    return isDone;
}

bool SetText(Panel &self, int32_t id, EncodedText text, EncodingArg encoding) {
    return Expect(id, self.SetText(id, text.bytes, text.GetEncoding(encoding)));
}

template <auto set, class... Values>
bool SetPart(Panel &self, int32_t id, Values... values) {
    return Expect(id, (self.*set)(id, values...));
}

template <auto set>
bool SetOfPart(Panel &self, int32_t id, float x, float y) {
    return Expect(id, (self.*set)(id, {x, y}));
}

bool SetPartColor(Self<PySimUiObject> self, int32_t id, PyObject *value) {
    if (!PyTuple_Check(value))
        return Expect(id, self->SetUiColor(id, uint32_t(ReadValue<uint64_t>(value, "a dword or tuple is required!"))));
    if (PyTuple_GET_SIZE(value) != 4) Raise(PyExc_ValueError, "tuple size must be 4!");
    const auto [a, r, g, b] = ReadValue<std::array<Bits, 4>>(value);
    return Expect(id, self->SetUiColor(id, {uint8_t(a), uint8_t(r), uint8_t(g), uint8_t(b)}));
}

bool SetPartAlpha(Panel &self, int32_t id, int32_t alpha) {
    Color32 color;
    return Expect(id, self.GetUiColor(id, color)) && self.SetUiColor(id, WithAlpha(color, uint32_t(alpha)));
}

NumberPair GetPartSize(const Panel &self, int32_t id) {
    Vector2 size;
    Expect(id, self.GetUiSize(id, size));
    return {size};
}

float GetPartRotation(const Panel &self, int32_t id) {
    float angle = 0;
    Expect(id, self.GetUiRotateZ(id, angle));
    return angle;
}

bool SetPartDepth(Panel &self, int32_t id, bool on, std::optional<float> factor) {
    return Expect(id, self.SetUiFillZ(id, on, factor.value_or(1)));
}

NumberPair GetScreenPos(const Panel &self) {
    Vector2 position;
    if (!self.GetScreenPos(position)) Raise(PyExc_Exception, "the coordinate system type is not SIMUI_SPACE_SCREEN!");
    return {position};
}

void SetSpaceType(Panel &self, int32_t space) {
    if (space != 0 && space != 1) Raise(PyExc_ValueError, "incorrect coordinate system type!");
    self.SetSpaceType(SimUiSpace(space));
}

constexpr Methods<PySimUiObject> kPanelMethods = {
    Method<AddImage>("add_image_ui",
                     "add_image_ui(left, top, w, h, posx, posy, render_order = 0) -> id\nadd_image_ui(clip_name, posx, "
                     "posy, render_order = 0) -> id\n"
                     "Adds a part of the texture, given in pixels of the texture or by its name in the texture group. "
                     "posx and posy are pixels from the anchor. A greater render_order is on top. Returns -1 if the "
                     "texture group has no such name."),
    Method<AddText>("add_text_ui", "add_text_ui(text, fontname, posx, posy, encoding = ENCODING_UTF8) -> id\n"
                                   "Adds a text. posx and posy are pixels from the anchor."),
    Method<SetText>("set_text", "set_text(id, text, encoding = ENCODING_UTF8) -> bool\n"
                                "Changes a text."),
    Method<&Panel::RemoveUi>("remove_ui", "remove_ui(id) -> bool\n"
                                          "Removes an image or a text."),
    Method<SetOfPart<&Panel::SetUiPos>>("set_ui_pos", "set_ui_pos(id, x, y) -> bool\n"
                                                      "Moves a part. x and y are pixels from the anchor."),
    Method<SetPartColor>("set_ui_color",
                         "set_ui_color(id, color) -> bool\n"
                         "Colors a part. The color is 0xAARRGGBB or (alpha, red, green, blue) up to 255."),
    Method<SetPartAlpha>("set_ui_alpha", "set_ui_alpha(id, alpha) -> bool\n"
                                         "Sets how solid a part is, from 0 to 255."),
    Method<SetPart<&Panel::SetUiSaturate, int32_t>>(
        "set_ui_saturate", "set_ui_saturate(id, saturate) -> bool\n"
                           "Sets how colorful a part is: 255 is normal, and lower values are grayer."),
    Method<SetOfPart<&Panel::SetImageUiHorPercent>>(
        "set_imageui_horpercent",
        "set_imageui_horpercent(id, start, end) -> bool\n"
        "Shows only a horizontal section of an image, from 0 to 1, for example for a health bar."),
    Method<SetOfPart<&Panel::SetImageUiVerPercent>>("set_imageui_verpercent",
                                                    "set_imageui_verpercent(id, start, end) -> bool\n"
                                                    "Shows only a vertical section of an image, from 0 to 1."),
    Method<GetPartSize>("get_ui_size", "get_ui_size(id) -> (x, y)\n"
                                       "Returns the size of a part in pixels."),
    Method<SetOfPart<&Panel::SetUiSize>>("set_ui_size", "set_ui_size(id, x, y) -> bool\n"
                                                        "Sets the size of a part in pixels."),
    Method<SetOfPart<&Panel::SetUiScale>>("set_ui_scale", "set_ui_scale(id, x, y) -> bool\n"
                                                          "Sets the factors for width and height of a part."),
    Method<SetPart<&Panel::SetUiRotateZ, float>>("set_ui_rotate_z", "set_ui_rotate_z(id, radians) -> bool\n"
                                                                    "Rotates a part."),
    Method<GetPartRotation>("get_ui_rotate_z", "get_ui_rotate_z(id) -> radians\n"
                                               "Returns the rotation of a part."),
    Method<SetOfPart<&Panel::SetUiAlign>>(
        "set_ui_align",
        "set_ui_align(id, x_align, y_align) -> bool\n"
        "Sets which point of a part is at its position, from 0 to 1 in each direction. 0.5 is the middle."),
    Method<SetPartDepth>("set_ui_fill_z", "set_ui_fill_z(id, fill_z, scale_z = 1) -> bool\n"
                                          "If fill_z is True, objects of the scene can hide the part."),
    Method<SetPart<&Panel::SetUiTextureFlip, bool, bool>>("set_ui_texture_flip",
                                                          "set_ui_texture_flip(id, flip_h, flip_v) -> bool\n"
                                                          "Mirrors an image."),
    Method<[](Panel &self, float distance) { return self.SetCullingDist(distance), true; }>(
        "set_culling_dist", "set_culling_dist(dist) -> True\n"
                            "Hides the panel if the camera is further away than this. 0 never hides it."),
    Method<[](Panel &self, float rate, float min, float max) { return self.SetAutoScaleRate(rate, min, max), true; }>(
        "set_auto_scale_rate",
        "set_auto_scale_rate(rate, min_scale, max_scale) -> True\n"
        "Makes the panel smaller with distance: its scale is rate / distance, within the limits."),
};

constexpr Attributes<PySimUiObject> kPanelAttributes = {
    Property<GetPair<Panel, &Panel::GetScale>, &Panel::SetScale, NumberPair>(
        "scale", nullptr, "tuple: The factors for width and height of the panel."),
    Property<GetScreenPos, &Panel::SetScreenPos, NumberPair>(
        "screen_pos", nullptr, "tuple: (x, y) in pixels of the window, if space_type is SIMUI_SPACE_SCREEN."),
    Property<&Panel::GetSpaceType, SetSpaceType>(
        "space_type", nullptr,
        "int: SIMUI_SPACE_WORLD for a panel at a place in the world, or SIMUI_SPACE_SCREEN for one at screen_pos."),
    Property<&Panel::GetDepth, &Panel::SetDepth>("depth", nullptr, "int: A panel with a greater depth is on top."),
};

void EnablePostProcess(IScene &scene, bool on) {
    if (auto *panels = FindManager<SimUiObjectMgr>(scene)) panels->EnablePostProcess(on);
}

constexpr Methods<PyScene> kSceneMethods = {
    Method<EnablePostProcess>("simui_enable_post_process",
                              "simui_enable_post_process(enable)\n"
                              "Sets whether the post-processing also changes the panels of the scene."),
};

} // namespace

bool AddLabelTypes(PyObject *module) {
    return AddKindType<PyTextObject>(
               module, TypeId::kTextObject,
               {.name = "world.textobject",
                .doc = "textobject(text, fontname, scene, encoding)\n"
                       "A text that appears at its place in the world, always in the same size. "
                       "render.create_font makes a font. Without a scene, add it to one with add_object.",
                .methods = kTextMethods,
                .attributes = kTextAttributes,
                .init = Init<CreateText, "text", "fontname", "scene", "encoding">,
                .text = Repr<GetNameOrRaise<PyTextObject, kDeadText>>,
                .isSubclassable = false}) &&
           AddKindType<PySimUiObject>(
               module, TypeId::kSimUiObject,
               {.name = "world.simuiobject",
                .doc = "simuiobject(texture, scene, depth)\nsimuiobject(texture_group, scene, depth)\n"
                       "A panel of images and texts that appears at its place in the world, for example a health bar.",
                .methods = kPanelMethods,
                .attributes = kPanelAttributes,
                .init = Init<CreatePanel, "texture_texture_group", "scene", "depth">,
                .text = Repr<GetNameOrRaise<PySimUiObject, kDeadPanel>>,
                .isSubclassable = false}) &&
           AddMethods<PyScene>(kSceneMethods);
}

} // namespace kivo::world
