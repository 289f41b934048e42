#pragma once

#include <type_traits>
#include <typeinfo>
#include <vector>

namespace cocos2d {

// A dynamic_cast that remembers its result for each class. Every field of a layout's node needs several casts, and a
// real one compares the names of all base classes. Hot path. Main thread only.
template <class T, class Base>
T *as(Base &object) {
    if constexpr (std::is_same_v<T, Base>) return &object;
    struct Answer {
        const std::type_info *type;
        bool isOne;
    };
    static std::vector<Answer> answers;
    const std::type_info *type = &typeid(object);
    for (const Answer &answer : answers)
        if (answer.type == type) return answer.isOne ? static_cast<T *>(&object) : nullptr;
    T *found = dynamic_cast<T *>(&object);
    answers.push_back({type, found != nullptr});
    return found;
}

} // namespace cocos2d
