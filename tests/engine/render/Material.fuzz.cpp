// Loads material files, group files, and the curve files of texture animations. Then plays, copies, and saves them.
#include "engine/render/material/MaterialGroup.h"
#include "tests/engine/render/material/MaterialFixture.h"
#include "tests/support/Fuzz.h"

using namespace kivo;
using namespace kivo::render;

// A material with one scrolling texture stage. The argument is the path of its curve file: empty
// in the seeds, "input" for the material that FuzzOne writes.
static MaterialFile Animated(const char *curve) {
    return {.name = "bark",
            .technique = MaterialWorld::kRich,
            .macros = {{"WIND", "2"}},
            .values = {{"Tex0", "a.png"}, {"Tint", Floats{1, 0.5f, 0.25f, 1}}, {"Gloss", 0.75f}},
            .lighting = {{"Diffuse", "1,0,0,1"}, {"Power", 20.5f}},
            .mode = 3,
            .states = {{"CullBack", false}, {"AlphaRef", 7u}},
            .stages = {{0, MaterialFile::Scroll(500, {{"USpeed", 2.f},
                                                      {"VSpeed", -1.f},
                                                      {"UEndOffset", 0.5f},
                                                      {"RotateSpeed", 0.01f},
                                                      {"UVOffsetCurvePath", curve}})}}};
}

std::vector<std::string> FuzzSeeds() {
    std::vector<std::string> seeds = {Animated("").Text(), Animated("").Binary(),
                                      "<curves><curve name='' dim='2'><key time='0' value='0,0,' rh='0,1,0,1,'/>"
                                      "<key time='0.4' value='9,-2,' mode='outElastic'/></curve></curves>"};
    // Gives six seeds, a text and a binary form for each version. Only 258 gets slots. The second
    // material of each group is a reference to curved.mtl, which FuzzOne writes before loading
    // anything.
    for (uint32_t version : {256, 258, 259}) {
        MaterialGroupFile group{.version = version, .materials = {{Animated("")}, {.file = "curved.mtl"}}};
        if (version == 258) group.slots = {{{1, 0}, {7}}};
        seeds.push_back(group.Text());
        seeds.push_back(group.Binary());
    }
    return seeds;
}

// Advances the animation before asking for the texture matrix, then applies and reads the other
// parameters. Accepts null, so callers can pass on the result of a failed load or lookup.
static void Use(const MaterialWorld &world, IMaterial *material) {
    if (!material) return;
    world.Play(30);
    if (IMaterialTexTrans *transform = material->GetActiveTexTrans(0)) transform->GetMatrix();
    material->ApplyAlphaRefParam();
    material->ApplyAlphaParam();
    material->GetMaterialKey();
    material->GetDiffuse();
    material->GetPower();
}

void FuzzOne(std::span<const uint8_t> input) {
    static MaterialWorld world;
    // This material is itself well formed and names "input" as its curve file, so the fuzzed bytes
    // get read as curves.
    static const std::string curved = Animated("input").Text();
    const std::string bytes(input.begin(), input.end());
    world.device.recording = false;
    world.files.log.Clear();
    world.files.folder.Write("input", bytes);
    world.files.folder.Write("curved.mtl", curved);

    // The temporary pointer returned here lives until the end of the statement, so the material
    // outlasts Use.
    Use(world, world.materials.CreateMaterial("curved.mtl").get());
    if (const auto material = world.Load(bytes)) {
        Use(world, material.get());
        // Loads the saved form again, so that the output of Save is also read.
        world.Load(world.Save(*material));
    }
    // The same bytes are now tried as a group. The slot's material is used after the alpha change.
    if (const auto data = world.groups.LoadFromMemory(bytes)) {
        const MaterialGroupPtr group = MaterialGroup::Create();
        group->AddData(data.get());
        group->GetController(1)->SetAlpha(0.5f);
        Use(world, group->GetMaterial(data->GetSlotMaterial(0)));
        data->GetId(data->GetSlotMaterial(0));
        world.Save(*data);
    }
    // The materials and groups made from this input are gone by now, so the managers, which
    // outlive the call, can drop what nothing uses any more. Otherwise leftovers could pile up
    // from one input to the next.
    TechniqueMgr::Instance().PurgeUnreferenced();
    TextureMgr::Instance().ReleaseUnused();
}
