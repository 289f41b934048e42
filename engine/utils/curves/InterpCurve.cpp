/*
 * Loads animation curves from XML text and samples them. The loaders read and parse a file, pick
 * one or all of its curve elements, and let ReadCurve check each one and turn its keys into sorted
 * CurveKeys. Evaluate depends on that order, because it finds the segment by binary search. The
 * parsed document is dropped after loading, and the curves keep copies of all they need.
 */
#include "engine/utils/curves/InterpCurve.h"

#include "engine/common/NumberText.h"
#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"
#include "engine/utils/xml/TextXmlTree.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace curve {

using kivo::utils::TextXmlTree;

namespace {

std::string_view GetAttribute(const TiXmlElement &element, const char *name) {
    const char *text = element.Attribute(name);
    return text ? text : std::string_view();
}

// Stops when the text or `out` runs out. Numbers that are not reached are left alone, so callers
// must clear the array first.
void ReadList(std::string_view text, std::span<float> out) {
    for (float &number : out) {
        const size_t comma = text.find(',');
        const bool isLast = comma == text.npos;
        // The last piece loses one character, normally nothing but the end of a list: "0.5,12"
        // gives 0.5 and 1. For an empty piece nothing is subtracted, because the size would wrap
        // below 0.
        number = ParseFloat(text.substr(0, isLast ? text.size() - !text.empty() : comma), 0);
        if (isLast) return;
        text.remove_prefix(comma + 1);
    }
}

C_Vector4 ReadHandle(std::string_view text) {
    float pairs[8] = {};
    ReadList(text, pairs);
    // "0.1,5,0.2,6," gives 5, 6, 0, 0.
    return {pairs[1], pairs[3], pairs[5], pairs[7]};
}

CurveKey ReadKey(const TiXmlElement &element) {
    CurveKey key;
    key.time = ParseFloat(GetAttribute(element, "time"), 0);
    if (std::isnan(key.time)) key.time = 0; // NaN cannot be sorted
    float value[4] = {};
    ReadList(GetAttribute(element, "value"), value);
    key.value = {value[0], value[1], value[2], value[3]};
    key.leftHandle = ReadHandle(GetAttribute(element, "lh"));
    key.rightHandle = ReadHandle(GetAttribute(element, "rh"));
    // A missing or unknown mode gives -1, which is kBezier.
    key.mode = EaseModeFromName(GetAttribute(element, "mode"));
    return key;
}

const TiXmlElement *FindFirstCurve(const TiXmlDocument &document) {
    const TiXmlElement *curves = document.FirstChildElement("curves");
    return curves ? curves->FirstChildElement("curve") : nullptr;
}

// The handles are values themselves, not offsets from their keys. At f = 0.5 the weights are
// 0.125, 0.375, 0.375 and 0.125. Two keys of value 2 without handles therefore give 0.5 there, not
// 2, since missing handles are 0.
C_Vector4 Bezier(const CurveKey &from, const CurveKey &to, float f) {
    const float g = 1 - f, weights[] = {g * g * g, 3 * f * g * g, 3 * f * f * g, f * f * f};
    const auto mix = [&](float C_Vector4::*part) {
        return from.value.*part * weights[0] + from.rightHandle.*part * weights[1] + to.leftHandle.*part * weights[2] +
               to.value.*part * weights[3];
    };
    return {mix(&C_Vector4::x), mix(&C_Vector4::y), mix(&C_Vector4::z), mix(&C_Vector4::w)};
}

} // namespace

