#pragma once

#include <type_traits>

namespace kivo::world {

class ISpaceObject;

// Receives the objects that a query finds. It may add, move and destroy objects. Destroyed objects are not visited.
class IObjectQuery {
public:
    // `instance` is -1 for the object as a whole. Returning false ends a query of a manager or a group, but not a cast.
    virtual bool Visit(ISpaceObject &object, int instance) = 0;

protected:
    ~IObjectQuery() = default;
};

// Turns a function (object, instance) into a query. It continues unless the function returns false.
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

// A scene's index of its objects of one type, which it does not own. Names are compared by their hashes.
class IObjectMgr {
public:
    virtual void Release() = 0;
    // The type name of the objects. Its hash is their type id.
    virtual const char *GetObjType() const = 0;

    // Returns the object with that name that was added first.
    virtual ISpaceObject *FindObject(const char *name) const = 0;
    virtual int GetObjectCount() const = 0;
    // Visits the objects in the order of their name hashes. If `name` is null, visits all of them.
    virtual void QueryObjects(IObjectQuery &query, const char *name = nullptr) = 0;

    // Called by the scene.
    virtual bool AddObject(ISpaceObject *object) = 0;
    virtual bool RemoveObject(ISpaceObject *object) = 0;
    virtual void Update() = 0;

protected:
    virtual ~IObjectMgr() = default;
};

} // namespace kivo::world
