// Screenshots of the window. Each contains the next frame that is shown.
#include "engine/framework/Text.h"
#include "engine/render/capture/ScreenPixels.h"
#include "engine/scriptmodules/render/PixelArray.h"
#include "engine/scriptmodules/render/Shared.h"

namespace kivo::python::render_module {

namespace {

using common::AsyncData;
using common::AsyncPriority;
using image::ImageFileType;

using OptFormat = Opt<ImageFileType, ImageFileType::TGA>;

bool SaveToFileEx(const char *file, int width, int height, float u, float v, float uSize, float vSize, OptFormat format,
                  Opt<uint8_t> threading, Opt<Ref> callback) {
    if (!threading) Raise(PyExc_SystemError, "Synchronize Capturing Screen is not allowed!");
    const AsyncPriority priority = std::min(AsyncPriority(threading.value), AsyncPriority::High);
    const std::string path = sys::ReplaceAllCopy(file, "\\", "/");
    AsyncData *task = nullptr;
    const bool isQueued = Renderer().SaveScreenToFileEx(path.c_str(), {u, v, uSize, vSize, {width, height}}, format,
                                                        priority, callback.value ? &task : nullptr);
    if (task) StartTask(*task, callback.value.Get());
    return isQueued;
}

bool SaveToFile(const char *file, OptFormat format, Opt<uint8_t> threading, Opt<Ref> callback) {
    return SaveToFileEx(file, 0, 0, 0, 0, 0, 0, format, threading, callback);
}

// The loader's thread fills a buffer of the engine. Its pixels are copied to the script's array right before the
// callback.
class ArrayCallback {
public:
    ArrayCallback(PyObject *callable, PyObject *array, std::shared_ptr<const ScreenPixels> pixels)
        : callback_(callable, nullptr), array_(Ref::Share(array)), pixels_(std::move(pixels)) {}

    void Invoke() const {
        if (!pixels_->items.empty() && !CopyPixelsTo(array_.Get(), pixels_->items))
            common::LogError("save_screen_to_array: the array has become too short!");
        callback_.Invoke();
    }
    bool IsSame(const void *object) const { return callback_.IsSame(object); }

private:
    PyCallback callback_;
    Ref array_;
    std::shared_ptr<const ScreenPixels> pixels_;
};

bool SaveToArray(PyObject *array, int width, int height, Ref callback) {
    if (!IsArray(array)) Raise(PyExc_TypeError, "an array is required!");
    if (width <= 0 || height <= 0) Raise(PyExc_ValueError, "Invalid size: %d x %d", width, height);
    if (!HasRoomForPixels(array, size_t(width) * size_t(height)))
        Raise(PyExc_ValueError, "the array is too short for %d x %d pixels!", width, height);
    game::IGame &game = Service<game::IGame>::Get();
    const auto pixels = std::make_shared<ScreenPixels>(ScreenPixels{{width, height}});
    AsyncData *task = nullptr;
    if (!Renderer().SaveScreenToArray(pixels, AsyncPriority::Low, &task)) return false;
    game.RegisterEvent(new common::AsyncEvent<ArrayCallback>(*task, {callback.Get(), array, pixels}));
    return true;
}

void SaveToTexture(PyObject *texture, PyObject *callback) {
    ITexture &destination = ReadValue<ITexture>(texture);
    if (!PyCallable_Check(callback)) Raise(PyExc_TypeError, "a callable obj is required!");
    const Ref arguments = MakeTuple(Ref::Share(texture));
    StartTask(*Renderer().CreateCaptureToTexture(destination), callback, arguments.Get());
}

constexpr PyMethodDef kFunctions[] = {
    Function<SaveToFile>(
        "save_screen_to_file",
        "save_screen_to_file(file_name, format = IFF_TGA, threading = False, callback = None) -> bool\n"
        "Saves a picture of the next frame, and then calls callback(). The format is an IFF_ constant. threading must "
        "be True, otherwise SystemError is raised."),
    Function<SaveToFileEx>("save_screen_to_file_ex",
                           "save_screen_to_file_ex(file_name, dest_w, dest_h, uv_x, uv_y, uv_w, uv_h, format = "
                           "IFF_TGA, threading = False, callback = None) -> bool\n"
                           "Like save_screen_to_file, for a part of the window. dest_w and dest_h are the size of the "
                           "picture in pixels. The other numbers are the part's corner and size, from 0 to 1."),
    Function<SaveToArray>("save_screen_to_array", "save_screen_to_array(array, width, height, callback) -> bool\n"
                                                  "Writes the pixels of the next frame into an array.array, and then "
                                                  "calls callback(). They are 0xAARRGGBB, row by row from the top."),
    Function<SaveToTexture>("save_screen_to_texture",
                            "save_screen_to_texture(texture, call_back_func)\n"
                            "Copies the next frame into a texture, and then calls call_back_func(texture)."),
    Function<&game::IGame::SetCapture>("set_capture",
                                       "set_capture(start, interval, count)\n"
                                       "Saves pictures of the frames from number start on, as snap0000.bmp and so on: "
                                       "one in each interval frames, until there are count of them."),
};

} // namespace

FunctionTable CaptureFunctions() { return kFunctions; }

} // namespace kivo::python::render_module
