/*
 * Measures how long two lists of 10000 names take to be filtered and painted while a text is
 * typed: STLListWidget, and a QListView behind a QSortFilterProxyModel. Each benchmark makes the
 * application first, fills its list with the same names outside the timed loop, and hands Type its
 * way to filter. One timed pass takes in all five texts, so the time reported is for the whole
 * sequence.
 */
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QListView>
#include <QSortFilterProxyModel>
#include <QStringListModel>

#include "foundation/widgets/assetlist/STLListWidget.h"

namespace {

constexpr int entries = 10000;
constexpr const char* typed[] = {"i", "im", "imp", "imp 4", "imp 41"};

// Name(41) gives "Abutment 9 x 14 no. 41.zip": kind 41 % 5 = 1, then 3 + 6 and 6 + 8.
QString Name(int i) {
    const char* const kinds[] = {"Implant", "Abutment", "Scan body", "Healing cap", "Impression post"};
    return QString("%1 %2 x %3 no. %4.zip").arg(kinds[i % 5]).arg(3 + i % 7).arg(6 + i % 11).arg(i);
}

/// Shows the list and paints it after each letter.
template <class List, class Filter>
void Type(benchmark::State& state, List& list, const Filter& filter) {
    list.resize(300, 600);
    list.show();
    QCoreApplication::processEvents();
    for (auto _ : state)
        for (const char* text : typed) {
            filter(text);
            QCoreApplication::processEvents();
            benchmark::DoNotOptimize(list.grab());
        }
}

QApplication& Application() {
    static int argc = 1;
    static char name[] = "bench";
    static char* argv[] = {name, nullptr};
    // QApplication keeps a reference to argc and uses argv as long as it lives, so both are static
    // like itself.
    static QApplication application(argc, argv);
    return application;
}

void Ours(benchmark::State& state) {
    Application();
    STLListWidget list;
    for (int i = 0; i < entries; ++i) list.addRemoteItem(Name(i));
    Type(state, list, [&](const char* text) { list.ApplyFilter(text); });
}
BENCHMARK(Ours)->Name("filter 10000 assets/ours")->Unit(benchmark::kMillisecond);

void Proxy(benchmark::State& state) {
    Application();
    QStringList names;
    for (int i = 0; i < entries; ++i) names << Name(i);
    QStringListModel model(names);
    QSortFilterProxyModel proxy;
    proxy.setSourceModel(&model);
    proxy.setFilterCaseSensitivity(Qt::CaseInsensitive);
    QListView list;
    list.setModel(&proxy);
    Type(state, list, [&](const char* text) { proxy.setFilterFixedString(text); });
}
BENCHMARK(Proxy)->Name("filter 10000 assets/QListView with a proxy")->Unit(benchmark::kMillisecond);

}  // namespace
