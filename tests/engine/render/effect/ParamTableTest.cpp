/*
 * Builds small parameter tables and checks lookup, typed access, copying, texture references,
 * attached values, hashing, and saving and loading as XML. Make creates a table from a list of
 * items, the tests write values by name, and Floats reads them back, often from a clone, to show
 * what a copy takes along. Textures go through the global TextureMgr, which the fixture
 * initialises before each test and empties after it. The save test depends on Make giving the name
 * "hidden" a different control from the others.
 */
#include "engine/common/Hash.h"
#include "engine/render/effect/XmlSerializer.h"
#include "tests/engine/render/effect/TechniqueFixture.h"

namespace kivo::render {
namespace {

using enum ParamValueType;
using testing::ElementsAre;

class ParamTables : public TechniqueFixture {
protected:
    // Creates a table in which all items are visible.
    static common::Held<ParamTable> Make(std::initializer_list<ParamItem> items) {
        common::Held<ParamTable> table = ParamTable::Create();
        // The loop copies each item because the elements of an initializer_list are const and
        // uiDesc still has to be set.
        for (ParamItem item : items) {
            item.uiDesc = std::make_shared<ParamUiDesc>(ParamUiDesc{.control = item.name == "hidden" ? "None" : "Any"});
            table->AddParam(item);
        }
        return table;
    }
    static ParamItem Item(const char *name, ParamValueType type, uint32_t count = 1) {
        return {.name = name, .type = type, .count = count};
    }
    static std::vector<float> Floats(const IParamTable &table, const char *name) {
        // The buffer gets the size the value itself reports, so a Matrix item declared with count
        // 1 yields 16 floats. If the read fails, the failure is recorded and the result is zeros.
        std::vector<float> values(table[name].GetCount());
        EXPECT_TRUE(table.GetFloats(name, values.data(), uint32_t(values.size())));
        return values;
    }
    static int32_t Holders(const TexturePtr &texture) { return texture->GetTextureBase()->GetRefCount(); }
    TexturePtr MakeTexture(const char *name) {
        WritePicture(name, "r");
        return TextureMgr::Instance().CreateTexture(name);
    }

