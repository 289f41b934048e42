// Reads, prints, and writes all kinds of records that a recording can contain.
#include "engine/loading/RecordData.h"
#include "engine/game/input/InputRecordData.h"
#include "engine/game/loader/AsyncRequestRecordData.h"
#include "engine/game/record/RenderRecordData.h"
#include "tests/support/Fuzz.h"
#include "tests/support/RecordBytes.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    tests::RecordBytes seed;
    game::AsyncRequestRecordData("model\\a.gim", ResType::Mesh, common::AsyncPriority::High).Write(seed);
    return {seed.written};
}

void FuzzOne(std::span<const uint8_t> input) {
    for (common::RecordReader read :
         {game::AsyncRequestRecordData::Create, common::AsyncReplyRecordData::Create, common::DwordRecordData::Create,
          common::BoolRecordData::Create, game::InputRecordData::Create, game::RenderTimeRecordData::Create}) {
        tests::RecordBytes bytes;
        bytes.written.assign(input.begin(), input.end());
        common::IRecordData *record = read(bytes);
        if (!record) continue;
        record->ToString();
        record->Write(bytes);
        record->Release();
    }
}
