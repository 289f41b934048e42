/*
 * Checks how the material and material group managers share, load, report and release what they
 * hold. A test writes small files into files.folder, loads them through materials, groups or
 * renderer, and judges the result by pointers, reference counts, the XML report or the lines in
 * files.log. Two tests load on other threads, one of them stopped halfway at a file that it opens.
 * The log gathers lines until it is cleared, so several tests clear it just before the step they
 * judge.
 */
#include "engine/game/IFileSystem.h"
#include "tests/engine/render/material/MaterialFixture.h"
#include "tests/support/FakeRenderer.h"
#include "tests/support/Misspellings.h"

#include <future>

namespace kivo::render {
namespace {

using common::AsyncData;
using common::AsyncPriority;
using testing::HasSubstr;

struct MaterialMgrTest : testing::Test, MaterialWorld {
    MaterialMgrTest() { files.folder.Write("m/a.mtl", MaterialFile{.name = "a", .technique = kRich}.Text()); }

    // Puts both managers into one document, so that a test can look for an entry of either, or for
    // the absence of entries in both.
    std::string Report() {
        utils::XmlDoc report;
        report.CreateRoot("Renderer");
        materials.DumpInfo(report);
        groups.DumpInfo(report);
        return report->GetXmlText();
    }

    tests::FakeRenderer renderer;
};

// Blocks the thread that opens a file.
class Gate final : game::IFileListener {
public:
    explicit Gate(std::string name) : name_(std::move(name)) {
        common::g_interfaces.resFileSystem->AddFileListener(this);
    }
    ~Gate() { common::g_interfaces.resFileSystem->RemoveFileListener(this); }

