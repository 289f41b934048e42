#pragma once

#include "engine/script/Type.h"
#include "engine/world/anim/IKBone.h"

// A world.ikbone contains the IKBone itself.
template <>
struct kivo::python::Value<kivo::world::IKBone> : InstanceValue<world::IKBone> {};
