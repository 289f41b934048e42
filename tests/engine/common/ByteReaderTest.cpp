#include "engine/common/ByteReader.h"
#include "engine/common/ByteWriter.h"

#include <gtest/gtest.h>

namespace kivo::common {
namespace {

TEST(ByteReader, ReadsWhatAWriterWroteInBothByteOrders) {
    for (ByteOrder order : {ByteOrder::Little, ByteOrder::Big}) {
        ByteWriter writer(order);
        writer.Write<uint8_t>(0xFE);
        writer.Write<int16_t>(-2);
        writer.Write<uint32_t>(0x01020304);
        writer.Write<double>(-0.5);
        writer.WriteText("kivo");
        writer.WriteZeros(1);
        EXPECT_EQ(writer.Bytes()[3], order == ByteOrder::Little ? 4 : 1);

        ByteReader reader(writer.Bytes().data(), writer.Size(), order);
        EXPECT_EQ(reader.Read<uint8_t>(), 0xFE);
        EXPECT_EQ(reader.Read<int16_t>(), -2);
        EXPECT_EQ(reader.Read<uint32_t>(), 0x01020304u);
        EXPECT_EQ(reader.Read<double>(), -0.5);
        EXPECT_EQ(reader.ReadZeroTerminated(), "kivo");
        EXPECT_EQ(reader.Remaining(), 0u);
        EXPECT_TRUE(reader.Ok());
    }
}

TEST(ByteReader, StaysFailedAfterAReadBeyondTheEnd) {
    const uint8_t data[] = {1, 2, 3, 4, 5};
    ByteReader reader(data);
    EXPECT_EQ(reader.Read<uint64_t>(), 0u);
    EXPECT_FALSE(reader.Ok());
    EXPECT_EQ(reader.Read<uint8_t>(), 0) << "a failed reader stays failed";

    EXPECT_FALSE(ByteReader(data).Seek(6));
    EXPECT_TRUE(ByteReader(data).ReadBytes(~uint64_t(0)).empty());
    EXPECT_TRUE(ByteReader(data).ReadZeroTerminated().empty());
    EXPECT_TRUE(ByteReader(data).Part(5, 0).Ok());
    EXPECT_FALSE(ByteReader(data).Part(~uint64_t(0), 2).Ok()) << "offset + size wraps round";
}

} // namespace
} // namespace kivo::common
