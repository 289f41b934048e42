// A parameter table in a material file:  <ParamTable><Tex0 Value="a.png"/><Gloss Value="0.500000"/></ParamTable>

#include "engine/render/effect/ISerializer.h"
#include "engine/render/effect/ParamTable.h"
#include "engine/render/effect/ValueText.h"
#include "engine/render/resource/TextureMgr.h"

#include <array>

namespace kivo::render {
namespace {

// Reads the Value attribute of the element that the serializer is in. Load checks first that the
// attribute exists.
void ReadValue(const ISerializer &serializer, const ParamItem &item, ParamValue value, bool mipmaps) {
    using enum ParamValueType;
    switch (item.type) {
    case Bool:
        if (bool on; value.GetBool(on)) value.SetBool(serializer.ReadBool("Value", on));
        break;
    case Int:
    case UInt:
    case Color: {
        int32_t number = 0;
        value.GetInt(number);
        number = int32_t(serializer.ReadWord(item.type, "Value", uint32_t(number)));
        // Old files have a color operation that effects no longer support.
        value.SetInt(number == 4 && item.name == "DiffuseColorOp" ? 3 : number);
        break;
    }
    case Float:
        value.SetFloat(serializer.ReadFloat("Value"));
        break;
    case Vector2:
    case Vector3:
    case Vector4:
    case Matrix: {
        std::array<float, 16> floats;
        // Starts from the current value, so that components which ReadValue does not write keep
        // it. Otherwise, SetFloats could store uninitialized numbers.
        value.GetFloats(floats.data(), item.count);
        serializer.ReadValue(item.type, "Value", floats);
        value.SetFloats(floats.data(), item.count);
        break;
    }
    case Texture: {
        const TextureRequest request{.mipLevels = mipmaps ? kAllMipLevels : 1};
        // The temporary holder lives until the end of the statement, so the texture still exists
        // while SetTexture runs.
        value.SetTexture(TextureMgr::Instance().CreateTexture(serializer.ReadText("Value").c_str(), request).get());
        break;
    }
    case String:
        value.SetString(serializer.ReadText("Value"));
        break;
    case None:
    case FloatArray:
    case Vector4Array:
        break; // they have no text
    }
}

} // namespace

std::string ParamTable::ToString(int32_t position) const { return ValueToString(GetValue(position)); }

bool ParamTable::Save(ISerializer &serializer, const IParamTable *defaults) const {
    ScopedChild table(serializer, "ParamTable");
    for (int32_t position = 0; position < count_; ++position) {
        const ParamItem &item = *GetItem(position);
        // Compares and writes the table's own values, so attached ones do not get into the file.
        // Load leaves a parameter without an element as it is, so a skipped value comes back only
        // if the loading table holds the same default already.
        if (!item.IsVisible() || (defaults && Equals((*defaults)[item.name], GetValue(position)))) continue;
        ScopedChild param(serializer, item.name);
        serializer.WriteText("Value", ToString(position));
    }
    return true;
}

bool ParamTable::Load(ISerializer &serializer, bool mipmaps) {
    for (int32_t position = 0; position < count_; ++position) {
        // This runs before the elements are read, so that a texture named in the file replaces the
        // one set here.
        ParamValue value = GetValue(position);
        if (value.GetType() == ParamValueType::Texture && GetItem(position)->IsVisible() && !value.GetTexture())
            value.SetTexture(TextureMgr::Instance().CreateTexture("").get());
    }

    ScopedChild table(serializer, "ParamTable");
    std::vector<bool> read(count_); // if two elements have the same name, the first one counts
    for (int32_t child = 0, count = serializer.GetChildCount(); child < count; ++child) {
        // Matches by name, so the file may list the parameters in another order than the table.
        // Elements without a parameter are skipped.
        const int32_t position = Find(serializer.GetChildName(child));
        if (position < 0 || read[position]) continue;
        // Set before the check for Value: a first element without this attribute also shuts out
        // later ones of the same name.
        read[position] = true;
        // Left at the end of each pass, so that GetChildName looks at the children of ParamTable
        // again.
        ScopedChild param(serializer, child);
        if (serializer.HasAttribute("Value")) ReadValue(serializer, *GetItem(position), GetValue(position), mipmaps);
    }
    // Raised even if nothing was read, so that the hash and the merged block are made anew.
    ++version_;
    return true;
}

} // namespace kivo::render
