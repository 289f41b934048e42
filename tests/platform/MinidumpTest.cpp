#include "platform/Minidump.h"

#include "engine/common/ByteReader.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <csignal>
#include <dlfcn.h>
#include <link.h>
#include <memory>
#include <sys/mman.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace platform {
namespace {

using kivo::common::ByteReader;
using testing::Contains;
using testing::IsSupersetOf;

// Reads the parts of a minidump that debuggers use.
class Dump {
public:
    explicit Dump(const std::string &bytes) : all_(bytes.data(), bytes.size()) {
        ByteReader header = all_;
        EXPECT_EQ(header.ReadText(4), "MDMP");
        EXPECT_EQ(header.Read<uint32_t>(), 0xa793u);
        auto count = header.Read<uint32_t>();
        header.Seek(header.Read<uint32_t>());
        for (uint32_t i = 0; i < count; ++i) {
            auto type = header.Read<uint32_t>();
            streams_[type] = ReadLocation(header);
        }
        EXPECT_TRUE(header.Ok());
    }

    ByteReader Stream(uint32_t type) const { return streams_.at(type); }

    std::vector<uint32_t> Threads() const {
        std::vector<uint32_t> ids;
        ByteReader list = Stream(3);
        for (auto count = list.Read<uint32_t>(); count > 0 && list.Ok(); --count) {
            ids.push_back(list.Read<uint32_t>());
            list.Skip(44);
        }
        EXPECT_TRUE(list.Ok() && !list.Remaining());
        return ids;
    }
    std::vector<std::u16string> Modules() const {
        std::vector<std::u16string> names;
        ByteReader list = Stream(4);
        for (auto count = list.Read<uint32_t>(); count > 0 && list.Ok(); --count) {
            list.Skip(20);
            ByteReader name = all_;
            name.Seek(list.Read<uint32_t>());
            names.emplace_back();
            for (auto size = name.Read<uint32_t>(); size > 0 && name.Ok(); size -= 2)
                names.back() += char16_t(name.Read<uint16_t>());
            list.Skip(84);
        }
        EXPECT_TRUE(list.Ok() && !list.Remaining());
        return names;
    }
    // Returns memory of the process from the dump. Empty if the dump does not contain it.
    std::string_view Memory(const void *address, size_t size) const {
        ByteReader list = Stream(5);
        for (auto count = list.Read<uint32_t>(); count > 0 && list.Ok(); --count) {
            auto start = list.Read<uint64_t>();
            ByteReader range = ReadLocation(list);
            uint64_t offset = uint64_t(address) - start;
            if (uint64_t(address) < start || offset + size > range.Size()) continue;
            range.Skip(offset);
            return range.ReadText(size);
        }
        return {};
    }

private:
    ByteReader ReadLocation(ByteReader &from) const {
        auto size = from.Read<uint32_t>();
        ByteReader part = all_.Part(from.Read<uint32_t>(), size);
        EXPECT_TRUE(part.Ok());
        return part;
    }

