#pragma once

#include "engine/render/material/IMaterialController.h"
#include "engine/render/material/IMaterialGroupData.h"

#include <functional>

namespace kivo::render {

class IMaterialGroupCallback {
public:
    virtual ~IMaterialGroupCallback() = default;
    // Called when the group has got other materials, or a controller has changed their techniques.
    virtual void OnMaterialsChanged() = 0;
};

// The materials of one object: those of its meshes, one list after the other. As long as nothing is changed through the
// group, these are the meshes' own materials. For a change, the group creates copies. It drops them as soon as nothing
// differs anymore, so that the object can be drawn together with others of its kind again. Reference-counted. Main
// thread only.
class IMaterialGroup {
public:
    static constexpr int32_t kControllerCount = 4;
    static constexpr int32_t kEngineController = 0; // those above it are for the game
    static constexpr int32_t kScriptController = 1;
    static constexpr int32_t kEffectController = 2;

    virtual void AddRef() = 0;
    virtual void Release() = 0;

    // Appends the materials that `data` has now.
    virtual void AddData(IMaterialGroupData *data) = 0;
    // Removes the data that was added at `position`, counted from 0, and its materials. Later data moves up. Does not
    // call the callback.
    virtual void RemoveData(int32_t position) = 0;
    // Replaces the data at `position` by another variant of it, with the same number of materials in the same order.
    // Copies stay as they are. Does not call the callback.
    virtual void ReplaceData(int32_t position, IMaterialGroupData *data) = 0;
    // Releases all data and materials. The controllers keep their overrides.
    virtual void Clear() = 0;
    virtual int32_t GetMaterialCount() const = 0;
    // Valid until the next call of the callback. Null if `index` is out of range.
    virtual IMaterial *GetMaterial(int32_t index) const = 0;
    // There can be only one, which is not owned. Null removes it.
    virtual void SetCallback(IMaterialGroupCallback *callback) = 0;

    // For code that may change the materials at any time. They are copies until ResetAll, whether they differ or not.
    virtual void EnableCopy() = 0;
    // Calls `action`, which may change the materials. They are copies during the call, and for as long as they differ
    // from the meshes' materials.
    virtual void Change(const std::function<void()> &action) = 0;
    virtual bool IsCopyEnabled() const = 0;
    // True if the game has changed the materials. This includes changes that make no difference, and so need no copies.
    // It does not include copies that were made for fading, for an effect, or for the shader level: these follow the
    // meshes' materials.
    virtual bool IsChanged() const = 0;
    // Returns the mesh's material that `material` was copied from, or `material` itself if it is not a copy.
    virtual IMaterial *GetSource(IMaterial *material) const = 0;
    // Undoes all changes made through the group or to its copies, except for opacity and shader level.
    virtual void ResetAll() = 0;
    // Call after changing macros.
    virtual void RebuildTechniques() = 0;
    // Created on first use. Null if `layer` is not 0 to 3.
    virtual IMaterialController *GetController(int32_t layer) = 0;

    // The opacity of the whole object while it fades, from 0 to 1. Controllers and the setters of materials do not
    // change it.
    virtual void SetOpacity(float share) = 0;

    // The shader level, for which techniques are replaced. Set it before adding data, because techniques that have
    // already been looked up stay.
    virtual void SetLevel(int32_t level) = 0;
    virtual int32_t GetLevel() const = 0;

    // These apply to all materials. Colors are 0xAARRGGBB.
    virtual void SetLightingEnable(bool on) = 0;
    virtual void SetSpecularEnable(bool on) = 0;
    virtual void SetVColorEnable(bool on) = 0;
    virtual void SetCullBack(bool on) = 0;
    virtual void SetDiffuse(uint32_t color) = 0;
    virtual void SetAmbient(uint32_t color) = 0;
    virtual void SetEmissive(uint32_t color) = 0;
    virtual void SetSpecular(uint32_t color) = 0;
    virtual void SetPower(uint32_t power) = 0;
    virtual void SetAlphaRef(uint8_t reference) = 0;

protected:
    virtual ~IMaterialGroup() = default;
};

using MaterialGroupPtr = common::Held<IMaterialGroup>;

inline MaterialGroupPtr Hold(IMaterialGroup *group) { return common::Hold(group); }

} // namespace kivo::render
