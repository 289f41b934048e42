// Reads the files of a prepared effect cache: its identity, its records, and the preload list.
#include "engine/render/cache/EffectCacheIndex.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/Fuzz.h"

using namespace kivo::render;

// The explicit length 19 keeps the zero bytes of the second seed, 16 bytes plus "abc". Without it
// the string would be empty.
std::vector<std::string> FuzzSeeds() {
    return {
        "<Kivo><Effects><file Name='input' ShaderMacro='A,B' Id='-5'/></Effects><Depends><file Name='a.vs'/></Depends>"
        "<Caches><file Name='1_2.fxo' EffectName='a.kfx' FileId='-1' MacroId='2'/></Caches></Kivo>",
        std::string("\0\0\0\0\1\0\0\0\2\0\0\0\3\0\0\0abc", 19)};
}

// The same bytes stand in for each kind of file, so one input reaches all the readers. The folder
// is kept between runs and "input" is overwritten, while the index starts fresh.
void FuzzOne(std::span<const uint8_t> input) {
    static TextureFiles files;
    files.log.Clear();
    files.folder.Write("input", {reinterpret_cast<const char *>(input.data()), input.size()});
    EffectCacheIndex index;
    std::set<std::string> names = {"input"};
    if (index.LoadIdentity("input", names)) index.CheckDepends();
    for (const std::string &effect : index.GetEffectList()) index.SplitMacroList(index.GetMacroList(effect));
    index.LoadCacheRecords(".", names);
    index.LoadPreloadList("input");
}
