#pragma once

#include "engine/render/effect/IParamValue.h"
#include "engine/render/material/IMaterial.h"

#include <map>
#include <string>
#include <vector>

namespace kivo::world {

// Settings for the renderer's post-process stages, from a scene's files. They apply while the scene is shown. After
// that, the old values return, except where a script has changed a value in the meantime. Main thread only.
class ScenePostProcess {
public:
    // Adds the settings of a file to those of earlier files. Logs an error if the file cannot be read.
    void Load(const char *path);
    void Show(bool on);

private:
    struct Stage {
        bool isActive = false;
        std::map<std::string, std::string> params; // the values as strings
    };
    // A parameter that has been set, with its value before and after that.
    struct Change {
        Change(render::IMaterial &material, const std::string &key, const render::ParamValue &value);
        bool IsOf(const render::IMaterial &of, const std::string &named) const {
            return material.get() == &of && key == named;
        }
        void Undo() const;

        render::MaterialPtr material;
        std::string key;
        std::unique_ptr<render::RuntimeParamValue> before, after;
    };

    void Apply(const std::string &name, const Stage &stage);
    void SetParam(render::IMaterial &material, const std::string &key, const std::string &text);

    std::map<std::string, Stage> stages_;
    std::vector<Change> changes_;
    bool isShown_ = false;
};

} // namespace kivo::world
