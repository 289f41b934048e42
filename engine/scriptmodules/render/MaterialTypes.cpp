// render.material, render.material_group and render.material_group_data.
#include "engine/common/Truncate.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/script/OneOf.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/scriptmodules/render/Shared.h"
#include "engine/utils/profiling/IMemMonitor.h"

#include <ranges>

namespace kivo::python::render_module {

namespace {

using Material = Counted<IMaterial>;
using Group = Counted<IMaterialGroup>;
using GroupData = Counted<IMaterialGroupData>;

constexpr char kNeedsInt[] = "a int is required!";
constexpr char kNeedsColor[] = "a long or int is required!";

// The value of a texture parameter.
using Picture = Arg<OneOf<const char *, ITexture>, "a string or render.texture is required!">;

// --- What materials and groups have in common

// "This interface is going to be dropped, please use setrendermode."
void WarnOfAlphaTest() { common::LogWarning("此接口将要废除，请使用setrendermode 接口"); }
void GetAlphaTest(PyObject *) { WarnOfAlphaTest(); }
void SetAlphaTest(PyObject *, PyObject *) { WarnOfAlphaTest(); }

Ref ToScript(const ParamValue *value) {
    bool flag;
    int32_t whole;
    float number;
    if (!value || !*value) return {};
    if (value->GetBool(flag)) return MakeValue(flag);
    if (value->GetInt(whole)) return MakeValue(whole);
    if (value->GetFloat(number)) return MakeValue(number);
    if (value->GetType() == ParamValueType::Texture) return MakeValue(value->GetTexture());
    common::LogError("not support the param type, contact the developer");
    return {};
}

// --- Materials

MaterialPtr CreateMaterialFrom(PyObject *source) {
    if (const ScriptText path{source}) {
        utils::ScopedMemMonitor monitor("Create material \"%s\"", path.Get());
        return Renderer().LoadMaterial(path);
    }
    if (Instance<Resource>::Check(source)) return Renderer().AddRefMaterial(Instance<Resource>::Of(source).Get());
    if (ITechnique *technique = Find<ITechnique>(source)) return Renderer().CreateMaterialFromTechnique(*technique);
    if (IMaterial *model = Find<IMaterial>(source)) return Renderer().CloneMaterial(*model);
    return nullptr;
}

void CreateMaterial(Material &self, PyObject *source) {
    Adopt(self, CreateMaterialFrom(source), "Material create error!");
}

// Returns a color as a signed number, because scripts compare it with colors in 32-bit ints.
template <uint32_t (IMaterial::*get)() const>
int32_t GetSigned(const IMaterial &self) {
    return int32_t((self.*get)());
}

std::optional<int> GetAlphaRef(const IMaterial &self) {
    uint8_t reference;
    return self.GetAlphaRef(reference) ? std::optional<int>(reference) : std::nullopt;
}

std::optional<double> GetAlpha(const IMaterial &self) {
    uint8_t alpha;
    return self.GetAlpha(alpha) ? std::optional(alpha / 255.0) : std::nullopt;
}

// Logs a warning if setting a texture has failed. `isTaken` is false if the material has no such texture parameter.
void CheckTexture(bool isTaken, const char *name, const char *path, const ITexture *texture) {
    if (!isTaken)
        WarnAuthor("texture variable %s not found", name);
    else if (path && *path && !texture)
        WarnAuthor("cannot load image %s", path);
}
void SetTexture(IMaterial &self, const char *name, const Picture &picture, Opt<bool>) {
    const char *path = picture.value.As<const char *>();
    const bool isTaken = path ? self.SetTextureFile(name, path) : self.SetTexture(name, picture.value.As<ITexture>());
    CheckTexture(isTaken || !self.GetParamTable(), name, path, self.GetTexture(name));
}

const char *GetTextureName(const IMaterial &self, const char *name) {
    const ITexture *texture = self.GetTexture(name);
    return texture ? texture->GetName() : nullptr;
}

void CheckMode(TransparentMode mode) {
    if (mode < TransparentMode::Unset || mode > TransparentMode::AlphaRWZTest)
        WarnAuthor("transparent_mode %d is out of range (0 to %d)", int(mode), int(TransparentMode::AlphaRWZTest));
}
void SetMode(IMaterial &self, TransparentMode mode) {
    CheckMode(mode);
    self.SetTransparentMode(mode);
}

template <bool (IMaterialTexTrans::*play)()>
void Play(IMaterial &self, int stage) {
    if (IMaterialTexTrans *transform = self.GetTexTrans(uint32_t(stage))) (transform->*play)();
}

void CheckTechnique(int kind, const char *name) {
    if (kind != ITechnique::kEffectKind || !std::strstr(name, "::"))
        WarnAuthor("invalid technique (%d, '%s'): use (render.TECH_TYPE_EFFECT, 'file::technique')", kind, name);
}
bool SetTechnique(IMaterial &self, int kind, const char *name) {
    CheckTechnique(kind, name);
    return self.SetTechniqueByName(kind, name);
}
std::string GetTechniqueName(const IMaterial &self) {
    return self.GetTechnique() ? self.GetTechnique()->GetKeyText() : "";
}

void SetVar(Self<Material> self, const char *name, PyObject *value) {
    if (ITexture *texture = Find<ITexture>(value)) return void(self->SetTexture(name, texture));
    SetTableParam([&] { return self->GetParamTable(); }, name, value);
}

Ref GetVar(const IMaterial &self, const char *name) {
    const ParamValue value = self.GetParamTable() ? self.GetParamTable()->GetEffectiveValue(name) : ParamValue();
    return ToScript(&value);
}

constexpr Methods<Material> kMaterialMethods = {
    Method<SetTexture>("set_texture",
                       "set_texture(tex_name, texture, b = 0)\n"
                       "Sets a texture, for example \"Tex0\". Takes a render.texture or a path. b has no effect."),
    Method<GetTextureName>("get_texture", "get_texture(tex_name) -> str or None\n"
                                          "Returns the name of a texture."),
    Method<Play<&IMaterialTexTrans::PlayU>>(
        "play_u", "play_u(tex_stage)\n"
                  "Starts the sideways movement that the material file defines for a texture."),
    Method<Play<&IMaterialTexTrans::PlayV>>(
        "play_v", "play_v(tex_stage)\n"
                  "Starts the vertical movement that the material file defines for a texture."),
    Method<GetTechniqueName>("get_technique_name", "get_technique_name() -> str\n"
                                                   "Returns the shader effect as \"file::technique\"."),
    Method<SetTechnique>("set_technique",
                         "set_technique(tech_type, tech_name) -> bool\n"
                         "Sets the shader effect. The type is TECH_TYPE_EFFECT, and the name \"file::technique\"."),
    Method<SetVar>("set_var", "set_var(var_name, value)\n"
                              "Sets a variable of the shader: a bool, a number, a texture, or a tuple. The first "
                              "number of a tuple must be a float: (1.0, 0, 0, 1)."),
    Method<GetVar>("get_var",
                   "get_var(var_name) -> value\n"
                   "Returns a variable of the shader: a bool, a number, or a texture. Returns None for a tuple."),
};

constexpr Attributes<Material> kMaterialAttributes = {
    Property<&IMaterial::GetLightingEnable, &IMaterial::SetLightingEnable>(
        "lighting", nullptr, "bool: Stored. The shader decides what it uses."),
    Property<[](const IMaterial &self) { return Long{self.GetDiffuse()}; }, &IMaterial::SetDiffuse>(
        "diffuse", kNeedsColor,
        "int: Stored, and not drawn. set_var(\"DiffuseMtl\", (1.0, 0, 0, 1)) changes the color."),
    Property<GetSigned<&IMaterial::GetAmbient>, &IMaterial::SetAmbient>("ambient", kNeedsColor,
                                                                        "int: Stored, and not drawn."),
    Property<GetSigned<&IMaterial::GetEmissive>, &IMaterial::SetEmissive>("emissive", kNeedsColor,
                                                                          "int: Stored, and not drawn."),
    Property<GetSigned<&IMaterial::GetSpecular>, &IMaterial::SetSpecular>("specular", kNeedsColor,
                                                                          "int: Stored, and not drawn."),
    Property<&IMaterial::GetSpecularEnable, &IMaterial::SetSpecularEnable>("specular_enable", nullptr,
                                                                           "bool: Stored, and not drawn."),
    Property<GetSigned<&IMaterial::GetPower>, &IMaterial::SetPower, int>("shininess", kNeedsInt,
                                                                         "int: Stored, and not drawn."),
    Property<GetAlphaTest, SetAlphaTest>("alpha_test_enable", nullptr,
                                         "bool: Logs a warning, and has no other effect. Use transparent_mode."),
    Property<GetAlphaRef, &IMaterial::SetAlphaRef>(
        "alpha_ref", kNeedsInt,
        "int: The lowest alpha that is drawn, from 0 to 255, if the transparent_mode tests the alpha."),
    Property<&IMaterial::GetTransparentMode, SetMode>(
        "transparent_mode", kNeedsInt,
        "int: How the material is mixed with what is behind it: a TRANSPARENT_MODE_ constant."),
    ReadOnly<GetAlpha>("alpha", "float, read-only: From 0, invisible, to 1."),
};

// --- Groups. Scripts change them through their own controller

IMaterialController &GetController(IMaterialGroup &self) {
    return *self.GetController(IMaterialGroup::kScriptController);
}

bool SetGroupTechnique(IMaterialGroup &self, int kind, const char *name) {
    CheckTechnique(kind, name);
    return GetController(self).LoadTechnique(kind, name);
}

// Whether a material has this variable. A group stores values for any name, because a later technique may need them.
bool HasVar(const IMaterialGroup &group, const char *name) {
    for (int32_t i = 0; i < group.GetMaterialCount(); ++i) {
        const IParamTable *table = group.GetMaterial(i)->GetParamTable();
        if (!table || table->Find(name) >= 0) return true;
    }
    return group.GetMaterialCount() == 0;
}

// Returns the parameter of the first material that has it.
const ParamItem *FindItem(const IMaterialGroup &group, const char *name) {
    const ParamItem *item = nullptr;
    for (int32_t i = 0; !item && i < group.GetMaterialCount(); ++i)
        if (const IParamTable *table = group.GetMaterial(i)->GetParamTable()) item = table->GetItemByName(name);
    return item;
}

void SetGroupTexture(IMaterialGroup &self, const char *name, const Picture &picture, Opt<bool>) {
    const char *path = picture.value.As<const char *>();
    if (path)
        GetController(self).SetTextureByPath(name, path);
    else
        GetController(self).SetTexture(name, picture.value.As<ITexture>());
    const ParamValue *value = GetController(self).FindParam(name);
    CheckTexture(HasVar(self, name), name, path, value ? value->GetTexture() : nullptr);
}

void SetTargetTexture(IMaterialGroup &self, const char *name, const char *target, Opt<int, 1> clearType) {
    if (!GetController(self).SetRenderTargetTexture(name, target, uint32_t(clearType)))
        WarnAuthor("render target %s not found in the pipeline", target);
}

void SetGroupVar(IMaterialGroup &self, const char *name, PyObject *value) {
    const MaterialGroupPtr held = Hold(&self); // reading the value may run script code
    const char *refused = SetNumberParam(GetController(self), name, value);
    if (refused)
        Raise(PyExc_TypeError, "SetMaterialCtrlVar error, input %stype(%s) mismatched,or name(var_value) not right!",
              PyBool_Check(value) ? "" : " ", refused);
    if (!HasVar(self, name)) return WarnAuthor("none of the materials has a variable %s", name);
    const ParamItem *item = FindItem(self, name);
    const bool isWhole = !PyFloat_Check(value) && !PyTuple_Check(value);
    if (item && isWhole && item->type != ParamValueType::Float && HoldsFloats(item->type))
        WarnAuthor("variable %s does not accept this value", name);
}

// Converts a number to the type of the materials' parameter, whichever type was set.
Ref GetGroupVar(IMaterialGroup &self, const char *name) {
    const ParamValue *value = GetController(self).FindParam(name);
    const ParamItem *item = FindItem(self, name);
    const ParamValueType type = value && item ? item->type : ParamValueType::None;
    int32_t whole;
    float number;
    if (type == ParamValueType::Float && value->GetInt(whole)) return MakeValue(double(whole));
    if (type == ParamValueType::Int && value->GetFloat(number)) return MakeValue(common::Truncate<int32_t>(number));
    return ToScript(value);
}

void Reset(IMaterialGroup &self, Opt<bool> all, Opt<bool> materials) {
    if (materials) return self.ResetAll();
    GetController(self).Reset();
    if (all) self.GetController(IMaterialGroup::kEffectController)->Reset();
}

void SetMacro(IMaterialGroup &self, const char *name, const char *value) {
    const auto has = [&](int32_t index) {
        const IMaterial *material = self.GetMaterial(index);
        const IShaderMacro *macros = material ? material->GetShaderMacro() : nullptr;
        return macros && macros->GetMacro(name);
    };
    if (const auto all = std::views::iota(0, self.GetMaterialCount()); !all.empty() && std::ranges::none_of(all, has))
        WarnAuthor("none of the materials has a macro %s", name);
    GetController(self).SetMacro(name, value);
}

TransparentMode GetGroupMode(IMaterialGroup &self) { return GetController(self).GetTransparentMode(); }
void SetGroupMode(IMaterialGroup &self, TransparentMode mode) {
    CheckMode(mode);
    GetController(self).SetTransparentMode(mode);
}

int GetGroupAlpha(IMaterialGroup &self) {
    constexpr float most = 2e9f; // still fits an int
    return int(std::fmax(std::fmin(GetController(self).GetAlpha() * 255, most), -most));
}
void SetGroupAlpha(IMaterialGroup &self, int alpha) { GetController(self).SetAlpha(float(alpha) / 255); }

constexpr Methods<Group> kGroupMethods = {
    Method<SetGroupTechnique>(
        "set_technique", "set_technique(tech_type, tech_name) -> bool\n"
                         "Sets the shader effect. The type is TECH_TYPE_EFFECT, and the name \"file::technique\"."),
    Method<SetGroupTexture>("set_texture",
                            "set_texture(tex_name, texture, b = 0)\n"
                            "Sets a texture, for example \"Tex0\". Takes a render.texture or a path. b has no effect."),
    Method<SetTargetTexture>(
        "set_rendertarget_texture",
        "set_rendertarget_texture(tex_name, rendertarget_name, clear_type = 1)\n"
        "Sets a render target of the post-processing as a texture. A stage that uses this target must be on."),
    Method<SetGroupVar>("set_var", "set_var(var_name, value)\n"
                                   "Sets a variable of the shaders: a bool, a number, or a tuple. The first number of "
                                   "a tuple must be a float: (1.0, 0, 0, 1)."),
    Method<GetGroupVar>("get_var",
                        "get_var(var_name) -> value\n"
                        "Returns a variable that was set: a bool, a number, or a texture. Returns None for a tuple."),
    Method<Reset>("reset",
                  "reset(all = False, reset_mtl = False)\n"
                  "Undoes what scripts have changed. If all is True, also what effects have changed. If reset_mtl is "
                  "True, the object shares the materials of its file again, also after enable_copy."),
    Method<&IMaterialGroup::EnableCopy>(
        "enable_copy", "enable_copy()\n"
                       "Gives the object materials of its own, so that changes do not affect others of the same file."),
    Method<SetMacro>("set_macro", "set_macro(key, val)\n"
                                  "Sets a shader macro. Call rebuild_tech afterwards."),
    Method<&IMaterialGroup::RebuildTechniques>("rebuild_tech", "rebuild_tech()\n"
                                                               "Compiles the shaders again, after set_macro."),
};

constexpr Attributes<Group> kGroupAttributes = {
    ReadOnly<&IMaterialGroup::GetMaterialCount>("count", "int, read-only: The number of materials."),
    WriteOnly<&IMaterialGroup::SetLightingEnable>("lighting", nullptr,
                                                  "bool, write-only: Stored. The shader decides what it uses."),
    WriteOnly<&IMaterialGroup::SetDiffuse>(
        "diffuse", kNeedsColor,
        "int, write-only: Stored, and not drawn. set_var(\"DiffuseMtl\", (1.0, 0, 0, 1)) changes the color."),
    WriteOnly<&IMaterialGroup::SetAmbient>("ambient", kNeedsColor, "int, write-only: Stored, and not drawn."),
    WriteOnly<&IMaterialGroup::SetEmissive>("emissive", kNeedsColor, "int, write-only: Stored, and not drawn."),
    WriteOnly<&IMaterialGroup::SetSpecular>("specular", kNeedsColor, "int, write-only: Stored, and not drawn."),
    WriteOnly<&IMaterialGroup::SetSpecularEnable>("specular_enable", nullptr,
                                                  "bool, write-only: Stored, and not drawn."),
    WriteOnly<&IMaterialGroup::SetPower, int>("shininess", kNeedsInt, "int, write-only: Stored, and not drawn."),
    WriteOnly<SetAlphaTest>("alpha_test_enable", nullptr,
                            "bool, write-only: Logs a warning, and has no other effect. Use transparent_mode."),
    WriteOnly<&IMaterialGroup::SetAlphaRef>(
        "alpha_ref", kNeedsInt,
        "int, write-only: The lowest alpha that is drawn, from 0 to 255, if the transparent_mode tests the alpha."),
    Property<GetGroupMode, SetGroupMode>(
        "transparent_mode", kNeedsInt,
        "int: How the object is mixed with what is behind it: a TRANSPARENT_MODE_ constant."),
    Property<GetGroupAlpha, SetGroupAlpha>(
        "alpha", kNeedsInt,
        "int: From 0, invisible, to 255. Needs a transparent_mode that blends, such as TRANSPARENT_MODE_ALPHA_RW_Z."),
};

// --- The materials of a mesh

using DataSource = OneOf<const char *, Resource, IMaterialGroupData>;

MaterialGroupDataPtr CreateDataFrom(const DataSource &source) {
    if (const char *path = source.As<const char *>()) {
        utils::ScopedMemMonitor monitor("Create material group data \"%s\"", path);
        return Renderer().LoadMaterialGroupData(path);
    }
    if (const Resource *resource = source.As<Resource>()) return Renderer().AddRefMaterialGroupData(resource->Get());
    return Renderer().CloneMaterialGroupData(*source.As<IMaterialGroupData>());
}

void CreateData(GroupData &self, const Arg<DataSource, "a path or a material_group_data is required!"> &source) {
    Adopt(self, CreateDataFrom(source.value), "MaterialGroupData create error!");
}

IMaterial *GetMaterial(const IMaterialGroupData &self,
                       const Arg<OneOf<const char *, int>, "an int or string is required!"> &key) {
    const char *name = key.value.As<const char *>();
    return name ? self.GetMaterialByName(name) : self.GetMaterial(*key.value.As<int>());
}

void SetMaterial(IMaterialGroupData &self, int index, IMaterial &material) {
    if (index < 0 || index >= self.GetMaterialCount())
        WarnAuthor("material %d not found: the group has %d", index, self.GetMaterialCount());
    self.SetMaterial(index, &material);
}

constexpr Methods<GroupData> kDataMethods = {
    Method<GetMaterial>("get", "get(name) -> material or None\n"
                               "Returns a material by its name or index."),
    Method<SetMaterial>("set", "set(mtl_idx, material)\n"
                               "Replaces a material, given by its index."),
};
constexpr Attributes<GroupData> kDataAttributes = {
    ReadOnly<&IMaterialGroupData::GetMaterialCount>("count", "int, read-only: The number of materials.")};

} // namespace

void AddMaterialTypes(PyObject *module) {
    AddType<Material>(
        module,
        {.name = "render.material",
         .doc = "material(source)\n"
                "How a surface looks. The source is a path, a game3d.shared_object, a technique, or another material.",
         .methods = kMaterialMethods,
         .attributes = kMaterialAttributes,
         .init = Init<CreateMaterial>,
         .text = Repr<&IMaterial::GetDisplayName>});
    AddType<Group>(
        module, {.name = "render.material_group",
                 .doc = "The materials of one object, which model.all_materials returns. Changes apply to all of them.",
                 .methods = kGroupMethods,
                 .attributes = kGroupAttributes,
                 .refusal = {&PyExc_TypeError, "material_group can not be instanced alone!"},
                 .text = "material_group"});
    AddType<GroupData>(module, {.name = "render.material_group_data",
                                .doc = "material_group_data(mtg_source)\n"
                                       "The materials of a .mtg file. The source is a path, a game3d.shared_object, or "
                                       "another material_group_data. Changes do not affect models.",
                                .methods = kDataMethods,
                                .attributes = kDataAttributes,
                                .init = Init<CreateData>,
                                .text = Repr<&IMaterialGroupData::GetGroupName>});
}

} // namespace kivo::python::render_module
