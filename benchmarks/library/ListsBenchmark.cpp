#include "library/lists/ListManager.h"
#include "platform/core/Home.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <random>

namespace {

// 50,000 songs with names of the usual length: 2,500 artists with two albums each, in 500 folders; every
// third name is Chinese.
class Library {
public:
    static Library &shared() {
        static Library library;
        return library;
    }

    ListManager manager;
    QList<MediaItemPtr> songs; // as files give them

private:
    Library() {
        Home::setPath(home_.path());
        manager.ensureDBExecutable();
        for (int artist = 0; artist < 2500; ++artist) {
            const auto artistName = name(2);
            const QString albums[] = {name(3), name(3)};
            for (int number = 0; number < 20; ++number) {
                const auto song = std::make_shared<ConcreteMediaItem>();
                const auto title = name(3);
                song->setItemWithId(0, LocationType::HomeRelative, title, artistName, albums[number / 10]);
                song->setFilePath(
                    QStringLiteral("/Documents/%1/%2 %3.mp3").arg(artist / 5).arg(number).arg(title));
                song->setPersistentID(0);
                song->setDuration(240);
                song->setTrack(number % 10 + 1);
                song->setTimeAdded(QDateTime::currentDateTime());
                song->setTimeModified(QDateTime::currentDateTime());
                songs.append(song);
            }
        }
        manager.addNewMediaItems(songs);
    }

    QString name(int words) {
        static const QStringList latin =
            QStringLiteral("Love Night The of River Blue Dance heart Summer Rain Road Little Golden You Me "
                           "Never Again Fire Light Moon Paris City Train Home")
                .split(u' ');
        static const QStringList chinese =
            QStringLiteral("月 亮 代 表 我 的 心 夜 来 香 甜 蜜 小 城 故 事 多 晴 天 稻").split(u' ');
        const bool isChinese = random_() % 3 == 0;
        const QStringList &parts = isChinese ? chinese : latin;
        QStringList text;
        for (int word = 0; word < words; ++word)
            text.append(parts[static_cast<qsizetype>(random_() % static_cast<size_t>(parts.size()))]);
        return text.join(isChinese ? QString() : QStringLiteral(" ")) + QString::number(random_() % 100);
    }

    QTemporaryDir home_;
    std::mt19937 random_{1};
};

void contents(benchmark::State &state, PermanentList type, const char *search = "") {
    const ListManager &manager = Library::shared().manager;
    const auto list = manager.permanentListByPermanentListType(type);
    list->searchText = QString::fromUtf8(search);
    int count = 0;
    for (auto _ : state)
        count = manager.listDataOfMediaList(*list)->detailItemCount();
    state.SetLabel(std::to_string(count) + " rows");
}

void listScreen(benchmark::State &state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(Library::shared().manager.mediaLists());
}

void oneFixedList(benchmark::State &state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(
            Library::shared().manager.permanentListByPermanentListType(PermanentList::Favorite));
}

// What the first look after a change costs.
void allSongsAnew(benchmark::State &state, GroupBy group) {
    ListManager &manager = Library::shared().manager;
    const auto list = manager.permanentListByPermanentListType(PermanentList::AllSong);
    static bool isChanged = false;
    for (auto _ : state) {
        state.PauseTiming();
        manager.updateSongInfo(1, isChanged = !isChanged);
        state.ResumeTiming();
        benchmark::DoNotOptimize(manager.listDataOfMediaList(*list, group));
    }
}

void songsWithoutChanges(benchmark::State &state) {
    Library &library = Library::shared();
    for (auto _ : state)
        library.manager.addNewMediaItems(library.songs);
}

void songsWithChanges(benchmark::State &state) {
    Library &library = Library::shared();
    for (auto _ : state) {
        for (const auto &song : library.songs)
            static_cast<ConcreteMediaItem &>(*song).setTimeModified(
                static_cast<ConcreteMediaItem &>(*song).timeModified().addSecs(1));
        library.manager.addNewMediaItems(library.songs);
    }
}

BENCHMARK_CAPTURE(contents, all_songs, PermanentList::AllSong)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, all_artists, PermanentList::AllArtist)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, all_albums, PermanentList::AllAlbum)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, search_one_letter, PermanentList::AllSong, "e")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, search_two_letters, PermanentList::AllSong, "lo")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, search_word, PermanentList::AllSong, "love")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, search_chinese, PermanentList::AllSong, "月亮")->Unit(benchmark::kMillisecond);
BENCHMARK(listScreen)->Unit(benchmark::kMillisecond);
BENCHMARK(oneFixedList)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(allSongsAnew, by_title, GroupBy::Title)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(allSongsAnew, by_artist, GroupBy::Artist)->Unit(benchmark::kMillisecond);
BENCHMARK(songsWithoutChanges)->Unit(benchmark::kMillisecond);
BENCHMARK(songsWithChanges)->Unit(benchmark::kMillisecond);

} // namespace
