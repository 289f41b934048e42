#include "samples/assets/Land.h"
#include "tests/support/SceneFile.h"

#include <numeric>
#include <random>

namespace kivo::samples {

using tests::SceneFile;
using Floats = std::vector<float>;

namespace {

constexpr uint32_t kCrateCount = 6; // the first models of the scene
constexpr uint32_t kShaded = SceneFile::kModel | SceneFile::kFog | SceneFile::kReceivesShadow;

// A rotation around the y axis.
Floats Turn(float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1};
}

// The light of an hour before sunset.
void AddWeather(SceneFile &scene) {
    scene.Add("Scene/Global/BakeInfoTex");
    scene.Add("Scene/Global/Sky", {{"Path", "land/sky.gim"}});
    scene.Add("Scene/Global/BackgroudColor", {{"Color", "255,134,166,198"}}); // the pond reflects it instead of the sky
    scene.Add("Scene/Global/AmbientLight", {{"Color", "255,126,132,150"}});
    scene.Add("Scene/Global/Fog", {{"Mode", 4}, {"Color", "255,232,200,172"}, {"Start", 20.f}, {"End", 175.f}});
    // Objects cast shadows if they are in a sphere ahead of the camera.
    scene.AddLight("Scene/Global",
                   {{"Name", "sun"},
                    {"Direction", SceneFile::Xyz(-kToSun)},
                    {"Usage", 9},
                    {"ShadowQuality", 2},
                    {"ShadowCasterCenter", 20.f},
                    {"ShadowCasterRadius", 26.f},
                    {"ShadowDepthBias", 0.0002f}},
                   {0.98f, 0.81f, 0.55f, 1});
}

// Scripts find these objects by their names, and the crates by their group.
void AddCampsite(SceneFile &scene) {
    constexpr float kHalf = 0.4f; // half of a crate's edge
    const std::tuple<float, float, float, float> crates[] = {{0, 0, 0, 0.1f},         {0.95f, 0, 0.1f, -0.12f},
                                                             {-0.3f, 0, 1.05f, 0.5f}, {0.45f, 1, 0, 0.3f},
                                                             {-1.2f, 0, -0.3f, 0.9f}, {0.3f, 0, -1.1f, 0.2f}};
    static_assert(std::size(crates) == kCrateCount);
    std::vector<uint32_t> group;
    for (const auto &[x, level, z, angle] : crates) {
        const Vector3 position = OnLand(kCrates) + Vector3{x, kHalf * (2 * level + 1) + 0.04f, z};
        scene.AddModel("camp/crate.gim", position,
                       {{"Scale", Floats{kHalf, kHalf, kHalf}},
                        {"Rotation", Turn(angle)},
                        {"Flag", kShaded | SceneFile::kUnique | SceneFile::kPickable}});
        group.push_back(uint32_t(group.size()));
    }
    scene.AddGroup("crates", group);

    scene.AddModel("camp/hearth.gim", OnLand(kFire), {{"Flag", kShaded | SceneFile::kDetour}});
    scene.AddModel("camp/tent.gim", OnLand(kTent), {{"Rotation", Turn(-0.8f)}, {"Flag", kShaded | SceneFile::kDetour}});
    for (const auto &[x, z, angle] : {std::tuple{-1.3f, -1.6f, 0.75f}, {-2.f, 0.7f, -1.2f}})
        scene.AddModel("camp/log.gim", OnLand(kFire + Vector2{x, z}),
                       {{"Rotation", Turn(angle)}, {"Flag", kShaded | SceneFile::kDetour}});
    scene.AddEffect("camp/fire.sfx", OnLand(kFire), {{"Name", "fire"}});
    scene.AddEffect("camp/motes.sfx", {0, 1.5f, 8});

    const Vector3 screen = OnLand(kScreen) + Vector3{0, 2.9f, 0};
    scene.AddModel("cinema/screen.gim", screen, {{"Name", "screen"}});
    scene.AddModel("cinema/stand.gim", screen, {{"Flag", kShaded | SceneFile::kDetour}});
}

class Planter {
public:
    explicit Planter(SceneFile &scene) : scene_(scene) {}

