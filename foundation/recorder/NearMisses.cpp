/*
 * Turns a failed widget search into one line of text for the log reader. The widgets from
 * WithDescendants are scored by ScoreTargetCandidate, those it rules out are dropped, and up to
 * three of the best are printed with their score and screen rectangle. The edit distance between
 * names only breaks ties, so it never lifts a widget above one that scores higher.
 */
#include <QAbstractButton>
#include <algorithm>
#include <climits>
#include <numeric>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/Matching.h"
#include "foundation/recorder/RecordedEvent.h"
#include "foundation/recorder/ReplayLog.h"

namespace replay {
namespace {

struct ScoredWidget {
    const QWidget* widget;
    int score;
    int unlikeness;  ///< of the names; tells apart what scores the same
};

// The class name is the last resort, so a widget without name or text still gets a readable entry.
QString Name(const QWidget* widget) {
    if (!widget->objectName().isEmpty()) return widget->objectName();
    const auto* const button = qobject_cast<const QAbstractButton*>(widget);
    const QString text = button ? button->text().remove('&').simplified() : QString();
    return text.isEmpty() ? widget->metaObject()->className() : text;
}

/// How many letters have to change to make one name of the other.
int Unlikeness(const QString& a, const QString& b) {
    // After round i, row[j] is the cost of turning the first i letters of a into the first j of b.
    // One row is enough because diagonal keeps the upper-left value that was just overwritten.
    // Case is ignored: "Save" and "safe" differ by 1.
    std::vector<int> row(b.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (int i = 1; i <= a.size(); ++i) {
        int diagonal = std::exchange(row[0], i);
        for (int j = 1; j <= b.size(); ++j) {
            const int change = diagonal + (a[i - 1].toLower() != b[j - 1].toLower());
            diagonal = std::exchange(row[j], std::min({row[j] + 1, row[j - 1] + 1, change}));
        }
    }
    return row.back();
}

}  // namespace

QString BuildTargetNearMissDiagnostics(const recording::GUIEvent& event, QWidget* topLevel) {
    if (!topLevel) return {};
    const auto& target = event.target;
    const QString wanted = !target.objectName.isEmpty()  ? target.objectName
                           : !target.text.isEmpty()      ? target.text
                           : !target.className.isEmpty() ? target.className
                                                         : "unknown";
    std::vector<ScoredWidget> scored;
    for (const QWidget* const widget : WithDescendants(topLevel)) {
        const int score = ScoreTargetCandidate(event, widget, topLevel);
        if (score != INT_MIN) scored.push_back({widget, score, Unlikeness(wanted, Name(widget))});
    }
    if (scored.empty()) return "no visible candidate widgets";
    // With fewer than three candidates this is the end of the list, which partial_sort accepts.
    const auto most = scored.begin() + std::min<std::size_t>(scored.size(), 3);
    std::partial_sort(scored.begin(), most, scored.end(), [](const ScoredWidget& a, const ScoredWidget& b) {
        return a.score != b.score ? a.score > b.score : a.unlikeness < b.unlikeness;
    });
    QStringList entries;
    for (auto entry = scored.begin(); entry != most; ++entry) {
        const QRect place(entry->widget->mapToGlobal(QPoint(0, 0)), entry->widget->size());
        entries << QString("%1 (score=%2 rect=%3)").arg(Name(entry->widget)).arg(entry->score).arg(RectToString(place));
    }
    return QString("wanted=%1 nearMisses=[%2]").arg(wanted, entries.join("; "));
}

}  // namespace replay
