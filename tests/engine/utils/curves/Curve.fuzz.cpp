/*
 * Loads arbitrary bytes as curve XML and samples any curve that results. The seed covers handles,
 * a named mode, extra list commas, and infinite or not-a-number values and times.
 */
#include "engine/utils/curves/InterpCurve.h"
#include "tests/support/Fuzz.h"

std::vector<std::string> FuzzSeeds() {
    return {"<curves><curve name='a' dim='4'><key time='1' value='1,2,3,4,' lh='0,1,' rh='0,2,' mode='inBack'/>"
            "<key time='-2e3' value='nan,inf,' /><key time='nan'/></curve></curves>"};
}

void FuzzOne(std::span<const uint8_t> input) {
    const curve::CurvePtr curve =
        curve::LoadCurveFromText({reinterpret_cast<const char *>(input.data()), input.size()}, nullptr);
    curve::C_Vector4 value;
    for (float time = -3; curve && time < 3; ++time) curve->Evaluate(time, value);
}
