// Effects, their cache, and the settings of textures.
#include "engine/loading/RecordData.h"
#include "engine/scriptmodules/render/Shared.h"
#include "engine/world/IWorld.h"
#include "engine/world/IWorldController.h"

namespace kivo::python::render_module {

namespace {

// Fails without setting an exception. The reason is only in the log.
[[noreturn]] void Refuse(const char *reason) {
    // The message must be logged first, because RaisePending does not return.
    common::LogError("%s", reason);
    RaisePending();
}

// Reads the strings in a list or a tuple.
std::vector<std::string> ReadStrings(PyObject *items, const char *refusal) {
    // The caller must have checked that `items` is a list or a tuple, because the two
    // PySequence_Fast macros below read its memory without a check. ReadMacros does this with
    // PyTuple_Check, and PreloadEffectCache with PyList_Check. An empty sequence gives an empty
    // vector.
    std::vector<std::string> strings;
    for (PyObject *item : std::span(PySequence_Fast_ITEMS(items), size_t(PySequence_Fast_GET_SIZE(items)))) {
        const ScriptText text(item);
        // One item that is not text refuses the whole sequence, so callers never get a part of it.
        if (!text) Refuse(refusal);
        // The text is copied into a string of its own, because `text` exists only for this round
        // of the loop.
        strings.emplace_back(text.Get());
    }
    return strings;
}

// Turns a dict of names and tuples into macro definitions. For example, {"FOG": ("0", "1")}
// becomes an entry "FOG" with the two strings "0" and "1". The argument must be a dict, which
// CreateEffectCache checks. A single bad key or value refuses all of it.
MacroDefinitions ReadMacros(PyObject *dictionary) {
    MacroDefinitions macros;
    // PyDict_Next lends these references, so they must not be released here. The dict must not
    // gain or lose keys during the loop.
    PyObject *key, *values;
    // PyDict_Next moves `position` forward itself, which is why the loop has no step of its own.
    // The position is not an index and must start at 0.
    for (Py_ssize_t position = 0; PyDict_Next(dictionary, &position, &key, &values);) {
        const ScriptText name(key);
        if (!name) Refuse("Only PyDict with string keys can be converted to Shader Macro.");
        // Only tuples are accepted here, although ReadStrings could read a list as well. The check
        // has to come before the call, because ReadStrings does not look at the type.
        if (!PyTuple_Check(values)) Refuse("Only PyDict with tuple values can be converted to Shader Macro.");
        macros[name.Get()] = ReadStrings(values, "Macro value must be String.");
    }
    return macros;
}

// The type of `source` decides between two ways: text is the path of a macro file, and a dict
// holds the macros themselves. An object of another type matches neither branch, so nothing is
// compiled and no error is raised.
void CreateEffectCache(PyObject *source, const char *folder, const char *list, Opt<int> number) {
    if (const ScriptText path{source})
        Renderer().CreateEffectCache(path, folder, list, number);
    else if (PyDict_Check(source))
        Renderer().CreateEffectCacheWithMacros(ReadMacros(source), folder, list, number);
}

// Checks and copies the whole dict before the renderer is called, so a bad entry at the end means
// that nothing is loaded, not that the entries before it are. Wrong effect paths raise a TypeError
// with a text, while wrong key lists go through Refuse, which leaves its reason in the log.
bool PreloadEffectCache(PyObject *dictionary) {
    if (!PyDict_Check(dictionary)) Raise(PyExc_TypeError, "preload_effect_cache needs dict as param");
    if (PyDict_Size(dictionary) == 0) Raise(PyExc_TypeError, "preload_effect_cache with param size 0.");
    std::vector<EffectPreloadEntry> entries;
    PyObject *effect, *keys;
    for (Py_ssize_t position = 0; PyDict_Next(dictionary, &position, &effect, &keys);) {
        const ScriptText path(effect);
        if (!path) Raise(PyExc_TypeError, "Effect path must be string type.");
        // The keys must be in a list, while the macros of ReadMacros must be in tuples. An empty
        // list passes and gives an entry without keys.
        if (!PyList_Check(keys)) Refuse("Effect cache items must be list");
        entries.push_back({path.Get(), ReadStrings(keys, "Effect cache item must be string")});
    }
    return Renderer().PreloadEffectCache(entries);
}

std::pair<int, int> GetPreloadProgress() {
    const auto [done, total] = Renderer().GetPreloadEffectCacheProgress();
    // The progress depends on how fast the loading runs, so both numbers pass through
    // RecordOrReplay before scripts see them. The braces guarantee that `done` is handled before
    // `total`. Keep this order, because a recording of the two values depends on it.
    return {common::RecordOrReplay(done), common::RecordOrReplay(total)};
}

Ref GetTextures() {
    // This vector owns the characters that `items` points to. It must stay alive and unchanged
    // until TupleOf has read them.
    const std::vector<std::string> names = Renderer().GetTextureNames();
    std::vector<const char *> items;
    // An empty name becomes a null pointer and is not left out, so `items` has as many entries as
    // there are textures.
    for (const std::string &name : names) items.push_back(name.empty() ? nullptr : name.c_str());
    return TupleOf(items);
}

// The rule stays in the signature because scripts pass it as the first of two arguments. Without
// it, the level would be read from the wrong place.
void SetSkipLevel(const char * /*rule*/, uint32_t level) { Renderer().SetTextureSkipLevel(level); }
// Does nothing, but scripts that call it keep working, and their argument is still read as a
// number.
void SetManageMode(uint32_t) {}

// The settings of samplers belong to the world's controller and not to the renderer, so both
// functions below fetch it here. It is looked up for each call and not stored.
world::IWorldController &GetWorldController() { return Service<world::IWorld>::Get().GetWorldController(); }
// Without max_anisotropy, the controller gets 0, so a call with only a filter also replaces an
// anisotropy that was set before.
void SetSamplerFilter(uint32_t filter, Opt<uint32_t> anisotropy) {
    GetWorldController().SetSamplerFilter(filter, anisotropy);
}
void SetSamplerLodBias(float bias) { GetWorldController().SetSamplerMipLodBias(bias); }

// Types after a member, as in pre_load_effect, spell out the arguments that scripts pass. Opt
// marks those that can be left out, so tech_name may be missing. Keep the defaults in the help
// texts equal to those in the Opt types, because nothing compares them.
constexpr PyMethodDef kFunctions[] = {
    Function<&IRenderer::PreloadTechnique, const char *, Opt<const char *>>(
        "pre_load_effect", "pre_load_effect(effect_name, tech_name = None) -> bool\n"
                           "Prepares a shader effect before it is needed."),
    Function<&IRenderer::SetEffectParser, const char *, const char *>(
        "set_effect_praser",
        "set_effect_praser(org, substitue)\n"
        "Lets material files that name one technique get another one from now on. An empty string ends this."),
    Function<CreateEffectCache>(
        "create_effect_cache",
        "create_effect_cache(macros, folder, list_file, count = 0)\n"
        "Compiles shaders for the shader cache, with all combinations of macros, and writes the list cache_identity "
        "into a folder. macros is a file, or a dict of names and tuples of values. list_file lists the effects. With a "
        "count, only the effect with this number is compiled."),
    Function<PreloadEffectCache>(
        "preload_effect_cache",
        "preload_effect_cache({effect: [keys]}) -> bool\n"
        "Loads variants of shader effects from the cache beside the game. A key is the first 16 characters in the name "
        "of a cache file. Returns False while another call is loading, or if the setting render/EffectCacheBehavior is "
        "0, which is the default."),
    Function<GetPreloadProgress>("get_preload_effect_cache_progress",
                                 "get_preload_effect_cache_progress() -> (done, total)\n"
                                 "Returns how far preload_effect_cache is."),
    Function<&IRenderer::DeleteEffectCacheFiles>("delete_effect_cache_files", "delete_effect_cache_files()\n"
                                                                              "Deletes the files of the shader cache."),
    Function<&IRenderer::EnableTechniqueCache>("enable_technique_cache",
                                               "enable_technique_cache(enable)\n"
                                               "Sets whether shaders stay in memory when nothing uses them anymore. "
                                               "Switch this off to see shaders that you edit."),
    Function<&IRenderer::ReloadTexture>("reload_texture",
                                        "reload_texture(tex_path)\n"
                                        "Reads the file of a texture again. The texture changes wherever it is shown."),
    Function<GetTextures>("get_textures", "get_textures() -> tuple\n"
                                          "Returns the names of all textures."),
    Function<&IRenderer::SetTextureSuffix>(
        "set_texture_suffix", "set_texture_suffix(str)\n"
                              "Sets the extension with which textures are looked for first, for example \".ktx\"."),
    Function<&IRenderer::SetTextureAppendix>(
        "set_texture_appendix",
        "set_texture_appendix(str)\n"
        "Sets the ending of names with which textures are looked for first, for example \"_hd\"."),
    Function<SetSkipLevel>("set_texture_skip_level", "set_texture_skip_level(rule, level)\n"
                                                     "Loads .dds textures in a lower resolution: 1 is half of their "
                                                     "width and height, 2 a quarter. The rule has no effect."),
    Function<SetManageMode>("set_texture_manage_mode", "set_texture_manage_mode(mode)\n"
                                                       "Has no effect."),
    Function<SetSamplerFilter>("set_sampler_filter",
                               "set_sampler_filter(filter, max_anisotropy = 0)\n"
                               "Sets how the textures of new models are filtered: 0 shows hard pixels, 1 is smooth. "
                               "max_anisotropy makes slanted surfaces sharper."),
    Function<SetSamplerLodBias>("set_sampler_mipmap_lod_bias",
                                "set_sampler_mipmap_lod_bias(bias)\n"
                                "Makes the textures of new models sharper (below 0) or softer (above 0)."),
};

} // namespace

// The table is constexpr and has static storage, so the result can be kept after the call.
FunctionTable ResourceFunctions() { return kFunctions; }

} // namespace kivo::python::render_module
