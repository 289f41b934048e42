#pragma once

#include "engine/utils/curves/Ease.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class TiXmlDocument;
class TiXmlElement;

namespace curve {

struct CurveKey {
    static constexpr int32_t kBezier = -1;

    float time = 0;
    C_Vector4 value;
    C_Vector4 leftHandle, rightHandle; // where the Bezier segments that end and begin here are drawn to
    int32_t mode = kBezier;            // of the segment that ends here: an easing mode or kBezier
};

// A value that changes over time, from a curve file. Any thread may sample it once it is loaded.
template <class Value>
struct InterpCurve {
    std::string name;
    std::vector<CurveKey> keys; // by time

    // The value at a time; before the first key and behind the last one theirs. `valueTime` becomes the time to which
    // the value belongs. False for a curve without keys.
    bool Evaluate(float time, Value &out, float *valueTime = nullptr) const;
};

using Curve = InterpCurve<C_Vector4>;
using CurvePtr = std::shared_ptr<Curve>;

// A curve file:
//
//     <curves>
//       <curve name="shake" dim="2">
//         <key time="0" value="0,0," />
//         <key time="1.5" value="0.5,1," lh="x,left handle,..." rh="x,right handle,..." mode="outQuad" />
//
// "dim" is 1 to 4. A list must end with a comma: its last number loses its last character otherwise. Of the pairs of
// numbers in a handle, one for each component, the second counts. Missing numbers are 0.
//
// These give null when the file can't be read or has no such curve; without a name they take the first one.
CurvePtr LoadCurveFromText(std::string_view text, const char *name);
CurvePtr LoadCurveFromFile(const std::string &path, const char *name);
// Every curve that can be read.
std::vector<CurvePtr> LoadCurves(const std::string &path);

bool FindCurve(const TiXmlDocument &document, const char *name, Curve &out);
// Adds to the keys that the curve has.
bool ReadCurve(const TiXmlElement &element, Curve &out);

// The number a text begins with.
float ParseFloat(std::string_view text, float fallback);
int32_t ParseInt(std::string_view text, int32_t fallback);

} // namespace curve
