#include "engine/zidaruz/script/KitValues.h"

#include "engine/script/Containers.h"

namespace kivo::python {

namespace {

using KitValue = cocos2d::Value;

// Has limits, because a list may contain itself, and a few lists that contain each other twice expand to billions of
// values.
class ValueReader {
public:
    bool Read(PyObject *object, KitValue &value, int depth = 0) {
        if (depth > kMaxDepth || ++count_ > kMaxCount) return false;
        if (PyDict_Check(object)) return ReadMap(object, value, depth);
        if (PyList_Check(object) || PyTuple_Check(object)) return ReadVector(object, value, depth);
        return object == Py_None || ReadAs<bool>(object, value) || ReadAs<int>(object, value) ||
               ReadAs<double>(object, value) || ReadAs<std::string>(object, value);
    }

private:
    static constexpr int kMaxDepth = 64;
    static constexpr size_t kMaxCount = 1 << 20;

    template <class T>
    static bool ReadAs(PyObject *object, KitValue &value) {
        Exact<T> argument;
        if (!argument.Take(object)) return false;
        value = KitValue(argument.Get());
        return true;
    }
    bool ReadVector(PyObject *list, KitValue &value, int depth) {
        cocos2d::ValueVector items;
        for (Py_ssize_t i = 0; i < PySequence_Fast_GET_SIZE(list); ++i)
            if (!Read(PySequence_Fast_GET_ITEM(list, i), items.emplace_back(), depth + 1)) return false;
        value = KitValue(std::move(items));
        return true;
    }
    bool ReadMap(PyObject *dictionary, KitValue &value, int depth) {
        cocos2d::ValueMap items;
        PyObject *key, *item;
        Exact<std::string> name;
        for (Py_ssize_t position = 0; PyDict_Next(dictionary, &position, &key, &item);)
            if (!name.Take(key) || !Read(item, items[name.Get()], depth + 1)) return false;
        value = KitValue(std::move(items));
        return true;
    }

    size_t count_ = 0;
};

} // namespace

bool Exact<cocos2d::Data>::Take(PyObject *object) {
    if (!PyString_Check(object)) return false;
    value = {PyString_AS_STRING(object), size_t(PyString_GET_SIZE(object))};
    return true;
}

bool Exact<KitValue>::Take(PyObject *object) { return ValueReader().Read(object, value); }

PyObject *Value<KitValue>::Make(const KitValue &value) {
    switch (value.getType()) {
    case KitValue::Type::BOOLEAN:
        return FromBool(value.asBool());
    case KitValue::Type::INTEGER:
        return FromInt(value.asInt());
    case KitValue::Type::DOUBLE:
        return FromDouble(value.asDouble());
    case KitValue::Type::STRING:
        return FromString(value.asString());
    case KitValue::Type::VECTOR:
        return ListOf(value.asValueVector()).Release();
    case KitValue::Type::MAP:
        return Value<cocos2d::ValueMap>::Make(value.asValueMap());
    case KitValue::Type::NONE:
        break;
    }
    return FromObject(nullptr);
}

PyObject *Value<cocos2d::ValueMap>::Make(const cocos2d::ValueMap &map) {
    Ref dictionary = Checked(PyDict_New());
    for (const auto &[key, value] : map)
        Checked(PyDict_SetItem(dictionary.Get(), MakeValue(key).Get(), MakeValue(value).Get()));
    return dictionary.Release();
}

} // namespace kivo::python
