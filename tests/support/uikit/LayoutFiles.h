/*
 * Turns layout JSON into binary layout bytes by running the flatc program, and supplies one large
 * JSON text to feed it. CompiledLayout writes the text into a temporary folder, runs flatc with
 * the schema from the assets folder, and returns the file that flatc leaves behind. flatc must be
 * on the search path. The JSON is flatc's dialect, which accepts numbers such as 0x102030 that
 * standard JSON does not. The large layout holds some entries out of order: the x track of
 * "sprite" lists frame 40 before frame 20, and "beside" refers to its later sibling "image".
 */
#pragma once

#include "tests/support/AssetsFolder.h"
#include "tests/support/TempFolder.h"

#include <stdexcept>

namespace kivo::tests {

// Compiles a layout to ".csb" with flatc, as game authors do. Link kivo_layout_files.
inline std::string CompiledLayout(std::string_view json) {
    // Must live until the result is read below. The command names layout.json without a directory,
    // so flatc finds it, and writes its output beside it, only while this folder is the current
    // directory.
    const TempFolder folder;
    folder.Write("layout.json", json);
    // The quotes keep a schema path with spaces in one argument. A non-zero result means that
    // flatc rejected the text or that the shell could not start flatc, for example because it is
    // not installed; both end in the same exception. Without the check, the read below would look
    // for a file that was not written.
    if (std::system(("flatc --no-warnings --binary \"" + std::string(kAssetsFolder) + "/ui/layout.fbs\" layout.json")
                        .c_str()) != 0)
        throw std::runtime_error("flatc refuses the layout");
    // flatc names its output after the JSON file and takes the extension from file_extension in
    // the schema, or "bin" if the schema sets none, so this name has to change together with the
    // schema. The bytes can contain zeros: use the string's size, not a C string.
    return folder.Read("layout.csb");
}

// A layout that uses every class and every field. It needs the files "square.png", "dot.png", "sheet.plist" with the
// frame "frame", "sparks.plist", and the layout "nested.json".
inline constexpr char kLayoutWithEverything[] = R"({
  "textures": ["sheet.plist"],
  "nodeTree": {"classname": "Layout", "name": "root", "width": 600, "height": 400, "clip": true, "touchEnabled": true,
    "backgroundColor": 0x102030, "backgroundOpacity": 200, "images": [{"name": "square.png"}], "scale9": true,
    "children": [
    {"classname": "Sprite", "name": "sprite", "tag": 7, "x": 10, "y": 20, "anchorX": 0.25, "anchorY": 1, "scaleX": 2,
     "scaleY": 3, "rotation": 45, "zOrder": -1, "opacity": 128, "color": 0xFF8000,
     "images": [{"name": "frame", "frame": true}], "children": [{"classname": "Node", "name": "hidden", "visible": false}]},
    {"classname": "LayerColor", "name": "layer", "width": 30, "height": 5, "color": 0x0000FF, "opacity": 255},
    {"classname": "Label", "name": "label", "text": "a #Rlabel", "font": "DejaVu Sans", "fontSize": 14, "x": 300, "y": 9,
     "width": 90, "outlineSize": 1, "outlineColor": 0x400000, "shadow": true, "rich": true},
    {"classname": "ParticleSystemQuad", "name": "sparks", "file": "sparks.plist"},
    {"classname": "ProjectNode", "name": "nested", "file": "nested.json", "x": 5},
    {"classname": "Text", "name": "text", "text": "Text", "font": "DejaVu Sans", "fontSize": 8, "textColor": 0x00FF00,
     "x": 300, "y": 100, "width": 80, "height": 40, "hAlign": "Right", "vAlign": "Bottom"},
    {"classname": "RichText", "name": "rich", "text": "a<img=dot.png><br>b", "font": "DejaVu Sans", "width": 50, "x": 400, "y": 99},
    {"classname": "VBox", "name": "column", "width": 100, "height": 200, "x": 100, "children": [
      {"classname": "Button", "name": "button", "text": "Go", "font": "DejaVu Sans", "fontSize": 11, "callback": "go",
       "images": [{"name": "square.png"}, {}, {"name": "dot.png"}], "scale9": true, "width": 60, "height": 20,
       "capInsets": {"x": 1, "y": 1, "width": 2, "height": 1}, "margin": {"top": 5}, "gravity": "Right"},
      {"classname": "CheckBox", "name": "box", "images": [{"name": "square.png"}, {"name": "dot.png"}], "selected": true,
       "enabled": false},
      {"classname": "Slider", "name": "slider", "images": [{"name": "square.png"}, {"name": "dot.png"}], "width": 50, "percent": 30},
      {"classname": "LoadingBar", "name": "bar", "images": [{"name": "square.png"}], "percent": 25, "fromRight": true},
      {"classname": "TextField", "name": "field", "text": "secret", "placeholder": "Word", "maxLength": 4, "password": true}]},
    {"classname": "Layout", "name": "relative", "layoutType": "Relative", "width": 50, "height": 50, "children": [
      {"classname": "ImageView", "name": "beside", "images": [{"name": "dot.png"}], "align": "RightOf", "relativeTo": "image"},
      {"classname": "ImageView", "name": "image", "images": [{"name": "square.png"}], "align": "Center"}]},
    {"classname": "ScrollView", "name": "scroll", "width": 10, "height": 10, "innerWidth": 30, "innerHeight": 40,
     "direction": "Both", "bounce": true, "inertia": false},
    {"classname": "StepListView", "name": "steps", "width": 20, "height": 100, "x": 500, "itemsMargin": 2, "itemsGravity": "Right",
     "pointerY": 50, "pointedItem": 1, "children": [
      {"classname": "ImageView", "zOrder": 9, "images": [{"name": "dot.png"}]},
      {"classname": "ImageView", "name": "pointed", "images": [{"name": "square.png"}]}]},
    {"classname": "PageView", "name": "pages", "width": 40, "height": 30, "y": 300, "children": [
      {"classname": "Layout", "backgroundColor": 0xFF0000}, {"classname": "Layout", "name": "second page"}]}]},
  "timeline": {"duration": 60, "tracks": [
    {"node": "sprite", "property": "x", "keys": [{"frame": 40, "value": 100}, {"frame": 20, "value": 10}]},
    {"node": "root", "property": "color", "keys": [{"color": 0xFF0000}, {"frame": 60, "value": 255}]},
    {"node": "bar", "property": "percent", "keys": [{"value": 0}, {"frame": 60, "value": 60}]},
    {"node": "hidden", "property": "visible", "keys": [{"value": 0}, {"frame": 31, "value": 1}]}]}
})";

} // namespace kivo::tests
