#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/loading/ResourceTable.h"
#include "engine/render/material/Material.h"

#include <map>
#include <unordered_set>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// Creates all materials, and keeps a list of those in use. Materials from files are shared by name. Any thread may
// create and release materials. No lock is held while a material is loading: a thread that needs it waits for this
// material only.
class MaterialMgr final : public game::IResFactory {
public:
    using Ptr = common::Held<Material>;

    static MaterialMgr &Instance();

    // Returns null and logs the reason if the material should be loaded, but cannot.
    Ptr GetMaterial(const char *file, bool load);
    Ptr CreateMaterial(const char *file) { return GetMaterial(file, true); }
    SharedObject *Create(const char *name, bool loadNow) override { return GetMaterial(name, loadNow).release(); }
    Ptr CloneMaterial(const IMaterial &material);
    Ptr CreateMaterialFromTechnique(ITechnique &technique);
    Ptr CreateEmptyMaterial();

    // --- Techniques of material files

    // Files that name `key` get the technique `value`. An empty value removes the replacement.
    void SetEffectParser(const std::string &key, const std::string &value);
    void GetEffectParser(const std::string &key, std::string &value); // no change if there is none
    // If on, the shader level does not replace the techniques of files on Direct3D 9. On by default.
    void SetKeepFileTechniques(bool on) { keepFileTechniques_ = on; }
    bool AppliesLevelToFiles() const;
    // Adds the renderer's debug macros to `macros`.
    static TechniquePtr FindTechnique(std::string_view name, IShaderMacro *macros, bool levelLookup);

    // --- Main thread

    // Updates the texture animations. Materials without animation cost nothing.
    void UpdateFrame();
    // Applies to all materials, from the next RefreshMaterialMacros on.
    void SetGlobalMacro(const std::string &name, const std::string &value) { globalMacros_[name] = value; }
    void RefreshMaterialMacros();
    void DumpInfo(const utils::XmlDoc &parent);
    // Call at shutdown. Materials that are still in use are logged, and lose their technique and textures. They are
    // deleted with their last reference.
    void Clear();

    // --- For Material

    void OnMaterialReleased(Material &material);
    void SetAnimated(Material &material, bool on);

private:
    MaterialMgr() = default;
    ~MaterialMgr() = delete; // lives as long as the process

    std::vector<Ptr> HoldAll();

    game::ResourceTable<Material> files_;
    common::CriticalSection lock_;           // guards the next three, which hold no references
    std::unordered_set<Material *> objects_; // materials without a file
    std::vector<Material *> animated_;
    std::map<std::string, std::string> effectParsers_;

    std::atomic<bool> keepFileTechniques_ = true;
    std::map<std::string, std::string> globalMacros_;
};

} // namespace kivo::render
