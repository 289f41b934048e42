/*
 * Gives Python scripts the type world2d.sprite2d, which wraps a Sprite2D. Create makes the engine
 * object when a script calls the type. The tables map script names either straight to methods of
 * Sprite2D or to the small functions here, which first convert or check an argument. Frame events
 * are registered under the sprite's SpaceObject2D pointer and a frame index, and the same pair is
 * used to remove them. AddSpriteType joins these tables with the ones from quad, and has to run
 * before a script can use the type.
 */
#include "engine/world2d/World2D.h"
#include "engine/world2d/objects/Sprite2D.h"
#include "engine/world2d/script/CountEvents.h"
#include "engine/world2d/script/QuadMembers.h"

namespace kivo::world2d {

using namespace python;

namespace {

using PySprite = PyObject2D<Sprite2D>;

// Both arguments are optional and stay empty strings if the script leaves them out, so sprite2d()
// is valid.
void Create(PySprite &self, Arguments arguments) {
    const char *name = "", *file = "";
    try {
        arguments.Parse("|ss", &name, &file);
    } catch (const ScriptException &) {
        // The exception is passed on after logging, so the script still gets the error and no
        // sprite is created.
        common::LogError("Invalid args while init pysprite2d!");
        throw;
    }
    // Scripts give the name first, but CreateSprite takes the file first.
    Adopt(self, self.BeginInit().CreateSprite(file, name));
}

// The cast turns a negative index into a huge one, for example -1 into 4294967295.
Ref GetTexture(Sprite2D &self, int32_t index) { return WrapTexture(self.GetTexture(uint32_t(index))); }

// Leaving out the texture is the same as passing None, because both hand Py_None to ReadValue.
void InsertTexture(Sprite2D &self, int32_t index, Opt<PyObject *> texture) {
    self.InsertTexture(uint32_t(index), ReadValue<render::ITexture>(texture ? texture.value : Py_None, kWantsTexture));
}

void SetSinceLastFrame(Sprite2D &self, float time) { self.SetSinceLastFrame(RequireFinite(time)); }
// The check uses the time as a float, but the sprite gets the full double. So 1e39 does not pass:
// it is finite as a double, but beyond the range of a float.
void SetCurrentTime(Sprite2D &self, double time) { RequireFinite(float(time)), self.SetCurrentTime(time); }
void SetFrequency(Sprite2D &self, float frequency) { self.SetFrequency(RequireFinite(frequency)); }

bool RegisterEvent(Self<PySprite> self, int32_t index, PyObject *callback, Opt<PyObject *> data,
                   Opt<bool, true> multiple) {
    RequireCallback(callback);
    const auto frame = uint32_t(index);
    // One comparison covers both ends. With 3 frames, 0 to 2 pass, while 3 and -1, which has
    // become 4294967295, return False.
    if (frame >= self->GetFrameCount()) return false;
    // The lambda below holds this counted reference, so the sprite stays alive for as long as the
    // event can ask it for its count.
    const auto sprite = Counted<Sprite2D>::Share(&*self);
    // The pointer is part of what identifies the event, and a pointer to a base class may differ
    // from one to Sprite2D. So this cast must stay the same as the one in UnregisterEvent.
    RegisterCountEvent({" Sprite2DFrameEvent", static_cast<SpaceObject2D *>(sprite.Get()), frame,
                        [sprite, frame] { return sprite->GetLeaveCount(frame); }},
                       callback, self.Object(), data, multiple);
    return true;
}

// Also removes the events of a frame that has been deleted, because there is no other way.
bool UnregisterEvent(Self<PySprite> self, int32_t index, Opt<PyObject *> callback) {
    RequireCallback(callback);
    // The result only tells whether the index is a frame now, not whether any event was removed.
    // If a sprite has shrunk from 5 frames to 3, a call for index 4 ends the events of that frame
    // and still returns False.
    const bool isFrame = uint32_t(index) < self->GetFrameCount();
    UnregisterCountEvents(static_cast<SpaceObject2D *>(&*self), uint32_t(index), callback);
    return isFrame;
}

// Entries with a bare member pointer need no extra work here. Those that name a function from
// above go through its cast or check, so pointing them directly at Sprite2D would lose that step.
constexpr Methods<PySprite> kMethods = {
    Method<&Sprite2D::LoadFile>("create", "create(sprite_file)\n"
                                          "Adds the frames of a file, and takes over its speed and loop."),
    Method<&Sprite2D::Play>("play", "play()\n"
                                    "Plays from the first frame. The image changes only when the next frame is due: "
                                    "call set_frame(0) before to see the first one."),
    Method<&Sprite2D::Stop>(
        "stop", "stop()\n"
                "Stops, and goes back to the first frame. The image stays: call set_frame(0) to show the first one."),
    Method<&Sprite2D::Suspend>("suspend", "suspend()\n"
                                          "Pauses."),
    Method<&Sprite2D::Resume>("resume", "resume()\n"
                                        "Continues after suspend()."),
    Method<&Sprite2D::IsPlaying>("is_playing", "is_playing() -> bool\n"
                                               "Returns whether the sprite is playing."),
    Method<&Sprite2D::SetFrame, int32_t>("set_frame", "set_frame(index)\n"
                                                      "Shows a frame."),
    Method<&Sprite2D::GetFrame>("get_frame", "get_frame() -> index\n"
                                             "Returns the frame that is shown."),
    Method<&Sprite2D::GetFrameCount>("get_frame_count", "get_frame_count() -> int\n"
                                                        "Returns the number of frames."),
    Method<SetSinceLastFrame>("set_since_last_frame", "set_since_last_frame(ms)\n"
                                                      "Sets how long the current frame has been shown."),
    Method<&Sprite2D::GetSinceLastFrame>("get_since_last_frame", "get_since_last_frame() -> ms\n"
                                                                 "Returns how long the current frame has been shown."),
    Method<SetCurrentTime>("set_current_time", "set_current_time(ms)\n"
                                               "Sets the clock of the sprite, without changing the frame."),
    Method<&Sprite2D::GetCurrentTime>("get_current_time", "get_current_time() -> ms\n"
                                                          "Returns the clock of the sprite."),
    Method<&Sprite2D::SetTexture, int32_t, render::ITexture>(
        "set_texture", "set_texture(index, texture)\n"
                       "Replaces the texture of a frame, or adds a frame at the end."),
    Method<GetTexture>("get_texture", "get_texture(index) -> texture\n"
                                      "Returns the texture of a frame."),
    Method<InsertTexture>("insert_texture", "insert_texture(index, texture)\n"
                                            "Inserts a frame before this one, or at the end if there is none. The "
                                            "first frame sets the size of the sprite."),
    Method<&Sprite2D::DeleteTexture, int32_t>("delete_texture", "delete_texture(index)\n"
                                                                "Removes a frame."),
    Method<RegisterEvent>("register_keyframe_event",
                          "register_keyframe_event(index, callback, data = None, multiple = True) -> bool\n"
                          "Calls callback(sprite, data) when the sprite leaves a frame while it plays, or only once if "
                          "multiple is False. Returns False if there is no such frame."),
    Method<UnregisterEvent>("unregister_keyframe_event",
                            "unregister_keyframe_event(index[, callback]) -> bool\n"
                            "Ends the calls for a frame. Returns False if there is no such frame."),
};

// The first string of each entry is the name that scripts use, so changing its spelling breaks
// them. The frequency is read directly, but set through the function that requires a finite
// number.
constexpr Attributes<PySprite> kAttributes = {
    Property<&Sprite2D::GetFrequency, SetFrequency>(
        "frequence", "a float or int is required!",
        "float: The number of frames per second. At first it is 0. Setting it to 0 stops the sprite."),
    ReadOnly<&Sprite2D::GetDuration>("duration", "float, read-only: The length in seconds."),
    Property<&Sprite2D::GetLoop, &Sprite2D::SetLoop>(
        "loop", "a bool value is required!",
        "bool: Whether the sprite starts again at its end. If not, the last frame stays."),
};

} // namespace

bool AddSpriteType(PyObject *module) {
    return AddType<PySprite, PySpaceObject2D>(module, {.name = "world2d.sprite2d",
                                                       .doc = "sprite2d([name[, sprite_file]])\n"
                                                              "An animated picture. It stands still until play().",
                                                       .methods = {kMethods, quad::kMethods<Sprite2D>},
                                                       .attributes = {kAttributes, quad::kAttributes<Sprite2D>},
                                                       .init = Init<Create>,
                                                       .text = "world2d.sprite2d"});
}

} // namespace kivo::world2d
