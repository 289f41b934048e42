#pragma once

#include "engine/ruvomini/IRuvoMini.h"

namespace kivo::ruvomini {

IRuvoMini &GetRuvoMini();

} // namespace kivo::ruvomini
