// What replies cost the main thread: everything from the moment when the I/O thread hands them over.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "app/start/Services.h"
#include "engine/Engine.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"

namespace {

// The engine is declared first, so it exists before the services start and is still there when
// they are destroyed. Frame returns the seconds for one tick followed by Breathe.
struct App {
    engine::Engine engine{{}};
    Services services;

    App() { PlayerLogic::instance->Init(); }
    double Frame() {
        const auto start = std::chrono::steady_clock::now();
        engine.Tick(1 / 60.f);
        NetProtocolManager::Breathe();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }
    // As the I/O thread does it, on a thread of its own.
    void Arrive(const std::string& text, int count = 1) {
        // The text is read on this thread, as the capture is made, and only Take is left to the
        // posted task; so reading is not part of a timed frame. The join matters twice: the thread
        // uses the arguments by reference, and every reply must be queued before the frame begins.
        std::thread([&] {
            for (int i = 0; i < count; ++i)
                engine.Post([reading = NetProtocolManager::Read(text)] { NetProtocolManager::Take(reading); });
        }).join();
    }
};

// Builds the text of a reply. The briefs alone make 640,000 bytes for 2000 books, and the other
// fields bring it past the megabyte that the benchmark asks for.
std::string Library(int books) {
    core::Json list = core::Json::Array();
    const std::string brief(320, 'x');
    for (int i = 0; i < books; ++i) {
        core::Json book = core::Json::Object({{"bookId", "book-" + std::to_string(i)}, {"bookName", "A title"}});
        book.Set("brief", brief).Set("updateStatus", 1).Set("seq", i).Set("score", 9).Set("percentage", 0);
        book.Set("updateTime", 1'700'000'000'000 + i).Set("tags", "new,free").Set("categorys", "romance,mystery");
        list.Add(std::move(book));
    }
    core::Json reply = core::Json::Object({{"mId", "900"}, {"userId", "7"}, {"code", 0}, {"msg", ""}});
    return reply.Set("data", core::Json::Object({{"bookList", list}})).ToJson();
}

void LibraryOf2000Books(benchmark::State& state) {
    App app;
    std::size_t books = 0;
    NetProtocolManager::Add(ENetProtocolId::BookAll,
                            [&](NetProtocol& reply) { books += reply.data["bookList"].Count(); });
    const std::string text = Library(2000);
    for (auto _ : state) {
        app.Arrive(text);
        // Each reply gets a single frame. If the last one needed more, its books would be missing
        // from the sum checked below.
        state.SetIterationTime(app.Frame());
    }
    // Ten iterations must have brought 20,000 books, which shows that the timed frames really
    // handled the replies.
    if (books != 2000 * static_cast<std::size_t>(state.iterations()))
        state.SkipWithError("the reply did not arrive whole");
    if (text.size() < 1'000'000) state.SkipWithError("the reply is smaller than a megabyte");
    state.counters["limit"] = 5;
}
BENCHMARK(LibraryOf2000Books)->Name("Reply_with_2000_books")->UseManualTime()->Unit(benchmark::kMillisecond);

// The longest frame of a burst.
void BurstOf10000Replies(benchmark::State& state) {
    App app;
    const std::string text =
        R"({"mId":"1009","userId":"7","code":0,"msg":"","data":{"freeDiamond":1,"paidDiamond":2,"freeTicket":3,)"
        R"("paidTicket":4,"ticketRecoveryEndTime":0}})";
    int handled = 0;
    // This event is the sign that a reply has been handled: the loop below counts on one for each
    // reply, and would not end with fewer.
    EventManager::AddStaticHandler([&](int, const EventArgs&) { ++handled; }, {EEvent::CoinChanged});
    for (auto _ : state) {
        app.Arrive(text, 10'000);
        double longest = 0;
        // Runs as many frames as the burst needs, starting the count anew each time. Frames of 4,
        // 7 and 5 ms are reported as 7, not as their sum, because the longest is the one that a
        // reader would notice.
        for (handled = 0; handled < 10'000;) longest = std::max(longest, app.Frame());
        state.SetIterationTime(longest);
    }
    state.counters["limit"] = 16;
}
BENCHMARK(BurstOf10000Replies)->Name("Longest_frame_of_10000_replies")->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
