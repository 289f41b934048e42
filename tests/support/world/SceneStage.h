#pragma once

#include "engine/utils/Utils.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scenefile/ISceneFiles.h"
#include "tests/support/FakeAudio.h"
#include "tests/support/SceneFile.h"
#include "tests/support/world/ModelStage.h"

namespace kivo::tests {

// Services that must outlive the world of a SceneStage.
struct SceneServices {
    // A clock that only advances when the test sets `now`. With a lookTime, each query takes that many milliseconds.
    struct Clock : utils::Utils {
        double GetTimeMs() const override { return now += lookTime; }
        mutable std::atomic<double> now = 0;
        std::atomic<double> lookTime = 0;
    };

    SceneServices() { common::g_interfaces.audio = &audio; }
    ~SceneServices() { common::g_interfaces.audio = nullptr; }

    FakeAudio audio;
    Clock clock;
};

// A ModelStage for scene files, with a fake sound service and clock. The models "red.gim", "green.gim", "blue.gim", and
// "white.gim" are squares.
class SceneStage : public SceneServices, public ModelStage {
protected:
    SceneStage() : realUtils_(std::exchange(common::g_interfaces.utils, &clock)) {
        for (const auto &[name, color] :
             {std::pair("red", kRed), {"green", kGreen}, {"blue", kBlue}, {"white", kWhite}}) {
            ModelFile file = ModelFile::Of(Shape::Square(), Paint(color));
            file.mesh.subMeshes[0].uvChannels = 2;
            Save(name, file);
        }
    }
    ~SceneStage() override {
        if (scene) std::exchange(scene, nullptr)->Release();
        common::g_interfaces.utils = realUtils_;
    }

    void Write(const std::string &path, const std::string &bytes) const { rig.folder.Write(path, bytes); }
    // Returns the id of the layer, or -1 if loading has failed.
    int32_t Load(const SceneFile &file, const math3d::Matrix *placement = nullptr) {
        const std::string path = "maps/town" + std::to_string(saved_++) + ".scn";
        Write(path, file.Bytes());
        int32_t id = -1;
        files.LoadFile(path.c_str(), &id, placement);
        return id;
    }
    // A scene file with environment settings that keep the scene black, the light white, and the log empty.
    static SceneFile WithEnvironment() {
        SceneFile file;
        file.Add("Scene/Global/BakeInfoTex");
        return file;
    }
    template <class Object = world::Model>
    Object *Find(const char *name, uint32_t typeId = world::TypeId::kModel) const {
        return static_cast<Object *>(scene->GetObjectMgr(typeId)->FindObject(name));
    }
    int CountModels() const { return scene->GetObjectMgr(world::TypeId::kModel)->GetObjectCount(); }
    void Wait(double milliseconds) {
        clock.now += milliseconds;
        scene->Update(float(milliseconds));
    }

    world::ISceneFiles &files = scene->GetFiles();

private:
    utils::IUtils *realUtils_;
    int saved_ = 0;
};

} // namespace kivo::tests
