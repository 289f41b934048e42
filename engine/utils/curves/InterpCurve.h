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
    C_Vector4 leftHandle, rightHandle; // Bezier control points before and after the key
    int32_t mode = kBezier;            // easing mode of the segment before the key, or kBezier
};

// A value that changes over time, from a curve file. Any thread may sample it once it is loaded.
template <class Value>
struct InterpCurve {
    std::string name;
    std::vector<CurveKey> keys; // sorted by time

    // Returns the value at `time`. Before the first key and after the last key, this is the value of that key.
    // `valueTime` receives the time to which the value belongs. False if the curve has no keys.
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
// "dim" is 1 to 4. Lists must end with a comma, otherwise the last number loses its last character. A handle has a pair
// of numbers for each component, of which only the second is used. Missing numbers are 0.
//
// These functions return null if the file cannot be read or does not contain the curve. If `name` is null, they load
// the first curve.
CurvePtr LoadCurveFromText(std::string_view text, const char *name);
CurvePtr LoadCurveFromFile(const std::string &path, const char *name);
// Loads all valid curves of a file.
std::vector<CurvePtr> LoadCurves(const std::string &path);

bool FindCurve(const TiXmlDocument &document, const char *name, Curve &out);
// Appends the keys to those that the curve already has.
bool ReadCurve(const TiXmlElement &element, Curve &out);

// Returns the number at the start of the text, or `fallback` if there is none.
float ParseFloat(std::string_view text, float fallback);
int32_t ParseInt(std::string_view text, int32_t fallback);

} // namespace curve
