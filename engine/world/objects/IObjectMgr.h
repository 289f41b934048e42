#pragma once

#include <type_traits>

namespace kivo::world {

class ISpaceObject;

// Is handed the objects that a search finds. It may add, move and destroy objects; what it destroys is not visited.
class IObjectQuery {
public:
    // `instance` is -1 for the object as a whole. False ends a walk over a manager or a group, but not a cast.
    virtual bool Visit(ISpaceObject &object, int instance) = 0;

protected:
    ~IObjectQuery() = default;
};

// Makes a query of a function (object, instance), which goes on unless it answers false.
template <class Function>
class ObjectQuery final : public IObjectQuery {
public:
    explicit ObjectQuery(Function function) : function_(function) {}

    bool Visit(ISpaceObject &object, int instance) override {
        if constexpr (std::is_void_v<decltype(function_(object, instance))>) {
            function_(object, instance);
            return true;
        } else {
            return function_(object, instance);
        }
    }

private:
    Function function_;
};

// A scene's index of the objects of one kind, which it borrows. Names count by their hash.
class IObjectMgr {
public:
    virtual void Release() = 0;
    // The kind's type name; its hash is the type id of the objects.
    virtual const char *GetObjType() const = 0;

    // The first that was added of those with that name.
    virtual ISpaceObject *FindObject(const char *name) const = 0;
    virtual int GetObjectCount() const = 0;
    // In the order of the names' hashes; all of them without a name.
    virtual void QueryObjects(IObjectQuery &query, const char *name = nullptr) = 0;

    // For the scene.
    virtual bool AddObject(ISpaceObject *object) = 0;
    virtual bool RemoveObject(ISpaceObject *object) = 0;
    virtual void Update() = 0;

protected:
    virtual ~IObjectMgr() = default;
};

} // namespace kivo::world
