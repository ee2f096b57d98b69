#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>
#include <atomic>
#include <chrono>
#include <csignal>
#include <iostream>
#include <QDir>
#include <random>

#include "app/shop/services/stock_entry_file.h"

// killed_writer FILE TIMES: puts one entry after the other into the file, is killed in the midst of it, and so on, or
// for as long as a slow machine has time. Ends with 0 when the file held every entry once each time. A process of its
// own, because only one without threads may be doubled.

namespace {

using Told = std::atomic<qint64>;

using namespace std::chrono_literals;

constexpr size_t mostEntries = 12;
constexpr qsizetype textLength = 500;

// Numbers it, and lets the oldest go. `told` is the last one that is known to be kept.
void addEntry(const StockEntryFile& file, Told& told) {
    const PendingStockEntries entries = file.changeEntries([](PendingStockEntries& entries) {
        const qint64 number = entries.empty() ? 1 : entries.back().stockId + 1;
        entries.push_back({.localKey = QString::number(number),
                           .stockId = number,
                           .body = {{"motif", QString(textLength, u'é')}},
                           .createdAt = DateTime::utc(2026, 3, 2)});
        if (entries.size() > mostEntries) entries.erase(entries.begin());
    });
    told = entries.back().stockId;
}

// The shortest of a few, in microseconds: this computer may be busy.
useconds_t timeOfChange(const StockEntryFile& file, Told& told) {
    using Clock = std::chrono::steady_clock;
    auto shortest = Clock::duration::max();
    for (int i = 0; i < 10; ++i) {
        const auto begun = Clock::now();
        addEntry(file, told);
        shortest = std::min(shortest, Clock::now() - begun);
    }
    return useconds_t(std::chrono::duration_cast<std::chrono::microseconds>(shortest).count());
}

// It may hold one more, which nobody could be told of any more.
bool isWhole(const PendingStockEntries& entries, qint64 told) {
    const qint64 last = entries.empty() ? 0 : entries.back().stockId, count = qint64(entries.size());
    if ((last != told && last != told + 1) || count != std::min(last, qint64(mostEntries))) return false;
    for (qint64 i = 0; i < count; ++i)
        if (entries[i].stockId != last - count + 1 + i || jsonText(entries[i].body["motif"]).size() != textLength)
            return false;
    return true;
}

}  // namespace

int main(int, char** arguments) {
    const StockEntryFile file{QString::fromLocal8Bit(arguments[1])};
    void* shared = mmap(nullptr, sizeof(Told), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    Told& told = *new (shared) Told{0};
    const useconds_t longest = 2 * timeOfChange(file, told);
    std::minstd_rand random;
    const auto end = std::chrono::steady_clock::now() + 30s;
    for (int times = atoi(arguments[2]); times > 0 && std::chrono::steady_clock::now() < end; --times) {
        const pid_t writer = fork();
        while (writer == 0) addEntry(file, told);
        const qint64 before = told;
        const auto begun = std::chrono::steady_clock::now();  // most get one done before
        while (times % 4 > 0 && told == before && std::chrono::steady_clock::now() - begun < 2s) usleep(20);
        usleep(random() % longest);
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        const PendingStockEntries entries = file.read();
        if (!isWhole(entries, told)) {
            std::cout << "damaged after entry " << told << ", " << times << " times before the end\n";
            return 1;
        }
        told = entries.back().stockId;
    }
    const auto left = QFileInfo{file.path()}.dir().entryList(QDir::Files | QDir::Hidden).size();
    std::cout << told << " entries, " << left << " files\n";
    return left < 5 ? 0 : 1;
}
