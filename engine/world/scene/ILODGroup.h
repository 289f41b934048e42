#pragma once

namespace kivo::world {

class IModel;

// Beyond the first distance a model is not shown, beyond the second its coarse form is.
struct LodDistances {
    float invisible = 0;
    float farAway = 0;

    bool operator==(const LodDistances &) const = default;
};

// The models of a scene that choose their level of detail, and named pairs of distances for them. They are asked to
// choose in every 60th update, and at once when the camera or they have gone far. Names count by their hash.
class ILODGroup {
public:
    virtual void SetEnable(bool enable) = 0;
    virtual bool IsEnable() const = 0;

    // Without a level, a model of the scene joins; it leaves with the scene at the latest. With one, the model is only
    // given the level's distances.
    virtual bool AddModel(IModel *model, const char *level = nullptr) = 0;
    virtual bool RemoveModel(IModel *model) = 0;

    virtual bool AddLevel(const char *name, const LodDistances &distances) = 0;
    // Both reach the models that name the level.
    virtual bool SetLevel(const char *name, const LodDistances &distances) = 0;
    virtual bool RemoveLevel(const char *name) = 0;
    virtual int GetLevelCount() const = 0;
    // In the order of the hashes. Gives the name; null behind the last.
    virtual const char *GetLevel(int index, LodDistances &out) const = 0;
    virtual bool GetLevelByName(const char *name, LodDistances &out) const = 0;

protected:
    ~ILODGroup() = default;
};

} // namespace kivo::world