template <class Value>
bool InterpCurve<Value>::Evaluate(float time, Value &out, float *valueTime) const {
    if (keys.empty()) return false;
    // Finds the first key later than `time`. With keys at 0, 1, 1 and 2, time 1 leads to the key
    // at 2, and the segment starts at the second key at 1.
    const auto next = std::upper_bound(keys.begin(), keys.end(), time,
                                       [](float wanted, const CurveKey &key) { return wanted < key.time; });
    if (next == keys.begin() || next == keys.end()) {
        const CurveKey &end = next == keys.begin() ? keys.front() : keys.back();
        out = end.value;
        if (valueTime) *valueTime = end.time;
        return true;
    }
    const CurveKey &key = next[-1];
    // Never divides by 0: the next key is strictly later than `time`, and this key is not.
    const float fraction = (time - key.time) / (next->time - key.time);
    // The mode belongs to the key at the end of the segment. The fraction serves as time, with a
    // duration of 1.
    out = GetEaseFunction(next->mode) ? Ease(next->mode, fraction, key.value, next->value, 1)
                                      : Bezier(key, *next, fraction);
    if (valueTime) *valueTime = time;
    return true;
}

// The body of Evaluate is visible only here, so any other value type needs its own line.
template struct InterpCurve<C_Vector4>;

CurvePtr LoadCurveFromText(std::string_view text, const char *name) {
    TextXmlTree document;
    auto curve = std::make_shared<Curve>();
    return document.ParseText(text) && FindCurve(document, name, *curve) ? curve : nullptr;
}

CurvePtr LoadCurveFromFile(const std::string &path, const char *name) {
    std::string text;
    return kivo::common::ReadWholeFile(kivo::framework::Path(path).ToString(), text) ? LoadCurveFromText(text, name)
                                                                                     : nullptr;
}

std::vector<CurvePtr> LoadCurves(const std::string &path) {
    std::vector<CurvePtr> curves;
    std::string text;
    TextXmlTree document;
    // A file that cannot be read gives the same empty list as one without valid curves.
    if (!kivo::common::ReadWholeFile(kivo::framework::Path(path).ToString(), text) || !document.ParseText(text))
        return {};
    for (auto *element = FindFirstCurve(document); element; element = element->NextSiblingElement("curve")) {
        // A new curve for each element, because ReadCurve appends keys. Invalid elements are
        // skipped.
        auto curve = std::make_shared<Curve>();
        if (ReadCurve(*element, *curve)) curves.push_back(std::move(curve));
    }
    return curves;
}

// Only the first match counts: if that curve is invalid, the result is false, even if another of
// the same name follows.
bool FindCurve(const TiXmlDocument &document, const char *name, Curve &out) {
    const auto isWanted = [name](const TiXmlElement &curve) {
        const char *itsName = curve.Attribute("name");
        return !name || (itsName && std::string_view(name) == itsName);
    };
    const TiXmlElement *element = FindFirstCurve(document);
    while (element && !isWanted(*element)) element = element->NextSiblingElement("curve");
    return element && ReadCurve(*element, out);
}

bool ReadCurve(const TiXmlElement &element, Curve &out) {
    const char *name = element.Attribute("name");
    const int32_t dimensions = ParseInt(GetAttribute(element, "dim"), 0);
    // Checked before `out` is touched, so a rejected element leaves it unchanged. The dimension is
    // only checked, not stored, and keys always have four components.
    if (!name || dimensions < 1 || dimensions > 4) return false;
    out.name = name;
    for (auto *key = element.FirstChildElement("key"); key; key = key->NextSiblingElement("key")) {
        out.keys.push_back(ReadKey(*key));
    }
    // Stable, so that keys with equal times keep their order in the file. Such a pair makes a
    // jump: the segment before it ends at the first, and the one after it starts at the last.
    std::stable_sort(out.keys.begin(), out.keys.end(),
                     [](const CurveKey &a, const CurveKey &b) { return a.time < b.time; });
    return true;
}

// The parameter doubles as the result: it keeps the fallback unless a number is read into it.
float ParseFloat(std::string_view text, float fallback) {
    kivo::common::ReadNumber(text, fallback);
    return fallback;
}

int32_t ParseInt(std::string_view text, int32_t fallback) {
    kivo::common::ReadNumber(text, fallback);
    return fallback;
}

} // namespace curve
