#include "platform/host/db/database.h"
#include "platform/host/db/entity.h"

#include <benchmark/benchmark.h>

#include <filesystem>

namespace {

/// An entity that holds as much as a plain drawing object.
class BenchPole : public CxDbEntity {
public:
    std::string name = "Pole 4711";
    CxGePoint3d place;
    std::vector<double> heights = std::vector<double>(8, 1.5);
    CxDbObjectId neighbour;

    void fields(FieldList& file) override {
        CxDbEntity::fields(file);
        file.value(name);
        file.value(place);
        file.list(heights);
        file.softPointer(neighbour);
    }
};

CxDbObjectIdArray addPoles(CxDbDatabase& drawing, int64_t count) {
    registerClass({"BenchPole", "CxDbEntity", "POLE", 25, 0, make<BenchPole>});
    const UndoPause pause(drawing);
    CxDbObjectIdArray ids{{}};
    for (int64_t i = 0; i < count; ++i) {
        auto pole = drawing.add(std::make_unique<BenchPole>());
        pole->neighbour = ids.back();
        ids.push_back(pole->objectId());
    }
    ids.erase(ids.begin());
    return ids;
}

/// Opens objects, with a step of 1 one after the other; a large step also measures how far away memory is.
void openAndClose(benchmark::State& state) {
    CxDbDatabase drawing;
    const auto ids = addPoles(drawing, state.range(0));
    const uint64_t step = state.range(1);
    uint64_t next = 0;
    for (auto _ : state) {
        const auto pole = open<BenchPole>(CxDbObjectId(ids.front().value() + next), Access::write);
        benchmark::DoNotOptimize(pole.get());
        next = (next + step) % ids.size();
    }
}
BENCHMARK(openAndClose)->ArgNames({"objects", "step"})->ArgsProduct({{100, 10'000, 1'000'000}, {1, 7919}});

void changeInOneCommand(benchmark::State& state) {
    CxDbDatabase drawing;
    const auto id = addPoles(drawing, 1).front();
    const CommandScope command(drawing, "move");
    for (auto _ : state) {
        auto pole = open<BenchPole>(id, Access::write);
        pole->assertWriteEnabled();
        pole->place.x += 1;
    }
}
BENCHMARK(changeInOneCommand);

void fileAndReadRecord(benchmark::State& state) {
    BenchPole pole, back;
    std::string bytes;
    for (auto _ : state) {
        bytes.clear();
        FieldList out(bytes, false);
        pole.fields(out);
        FieldList in(bytes, true);
        back.fields(in);
    }
    state.SetBytesProcessed(state.iterations() * bytes.size());
}
BENCHMARK(fileAndReadRecord);

const std::string path = std::filesystem::temp_directory_path() / "platform_bench.dwg";

void save(benchmark::State& state) {
    CxDbDatabase drawing;
    addPoles(drawing, state.range(0));
    for (auto _ : state)
        if (drawing.save(path)) state.SkipWithError("not saved");
    state.SetBytesProcessed(state.iterations() * std::filesystem::file_size(path));
    std::filesystem::remove(path);
}
BENCHMARK(save)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond)->UseRealTime();

void read(benchmark::State& state) {
    {
        CxDbDatabase drawing;
        addPoles(drawing, state.range(0));
        drawing.save(path);
    }
    for (auto _ : state) {
        CxDbDatabase drawing;
        if (drawing.read(path)) state.SkipWithError("not read");
    }
    state.SetBytesProcessed(state.iterations() * std::filesystem::file_size(path));
    std::filesystem::remove(path);
}
BENCHMARK(read)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
