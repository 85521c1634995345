/*
 * Times how fast core::Json turns a large text into a tree, and a tree back into text. Both
 * benchmarks build the same reply before their timed loop, so only Parse or ToJson is on the
 * clock. Both report bytes per second, measured by the length of that one text.
 */
#include "core/Json.h"

#include <benchmark/benchmark.h>

namespace {

// A reply of the library: about 1 MB of books with texts, numbers and lists.
std::string Library() {
    core::Json books;
    for (int i = 0; i < 2600; ++i) {
        core::Json book;
        book.Set("bookId", 100000 + i).Set("name", "The Lantern Quarter, volume " + std::to_string(i));
        // 5000000000 does not fit into 32 bits, so the reader and the writer both meet a wide
        // integer here. Every third book is free: 0, 3, 6 and so on.
        book.Set("score", 4.5).Set("free", i % 3 == 0).Set("readCount", 5000000000 + i).Set("coverUrl", nullptr);
        book.Set(
            "brief",
            "A letter arrives with no sender, and the night ferry \"Aurora\" leaves in an hour.\nWho will you take "
            "with you, and whom will you leave on the quay with the lanterns?");
        book.Set("tags", core::Json::Array({"mystery", "romance", "night"}));
        book.Set("author", core::Json::Object({{"id", i}, {"name", "Ann Arkwright"}}));
        books.Add(book);
    }
    return core::Json::Object({{"mId", 1201}, {"code", 0}, {"data", core::Json::Object({{"books", books}})}}).ToJson();
}

void JsonParse(benchmark::State& state) {
    const std::string text = Library();
    for (auto _ : state) benchmark::DoNotOptimize(core::Json::Parse(text));
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * text.size()));
}
BENCHMARK(JsonParse)->Unit(benchmark::kMillisecond);

void JsonWrite(benchmark::State& state) {
    const std::string text = Library();
    // The tree to write comes from the parser, so it has the form that a received reply has.
    const core::Json library = core::Json::Parse(text);
    for (auto _ : state) benchmark::DoNotOptimize(library.ToJson());
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * text.size()));
}
BENCHMARK(JsonWrite)->Unit(benchmark::kMillisecond);

}  // namespace