    void AddWood() {
        // The sun is on the left, so the trees on that side are far enough away that their shadows do not reach the
        // camp.
        for (const auto &[x, z, size] :
             {std::tuple{-17.f, 5.5f, 1.25f}, {-17.5f, 15, 1.2f}, {13.5f, 10.5f, 1.1f}, {14.5f, 18, 0.95f}})
            AddTree("land/birch.gim", x, z, size);
        for (const auto &[x, z, size] : {std::tuple{-15.5f, 11, 1.2f},
                                         {-14, 18.5f, 1.f},
                                         {-19, 8.5f, 1.3f},
                                         {12.5f, 3.5f, 1.2f},
                                         {14.5f, 6, 0.95f},
                                         {0.8f, 22.5f, 0.9f},
                                         {13, 22.5f, 1.2f}})
            AddTree("land/fir.gim", x, z, size);
        for (int i = 0; i < 420; ++i) {
            const float angle = kTurn * Roll(), far = Roll(), distance = 19 + 100 * far * far;
            const float x = distance * std::cos(angle), z = 9 + distance * std::sin(angle);
            if (Noise(x / 16, z / 16) + 0.4f * Roll() > 0 && GetPathDistance(x, z) > 4 && GetPondDistance(x, z) > 2.2f)
                AddTree(Roll() < 0.12f ? "land/birch.gim" : "land/fir.gim", x, z, 0.75f + 0.65f * Roll());
        }
    }
    void AddRocks() {
        for (int i = 0; i < 34; ++i) {
            const float angle = kTurn * (float(i) + 0.6f * Roll()) / 34, size = 0.35f + 0.55f * Roll();
            const Vector2 direction = {std::cos(angle), std::sin(angle)};
            float reach = 2;
            while (GetPondDistance(kPond.x + direction.x * reach, kPond.y + direction.y * reach) < 1.07f)
                reach += 0.05f;
            AddModel("land/rock.gim", kPond.x + direction.x * reach, kPond.y + direction.y * reach, size, kShaded);
        }
    }
    // Dense in the middle of the valley and sparse farther out.
    void SowMeadow() {
        constexpr uint32_t kSeeds = 2600;
        for (const char *plant : {"land/grass.gim", "land/flowers.gim", "land/reeds.gim"})
            scene_.AdmitPlants(plant, kSeeds);
        for (uint32_t i = 0; i < kSeeds; ++i) {
            const float far = std::sqrt(Roll()), angle = kTurn * Roll(), x = 19 * far * std::cos(angle),
                        z = 8 + 19 * far * std::sin(angle);
            const float pond = GetPondDistance(x, z), lush = Noise(x / 3, z / 3) + Roll() - 0.55f * far;
            if (pond > 1.05f && pond < 1.22f && Noise(x / 2, z / 2 + 9) > 0.3f && z > kPond.y)
                AddPlant("land/reeds.gim", x, z, 0.8f + 0.4f * Roll());
            if (lush < 0 || pond < 1.35f || GetPathDistance(x, z) < 0.95f ||
                std::hypot(x - kFire.x, z - kFire.y) < 2.2f || std::hypot(x - kTent.x, z - kTent.y) < 1.7f)
                continue;
            const bool isFlower = Noise(x / 2.2f + 40, z / 2.2f) > 0.35f && Roll() < 0.4f;
            AddPlant(isFlower ? "land/flowers.gim" : "land/grass.gim", x, z, 0.65f + 0.4f * std::min(lush, 1.f));
        }
    }

private:
    float Roll() { return float(dice_() % 10000) / 10000; }

    void AddModel(const char *path, float x, float z, float size, uint32_t flags) {
        scene_.AddModel(path, OnLand({x, z}),
                        {{"Scale", Floats{size, size, size}}, {"Rotation", Turn(kTurn * Roll())}, {"Flag", flags}});
    }
    void AddTree(const char *path, float x, float z, float size) {
        const bool isNear = std::hypot(x, z - 9) < 52;
        AddModel(path, x, z, size, isNear ? kShaded | SceneFile::kDetour : kShaded);
    }
    void AddPlant(const char *path, float x, float z, float size) {
        scene_.AddPlant(path, OnLand({x, z}), SceneFile::kReceivesShadow)
            .attributes.insert({{"Scale", Floats{size, size, size}}, {"Rotation", Turn(kTurn * Roll())}});
    }

    SceneFile &scene_;
    std::minstd_rand dice_{11};
};

} // namespace

// The scene file, with everything that scripts do not create.
void AddValley(Assets &assets) {
    SceneFile scene;
    AddWeather(scene);
    scene.Add("Scene/Terrain", {{"File", "land/valley"}, {"DetourColor", 1}});
    for (const float distance : {45.f, 90.f, 150.f}) scene.Add("Scene/Terrain/LODs/LOD", {{"Distance", distance}});
    AddCampsite(scene);
    Planter planter(scene);
    planter.AddWood();
    planter.AddRocks();
    // All models that may hide the hero from the camera. The crates are left out, because they have their own group.
    std::vector<uint32_t> tall(scene.At("Scene/Entities/Models").children.size() - kCrateCount);
    std::iota(tall.begin(), tall.end(), kCrateCount);
    scene.AddGroup("autohide", tall);
    planter.SowMeadow();
    assets["valley.scn"] = scene.Bytes();
}

} // namespace kivo::samples
