#pragma once

#include "engine/render/effect/IParamValue.h"
#include "engine/render/material/IMaterial.h"

#include <map>
#include <string>
#include <vector>

namespace kivo::world {

// What a scene's files ask of the renderer's post-process stages. It counts while the scene is shown; after that the
// stages are as they were before, but for what a script has set in the meantime. Main thread.
class ScenePostProcess {
public:
    // Beside what earlier files ask. A file that can't be read costs a line in the log.
    void Load(const char *path);
    void Show(bool on);

private:
    struct Stage {
        bool isActive = false;
        std::map<std::string, std::string> params; // the texts of the values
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
