#include "engine/common/memory/ObjectPool.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <new>

// The engine's pool compared with malloc and free, on one thread, and on four threads that share the pool. With objects
// that live for a moment, and with a thousand that live at the same time.
namespace {

struct Record {
    int64_t fields[8];
};

struct Pool {
    static inline kivo::common::ObjectPool<Record> pool;
    static Record *Make() { return pool.Alloc(); }
    static void Drop(Record *record) { pool.Free(record); }
};

struct Heap {
    static Record *Make() { return new (std::malloc(sizeof(Record))) Record(); }
    static void Drop(Record *record) { std::free(record); }
};

template <class Source>
void TakeAndGive(benchmark::State &state) {
    for (auto _ : state) {
        Record *record = Source::Make();
        benchmark::DoNotOptimize(record);
        Source::Drop(record);
    }
}

template <class Source>
void AThousandTogether(benchmark::State &state) {
    Record *records[1000];
    for (auto _ : state) {
        for (Record *&record : records) record = Source::Make();
        benchmark::DoNotOptimize(records);
        for (Record *record : records) Source::Drop(record);
    }
    state.SetItemsProcessed(state.iterations() * 1000);
}

BENCHMARK(TakeAndGive<Pool>)->Threads(1)->Threads(4)->UseRealTime();
BENCHMARK(TakeAndGive<Heap>)->Threads(1)->Threads(4)->UseRealTime();
BENCHMARK(AThousandTogether<Pool>)->Threads(1)->Threads(4)->UseRealTime();
BENCHMARK(AThousandTogether<Heap>)->Threads(1)->Threads(4)->UseRealTime();

} // namespace
