/*
 * Measures what a drawn frame costs and writes it to a file as one line of tab-separated values.
 * WriteTo opens the file and takes the first readings; until then OnFrame does nothing. The times
 * in a line are differences from the readings before it, and CountFromNow takes new ones after the
 * line is written.
 */
#include "story/driving/FrameLog.h"

#include <fmt/core.h>
#include <malloc.h>
#include <unistd.h>

#include <ctime>

#include "engine/Engine.h"
#include "engine/render/CardThread.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ZelGameJLogic.h"

namespace {

constexpr double kMegabyte = 1 << 20;

double Milliseconds(clockid_t clock) {
    timespec spent{};
    clock_gettime(clock, &spent);
    return 1e3 * static_cast<double>(spent.tv_sec) + 1e-6 * static_cast<double>(spent.tv_nsec);
}

double ResidentMegabytes() {
    // The second field counts resident pages; the first is read to get past it.
    double pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return resident * static_cast<double>(getpagesize()) / kMegabyte;
}

double HeapMegabytes() {
#ifdef __GLIBC__
    // uordblks leaves out the blocks that malloc maps singly, so hblkhd is added.
    const auto heap = mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / kMegabyte;
#else
    return 0;
#endif
}

}  // namespace

void FrameLog::WriteTo(const std::string& path, int every) {
    file = std::ofstream(path);
    // At least 1, as OnFrame divides by it.
    interval = std::max(1, every);
    engine::Engine::Get().drawing = true;
    cardSpentBefore = engine::CardThread::Milliseconds();
    CountFromNow();
}

// What the log itself takes is left out.
void FrameLog::CountFromNow() {
    spentBefore = Milliseconds(CLOCK_THREAD_CPUTIME_ID);
    allSpentBefore = Milliseconds(CLOCK_PROCESS_CPUTIME_ID);
    drawnBefore = engine::Engine::Get().FramesDrawn();
}

void FrameLog::OnFrame(float) {
    if (!file.is_open()) return;
    engine::Engine::Get().drawing = engine::Engine::Get().time.frame % interval == 0;
    // A skipped frame renews no reading, so with an interval of 3 the next line holds the time of
    // three frames.
    if (!engine::Engine::Get().drawing) return;
    const double spent = Milliseconds(CLOCK_THREAD_CPUTIME_ID) - spentBefore;
    const double allSpent = Milliseconds(CLOCK_PROCESS_CPUTIME_ID) - allSpentBefore;
    const double cardTotal = engine::CardThread::Milliseconds();
    const double cardSpent = cardTotal - std::exchange(cardSpentBefore, cardTotal);
    const engine::Time& time = engine::Engine::Get().time;
    const ZelGameJLogic::Node& node = ZelGameJLogic::currentNode;
    file << fmt::format("{:.3f}\t{:.3f}\t{:.2f}\t{:.1f}\t{:.2f}\t{}\t{}\t{:.2f}\t{}\t{:.2f}\n", time.app, time.real,
                        spent, ResidentMegabytes(), HeapMegabytes(), core::EnumName(GameLogic::state),
                        node ? node->key : "", allSpent, engine::Engine::Get().FramesDrawn() - drawnBefore, cardSpent)
         << std::flush;
    CountFromNow();
}

CLASS_MEMBERS(FrameLog, engine::Component)
