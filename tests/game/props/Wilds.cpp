// A large terrain for walking and flying: hills around a lake, and a road around it with four camps. The objects in it
// come from the sample.

#include "tests/game/props/Assets.h"
#include "tests/support/Pictures.h"
#include "tests/support/SceneFile.h"
#include "tests/support/SoundFiles.h"
#include "tests/support/TerrainFiles.h"

#include <numbers>
#include <random>

namespace kivo::props {

using math3d::Vector2;
using math3d::Vector3;
using tests::Noise;
using tests::Ramp;
using tests::SceneFile;
using Floats = std::vector<float>;

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr float kChunkSize = 64, kWaterLevel = -0.8f;
// That makes 15 x 15 chunks. The center chunk is centered on the origin, so the terrain goes from
// -480 to 480 in x and z.
constexpr int kReach = 7;                 // chunks on each side of the center chunk
constexpr int kStations = 48, kCamps = 4; // along the road
constexpr Vector2 kIsland = {18, -12};
constexpr uint32_t kShaded = SceneFile::kModel | SceneFile::kFog | SceneFile::kReceivesShadow;

// --- The shape of the terrain

// 0 at the center of the lake, 1 at the shore.
float GetLakeDistance(float x, float z) { return std::hypot(x / 115, z / 85) + 0.1f * Noise(x / 22, z / 22); }

// Between 135 and 181, outside the lake's longer half axis of 115. The factors of `angle` are
// whole numbers, so the road closes after one round.
float GetRoadRadius(float angle) { return 158 + 16 * std::sin(3 * angle) + 7 * std::sin(5 * angle + 1); }
// Measured along the ray from the origin, not to the nearest point of the road. This is exactly
// the `aside` of `GetRoad`, without its sign.
float GetRoadDistance(float x, float z) { return std::abs(std::hypot(x, z) - GetRoadRadius(std::atan2(z, x))); }
// Returns a point on the road. `way` goes from 0 to 1 for one round, `aside` is the distance from the center line.
Vector2 GetRoad(float way, float aside = 0) {
    // A positive `aside` leads away from the lake, a negative one towards it. `way` may go past 1,
    // since everything here repeats after a full turn.
    const float angle = kTurn * way, radius = GetRoadRadius(angle) + aside;
    return {radius * std::cos(angle), radius * std::sin(angle)};
}

float GetHeight(float x, float z) {
    const float hills =
        2 + 26 * Ramp(-0.2f, 0.9f, Noise(x / 95, z / 95)) + 4 * Noise(x / 31, z / 31) + 0.9f * Noise(x / 9, z / 9);
    // Mountains that rise towards the edge of the terrain, starting 300 from the center.
    const float rim = Ramp(300, 470, std::hypot(x, z)) * (42 + 20 * Noise(x / 45, z / 45));
    // The height of the road depends on the angle alone, between 1.4 and 5, so the road is level
    // from side to side.
    const float road = 3.2f + 1.8f * std::sin(2 * std::atan2(z, x)), lake = GetLakeDistance(x, z);
    // Up to 3 from the center line the ground is exactly the road; from there it blends into the
    // hills until 70.
    const float dry = std::lerp(road, hills + rim, Ramp(3, 70, GetRoadDistance(x, z)));
    // The dry ground fades out towards the shore, then the bed sinks to -6 and the island adds up
    // to 9. The middle of the island is therefore at about 3, above the water at -0.8. A `Ramp`
    // whose first bound is the larger one falls instead of rising.
    return dry * Ramp(1, 1.2f, lake) - 6 * Ramp(1.1f, 0.3f, lake) +
           9 * Ramp(24, 5, std::hypot(x - kIsland.x, z - kIsland.y));
}

// Rise per unit of length, from the differences to two points one unit away: 1 means 45 degrees.
float GetSlope(float x, float z) {
    const float y = GetHeight(x, z);
    return std::hypot(GetHeight(x + 1, z) - y, GetHeight(x, z + 1) - y);
}

void AddGround(Assets &assets) {
    // `dimension` times `unitSize` must equal `kChunkSize`, 32 * 2 = 64, otherwise the objects
    // would not match the ground below them.
    tests::TerrainFiles land = {
        .dimension = 32,
        .unitSize = 2,
        .layerScales = {0.5f, 0.625f, 0.75f, 0.25f}, // whole tiles per chunk, otherwise its edges would be visible
        .waterEffect = "common/shader/Water.fx",
        .height = GetHeight,
        .layers = {{"land/grass.dds"},
                   {"land/earth.dds",
                    [](float x, float z) { return Ramp(2.6f, 1.2f, GetRoadDistance(x, z) + Noise(x / 2, z / 2)); }},
                   {"land/sand.dds", [](float x, float z) { return Ramp(1.1f, 1.01f, GetLakeDistance(x, z)); }},
                   {"land/rock.dds",
                    [](float x, float z) { return Ramp(0.55f, 0.85f, GetSlope(x, z) + 0.15f * Noise(x / 4, z / 4)); }}},
        // Patches of lush and of dry grass hide that the textures repeat.
        .color =
            [](float x, float z) {
                const float patch = 0.6f * Noise(x / 37, z / 37) + 0.4f * Noise(x / 8, z / 8);
                // With `patch` from -1 to 1, red stays within 177 to 253, green within 216 to 248
                // and blue within 166 to 234. A larger factor could carry over into the next
                // channel.
                return 0xFF000000 | uint32_t(215 + 38 * patch) << 16 | uint32_t(232 + 16 * patch) << 8 |
                       uint32_t(200 - 34 * patch);
            },
        .mask = [](float x, float z) { return uint32_t(GetLakeDistance(x, z) > 1.03f); }, // where characters can walk
        .water =
            tests::TerrainFiles::Water{.height = kWaterLevel,
                                       .texture = "land/water.dds",
                                       .covers = [](float x, float z) { return GetLakeDistance(x, z) < 1.25f; },
                                       .color =
                                           [](float x, float z) {
                                               // The alpha grows with the depth of the water, from
                                               // 0 at the shore to 235 at a depth of 1.5, so the
                                               // edge of the water looks soft. Where the ground is
                                               // higher than the water the depth is negative and
                                               // the alpha ends at 0.
                                               return uint32_t(235 * Ramp(-0.05f, 1.5f, kWaterLevel - GetHeight(x, z)))
                                                          << 24 |
                                                      0x1C4450;
                                           }},
        .texels = 2};
    land.AddChunks(-kReach, kReach);
    assets.merge(land.Files("wilds/land"));
}

// --- Objects in the terrain

class Settler {
public:
    // Creates every chunk in advance, also those that stay empty. `GetRegion` looks them up with
    // `at`, which throws for a missing one, and `plants_` keeps pointers to them.
    Settler() {
        world_.contentPath = "wilds/chunks";
        world_.chunkSize = kChunkSize;
        for (int z = -kReach; z <= kReach; ++z)
            for (int x = -kReach; x <= kReach; ++x) world_.chunks[{x, z}].isBinary = true;
    }