    ByteReader all_;
    std::map<uint32_t, ByteReader> streams_;
};

struct Request {
    int error = -1;
    uintptr_t address = 0;
};

std::string WriteDump(Request &request) {
    kivo::tests::TempFolder folder;
    auto write = [](const ExceptionPointers &pointers, void *context) {
        auto &request = *static_cast<Request *>(context);
        request.address = GetExceptionAddress(pointers);
        const MinidumpStream streams[] = {{0x10002, "last words\n"}};
        request.error = WriteMinidump("test.dmp", WithIndirectlyReferencedMemory, pointers, streams);
    };
    DescribeCaller(write, &request);
    return folder.Read("test.dmp");
}

TEST(MinidumpTest, ContainsThreadsModulesAndMemory) {
    kivo::tests::TempFolder folder;
    const link_map *small; // any small library will do
    ASSERT_EQ(dlinfo(dlopen("libutil.so.1", RTLD_NOW), RTLD_DI_LINKMAP, &small), 0);
    std::filesystem::copy_file(small->l_name, "游戏🎲.so");
    ASSERT_TRUE(dlopen("./游戏🎲.so", RTLD_NOW));
    std::atomic<int> quiet = 0, deaf = 0;
    std::atomic<bool> done = false;
    auto run = [&](std::atomic<int> &id) {
        id = gettid();
        while (!done) usleep(1000);
    };
    std::thread first(run, std::ref(quiet));
    std::thread second([&] {
        sigset_t all;
        sigfillset(&all);
        pthread_sigmask(SIG_BLOCK, &all, nullptr);
        run(deaf);
    });
    while (!quiet || !deaf) usleep(100);
    const char *volatile onHeap = new char[16]{"on the heap"};
    char onStack[16] = "on the stack";

    Request request;
    std::string bytes = WriteDump(request);
    done = true;
    first.join();
    second.join();

    ASSERT_EQ(request.error, 0);
    Dump dump(bytes);
    EXPECT_THAT(dump.Threads(), IsSupersetOf({uint32_t(gettid()), uint32_t(quiet), uint32_t(deaf)}));
    for (const char16_t *name : {u"/test_platform", u"/libplatform.so", u"/游戏🎲.so"})
        EXPECT_TRUE(std::ranges::any_of(dump.Modules(), [=](const auto &module) { return module.ends_with(name); }));
    EXPECT_EQ(dump.Memory(onStack, 12), "on the stack");
    EXPECT_EQ(dump.Memory(onHeap, 11), "on the heap");
    EXPECT_EQ(dump.Stream(0x10002).ReadText(11), "last words\n");
    delete[] onHeap;

    ByteReader exception = dump.Stream(6);
    EXPECT_EQ(exception.Read<uint32_t>(), uint32_t(gettid()));
    exception.Skip(4);
    EXPECT_EQ(exception.Read<uint32_t>(), uint32_t(SIGABRT));
    exception.Skip(12);
    EXPECT_EQ(exception.Read<uint64_t>(), request.address);
}

TEST(MinidumpTest, ContainsTheFaultAddress) {
    kivo::tests::TempFolder folder;
    auto write = [](const ExceptionPointers &pointers, void *error) {
        siginfo_t fault = {};
        fault.si_signo = SIGSEGV;
        fault.si_code = SEGV_MAPERR;
        fault.si_addr = reinterpret_cast<void *>(0x10);
        *static_cast<int *>(error) = WriteMinidump("test.dmp", 0, {&fault, pointers.context}, {});
    };
    int error = -1;
    DescribeCaller(write, &error);
    ASSERT_EQ(error, 0);
    const std::string bytes = folder.Read("test.dmp");
    ByteReader exception = Dump(bytes).Stream(6);
    exception.Skip(8);
    EXPECT_EQ(exception.Read<uint32_t>(), uint32_t(SIGSEGV));
    EXPECT_EQ(exception.Read<uint32_t>(), uint32_t(SEGV_MAPERR));
    exception.Skip(8);
    EXPECT_EQ(exception.Read<uint64_t>(), 0x10u);
}

TEST(MinidumpTest, FullDumpsContainAllMemoryExceptExcludedRegions) {
    static const char text[] = "far from any stack";
    constexpr size_t markedSize = 1 << 16;
    void *marked = mmap(nullptr, markedSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    ASSERT_NE(marked, MAP_FAILED);
    ASSERT_EQ(madvise(marked, markedSize, MADV_DONTDUMP), 0);
    kivo::tests::TempFolder folder;
    auto write = [](const ExceptionPointers &pointers, void *error) {
        *static_cast<int *>(error) = WriteMinidump("test.dmp", WithFullMemory, pointers, {});
    };
    int error = -1;
    DescribeCaller(write, &error);
    ASSERT_EQ(error, 0);

    std::ifstream file("test.dmp", std::ios::binary);
    auto read = [&]<class T>(T, uint64_t offset) {
        T value{};
        file.seekg(std::streamoff(offset)).read(reinterpret_cast<char *>(&value), sizeof value);
        return value;
    };
    uint64_t entry = 32;
    while (read(uint32_t(), entry) != 9) entry += 12;
    uint64_t list = read(uint32_t(), entry + 8);
    uint64_t content = read(uint64_t(), list + 8);
    std::string found(sizeof text, 0);
    bool hasMarked = false;
    for (uint64_t i = 0; i < read(uint64_t(), list); ++i) {
        auto start = read(uint64_t(), list + 16 + 16 * i), size = read(uint64_t(), list + 24 + 16 * i);
        if (uint64_t(text) >= start && uint64_t(text) < start + size)
            file.seekg(std::streamoff(content + uint64_t(text) - start)).read(found.data(), sizeof text);
        hasMarked |= uint64_t(marked) >= start && uint64_t(marked) < start + size;
        content += size;
    }
    munmap(marked, markedSize);
    EXPECT_STREQ(found.c_str(), text);
    EXPECT_FALSE(hasMarked);
    EXPECT_GE(std::filesystem::file_size("test.dmp"), content);
}

TEST(MinidumpTest, IsStillValidIfTheDiskIsFull) {
    kivo::tests::TempFolder folder;
    constexpr rlim_t room = 8 << 20; // bytes; less than the libraries alone need
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small = {room, before.rlim_max};
    auto onLimit = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    auto write = [](const ExceptionPointers &pointers, void *error) {
        *static_cast<int *>(error) = WriteMinidump("test.dmp", WithFullMemory, pointers, {});
    };
    int error = 0;
    DescribeCaller(write, &error);
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, onLimit);

    EXPECT_EQ(error, EFBIG);
    std::string bytes = folder.Read("test.dmp");
    EXPECT_LT(bytes.size(), room);
    EXPECT_THAT(Dump(bytes).Threads(), Contains(uint32_t(gettid())));
}

TEST(MinidumpTest, ReturnsAnErrorIfItCannotWrite) {
    auto write = [](const ExceptionPointers &pointers, void *error) {
        *static_cast<int *>(error) = WriteMinidump("/no such folder/test.dmp", 0, pointers, {});
    };
    int error = 0;
    DescribeCaller(write, &error);
    EXPECT_EQ(error, ENOENT);
}

} // namespace
} // namespace platform
