/*
 * Measures finding and reading files through two wrappers, Kivo and PhysFs, which offer the same
 * Read and Find so that the templates ReadFiles and FindFiles can take either. Registration
 * happens during static initialization, but GetGame builds the data on first use, inside a running
 * benchmark. GetPeer keeps one open file system per wrapper type and replaces it when a benchmark
 * asks for another source. Paths are stored with '/', and Kivo normalizes them on each call, so
 * this is part of its measured time.
 */
#include "engine/filesystem/KVFile.h"
#include "engine/filesystem/KVFileSystem.h"
#include "engine/filesystem/PathRules.h"
#include "tests/engine/filesystem/ArchiveBuilder.h"
#include "tests/support/TempFolder.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <physfs.h>
#include <random>

// The file system compared with PhysFS. Both open and read the same game, 10,000 small files and a few large ones, in
// random order from a folder, a zip archive and a kpk archive. All data is in the disk cache.
namespace {

using namespace kivo::filesystem;

constexpr int kSmall = 10'000;
constexpr int kLarge = 4;

// Joins random words, about a third of them followed by a number below 1000, so the text repeats
// itself and can be compressed. The last word may overshoot `size`, and resize cuts it to the
// exact length.
std::string MakeText(size_t size, std::mt19937 &random) {
    static constexpr const char *kWords[] = {"<node name=\"", "vertex",     "material", "texture/", "0.25", "position",
                                             "\" value=\"",   "\"/>\n    ", "true",     "light ",   "1234", "ui/"};
    std::string text;
    while (text.size() < size) {
        text += kWords[random() % std::size(kWords)];
        if (random() % 3 == 0) text += std::to_string(random() % 1000);
    }
    text.resize(size);
    return text;
}

// The folder "game" with res/, res.zip and res.kpk, and the paths of the files in them, with '/'.
struct Game {
    Game() {
        std::mt19937 random(1);
        TestMembers members;
        // Indices below kSmall get 200 to 4199 bytes, and the last four get 4 MiB. For example,
        // index 10003 becomes dir3/file10003.xml and goes into `large`.
        for (int i = 0; i < kSmall + kLarge; ++i) {
            std::string name = "dir" + std::to_string(i % 100) + "/file" + std::to_string(i) + ".xml";
            std::string text = MakeText(i < kSmall ? 200 + random() % 4000 : 4 << 20, random);
            folder.Write("game/res/" + name, text);
            (i < kSmall ? small : large).push_back(name);
            // The archives get '\' as separator, so this must come after the loose file is written
            // and the name with '/' is stored.
            std::ranges::replace(name, '/', '\\');
            members.push_back({name, std::move(text), Compression::Deflate});
        }
        folder.Write("game/res.zip", BuildZip(members));
        for (TestMember &member : members) member.compression = Compression::Zlib;
        folder.Write("game/res.kpk", BuildKpk(members));
        // The archives are already built, so this changes the order of reading but not the order
        // of the data in them.
        std::ranges::shuffle(small, random);
    }

    kivo::tests::TempFolder folder;
    std::vector<std::string> small, large;
};

const Game &GetGame() {
    static const Game game;
    return game;
}

struct Kivo {
    // `source` is "discrete", "zip" or "kpk", or "cached" to read the folder once and then from memory.
    explicit Kivo(std::string source) {
        // The cached variant reads the same loose files as "discrete"; only the file cache
        // differs.
        std::string loader = source == "cached" ? "discrete" : source;
        files.Init({{.loader = loader, .root = (GetGame().folder.Path() / "game/res").string()}});
        files.EnableFileCache(source == "cached");
    }
    uint32_t Read(const std::string &path) const {
        auto file = files.Open(*NormalizePath(path), false);
        benchmark::DoNotOptimize(file->GetBuffer());
        return file->GetSize();
    }
    bool Find(const std::string &path) const { return files.Exists(*NormalizePath(path)); }
    KVFileSystem files;
};

struct PhysFs {
    explicit PhysFs(const std::string &source) {
        std::string suffix = source == "discrete" ? "" : "." + source;
        PHYSFS_init(nullptr);
        PHYSFS_mount((GetGame().folder.Path() / ("game/res" + suffix)).c_str(), nullptr, 1);
    }
    ~PhysFs() { PHYSFS_deinit(); }
    uint32_t Read(const std::string &path) const {
        PHYSFS_File *file = PHYSFS_openRead(path.c_str());
        auto size = size_t(PHYSFS_fileLength(file));
        std::unique_ptr<char[]> content(new char[size]);
        auto count = PHYSFS_readBytes(file, content.get(), size);
        benchmark::DoNotOptimize(content.get());
        PHYSFS_close(file);
        return uint32_t(count);
    }
    bool Find(const std::string &path) const { return PHYSFS_exists(path.c_str()); }
};

// The statics exist once per Peer type. All threads of a benchmark ask for the same source, so the
// first to take the lock creates the peer and the others share it. The reference is valid until a
// call with another source.
template <class Peer>
const Peer &GetPeer(const std::string &source) {
    static std::string current;
    static std::unique_ptr<Peer> peer;
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    if (!peer || current != source) {
        // The old peer must go first. PhysFS has one global state, so a new PHYSFS_init would fail
        // while the old one is active, and the old destructor would then shut down the library
        // under the new peer.
        peer.reset();
        peer = std::make_unique<Peer>(current = source);
    }
    return *peer;
}

template <class Peer>
void ReadFiles(benchmark::State &state, const char *source, const std::vector<std::string> &paths) {
    const Peer &peer = GetPeer<Peer>(source);
    // Each thread reads its own part of the files, as the threads of a game do.
    size_t count = paths.size() / size_t(state.threads());
    // With 10,000 paths and two threads, count is 5,000 and thread 1 starts at 5,000. A remainder
    // of the division is not read, and there must be at least as many paths as threads.
    size_t begin = count * size_t(state.thread_index());
    size_t next = 0;
    int64_t bytes = 0;
    for (auto _ : state) {
        bytes += peer.Read(paths[begin + next]);
        if (++next == count) next = 0;
    }
    state.SetBytesProcessed(bytes);
}

template <class Peer>
void FindFiles(benchmark::State &state) {
    const Peer &peer = GetPeer<Peer>("discrete");
    size_t next = 0;
    for (auto _ : state) {
        if (!peer.Find(GetGame().small[next])) state.SkipWithError("not found");
        if (++next == GetGame().small.size()) next = 0;
    }
}

void Register() {
    auto add = [](const std::string &name, auto run) {
        return benchmark::RegisterBenchmark(name.c_str(), run)->UseRealTime();
    };
    add("FindLoose/PhysFS", FindFiles<PhysFs>);
    add("FindLoose/Kivo", FindFiles<Kivo>);
    for (const char *source : {"discrete", "zip"}) {
        add(std::string("Small/") + source + "/PhysFS",
            [=](benchmark::State &state) { ReadFiles<PhysFs>(state, source, GetGame().small); });
        add(std::string("Large/") + source + "/PhysFS",
            [=](benchmark::State &state) { ReadFiles<PhysFs>(state, source, GetGame().large); });
    }
    for (const char *source : {"cached", "discrete", "zip", "kpk"}) {
        add(std::string("Small/") + source + "/Kivo",
            [=](benchmark::State &state) { ReadFiles<Kivo>(state, source, GetGame().small); })
            ->Threads(1)
            ->Threads(2);
        add(std::string("Large/") + source + "/Kivo",
            [=](benchmark::State &state) { ReadFiles<Kivo>(state, source, GetGame().large); });
    }
}
const bool registered = (Register(), true);

} // namespace