    void PlantWoods() {
        constexpr float kSide = kChunkSize * (kReach + 0.5f);
        // The number of attempts, not of trees: a rejected position is not replaced.
        for (int i = 0; i < 16000; ++i) {
            const float x = kSide * (2 * Roll() - 1), z = kSide * (2 * Roll() - 1), road = GetRoadDistance(x, z);
            // Where the noise is at least 0.25 every roll passes, at -0.25 or less none does, and
            // in between the wood thins out. The road stays free to a distance of 7, and the shore
            // as well.
            if (Noise(x / 41, z / 41) + 0.5f * Roll() < 0.25f || road < 7 || GetLakeDistance(x, z) < 1.15f) continue;
            // The shifted and wider noise makes groves of one kind that do not follow the outlines
            // of the woods.
            const char *tree = Noise(x / 60 + 9, z / 60) > 0.2f ? "land/birch.gim" : "land/fir.gim";
            // Nobody walks far from the road, so the navigation mesh leaves out the trees there.
            Add(tree, {x, z}, 0.9f + 0.8f * Roll(), road < 30 ? kShaded | SceneFile::kDetour : kShaded);
        }
        for (int i = 0; i < 260; ++i) {
            // From 4 to 26 on the lake's side of the road. The test below drops the rocks that
            // would lie farther out in the water but leaves some at the shore.
            const Vector2 position = GetRoad(Roll(), -4 - 22 * Roll());
            if (GetLakeDistance(position.x, position.y) > 0.95f)
                Add("land/rock.gim", position, 0.5f + 1.1f * Roll(), kShaded | SceneFile::kDetour);
        }
    }