    // The blocked thread sets reached and the test sets open. A promise can be set only once, so
    // only the first matching file may get that far.
    std::promise<void> reached, open;
    std::atomic<int> count = 0;

private:
    void OnFileOpened(std::string_view path, const game::IFile *) override {
        // The name is compared first, so other files do not count. The first match sees 0 and goes
        // on to block; the next sees 1 and returns at once.
        if (!path.ends_with(name_) || count++ > 0) return;
        reached.set_value();
        open.get_future().wait();
    }
    const std::string name_;
};

TEST_F(MaterialMgrTest, SharesAFileWhileItIsReferenced) {
    auto first = materials.CreateMaterial("m/a.mtl");
    ASSERT_TRUE(first);
    EXPECT_EQ(first->GetFlags(), IMaterial::kFromFile);
    // Marks this object: a material read anew from the file would be called "a".
    first->SetDisplayName("changed");
    EXPECT_EQ(renderer.LoadMaterial("m\\..\\m\\a.mtl").get(), first.get());
    const common::Held<SharedObject> resource(files.loader.LoadImmediate("m/a.mtl", ResType::Unknown));
    EXPECT_EQ(renderer.AddRefMaterial(resource.get()).get(), first.get());
    EXPECT_STREQ(first->GetDisplayName(), "changed");
    // One reference is held by first and one by resource; the pointers returned above were dropped
    // at the end of their statements.
    EXPECT_EQ(first->GetRefCount(), 2);
    EXPECT_EQ(renderer.AddRefMaterialGroupData(resource.get()), nullptr);
}

TEST_F(MaterialMgrTest, MissingOrBrokenFilesGiveNull) {
    files.folder.Write("cut.mtl", MaterialFile{}.Binary().substr(0, 60));
    EXPECT_FALSE(materials.CreateMaterial("none.mtl") || materials.CreateMaterial("cut.mtl"));
    EXPECT_FALSE(groups.LoadMaterialGroupData("none.mtg") || groups.LoadFromMemory("<a"));
    EXPECT_TRUE(files.log.Has("Material file none.mtl is not found!"));
    EXPECT_TRUE(files.log.Has("Material file cut.mtl parse error!"));
    EXPECT_TRUE(files.log.Has("MaterialGroup file none.mtg is not found!"));
    EXPECT_THAT(Report(), testing::Not(HasSubstr("ref_count")));
}

TEST_F(MaterialMgrTest, LogsEachMistakeOfAFileOnce) {
    MaterialFile right{
        .name = "bark",
        .technique = kRich,
        .macros = {{"BUMP", "TRUE"}},
        .values = {{"Tex0", "a.png"}, {"Gloss", 0.25f}, {"Tint", std::vector<float>{1, 0, 0, 1}}},
        .lighting = {{"Diffuse", std::vector<float>{1, 1, 1, 1}}, {"Power", 2.f}},
        .mode = 3,
        .states = {{"AlphaRef", 128u}, {"AlphaVal", 255u}, {"CullBack", false}, {"LightingEnable", true}},
        .stages = {{0, MaterialFile::Scroll(100, {{"USpeed", 1.f}, {"UOffset", 0.5f}, {"UEndOffset", 2.f}})}}};
    // Clearing the log between writing and loading leaves only the warnings of this load.
    const auto load = [&](const std::string &name, const std::string &bytes) {
        files.folder.Write(name, bytes);
        files.log.Clear();
        materials.CreateMaterial(name.c_str());
    };
    load("right.mtl", right.Text());
    EXPECT_FALSE(files.log.Has("[WARNING]"));
    load("right_binary.mtl", right.Binary());
    EXPECT_FALSE(files.log.Has("[WARNING]"));

    int number = 0;
    for (const auto &[root, warning] : tests::GetMisspelledCopies({"Kivo", {}, {}, {right.ToNode()}}, {"Macro0"})) {
        const std::string name = "slip" + std::to_string(number++) + ".mtl",
                          line = "Material file " + name + ": " + warning;
        load(name, tests::EncodeTextXml(root));
        const std::string warnings = files.GetWarnings();
        EXPECT_TRUE(files.log.Has(line)) << line << "\nnot in\n" << warnings;
        // The log is emptied, yet the second load must stay quiet, so the memory of earlier
        // warnings cannot lie in the log.
        files.log.Clear();
        materials.CreateMaterial(name.c_str());
        EXPECT_FALSE(files.log.Has(line)) << line;
    }
    // Without this the test would also pass if the loop had no copies to try.
    EXPECT_GT(number, 30);

    std::string text = right.Text();
    text.replace(text.find("\"Effect\""), 8, "\"Efect\"");
    load("type.mtl", text);
    EXPECT_TRUE(files.log.Has("Material file type.mtl: Technique.Type cannot be \"Efect\""));
    EXPECT_FALSE(files.log.Has("TechName means"));

    right.version = 0; // no version attribute
    load("older.mtl", right.Text());
    EXPECT_TRUE(files.log.Has("Material file older.mtl: unknown element <RenderStates>"));
}

TEST_F(MaterialMgrTest, AcceptsNamesOfOtherEffectVariants) {
    // Relief exists only if BUMP is true, but the default below is FALSE. Its name must still be
    // accepted, while the swapped letters of Releif are reported.
    files.folder.Write("fx/lib.kfx", "#if BUMP\ntexture Relief;\n#endif\n");
    WriteEffect("fx/rich.kfx", "Bump BUMP Bool FALSE;", "\n#include \"lib.kfx\"\n");
    const MaterialFile file{.technique = kRich,
                            .macros = {{"BUMP", "MAYBE"}, {"BMUP", "TRUE"}},
                            .values = {{"Relief", "a.png"}, {"Releif", "a.png"}}};
    files.folder.Write("g.mtg", MaterialGroupFile{.materials = {{file}}}.Text());
    files.log.Clear();
    groups.LoadMaterialGroupData("g.mtg");
    EXPECT_TRUE(files.log.Has("MaterialGroup file g.mtg: unknown element <Releif>")) << files.GetWarnings();
    EXPECT_TRUE(files.log.Has("MaterialGroup file g.mtg: Macro0.Val cannot be \"MAYBE\""));
    EXPECT_TRUE(files.log.Has("MaterialGroup file g.mtg: Macro1.Key cannot be \"BMUP\""));
    // Releif does not contain this text, so the check concerns the correct name alone.
    EXPECT_FALSE(files.log.Has("Relief"));
}

TEST_F(MaterialMgrTest, TheGameContinuesWhileTheLoaderCompiles) {
    files.folder.Write("b.mtl", MaterialFile{.technique = kPlain}.Text());
    // Stops the load of m/a.mtl while it opens the source of its effect.
    Gate gate("rich.kfx");
    AsyncData *task = nullptr;
    const common::Held<SharedObject> resource(
        files.loader.LoadRes("m/a.mtl", ResType::Material, AsyncPriority::Low, &task));
    EXPECT_EQ(renderer.AddRefMaterial(resource.get()), nullptr);
    EXPECT_TRUE(files.log.Has("Material [m\\a.mtl] is not loaded(0, 1)."));
    task->StartLoad();
    gate.reached.get_future().wait();

    // The loader is still blocked here. If one of these calls waited for it, the test would hang,
    // because this same thread opens the gate further down.
    Play(10);
    materials.RefreshMaterialMacros();
    EXPECT_THAT(Report(), HasSubstr("filename=\"m\\a.mtl\" name=\"\""));
    auto second = std::async(std::launch::async, [&] { return materials.CreateMaterial("m/a.mtl"); });
    gate.open.set_value();
    const auto material = second.get();
    EXPECT_EQ(material.get(), resource.get());
    EXPECT_STREQ(material->GetDisplayName(), "a");
    EXPECT_EQ(gate.count, 1);
    task->Release();
}

TEST_F(MaterialMgrTest, ThreadsMayShareAnimatedMaterials) {
    files.folder.Write(
        "a.mtl",
        MaterialFile{.technique = kPlain, .stages = {{0, MaterialFile::Scroll(100, {{"USpeed", 1.f}})}}}.Text());
    // Held for the whole test, so the technique stays alive and its address can be compared.
    const TechniquePtr technique = Technique(kPlain);
    auto work = [&] {
        int good = 0;
        // Each pass drops its material at once, so both threads keep taking and releasing it while
        // the main thread plays the animation. Two threads with 300 passes each give 600.
        for (int i = 0; i < 300; ++i) good += materials.CreateMaterial("a.mtl")->GetTechnique() == technique.get();
        return good;
    };
    auto first = std::async(std::launch::async, work), second = std::async(std::launch::async, work);
    while (second.wait_for(std::chrono::microseconds(50)) != std::future_status::ready) Play(10);
    EXPECT_EQ(first.get() + second.get(), 600);
}

TEST_F(MaterialMgrTest, GlobalMacrosAffectAllMaterials) {
    // Without the cache each call makes its own material from the same file.
    files.loader.SetResObjectCache(false);
    auto gone = materials.CreateMaterial("m/a.mtl");
    const auto replaced = materials.CreateMaterial("m/a.mtl"), last = materials.CreateMaterial("m/a.mtl");
    EXPECT_NE(replaced, last);
    // The refresh must cope with a material that has gone, and with the empty one made next.
    gone.reset();
    const auto clone = materials.CloneMaterial(*last), empty = materials.CreateEmptyMaterial();
    materials.SetGlobalMacro("WIND", "2");
    materials.SetGlobalMacro("OTHER", "TRUE");
    materials.RefreshMaterialMacros();
    for (const Material *material : {replaced.get(), last.get(), clone.get()}) {
        EXPECT_EQ(Compiled(*material, "WIND"), "2");
        EXPECT_THAT(material->GetTechnique()->GetMacroText(), HasSubstr("(OTHER, TRUE)"));
    }
}

TEST_F(MaterialMgrTest, TheReportListsEveryMaterial) {
    files.folder.Write(
        "g.mtg",
        MaterialGroupFile{.materials = {{{.name = "inline", .technique = kPlain}}, {.file = "m/a.mtl"}}}.Text());
    const auto data = renderer.LoadMaterialGroupData("g.mtg");
    const auto material = renderer.LoadMaterial("m/a.mtl");
    const std::string report = Report();
    // One reference belongs to the group data, whose second entry names this file, and one to
    // material.
    EXPECT_THAT(
        report,
        HasSubstr(
            R"(<MaterialFile filename="m\a.mtl" name="a" technique="fx\rich.fx::TShader" ref_count="2" param_count="8" />)"));
    EXPECT_THAT(
        report,
        HasSubstr(
            R"(<MaterialObject name="inline" technique="fx\plain.fx::TShader" ref_count="1" param_count="4" />)"));
    EXPECT_THAT(report, HasSubstr(R"(<MaterialGroupData name="g.mtg" ref_count="1" mtl_count="2" />)"));
}

TEST_F(MaterialMgrTest, ReportsLeaks) {
    files.folder.Write("g.mtg", MaterialGroupFile{.materials = {{{.name = "inline", .technique = kPlain}}}}.Text());
    const auto data = groups.LoadMaterialGroupData("g.mtg");
    auto material = materials.CreateMaterial("m/a.mtl");
    const auto clone = materials.CloneMaterial(*material);
    // The groups go first. The inline material is held by g.mtg alone and must not show up as a
    // leak of its own.
    groups.Clear();
    materials.Clear();
    EXPECT_TRUE(files.log.Has("MaterialGroup g.mtg ref count is 1!"));
    EXPECT_TRUE(files.log.Has("Material m\\a.mtl ref count is 1!"));
    // The clone is reported by its display name, not by the path of the file it came from.
    EXPECT_TRUE(files.log.Has("Material a ref count is 1!"));
    EXPECT_FALSE(files.log.Has("inline"));
    EXPECT_EQ(material->GetTechnique(), nullptr);

    const auto fresh = materials.CreateMaterial("m/a.mtl");
    EXPECT_NE(fresh, material);
    // The end of the old object must not remove the entry that now belongs to fresh under the same
    // path.
    material.reset();
    EXPECT_EQ(materials.CreateMaterial("m/a.mtl"), fresh);
}

} // namespace
} // namespace kivo::render