    // Each number is its index plus one, so a value read back tells how far a copy went: 12 at the
    // end means three rows of four.
    static constexpr float kNumbers[16] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
};

TEST_F(ParamTables, CopiesContainNoEngineParameters) {
    auto owner = Make({{"world", ShaderSemantic::World, Matrix}});
    owner->SetMatrix("world", kNumbers);
    // The engine parameter "world" was added first, yet the new items get the indices 0 and 1 and
    // push it to 2. An index is therefore valid only until the next AddParam.
    EXPECT_EQ(owner->AddParam({"map", ShaderSemantic::DiffuseMap, Texture}), 0);
    EXPECT_EQ(owner->AddParam({"gloss", ShaderSemantic::None, Float}), 1);
    // A second item with a known name is refused with -1, even if its type differs.
    EXPECT_EQ(owner->AddParam({"gloss", ShaderSemantic::None, Int}), -1);
    EXPECT_EQ(owner->Find("world"), 2);
    EXPECT_THAT(Floats(*owner, "world"), testing::ElementsAreArray(kNumbers));
    // The owner does not find the map by its semantic, whereas the clone finds the same semantic
    // at 0.
    EXPECT_EQ(owner->Find(ShaderSemantic::DiffuseMap), -1);
    owner->SetFloat("gloss", 3);

    const ParamTablePtr copy = owner->Clone();
    EXPECT_EQ(owner->AddParam({"late", ShaderSemantic::None, Float}), 2);
    // The owner goes first, so what follows shows that a copy lives without it. The copy holds map
    // and gloss, but neither "world" nor "late", which was added after cloning.
    owner.reset();
    EXPECT_EQ(copy->GetCount(), 2);
    EXPECT_EQ(copy->Find("world"), -1);
    EXPECT_EQ(copy->Find("late"), -1);
    EXPECT_EQ(copy->Find(ShaderSemantic::DiffuseMap), 0);
    EXPECT_EQ(copy->Find(ShaderSemantic::World), -1);
    // The list of a clone is fixed: even an unused name is refused.
    EXPECT_EQ(copy->AddParam({"more", ShaderSemantic::None, Float}), -1);
    EXPECT_THAT(Floats(*copy->Clone(), "gloss"), ElementsAre(3));
}

TEST_F(ParamTables, WrongAccessorsChangeNothing) {
    const auto table = Make({Item("v", Vector4), Item("rows", Vector4Array, 12), Item("map", Texture, 4),
                             Item("f", Float, 4), Item("i", Int), Item("b", Bool), Item("text", String)});
    float out[16] = {};
    bool flag;
    // Taking the hash makes the table count as unchanged, so IsDirty below reveals whether a
    // refused call has written something.
    table->GetHash();
    EXPECT_FALSE(table->SetFloats("map", kNumbers, 1));
    EXPECT_FALSE(table->SetFloats("i", kNumbers, 1));
    EXPECT_FALSE(table->SetFloats("f", kNumbers, 2)) << "it has room for one, whatever its count";
    EXPECT_FALSE(table->SetFloats("v", kNumbers, 5));
    // The count of "rows" is in floats, so 12 has room for three rows; four would need 16.
    EXPECT_FALSE(table->SetVector4Array("rows", kNumbers, 4));
    // Times four floats, this row count is 2^32, which becomes 0 in 32-bit arithmetic. A size
    // check that multiplies in 32 bits would let it through.
    EXPECT_FALSE(table->SetVector4Array("rows", kNumbers, 0x40000000));
    EXPECT_FALSE(table->SetMatrix("rows", kNumbers));
    // The calls are joined by ||, so each one runs only if those before it returned false.
    EXPECT_FALSE(table->SetFloat("i", 1) || table->SetInt("f", 1) || table->SetBool("i", true));
    EXPECT_FALSE(table->SetTexture("v", nullptr) || table->SetFloat("missing", 1) || table->GetBool("i", flag));
    EXPECT_FALSE(table->GetVector3("v", out));
    // Writing the value that is already there succeeds but does not make the table dirty.
    EXPECT_TRUE(table->SetFloat("f", 0));
    EXPECT_FALSE(table->IsDirty());

    // A Vector4 accepts three numbers through SetVector3, although GetVector3 refused the same
    // item above.
    EXPECT_TRUE(table->SetVector3("v", kNumbers));
    EXPECT_TRUE(table->IsDirty());
    EXPECT_THAT(Floats(*table, "v"), ElementsAre(1, 2, 3, 0));
    EXPECT_TRUE(table->SetVector4Array("rows", kNumbers, 3));
    EXPECT_EQ(Floats(*table, "rows").back(), 12);
    (*table)["text"].SetString("more than fifteen letters");
    // Strings are cut after fifteen characters.
    EXPECT_STREQ((*table->Clone())["text"].GetString(), "more than fifte");
}

TEST_F(ParamTables, ValuesKeepTheirTexture) {
    const TexturePtr first = MakeTexture("a.png"), second = MakeTexture("b.png");
    auto owner = Make({{"shadow", ShaderSemantic::ShadowMap, Texture}, Item("map", Texture)});
    owner->SetTexture("map", first.get());
    // Setting the same texture again must not add a reference. The three holders counted below are
    // the local pointer, the owner and the copy.
    owner->SetTexture("map", first.get());
    owner->SetTexture("shadow", second.get());
    ParamTablePtr copy = owner->Clone();
    EXPECT_EQ(Holders(first), 3);
    copy->SetTexture("map", second.get());
    EXPECT_EQ(Holders(first), 2);
    copy->CopyFrom(*owner);
    // Copying a table's values onto itself must neither drop nor double its references.
    copy->CopyValuesFrom(*copy, true);
    EXPECT_EQ(Holders(first), 3);
    owner.reset();
    copy.reset();
    // The temporary value dies at the end of this statement and has to give its reference back.
    RuntimeParamValue("map", Texture, 1).SetTexture(first.get());
    EXPECT_EQ(Holders(first), 1);
    EXPECT_EQ(Holders(second), 1);
}

TEST_F(ParamTables, EachCopyHasItsOwnRandomSeed) {
    const auto owner = Make({{"seed", ShaderSemantic::MaterialSeed, Float}});
    std::vector<ParamTablePtr> copies;
    std::set<float> seeds;
    for (int i = 0; i < 20; ++i) seeds.insert(Floats(*copies.emplace_back(owner->Clone()), "seed")[0]);
    // The set drops equal seeds, so a few collisions among the twenty copies are tolerated.
    EXPECT_GT(seeds.size(), 15u);
    EXPECT_TRUE(*seeds.begin() >= 0 && *seeds.rbegin() <= 1);
    // The set is sorted, so this is the largest seed minus the smallest. It rules out seeds that
    // differ only in their last digits.
    EXPECT_GT(*seeds.rbegin() - *seeds.begin(), 0.3f);
}

TEST_F(ParamTables, AttachedValuesOutliveTheirCreator) {
    auto source = Make({Item("a", Float), Item("b", Vector3), Item("c", FloatArray, 2)});
    for (const char *name : {"a", "b", "c"}) source->SetFloats(name, kNumbers, 1);
    auto value = std::make_shared<RuntimeParamValue>("c", FloatArray, 9);
    source->AttachValue(value);
    // Attaching the same value twice has to leave one entry, which the list of the second table
    // confirms below.
    source->AttachValue(value);

    const auto table = Make({Item("c", FloatArray, 3), Item("b", Vector4), Item("a", Float)});
    // Values are matched by name, not by position. Only "a" is taken: "b" is Vector3 here and
    // Vector4 there, and "c" has two floats against three. With false, attached values stay behind
    // as well.
    table->CopyValuesFrom(*source, false);
    EXPECT_THAT(Floats(*table, "a"), ElementsAre(1));
    EXPECT_THAT(Floats(*table, "b"), testing::Each(0));
    EXPECT_THAT(Floats(*table, "c"), testing::Each(0));
    EXPECT_TRUE(table->GetAttached().empty());

    // Both tables must change their versions, and never use an old version again.
    table->CopyValuesFrom(*source, true);
    ASSERT_THAT(table->GetAttached(), ElementsAre(value));
    uint64_t version = table->GetVersion();
    // The exchange stores the current version and returns the previous one, so each call compares
    // with the call before it.
    auto hasGrown = [&] { return std::exchange(version, table->GetVersion()) < table->GetVersion(); };
    source->GetHash();
    // The same nine numbers are written five times, and the version must grow each time, not just
    // when a number changes.
    for (int i = 0; i < 5; ++i) EXPECT_TRUE(value->SetFloats(kNumbers, 9) && hasGrown());
    EXPECT_TRUE(source->IsDirty());
    // The raw address serves as the key for detaching. It stays valid after both resets because
    // the table still shares ownership of the value.
    const RuntimeParamValue *address = value.get();
    source.reset();
    value.reset();
    EXPECT_EQ(table->GetAttached().at(0)->GetCount(), 9u);
    table->DetachValue(address);
    EXPECT_TRUE(table->GetAttached().empty() && hasGrown());
}

TEST_F(ParamTables, TheHashIncludesNamesAndNumbersInAnyOrder) {
    EXPECT_EQ(Make({})->GetHash(), 0u);
    // None of these four items adds anything to the hash, so its start values remain: 5381 in the
    // upper half and 0 in the lower. A table without items gives 0 instead.
    EXPECT_EQ(Make({Item("map", Texture), Item("lightmapTrans", Matrix), Item("LightMapScale", Vector4),
                    Item("text", String)})
                  ->GetHash(),
              uint64_t(5381) << 32);

    const auto first = Make({Item("a", Float), Item("b", Int)}), second = Make({Item("b", Int), Item("a", Float)});
    EXPECT_EQ(first->GetHash(), second->GetHash());
    second->SetInt("b", 1);
    EXPECT_NE(first->GetHash(), second->GetHash());

    // The hash treats the bytes ff 00 00 00 as -1, 0, 0, 0.
    const auto table = Make({Item("a", Int)});
    table->SetInt("a", 255);
    // An item becomes a pair with the hash of its name in the lower half and that of its value in
    // the upper. The value hash takes 5381 * 33 - 1 = 177572 for the byte ff, then multiplies by
    // 33 for each zero byte, wrapping in 32 bits before it is widened.
    const uint64_t pair = common::HashString("a") | uint64_t((5381u * 33 - 1) * 33 * 33 * 33) << 32;
    uint32_t high = 5381, low = 0;
    // The eight bytes of the pair, lowest first, feed two hashes with the factors 33 and 65599,
    // which form the halves of the result.
    for (int shift = 0; shift < 64; shift += 8) {
        high = high * 33 + int8_t(pair >> shift);
        low = low * 65599 + int8_t(pair >> shift);
    }
    EXPECT_EQ(table->GetHash(), uint64_t(high) << 32 | low);
}

TEST_F(ParamTables, SavesAndLoadsValuesThatDifferFromTheDefaults) {
    const auto defaults =
        Make({Item("same", Float), Item("hidden", Float), Item("b", Bool), Item("i", Int), Item("colour", Color),
              Item("f", Float), Item("v2", Vector2), Item("m", Matrix), Item("map", Texture), Item("unset", Texture),
              Item("text", String), Item("rows", Vector4Array, 8), Item("DiffuseColorOp", Int)});
    defaults->SetVector4Array("rows", kNumbers, 2);
    const ParamTablePtr table = defaults->Clone();
    // This is so close to the default 0 that Save leaves the item out.
    table->SetFloat("same", 0.00005f);
    // The value differs from its default, but the control "None" keeps it out of the file, so it
    // loads as 0 again.
    table->SetFloat("hidden", 1);
    table->SetBool("b", true);
    table->SetInt("i", -4);
    table->SetInt("colour", int32_t(0x80ff0000));
    table->SetFloat("f", 0.25f);
    table->SetFloats("v2", kNumbers, 2);
    table->SetTexture("map", MakeTexture("a.png").get());
    (*table)["text"].SetString("some words");
    table->SetInt("DiffuseColorOp", 4);

    XmlSerializer serializer;
    serializer.BeginWrite("Kivo");
    table->Save(serializer, defaults.get());
    ASSERT_TRUE(serializer.Open(std::string(serializer.GetData())));
    {
        ScopedChild element(serializer, "ParamTable");
        std::string names;
        for (int32_t i = 0; i < serializer.GetChildCount(); ++i) names += serializer.GetChildName(i) + " ";
        // The names come in the order of the table. Besides the matrix, "rows" is written too,
        // although nobody changed it.
        EXPECT_EQ(names, "b i colour f v2 m map text rows DiffuseColorOp ") << "a matrix never equals its default";
        // Entering an element that does not exist, and leaving it again, must not move the
        // serializer, because Load continues from the position after this block.
        ScopedChild unknown(serializer, "unknown");
    }

    const ParamTablePtr loaded = defaults->Clone();
    EXPECT_TRUE(loaded->Load(serializer, true));
    // Colours are printed byte by byte from the top, so 0x80ff0000 gives 128,255,0,0. An array has
    // no text, which is why "rows" is compared as floats below. DiffuseColorOp was set to 4 and
    // comes back as 3.
    const std::pair<const char *, const char *> texts[] = {{"b", "True"},
                                                           {"i", "-4"},
                                                           {"colour", "128,255,0,0"},
                                                           {"f", "0.250000"},
                                                           {"v2", "1.000000,2.000000"},
                                                           {"map", "a.png"},
                                                           {"text", "some words"},
                                                           {"hidden", "0.000000"},
                                                           {"rows", ""},
                                                           {"DiffuseColorOp", "3"}};
    for (const auto &[name, text] : texts) EXPECT_EQ(loaded->ToString(loaded->Find(name)), text) << name;
    EXPECT_THAT(Floats(*loaded, "rows"), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
    // A texture that was never set is an object of the kind Null here, not a null pointer.
    EXPECT_EQ(loaded->GetTexture("unset")->GetType(), TextureKind::Null);
}

} // namespace
} // namespace kivo::render
