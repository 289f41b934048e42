#include "engine/loading/RecordData.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/FakeGame.h"
#include "tests/support/RecordBytes.h"

#include <gmock/gmock.h>

namespace kivo::common {
namespace {

using testing::ElementsAre;

struct ReplayingGame final : tests::FakeGame {
    ReplayingGame() { kivo::game::SetCurrent(this); }
    ~ReplayingGame() { kivo::game::SetCurrent(nullptr); }
    game::RecordMode GetRecordMode() const override { return game::RecordMode::Replaying; }
};

void Replay(IRecordData *record) {
    record->Apply(nullptr);
    record->Release();
}

TEST(RecordDataTest, ValuesAreReplayedInOrder) {
    ReplayingGame game;
    tests::CapturedLog log;
    Replay(new BoolRecordData(true));
    Replay(new BoolRecordData(false));
    Replay(new BoolRecordData(true));
    Replay(new DwordRecordData(0xFFFFFFFF));
    int result;
    DwordRecordData(5).Apply(&result); // with a result pointer, this is not a replay
    EXPECT_TRUE(ReplayPopBool());
    EXPECT_FALSE(ReplayPopBool());
    EXPECT_TRUE(ReplayPopBool());
    EXPECT_EQ(ReplayPopDword(), 0xFFFFFFFF);
    EXPECT_THAT(log.Lines(), ElementsAre());
    EXPECT_FALSE(ReplayPopBool());
    EXPECT_EQ(ReplayPopDword(), 0u);
    EXPECT_TRUE(log.Has("data[BoolRecordData] miss in Replay."));
    EXPECT_TRUE(log.Has("data[DwordRecordData] miss in Replay."));
}

TEST(RecordDataTest, HasAFixedFormat) {
    struct Case {
        IRecordData *record;
        RecordReader reader;
        std::string bytes;
        std::string text;
    };
    using namespace std::string_literals;
    for (Case c :
         {Case{new BoolRecordData(true), BoolRecordData::Create, "\1"s, "BoolRecordData:value:1"},
          Case{new DwordRecordData(0x80000001), DwordRecordData::Create, "\1\0\0\x80"s,
               "DwordRecordData:value:-2147483647"},
          Case{new AsyncReplyRecordData({7, -2}, 0, 0x04030201), AsyncReplyRecordData::Create,
               "\7\0\0\0\xFE\xFF\xFF\xFF\0\0\0\0\1\2\3\4"s, "AsyncReplyRecordData:data type:0 id:7 code:-2"}}) {
        SCOPED_TRACE(c.text);
        tests::RecordBytes bytes;
        EXPECT_TRUE(c.record->Write(bytes));
        EXPECT_EQ(bytes.written, c.bytes);
        IRecordData *read = c.reader(bytes);
        ASSERT_NE(read, nullptr);
        EXPECT_EQ(read->ToString(), c.text);
        EXPECT_EQ(c.reader(bytes), nullptr) << "nothing is left";
        read->Release();
        c.record->Release();
    }
}

} // namespace
} // namespace kivo::common