    // The grass is dense beside the road, and grows in tufts farther away.
    void SowMeadows() {
        constexpr float kSide = kChunkSize * (kReach + 0.5f);
        for (int i = 0; i < 26000; ++i) {
            // Squared below, which crowds the plants at the road: half of them are within 2.4 + 15
            // * 0.25 = 6.15 of its center line, the others up to 17.4.
            const float far = Roll();
            // Every other plant belongs to the roadside; the rest are spread over the whole
            // terrain.
            const Vector2 position = i % 2 ? GetRoad(Roll(), (Roll() < 0.5f ? -1 : 1) * (2.4f + 15 * far * far))
                                           : Vector2{kSide * (2 * Roll() - 1), kSide * (2 * Roll() - 1)};
            const float lake = GetLakeDistance(position.x, position.y);
            if (lake < 1.02f || GetRoadDistance(position.x, position.y) < 2.2f) continue;
            const char *plant = lake < 1.12f                                         ? "land/reeds.gim"
                                : Noise(position.x / 7 + 40, position.y / 7) > 0.35f ? "land/flowers.gim"
                                                                                     : "land/grass.gim";
            Region region = GetRegion(position);
            region.file.AddPlant(plant, region.place, SceneFile::kReceivesShadow)
                .attributes.merge(Stand(0.9f + 0.6f * Roll()));
            // Counted per chunk and kind. The name is stored as a string, so equal names share a
            // count.
            ++plants_[{&region.file, plant}];
        }
        // Has to wait until all plants are placed, because it passes the final counts.
        for (const auto &[kind, count] : plants_) kind.first->AdmitPlants(kind.second, count);
    }

    // Adds the fires with everything else that belongs to a camp, and their sound.
    void PitchCamps() {
        for (int camp = 0; camp < kCamps; ++camp) {
            const float way = float(camp) / kCamps;
            // 8 from the center line, on the side away from the lake.
            const Vector2 fire = GetRoad(way, 8);
            Add("camp/hearth.gim", fire, 1, kShaded | SceneFile::kDetour);
            Add("camp/log.gim", fire + Vector2{-1.6f, 0.9f}, 1, kShaded | SceneFile::kDetour);
            // About 5 units along the road from the fire, and 4 farther out.
            Add("camp/tent.gim", GetRoad(way + 0.005f, 12), 1, kShaded | SceneFile::kDetour);
            const Region region = GetRegion(fire);
            // `region.place` is on the ground, so the flames start slightly above it and the motes
            // at 1.5.
            region.file.AddEffect("camp/fire.sfx", region.place + Vector3{0, 0.12f, 0});
            region.file.AddEffect("camp/motes.sfx", region.place + Vector3{0, 1.5f, 0});
            region.file.Add("Scene/Audio/Speakers/Speaker",
                            {{"Path", "valley/camp/fire"}, {"WorldMatrix", SceneFile::Placed(region.place)}});
        }
    }

