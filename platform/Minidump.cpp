#include "platform/Minidump.h"

#include "platform/Utf8.h"
#include "platform/minidump/DumpFile.h"
#include "platform/minidump/DumpedProcess.h"
#include "platform/minidump/ThreadSuspender.h"
#include "platform/minidump/Tracer.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <dirent.h>
#include <elf.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/syscall.h>
#include <sys/utsname.h>
#include <ucontext.h>
#include <unistd.h>

// The file has the published minidump layout: a header, a directory of streams, and the streams, at any position. A
// list is written after the data that its entries point to. Until then, the entries are kept in static arrays, because
// the stack of the crash handler is small.

namespace platform {

using namespace minidump;

namespace {

constexpr uint32_t kSignature = 0x504d444d; // "MDMP"
constexpr uint32_t kVersion = 0xa793;
constexpr size_t kHeaderSize = 32;
constexpr size_t kMaxStreams = 16;

enum StreamType : uint32_t {
    kThreadList = 3,
    kModuleList = 4,
    kMemoryList = 5,
    kException = 6,
    kSystemInfo = 7,
    kFullMemoryList = 9,
    kMiscInfo = 15,
    kProcessStatus = 0x47670004, // text of /proc/ID/status
    kMemoryMap = 0x47670009,     // text of /proc/ID/maps
};

constexpr size_t kMaxThreads = 1024;
constexpr size_t kMaxModules = 2048;
constexpr size_t kMaxPieces = 4096;       // of indirectly referenced memory
constexpr uint64_t kPieceSize = 1024;     // bytes, and their alignment
constexpr uint64_t kMaxStack = 1 << 20;   // bytes saved of each stack, starting with the newest frame
constexpr uint64_t kScannedStack = 65536; // bytes of the stack that are searched for pointers
constexpr uint64_t kRedZone = 128;        // bytes below the stack pointer that a function may use

char copyBuffer[65536];

// Returns the number of bytes that could be read.
uint64_t CopyMemory(DumpFile &dump, const DumpedProcess &memory, uint64_t start, uint64_t size) {
    uint64_t done = 0;
    while (done < size && !dump.GetError()) {
        size_t wanted = size_t(std::min<uint64_t>(sizeof copyBuffer, size - done));
        size_t count = memory.Read(start + done, copyBuffer, wanted);
        if (!count) break;
        dump.Append(copyBuffer, count);
        done += count;
    }
    return done;
}

Location CopyFile(DumpFile &dump, const DumpedProcess &memory, const char *name) {
    Location location = {0, dump.GetEnd()};
    int file = memory.Open(name);
    for (ssize_t count; (count = read(file, copyBuffer, sizeof copyBuffer)) > 0;)
        location.size += dump.Append(copyBuffer, size_t(count)).size;
    if (file >= 0) close(file);
    return location;
}

// --- Threads

// The processor's state as the layout has it for x86-64: 1232 bytes.
Location WriteRegisters(DumpFile &dump, const Registers &registers) {
    constexpr uint32_t processor = 0x100000, control = 1, integer = 2, segments = 4, floatingPoint = 8;
    constexpr size_t floatingPointSize = 512; // as FXSAVE stores it
    constexpr size_t vectorAndDebugSize = 464;
    static greg_t none[NGREG] = {};
    const greg_t *from = registers.all ? registers.all->uc_mcontext.gregs : none;
    const auto *fpState = registers.all ? registers.all->uc_mcontext.fpregs : nullptr;
    uint32_t known = processor | control;
    if (registers.all) known |= integer | segments;
    if (fpState) known |= floatingPoint;

    Fields<1232> out;
    out.Zeros(48).U32(known).U32(fpState ? fpState->mxcsr : 0);
    auto selectors = uint64_t(from[REG_CSGSFS]); // cs, gs, fs, ss
    auto selector = [&](int index) { return uint16_t(selectors >> (16 * index)); };
    out.U16(selector(0)).U16(0).U16(0).U16(selector(2)).U16(selector(1)).U16(selector(3));
    out.U32(uint32_t(from[REG_EFL])).Zeros(48); // debug registers
    out.U64(uint64_t(from[REG_RAX])).U64(uint64_t(from[REG_RCX])).U64(uint64_t(from[REG_RDX]));
    out.U64(uint64_t(from[REG_RBX])).U64(registers.stack).U64(uint64_t(from[REG_RBP]));
    out.U64(uint64_t(from[REG_RSI])).U64(uint64_t(from[REG_RDI]));
    for (int i = REG_R8; i <= REG_R15; ++i) out.U64(uint64_t(from[i]));
    out.U64(registers.instruction);
    fpState ? out.Put(fpState, floatingPointSize) : out.Zeros(floatingPointSize);
    return dump.Append(out.Zeros(vectorAndDebugSize));
}

struct Thread {
    uint32_t id;
    MemoryRange stack;
    Location registers;
};
Thread threads[kMaxThreads];
size_t threadCount;

// Saves the stack from the stack pointer up. After a stack overflow, the pointer is below the stack, so the next
// mapping above it is used.
MemoryRange WriteStack(DumpFile &dump, const DumpedProcess &memory, uint64_t pointer) {
    MappingReader mappings(memory);
    for (Mapping mapping; pointer && mappings.Next(mapping);) {
        if (!mapping.isReadable || mapping.end <= pointer) continue;
        uint64_t start = std::max(mapping.start, pointer - kRedZone) & ~uint64_t(7);
        if (start > pointer + kMaxStack) break;
        uint32_t offset = dump.GetEnd();
        uint64_t size = CopyMemory(dump, memory, start, std::min(mapping.end - start, kMaxStack));
        return {start, {uint32_t(size), offset}};
    }
    return {};
}

const Thread *WriteThread(DumpFile &dump, const DumpedProcess &memory, int id, const Registers &registers) {
    if (threadCount == kMaxThreads) return nullptr;
    dump.Align();
    Thread &thread = threads[threadCount++];
    thread.id = uint32_t(id);
    thread.registers = WriteRegisters(dump, registers);
    thread.stack = WriteStack(dump, memory, registers.stack);
    return &thread;
}

template <class Suspender>
void WriteOtherThreads(DumpFile &dump, const DumpedProcess &memory, Suspender &others, int self) {
    alignas(dirent64) static char entries[4096];
    int folder = memory.Open("task");
    if (folder < 0) return;
    for (long size; (size = syscall(SYS_getdents64, folder, entries, sizeof entries)) > 0;) {
        for (long at = 0; at < size;) {
            auto entry = reinterpret_cast<const dirent64 *>(entries + at);
            at += entry->d_reclen;
            int id = std::atoi(entry->d_name); // 0 for "." and ".."
            if (id && id != self) WriteThread(dump, memory, id, others.Suspend(id));
        }
    }
    close(folder);
}

Location WriteThreadList(DumpFile &dump) {
    dump.Align();
    Location list = dump.Append(Fields<4>().U32(uint32_t(threadCount)));
    for (size_t i = 0; i < threadCount; ++i) {
        const Thread &thread = threads[i];
        Fields<48> record; // suspend count, priorities and environment block stay 0
        record.U32(thread.id).Zeros(20).Range(thread.stack).Place(thread.registers);
        list.size += dump.Append(record).size;
    }
    return list;
}

// --- Memory

// Start addresses of the memory that the failing thread's stack points to. They are aligned, so that each piece is
// saved once, no matter how many pointers there are to it.
uint64_t pieces[kMaxPieces];
size_t pieceCount;

bool IsInStack(uint64_t address) {
    return std::any_of(threads, threads + threadCount, [&](const Thread &thread) {
        const MemoryRange &stack = thread.stack;
        return address + kPieceSize > stack.start && address < stack.start + stack.content.size;
    });
}

void FindPieces(const DumpedProcess &memory, const MemoryRange &stack) {
    size_t size = memory.Read(stack.start, copyBuffer, std::min<size_t>(stack.content.size, kScannedStack));
    for (size_t at = 0; at + sizeof(uint64_t) <= size && pieceCount < kMaxPieces; at += sizeof(uint64_t)) {
        uint64_t pointer;
        std::memcpy(&pointer, copyBuffer + at, sizeof pointer);
        uint64_t piece = pointer - pointer % kPieceSize;
        char probe;
        bool isKnown = std::find(pieces, pieces + pieceCount, piece) != pieces + pieceCount;
        if (!isKnown && !IsInStack(piece) && memory.Get(piece, probe)) pieces[pieceCount++] = piece;
    }
}

Location WriteMemoryList(DumpFile &dump, const DumpedProcess &memory) {
    dump.Align();
    Location content = {uint32_t(pieceCount * kPieceSize), dump.GetEnd()};
    for (size_t i = 0; i < pieceCount; ++i) {
        // Memory that has been unmapped since then is saved as zeros.
        std::memset(copyBuffer, 0, kPieceSize);
        memory.Read(pieces[i], copyBuffer, kPieceSize);
        dump.Append(copyBuffer, kPieceSize);
    }
    Location list = dump.Append(Fields<4>().U32(uint32_t(threadCount + pieceCount)));
    for (size_t i = 0; i < threadCount; ++i) list.size += dump.Append(Fields<16>().Range(threads[i].stack)).size;
    for (size_t i = 0; i < pieceCount; ++i) {
        Location location = {uint32_t(kPieceSize), uint32_t(content.offset + i * kPieceSize)};
        list.size += dump.Append(Fields<16>().Range({pieces[i], location})).size;
    }
    return list;
}

// Writes the list of ranges, then the bytes of all ranges in the same order, as the last part of the file. Memory that
// cannot be read becomes a hole in the file.
Location WriteFullMemory(DumpFile &dump, const DumpedProcess &memory) {
    auto forEachRange = [&](auto use) {
        DumpedMappingReader mappings(memory);
        for (Mapping mapping; mappings.Next(mapping);) use(mapping.start, mapping.end - mapping.start);
    };
    uint64_t count = 0;
    forEachRange([&](uint64_t, uint64_t) { ++count; });
    dump.Align();
    constexpr uint64_t headSize = 16;
    Location list = dump.Append(Fields<headSize>().U64(count).U64(dump.GetEnd() + headSize + count * 16));
    forEachRange(
        [&](uint64_t start, uint64_t size) { list.size += dump.Append(Fields<16>().U64(start).U64(size)).size; });
    forEachRange([&](uint64_t start, uint64_t size) { dump.Skip(size - CopyMemory(dump, memory, start, size)); });
    dump.Append("", 1); // so that the file includes a hole at its end
    return list;
}

// --- Modules

struct Module {
    uint64_t start = 0;
    uint64_t end = 0;
    uint32_t name = 0; // offset in the dump
    Location buildId;
};
Module modules[kMaxModules];
size_t moduleCount;

template <class Use>
void ForEachUtf16Unit(std::string_view text, Use use) {
    while (!text.empty()) {
        const char32_t character = TakeUtf8Character(text);
        if (character > 0xFFFF) use(uint16_t(0xD800 | ((character - 0x10000) >> 10 & 0x3FF)));
        use(uint16_t(character > 0xFFFF ? 0xDC00 | (character & 0x3FF) : character));
    }
}

// Writes the length in bytes, then the text as UTF-16. Returns the offset in the dump.
uint32_t WriteText(DumpFile &dump, const char *text) {
    dump.Align();
    uint32_t length = 0;
    ForEachUtf16Unit(text, [&](uint16_t) { ++length; });
    uint32_t offset = dump.Append(Fields<4>().U32(2 * length)).offset;
    ForEachUtf16Unit(text, [&](uint16_t unit) { dump.Append(Fields<2>().U16(unit)); });
    dump.Append(Fields<2>().U16(0));
    return offset;
}

// Debuggers use this ID to find the module's file.
Location WriteBuildId(DumpFile &dump, const DumpedProcess &memory, uint64_t base, const Elf64_Ehdr &header) {
    constexpr uint32_t signature = 0x4270454c;
    for (unsigned i = 0; i < header.e_phnum; ++i) {
        Elf64_Phdr part;
        if (!memory.Get(base + header.e_phoff + i * sizeof part, part) || part.p_type != PT_NOTE) continue;
        auto align = [](uint32_t size) { return (uint64_t(size) + 3) & ~uint64_t(3); };
        Elf64_Nhdr note;
        for (uint64_t at = 0; at + sizeof note < part.p_filesz;
             at += sizeof note + align(note.n_namesz) + align(note.n_descsz)) {
            uint64_t address = base + part.p_offset + at;
            char id[64];
            if (!memory.Get(address, note)) break;
            if (note.n_type != NT_GNU_BUILD_ID || note.n_descsz > sizeof id) continue;
            size_t size = memory.Read(address + sizeof note + align(note.n_namesz), id, note.n_descsz);
            return dump.Append(Fields<4 + sizeof id>().U32(signature).Put(id, size));
        }
    }
    return {};
}

void WriteModules(DumpFile &dump, const DumpedProcess &memory) {
    static char current[4096]; // path of the last module
    current[0] = 0;
    MappingReader mappings(memory);
    for (Mapping mapping; mappings.Next(mapping);) {
        if (moduleCount && !std::strcmp(mapping.path, current)) {
            modules[moduleCount - 1].end = mapping.end;
            continue;
        }
        Elf64_Ehdr header;
        bool isModule = *mapping.path && !mapping.fileOffset && mapping.isReadable &&
                        memory.Get(mapping.start, header) && !std::memcmp(header.e_ident, ELFMAG, SELFMAG);
        if (!isModule || moduleCount == kMaxModules) continue;
        std::snprintf(current, sizeof current, "%s", mapping.path);
        modules[moduleCount++] = {mapping.start, mapping.end, WriteText(dump, current),
                                  WriteBuildId(dump, memory, mapping.start, header)};
    }
}

Location WriteModuleList(DumpFile &dump, const DumpedProcess &memory) {
    WriteModules(dump, memory);
    dump.Align();
    Location list = dump.Append(Fields<4>().U32(uint32_t(moduleCount)));
    for (size_t i = 0; i < moduleCount; ++i) {
        const Module &module = modules[i];
        Fields<108> record; // checksum, time and version stay 0
        record.U64(module.start).U32(uint32_t(module.end - module.start)).Zeros(8).U32(module.name);
        record.Zeros(52).Place(module.buildId).Zeros(24);
        list.size += dump.Append(record).size;
    }
    return list;
}

// --- The rest

Location WriteException(DumpFile &dump, const Thread &thread, const ExceptionPointers &exception) {
    dump.Align();
    // If a program has sent the signal, si_addr is not an address: those bytes hold the sender.
    const auto &signal = *static_cast<const siginfo_t *>(exception.record);
    const uint64_t address = signal.si_code > 0 ? uint64_t(signal.si_addr) : GetExceptionAddress(exception);
    Fields<168> record;
    record.U32(thread.id).U32(0).U32(uint32_t(signal.si_signo)).U32(uint32_t(signal.si_code)).U64(0).U64(address);
    record.Zeros(8 + 15 * 8); // further parameters
    return dump.Append(record.Place(thread.registers));
}

Location WriteSystemInfo(DumpFile &dump) {
    constexpr uint16_t x64 = 9;
    constexpr uint32_t linux = 0x8201;
    utsname system = {};
    uname(&system);
    char *at = system.release; // "6.1.0-13-amd64"
    auto number = [&] {
        auto value = uint32_t(std::strtoul(at, &at, 10));
        if (*at) ++at;
        return value;
    };
    uint32_t version[3] = {number(), number(), number()};
    uint32_t text = WriteText(dump, system.version);
    dump.Align();
    long processors = std::min(sysconf(_SC_NPROCESSORS_ONLN), 255L);
    Fields<56> info;
    info.U16(x64).U16(0).U16(0).U16(uint16_t(processors)); // its upper byte is the product type
    info.U32(version[0]).U32(version[1]).U32(version[2]).U32(linux).U32(text);
    return dump.Append(info.Zeros(28));
}

Location WriteMiscInfo(DumpFile &dump, int process) {
    constexpr uint32_t size = 24, hasProcessId = 1;
    return dump.Append(Fields<size>().U32(size).U32(hasProcessId).U32(uint32_t(process)).Zeros(12));
}

// `self` is the thread that failed.
template <class Suspender>
int Write(const char *path, uint32_t type, const DumpedProcess &memory, int self, const ExceptionPointers &exception,
          std::span<const MinidumpStream> streams) {
    threadCount = moduleCount = pieceCount = 0;
    DumpFile dump(path);
    if (dump.GetError()) return dump.GetError();
    Suspender others;
    Fields<12 * kMaxStreams> directory;
    uint32_t count = 0;
    auto list = [&](uint32_t stream, Location location) {
        if (count == kMaxStreams) return;
        directory.U32(stream).Place(location);
        ++count;
    };

    dump.Skip(kHeaderSize + 12 * kMaxStreams);
    const Thread &failed =
        *WriteThread(dump, memory, self, FromContext(*static_cast<const ucontext_t *>(exception.context)));
    list(kException, WriteException(dump, failed, exception));
    list(kSystemInfo, WriteSystemInfo(dump));
    list(kMiscInfo, WriteMiscInfo(dump, memory.GetId()));
    for (const MinidumpStream &stream : streams)
        list(stream.type, dump.Append(stream.content.data(), stream.content.size()));
    WriteOtherThreads(dump, memory, others, self);
    list(kThreadList, WriteThreadList(dump));
    list(kModuleList, WriteModuleList(dump, memory));
    list(kProcessStatus, CopyFile(dump, memory, "status"));
    list(kMemoryMap, CopyFile(dump, memory, "maps"));
    if (type & WithIndirectlyReferencedMemory) FindPieces(memory, failed.stack);
    list(kMemoryList, WriteMemoryList(dump, memory));
    int memoryError = 0;
    if (type & WithFullMemory && !dump.GetError()) {
        uint32_t end = dump.GetEnd();
        Location content = WriteFullMemory(dump, memory);
        memoryError = dump.GetError();
        if (memoryError) {
            dump.Truncate(end);
            type &= ~uint32_t(WithFullMemory);
        } else {
            list(kFullMemoryList, content);
        }
    }

    Fields<kHeaderSize> header;
    header.U32(kSignature).U32(kVersion).U32(count).U32(kHeaderSize).U32(0).U32(uint32_t(std::time(nullptr))).U64(type);
    dump.WriteAt(0, header.Data(), header.Size());
    dump.WriteAt(kHeaderSize, directory.Data(), directory.Size());
    return dump.GetError() ? dump.GetError() : memoryError;
}

} // namespace

int WriteMinidump(const char *path, uint32_t type, const ExceptionPointers &exception,
                  std::span<const MinidumpStream> streams) {
    return Write<ThreadSuspender>(path, type, DumpedProcess(getpid()), int(syscall(SYS_gettid)), exception, streams);
}

DumpResult WriteMinidumpOf(const FailedProcess &failed, const char *path, uint32_t type,
                           std::span<const MinidumpStream> streams) {
    const DumpedProcess memory(failed.process);
    if (!memory.IsReadable()) return {DumpResult::NoProcess, errno};
    ExceptionPointers theirs;
    siginfo_t record;
    ucontext_t context;
    if (!memory.Get(failed.exceptionPointers, theirs) || !memory.Get(uintptr_t(theirs.record), record) ||
        !memory.Get(uintptr_t(theirs.context), context))
        return {DumpResult::NoProcess, EFAULT};
    auto &floatingPoint = context.uc_mcontext.fpregs;
    floatingPoint = memory.Get(uintptr_t(floatingPoint), context.__fpregs_mem) ? &context.__fpregs_mem : nullptr;

    if (const int error = DumpFile(path).GetError()) return {DumpResult::NoFile, error};
    const int error = Write<Tracer>(path, type, memory, failed.thread, {&record, &context}, streams);
    return {error ? DumpResult::Truncated : DumpResult::Written, error};
}

} // namespace platform
