// world.scene: its files, their streaming, and the data that they have added.

#include "engine/game/ResourceFiles.h"
#include "engine/script/Extend.h"
#include "engine/script/Mistakes.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/scene/EnvBlend.h"
#include "engine/world/scene/EnvironmentXml.h"
#include "engine/world/scenefile/ISceneFiles.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySceneLoadingListener.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/sound/ISpeaker.h"

namespace kivo::world {

using namespace python;
using math3d::Matrix;
using math3d::Vector3;

namespace {

// --- Layers

Matrix ReadPlacement(PyObject *value) {
    // Decides where a layer goes. A matrix is used as it is. The null check is first because the
    // argument may have been left out.
    if (value && Instance<Matrix>::Check(value)) return Instance<Matrix>::Of(value);
    // Everything that is neither a matrix nor a vector, including None, ends up as the identity
    // and not as an error, so the layer stays where its file puts it.
    Matrix placement = math3d::kIdentity;
    // The fourth row is the translation. The vector (5, 0, 2) gives a matrix that moves by 5 and 2
    // along the first and third axis and does not rotate or scale.
    if (value && Instance<Vector3>::Check(value)) placement.SetRow(3, Instance<Vector3>::Of(value));
    return placement;
}

// Loads a layer in one of two ways, and returns success and id together. A failed load is reported
// by False in the pair, while a source of None raises.
std::pair<bool, Long> Load(IScene &self, PyObject *source, Opt<PyObject *> where, Opt<PyObject *> streamed) {
    // None is refused before the other arguments are looked at, with a SystemError and the same
    // text in the log.
    if (source == Py_None) {
        common::LogError("scene source is empty");
        Raise(PyExc_SystemError, "scene source is empty");
    }
    const Matrix placement = ReadPlacement(where);
    // Stays 0 if the loader does not write an id, so a failed load then returns (False, 0).
    int32_t id = 0;
    const ScriptText path(source);
    // Streaming needs the True object itself and a path. With auto_load = 1, or with a
    // shared_object as the source, the layer goes through LoadSource instead, without an error.
    const bool isLoaded = streamed.value == Py_True && path ? self.GetFiles().AddSceneFile(path, &id, &placement)
                                                            : PyScene::LoadSource(self, source, &id, &placement);
    // Scripts get the id as an unsigned number, the same form in which viewer ids are returned
    // below.
    return {isLoaded, Long{uint32_t(id)}};
}

bool CheckSceneNode(IScene &self, VectorArg<"a math3d.vector is required!"> position) {
    return self.GetFiles().IsPositionLoaded(position.value);
}

// --- Viewers

Long AddViewer(IScene &self, std::optional<VectorArg<"Invalid parameter!">> center) {
    // The viewer has to exist before it can be placed, because its position is set by id. Without
    // a center it keeps the position that AddViewer gave it.
    const int32_t viewer = self.GetFiles().AddViewer();
    if (center) self.GetFiles().SetViewerPosition(viewer, center->value);
    // The script gets the id as unsigned, and UpdateViewer and RemoveViewer convert it back to
    // signed. The round trip keeps the value: -1 would go out as 4294967295 and come back as -1.
    return {uint32_t(viewer)};
}

void UpdateViewer(Self<PyScene> self, uint32_t viewer, VectorArg<"invalid parameter!"> center, Opt<float, -1.f> range) {
    self->GetFiles().SetViewerPosition(int32_t(viewer), center.value);
    // Any range that is not above 0 leaves the old one, so 0 has the same effect as the default of
    // -1. The change applies to level of detail 0; the other levels of this viewer are not set
    // here.
    if (range > 0) self->GetFiles().SetViewRange(int32_t(viewer), range, 0);
}

void RemoveViewer(IScene &self, uint32_t viewer) { self.GetFiles().RemoveViewer(int32_t(viewer)); }

// Works on viewer 0 and swaps the order of the arguments: the script's set_view_range(1, 300)
// becomes SetViewRange(0, 300, 1), which is viewer, range and level.
void SetViewRange(IScene &self, int lod, float range) { self.GetFiles().SetViewRange(0, range, lod); }

// Viewer 0 is the one behind viewer_position, view_range and terrain_range. The ids from
// add_viewer address further viewers, which these properties do not touch.
Vector3 GetViewerPosition(IScene &self) {
    Vector3 position;
    self.GetFiles().GetViewerPosition(0, position);
    return position;
}

void SetViewerPosition(Self<PyScene> self, PyObject *value) {
    // Raises a RuntimeError, not the usual TypeError, so scripts that catch a wrong value here
    // depend on that type.
    if (!Instance<Vector3>::Check(value)) Raise(PyExc_RuntimeError, "math3d.vector is needed!");
    self->GetFiles().SetViewerPosition(0, Instance<Vector3>::Of(value));
}

// Reads a number for the two range properties and gives them the same error.
float ReadRange(PyObject *value) {
    const double range = PyFloat_AsDouble(value);
    // PyFloat_AsDouble returns -1 both for a failure and for a real -1, so the pending error
    // decides. A script's -1.0 passes, while a text raises. The original error is replaced by this
    // RuntimeError.
    if (range == -1 && PyErr_Occurred()) Raise(PyExc_RuntimeError, "float is needed!");
    return float(range);
}
float GetNearRange(IScene &self) { return self.GetFiles().GetViewRange(0, 0); }
void SetNearRange(Self<PyScene> self, PyObject *value) {
    // The number is read first, because PyFloat_AsDouble may call a __float__ method of the
    // script. That call is over before the scene is used.
    const float range = ReadRange(value);
    // Sets level of detail 0, so this is the same as set_view_range(0, range).
    self->GetFiles().SetViewRange(0, range, 0);
}
float GetTerrainRange(IScene &self) { return self.GetFiles().GetTerrainRange(0); }
// Set terrain_range after view_range, because setting view_range also changes this one.
void SetTerrainRange(Self<PyScene> self, PyObject *value) {
    const float range = ReadRange(value);
    self->GetFiles().SetTerrainRange(0, range);
}

// Before a callback has been set there is no listener, and the property gives an empty reference.
Ref GetLoadingCallback(Self<PyScene> self) {
    const PySceneLoadingListener *listener = PySceneLoadingListener::Of(self.Held());
    return listener ? listener->GetCallable() : Ref();
}

// Keeps one listener for the scene and changes the function in it. The listener is created when
// the first callable is assigned.
void SetLoadingCallback(Self<PyScene> self, PyObject *value) {
    PyScene &scene = self.Held();
    // None drops the callback of an existing listener and does not create one. Both branches have
    // the type void, which is why the expression can be returned.
    if (value == Py_None) return scene.loadingListener ? scene.loadingListener->Drop() : void();
    // Checked before the installation, so a value that cannot be called leaves the earlier
    // callback in place and creates no listener.
    if (!PyCallable_Check(value)) Raise(PyExc_TypeError, "use callable function please!");
    // Has to come before the next line, because PySceneLoadingListener::Of gives null while there
    // is no listener.
    if (!scene.loadingListener) PySceneLoadingListener::Install(scene);
    // The assigned value is borrowed from Python, so the listener needs a reference of its own to
    // call it later.
    PySceneLoadingListener::Of(scene)->SetCallable(Ref::Share(value));
}

// --- Environment

utils::XmlDoc FindEnvironment(const utils::XmlDoc &document) {
    // If the element is not there, the result tests as false. Both callers rely on that to detect
    // a file without an environment.
    return xml::FindTop(document, "DefaultSceneConfig").FindChild("Env");
}

// Used by LoadEnv and BlendEnv, so that both report a missing environment alike: first what the
// document itself shows, then the warning with the path.
void WarnOfMissingEnvironment(const utils::XmlDoc &document, const char *path) {
    LogEnvironmentDiagnostics(document, path, false);
    WarnAuthor("%s has no environment", path);
}

bool LoadEnv(IScene &self, const char *path) {
    // The order of the two variables matters, because the element is found in the document
    // declared just before it. A file that could not be read is not treated separately: it ends in
    // the warning below, like a file without the element.
    const utils::XmlDoc document = game::LoadXmlDocument(path), element = FindEnvironment(document);
    if (element)
        self.LoadEnv(element, path, true);
    else
        WarnOfMissingEnvironment(document, path);
    // True means that the element was found. It is not a result of applying it.
    return bool(element);
}

bool BlendEnv(Self<PyScene> self, const char *path, PyObject *weights, PyObject *shadow, float milliseconds) {
    const utils::XmlDoc document = game::LoadXmlDocument(path);
    // An unreadable file returns before the weights and the color are read, so mistakes in those
    // arguments show up once the file can be loaded.
    if (!document) {
        WarnOfMissingEnvironment(document, path);
        return false;
    }
    // The options are filled completely before the blend starts, so a bad color or weight raises
    // while the scene is still unchanged.
    EnvBlendOptions options = {.shadowColor = ReadValue<ScriptColor>(shadow).value, .duration = milliseconds};
    // The options decide how many weights are read, not the tuple. With three numbers, the fourth
    // round asks for index 3, PyTuple_GetItem sets an IndexError, and that is raised. Further
    // elements of a longer tuple are ignored.
    for (Py_ssize_t i = 0; float &weight : options.lightmapWeight) {
        // A borrowed reference, which the tuple keeps alive. It must not be released here.
        PyObject *item = PyTuple_GetItem(weights, i++);
        if (!item) RaisePending();
        weight = ReadValue<Loose<float>>(item);
    }
    utils::XmlDoc element = FindEnvironment(document);
    // A file without the usual element may still have its settings under Global. LoadEnv has no
    // such fallback, so a file of this kind can be blended to but not loaded.
    if (!element) element = xml::FindTop(document, "Global");
    if (element) {
        self->BlendEnv(element, options);
        LogEnvironmentDiagnostics(element, path, true);
    } else {
        WarnOfMissingEnvironment(document, path);
    }
    return bool(element);
}

void SetBackground(IScene &self, const char *first, const char *second, float mix) {
    self.SetBackground(first, second, mix);
}

// --- Data from the editor

Matrix GetPresetCamera(IScene &self, const char *name) {
    // Remains the result if the name is unknown. The script gets a usable matrix in both cases,
    // and the log tells that the camera was missing.
    Matrix matrix = math3d::kIdentity;
    if (!self.GetFiles().GetPresetCamera(name, matrix))
        common::LogWarning("no preset camera named %s found! return indentity matrix", name);
    // Brings the axes to length 1, so a scale in the file does not reach the script's camera: an
    // axis of (2, 0, 0) becomes (1, 0, 0). The identity is not changed by this.
    matrix.NormalizeAxes();
    return matrix;
}

// Converts the stored variant to a script value. An unknown name gives an empty reference and no
// error.
Ref GetProperty(const IScene &self, const char *name) {
    const UserProperty *property = self.GetUserProperty(name);
    if (!property) return {};
    // Called with the type that the property holds. Two-dimensional vectors become a tuple of
    // whole numbers, so (3.7, 5.2) arrives as (3, 5). A type that is added to the variant takes
    // the MakeValue branch.
    const auto make = []<class T>(const T &value) {
        if constexpr (std::is_same_v<T, math3d::Vector2>)
            return MakeTuple(TruncateToInt(value.x), TruncateToInt(value.y));
        else
            return MakeValue(value);
    };
    return std::visit(make, *property);
}

void SetTriggerPosition(IScene &self, VectorArg<"math3d.vector is needed!"> position) {
    self.UpdateTriggerPosition(position.value);
}

std::string SetDefaultBgm(IScene &self, const char *name) {
    // Returns before anything is read or changed, so in this case the result does not tell which
    // music is set.
    if (!*name) return {};
    bool isCue;
    // GetDefaultBgm needs a place for isCue, but the flag is not used afterwards. The name may be
    // null, which std::string does not accept, so the next line replaces it.
    const char *before = self.GetDefaultBgm(ISpeaker::kMainSlot, isCue);
    // The name is copied before the new one is set, because the pointer belongs to the scene and
    // may not outlive the change.
    const std::string result = before ? before : "";
    self.SetDefaultBgm(ISpeaker::kMainSlot, false, name);
    return result;
}

// Members of ISceneFiles and IScene are listed directly where the script's arguments fit them. The
// functions above exist where arguments are checked, converted, reordered or given defaults.
constexpr Methods<PyScene> kMethods = {
    Method<Load>("load",
                 "load(source, args = None, auto_load = False) -> (success, layer_id)\n"
                 "Adds the objects of a scene file. The source is a path or a game3d.shared_object, and args a vector "
                 "or matrix that places it. If auto_load is True, only what is near the viewers is loaded."),
    Method<&ISceneFiles::Unload>("unload", "unload(layer_id)\n"
                                           "Removes the objects of a scene file."),
    Method<&ISceneFiles::GetLoadingProgress>("get_progress",
                                             "get_progress() -> float\n"
                                             "Returns how much has been loaded, from 0 to 1. 1 means that everything "
                                             "near the viewers is there and its shaders are ready."),
    Method<CheckSceneNode, BadArguments<"a math3d.vector is required!">>(
        "check_scene_node", "check_scene_node(pos) -> bool\n"
                            "Returns whether the scene around a point has been loaded."),
    Method<AddViewer>("add_viewer", "add_viewer([center]) -> id\n"
                                    "Adds a point around which the scene is loaded, for example for another player."),
    Method<UpdateViewer>("update_viewer",
                         "update_viewer(id, center, range = -1.0)\n"
                         "Moves a viewer. The range is how far the scene is loaded around it; -1 leaves it."),
    Method<RemoveViewer>("remove_viewer", "remove_viewer(id)\n"
                                          "Removes a viewer."),
    Method<SetViewRange>("set_view_range",
                         "set_view_range(lod, range)\n"
                         "Sets how far a level of detail is loaded around viewer_position. 0 is full detail."),

    Method<LoadEnv>("load_env", "load_env(file) -> bool\n"
                                "Loads the sky, light, and fog of a file. Returns False if the file has none."),
    Method<BlendEnv>("blend_env", "blend_env(file, weights, shadow_color, ms) -> bool\n"
                                  "Changes to the light and fog of a file, in this time. weights are four numbers for "
                                  "your own shaders. The engine's shaders show only the fog."),
    Method<&IScene::LoadPostProcess>("load_postprocess", "load_postprocess(file)\n"
                                                         "Loads the settings of the post-processing from a file."),
    Method<SetBackground>("set_background",
                          "set_background(file0, file1, rate)\n"
                          "Shows a mix of two images behind everything. 0 shows the first, 1 the second."),
    Method<&IScene::SetBackgroundVisible>("set_background_visible", "set_background_visible(visible)\n"
                                                                    "Shows or hides the images of set_background."),

    Method<GetPresetCamera, BadArguments<"get_preset_camera: invalid parameters">>(
        "get_preset_camera", "get_preset_camera(name) -> matrix\n"
                             "Returns the placement of a camera that the scene file defines."),
    Method<GetProperty>("get_property", "get_property(prop_name) -> value or None\n"
                                        "Returns a property that the scene file defines."),
    Method<SetTriggerPosition>("set_trigger_position",
                               "set_trigger_position(pos)\n"
                               "Moves the point that fires the triggers of the scene, usually the player's position."),
    Method<SetDefaultBgm>("set_default_bgm", "set_default_bgm(audio_event_name) -> str\n"
                                             "Sets the music of the scene, an event or a sound file, and returns the "
                                             "event before it. An empty string changes nothing."),
};

// The setters that take a plain object raise their own errors, so their rows have no message. The
// setter of cache_size is a member of ISceneFiles, and its row therefore supplies the text.
constexpr Attributes<PyScene> kAttributes = {
    Property<GetViewerPosition, SetViewerPosition>(
        "viewer_position", nullptr,
        "vector: The point around which the scene is loaded. Set it whenever the player moves."),
    Property<GetNearRange, SetNearRange>(
        "view_range", nullptr,
        "float: How far the scene is loaded around viewer_position. Setting it also sets terrain_range."),
    Property<GetTerrainRange, SetTerrainRange>("terrain_range", nullptr,
                                               "float: How far the terrain is loaded around viewer_position."),
    Property<&ISceneFiles::GetCacheSize, &ISceneFiles::SetCacheSize>(
        "cache_size", "value is not int type!",
        "int: How many parts of the scene are kept after the viewers have left them."),
    Property<GetLoadingCallback, SetLoadingCallback>(
        "loading_callback", nullptr,
        "callable: Called with the scene when parts of it have been loaded or removed, or None."),
};

} // namespace

// Loads a whole layer from a path or a resource. Load uses it for everything that is not streamed.
bool PyScene::LoadSource(IScene &scene, PyObject *source, int32_t *id, const Matrix *placement) {
    ISceneFiles &files = scene.GetFiles();
    // Text is tried first. The path lives as long as the if statement, which covers the call that
    // uses its characters.
    if (const ScriptText path{source}) return files.LoadFile(path, id, placement);
    // The check has to come before Of, which needs a Resource. A source of another type gives
    // false without raising, and the id is not written.
    return Instance<Resource>::Check(source) && files.Load(Instance<Resource>::Of(source).Get(), id, placement);
}

// The methods are added first, and the attributes follow if that worked. The scene type is shared
// with the other groups of methods, so names must not be used twice.
bool AddSceneFileMethods(PyObject *) { return AddMethods<PyScene>(kMethods) && AddAttributes<PyScene>(kAttributes); }

} // namespace kivo::world