    // Must be called last: it turns the chunks into files, and anything placed afterwards would be
    // missing from them.
    void Save(Assets &assets) {
        SceneFile &preload = world_.preload.emplace();
        // This tree is six times the usual size and belongs to no chunk, so its position is that
        // in the whole terrain.
        preload.AddModel("land/birch.gim", {kIsland.x, GetHeight(kIsland.x, kIsland.y), kIsland.y}, // visible from afar
                         {{"Scale", Floats{6, 6, 6}}, {"Flag", kShaded}});
        preload.Add("Scene/Audio/Speakers/Speaker",
                    {{"Path", "wilds/waves"}, {"AreaShape", 0}, {"WorldMatrix", SceneFile::Placed({}, 125)}});
        SceneFile &header = world_.header;
        header.Add("Global/BakeInfoTex");
        header.Add("Global/Sky", {{"Path", "land/sky.gim"}});
        header.Add("Global/AmbientLight", {{"Color", "255,126,132,150"}});
        // The same fog as the "day" of `AddHours`, and the sun below has the same color. Change
        // them together, otherwise switching to "day" would change the look.
        header.Add("Global/Fog", {{"Mode", 4}, {"Color", "255,206,208,204"}, {"Start", 60.f}, {"End", 225.f}});
        header.AddLight("Global",
                        {{"Name", "sun"},
                         {"Direction", Floats{0.82f, -0.62f, 0.12f}},
                         {"Usage", 9},
                         {"ShadowQuality", 2},
                         {"ShadowCasterCenter", 20.f},
                         {"ShadowCasterRadius", 26.f},
                         {"ShadowDepthBias", 0.0002f}},
                        {0.98f, 0.86f, 0.66f, 1});
        header.Add("SceneHeader/Terrain", {{"File", "wilds/land"}, {"DetourColor", 1}});
        // The last distance is just beyond the end of the fog at 225.
        for (const float distance : {80.f, 150.f, 230.f})
            header.Add("SceneHeader/Terrain/LODs/LOD", {{"Distance", distance}});
        // The second project comes from `AddAmbience`. The events "wilds/wind" and "wilds/waves"
        // above and below are named after it.
        for (const char *project : {"sounds/valley.fev", "wilds/wilds.fev"})
            header.Add("Audio/FMODProjects/Project", {{"FilePath", project}});
        header.Add("Audio/DefaultMusic", {{"Path", "wilds/wind"}});
        header.Add("Detour");
        // One camera every 7.5 degrees, on the ground in the middle of the road. Every twelfth one
        // is level with a camp: 0, 12, 24 and 36.
        for (int station = 0; station < kStations; ++station) {
            const Vector2 position = GetRoad(float(station) / kStations);
            header.Add("PresetCameras/Camera",
                       {{"Name", "road" + std::to_string(station)},
                        {"Transform", SceneFile::Placed({position.x, GetHeight(position.x, position.y), position.y})}});
        }
        assets.merge(world_.Files("wilds/wilds.scn"));
    }

private:
    struct Region {
        SceneFile &file;
        Vector3 place; // position in the terrain
    };

    Region GetRegion(const Vector2 &position) {
        // Chunks are centered on multiples of 64: x = 40 gives chunk 1 and the local position -24,
        // x = -40 gives chunk -1 and 24. Without `floor` the conversion would round negative
        // numbers towards 0 and choose the wrong chunk.
        const auto number = [](float way) { return int(std::floor(way / kChunkSize + 0.5f)); };
        const int x = number(position.x), z = number(position.y);
        return {world_.chunks.at({x, z}),
                {position.x - kChunkSize * float(x), GetHeight(position.x, position.y),
                 position.y - kChunkSize * float(z)}};
    }
    // A random turn around the vertical axis, and the same scale in all directions. `merge` leaves
    // attributes that already exist unchanged.
    tests::XmlAttributes Stand(float size) {
        const float angle = kTurn * Roll(), c = std::cos(angle), s = std::sin(angle);
        return {{"Scale", Floats{size, size, size}},
                {"Rotation", Floats{c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1}}};
    }
    void Add(const char *model, const Vector2 &position, float size, uint32_t flags) {
        const Region region = GetRegion(position);
        region.file.AddModel(model, region.place, {{"Flag", flags}}).attributes.merge(Stand(size));
    }
    // From 0 to 0.9999, never 1. This keeps random positions below 480, where the last chunk ends.
    float Roll() { return float(dice_() % 10000) / 10000; }

