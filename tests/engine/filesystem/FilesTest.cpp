/*
 * Tests the three kinds of files below the file system. A memory file owns its bytes together with
 * its clones, a real file is opened by name through one of the registered openers, and a stream
 * file shows a part of a real file with a position of its own. The tests pin down where seeking
 * and reading stop, what a clone shares, and what remains after closing or replacing a file. The
 * openers run through the same tests, which name the few points where they differ.
 */
#include "engine/filesystem/KVMemoryFile.h"
#include "engine/filesystem/KVRealFile.h"
#include "engine/filesystem/KVRealFileOpenerRegistry.h"
#include "engine/filesystem/KVStreamFile.h"
#include "tests/engine/filesystem/Support.h"
#include "tests/support/TempFolder.h"

#include <cstring>
#include <fstream>

namespace kivo::filesystem {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;

// Create only reserves the size, so the content has to be copied in afterwards.
std::shared_ptr<KVMemoryFile> MakeMemoryFile(std::string_view content) {
    auto file = KVMemoryFile::Create(uint32_t(content.size()));
    std::memcpy(file->GetWritableBuffer(), content.data(), content.size());
    return file;
}

// The opener has to be registered, because the result of Find is used without a check.
std::shared_ptr<KVRealFile> OpenReal(const char *opener, const std::string &path) {
    return KVRealFileOpenerRegistry::Instance().Find(opener)->Open(path);
}

TEST(MemoryFile, ReadsAndSeeks) {
    auto file = MakeMemoryFile("0123456789");
    char buffer[20];
    EXPECT_EQ(file->Read(buffer, 5), 5u);
    // A refused seek must leave the position at 5. Here the target would be 5 - 6 = -1, then 11
    // and 10 + 1 in a file of 10 bytes, and at last the origin is unknown.
    EXPECT_FALSE(file->Seek(-6, SeekOrigin::Current));
    EXPECT_FALSE(file->Seek(11, SeekOrigin::Start));
    EXPECT_FALSE(file->Seek(1, SeekOrigin::End));
    EXPECT_FALSE(file->Seek(0, SeekOrigin(3)));
    EXPECT_EQ(file->Tell(), 5u);
    // Only 5 bytes are left, so a longer read is cut short and returns their number.
    EXPECT_EQ(file->Read(buffer, 20), 5u);
    EXPECT_TRUE(file->IsEOF());
    EXPECT_EQ(file->Read(buffer, 20), 0u);
    EXPECT_TRUE(file->Seek(-10, SeekOrigin::End));
    EXPECT_EQ(file->Tell(), 0u);
    // The end itself is a valid position, although nothing can be read there.
    EXPECT_TRUE(file->Seek(10, SeekOrigin::Start));
}

// The extra byte lets text be used as a C string. It is not part of the size, and even an empty
// file has it.
TEST(MemoryFile, EndsWithAnExtraZeroByte) {
    EXPECT_EQ(MakeMemoryFile("text")->GetBuffer()[4], 0);
    auto empty = MakeMemoryFile("");
    EXPECT_EQ(empty->GetSize(), 0u);
    EXPECT_TRUE(empty->IsEOF());
    ASSERT_NE(empty->GetBuffer(), nullptr);
    EXPECT_EQ(*empty->GetBuffer(), 0);
}

TEST(MemoryFile, ClonesShareBytesButNotPositions) {
    auto file = MakeMemoryFile("abc");
    file->SetName("a");
    file->Seek(2, SeekOrigin::Start);
    // The clone takes the name of this moment but starts at position 0, not at 2.
    auto clone = file->Clone();
    file->SetName("b");
    EXPECT_EQ(clone->GetBuffer(), file->GetBuffer());
    EXPECT_EQ(clone->Tell(), 0u);
    EXPECT_EQ(clone->GetName(), "a");

    std::shared_ptr<const char> data = file->GetData();
    // Closing only gives up the share of this file. The clone and the pointer from GetData still
    // hold the bytes, and the size stays known.
    file->Close();
    char byte;
    EXPECT_TRUE(file->IsClosed());
    EXPECT_EQ(file->Read(&byte, 1), 0u);
    EXPECT_EQ(file->GetSize(), 3u);
    EXPECT_EQ(file->GetBuffer(), nullptr);
    EXPECT_EQ(Content(clone), "abc");
    EXPECT_STREQ(data.get(), "abc");
}

// Runs each test once for every opener.
class RealFiles : public testing::TestWithParam<const char *> {
protected:
    tests::TempFolder folder_;
    FsLines lines_;
};
INSTANTIATE_TEST_SUITE_P(Openers, RealFiles, testing::Values("cfile", "mmap", "sys"));

// Any spelling leads to the same file, and GetPath gives the full path with '\\' and the letter
// case of the disk.
TEST_P(RealFiles, OpenWithEitherSeparatorAndLetterCase) {
    folder_.Write("Data/A.txt", "hello");
    std::string path = folder_.Path().string() + "/Data/A.txt";
    std::replace(path.begin(), path.end(), '/', '\\');
    for (const char *name : {"Data\\A.txt", "Data/A.txt", "data/a.TXT"}) {
        auto file = OpenReal(GetParam(), name);
        ASSERT_TRUE(file) << name;
        EXPECT_EQ(file->GetPath(), path);
        EXPECT_EQ(file->GetOpenerTag(), GetParam());
        EXPECT_EQ(file->GetSize(), 5u);
    }
    EXPECT_FALSE(OpenReal(GetParam(), "Data/none"));
    // A missing file is an ordinary result and is not logged. The check stands before the attempt
    // to open a folder, so it says nothing about the log of that.
    EXPECT_THAT(lines_.Take(), IsEmpty());
    EXPECT_FALSE(OpenReal(GetParam(), "Data"));
}

TEST_P(RealFiles, ReadWithAndWithoutAnOffset) {
    folder_.Write("f", "hello");
    auto file = OpenReal(GetParam(), "f");
    char buffer[8] = {};
    EXPECT_EQ(file->Read(buffer, 5), 5u);
    // The C runtime reports the end of a file only after a read beyond it.
    EXPECT_EQ(file->IsEOF(), GetParam() != std::string("cfile"));
    EXPECT_EQ(file->Read(buffer, 1), 0u);
    EXPECT_TRUE(file->IsEOF());
    // The openers differ here: a mapping refuses a position beyond its end, while the other two
    // accept it.
    EXPECT_EQ(file->Seek(10, SeekOrigin::Start), GetParam() != std::string("mmap"));
    // Counts from the end, so the position is 5 - 4 = 1, whatever the seek before has done.
    EXPECT_TRUE(file->Seek(-4, SeekOrigin::End));
    EXPECT_EQ(file->Tell(), 1u);

    auto clone = file->Clone();
    EXPECT_EQ(clone->Tell(), 0u);
    // Starts at 3 and gets the remaining 2 of 5 bytes. ReadAt must not move the position, which is
    // still 1 below.
    EXPECT_EQ(file->ReadAt(3, buffer, 8), 2u);
    EXPECT_EQ(std::string(buffer, 2), "lo");
    EXPECT_EQ(file->ReadAt(5, buffer, 8), 0u);
    // If this offset were cut to 32 bits it would be 0, and the read would return "hello".
    EXPECT_EQ(file->ReadAt(uint64_t(1) << 32, buffer, 8), 0u);
    EXPECT_EQ(file->Tell(), 1u);

    file->Close();
    EXPECT_TRUE(file->IsClosed());
    EXPECT_EQ(file->Read(buffer, 1), 0u);
    EXPECT_FALSE(file->Seek(0, SeekOrigin::Start));
    // The clone does not depend on the closed file, and it still starts at 0.
    EXPECT_EQ(clone->Read(buffer, 8), 5u);
}

// Renaming puts a new file under the name, while the open one keeps the old bytes. Both contents
// have 5 bytes, so only the text can tell them apart.
TEST_P(RealFiles, KeepTheirContentWhenReplaced) {
    folder_.Write("f", "old!!");
    auto before = OpenReal(GetParam(), "f");
    folder_.Write("new", "new!!");
    std::filesystem::rename("new", "f");
    char buffer[5];
    OpenReal(GetParam(), "f")->Read(buffer, 5);
    EXPECT_EQ(std::string(buffer, 5), "new!!");
    // Cloning after the replacement must not open the path again, or it would find the new file.
    before->Clone()->Read(buffer, 5);
    EXPECT_EQ(std::string(buffer, 5), "old!!");
}

TEST_P(RealFiles, EmptyFilesOpenUnlessMapped) {
    folder_.Write("empty", "");
    auto file = OpenReal(GetParam(), "empty");
    // The system cannot map zero bytes, so this opener reports an error instead of giving an empty
    // file.
    if (GetParam() == std::string("mmap")) {
        EXPECT_FALSE(file);
        EXPECT_THAT(lines_.Take(), ElementsAre(testing::StartsWith("E Failed to open mmap file ")));
    } else {
        ASSERT_TRUE(file);
        EXPECT_EQ(file->GetSize(), 0u);
    }
}

// A class without its own Clone gets the one of the base class, which finds the opener by its tag
// and opens the path anew. An unknown tag must give no file.
TEST(RealFile, ClonesThroughTheRegisteredOpener) {
    struct Foreign final : KVRealFile {
        uint32_t ReadAt(uint64_t, void *, uint32_t) const override { return 0; }
        uint32_t GetSize() const override { return 0; }
        void Close() override {}
        bool IsClosed() const override { return false; }
        std::string GetPath() const override { return "f"; }
        std::string GetOpenerTag() const override { return tag; }
        std::string tag;
    } file;
    tests::TempFolder folder;
    folder.Write("f", "x");
    file.tag = "sys";
    EXPECT_TRUE(file.Clone());
    file.tag = "unheard of";
    EXPECT_FALSE(file.Clone());
}

TEST(StreamFile, ReadsOnlyItsPartOfTheFile) {
    tests::TempFolder folder;
    folder.Write("f", "before|window|after");
    std::shared_ptr<KVRealFile> real = OpenReal("sys", "f");
    // "before|" has 7 characters, so the part from 7 with 6 bytes is "window". The second stream
    // uses the same real file and must not notice the reads of the first.
    KVStreamFile stream(real, 7, 6);
    KVStreamFile second(real, 0, 6);
    char buffer[32];
    EXPECT_EQ(stream.Read(buffer, 32), 6u);
    EXPECT_EQ(std::string(buffer, 6), "window");
    EXPECT_TRUE(stream.IsEOF());
    EXPECT_EQ(stream.Read(buffer, 1), 0u);
    EXPECT_EQ(second.Tell(), 0u);

    EXPECT_TRUE(stream.Seek(-3, SeekOrigin::End));
    EXPECT_EQ(stream.Tell(), 3u);
    // From 3 this would lead to -1. Positions before the start are refused and change nothing.
    EXPECT_FALSE(stream.Seek(-4, SeekOrigin::Current));
    EXPECT_FALSE(stream.Seek(-1, SeekOrigin::Start));
    EXPECT_EQ(stream.Tell(), 3u);
    // Unlike a memory file, a stream accepts a position beyond its end. Reading there gives
    // nothing, not even the "|after" that follows in the real file.
    EXPECT_TRUE(stream.Seek(100, SeekOrigin::Start));
    EXPECT_EQ(stream.Read(buffer, 1), 0u);

    KVStreamFile empty(real, 7, 0);
    EXPECT_EQ(empty.GetSize(), 0u);
    EXPECT_EQ(empty.Read(buffer, 1), 0u);

    // A stream without a real file behaves like a closed one.
    KVStreamFile closed;
    EXPECT_TRUE(closed.IsClosed() && closed.IsEOF());
    EXPECT_FALSE(closed.Seek(0, SeekOrigin::Start));
}

} // namespace
} // namespace kivo::filesystem