    tests::ChunkedWorld world_;
    // Number of plants for each chunk and model, for `AdmitPlants`.
    std::map<std::pair<SceneFile *, std::string>, uint32_t> plants_;
    // The fixed seed gives the same numbers in every run. An additional roll changes everything
    // that is placed after it.
    std::minstd_rand dice_{5};
};

// --- Light and fog

struct Hour {
    const char *name;
    tests::XmlAttributes fog;
    Floats sun, sky;
};

void AddHours(Assets &assets) {
    for (const Hour &hour :
         {Hour{"day",
               {{"Mode", 4}, {"Color", "255,206,208,204"}, {"Start", 60.f}, {"End", 225.f}},
               {0.98f, 0.86f, 0.66f, 1},
               {1, 1, 1, 1}},
          Hour{"night",
               {{"Mode", 4}, {"Color", "255,22,28,44"}, {"Start", 30.f}, {"End", 225.f}},
               {0.16f, 0.2f, 0.34f, 1},
               {0.12f, 0.16f, 0.28f, 1}},
          Hour{"mist",
               {{"Mode", 5}, {"Color", "255,205,212,214"}, {"Density", 0.025f}, {"Custom0", 10.f}, {"Custom1", 55.f}},
               {0.62f, 0.62f, 0.6f, 1},
               {0.85f, 0.88f, 0.9f, 1}}}) {
        SceneFile file = {{"Kivo"}};
        // Each hour becomes a file of its own with the settings that differ: fog, tint of the sky
        // and the light "sun", which has the same name in `Save`.
        const std::string env = "DefaultSceneConfig/Env";
        file.Add(env + "/BakeInfoTex");
        file.Add(env + "/AmbientLight");
        file.Add(env + "/Fog", hour.fog);
        file.Add(env + "/Sky/Material/Material/ParamTable/SkyboxTintColor", {{"Value", hour.sky}});
        file.AddLight(env, {{"Name", "sun"}}, hour.sun);
        assets[std::string("wilds/") + hour.name + ".xml"] = file.Bytes();
    }
}

// Both sounds contain whole numbers of periods, so they can repeat every four seconds without a seam.
void AddAmbience(Assets &assets) {
    const auto hiss = [](double low, double high, double swells) {
        return tests::WavFile::Of(
                   4,
                   [=](double time, int) {
                       double level = 0;
                       for (int i = 0; i < 60; ++i)
                           level += std::sin(kTurn * std::round(low + (high - low) * i * i / 3600) * time + i * i);
                       return 0.006 * level * (1 + 0.6 * std::sin(kTurn * swells / 4 * time));
                   },
                   1, 12000)
            .Bytes();
    };
    const tests::EventProjectFile project{.name = "wilds",
                                          .events = {{.path = "wind", .source = "wind.wav", .isLooped = true},
                                                     {.path = "waves", .source = "waves.wav", .isLooped = true}}};
    assets["wilds/wilds.fev"] = project.Bytes();
    assets["wilds/wind.wav"] = hiss(90, 700, 1);
    assets["wilds/waves.wav"] = hiss(200, 3000, 2);
}

} // namespace

void AddWilds(Assets &assets) {
    AddGround(assets);
    // The three steps that place objects share one sequence of random numbers, so changing their
    // order gives a different landscape.
    Settler settler;
    settler.PlantWoods();
    settler.SowMeadows();
    settler.PitchCamps();
    settler.Save(assets);
    AddHours(assets);
    AddAmbience(assets);
}

} // namespace kivo::props
