/*
 * Loads a plan stored as JSON by the version before, saves it again and compares the entries, so
 * that plans stay readable in both directions. The stored entries are first put back into a
 * document, binary ones from base64, and a window loads that document. The plan is also asked for
 * its kinds of surfaces and for designs whose source has moved.
 */
#include <gtest/gtest.h>

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <set>

#include "VexelView/items/PlanSources.h"
#include "VexelView/items/tests/PlanWindow.h"
#include "plan/Kinds.h"

namespace {

/// Saved before surfaces had kinds and designs their sources. It holds an item of each kind.
QJsonObject OldEntries() {
    QFile file(SAVED_PLAN);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return QJsonDocument::fromJson(file.readAll()).object();
}

// Texts must be equal, but lists of numbers may differ by 1e-4 in each number, so "1.00001 2" is
// the same as "1 2".
bool IsSame(const QString& before, const QString& now) {
    if (before == now) return true;
    const QStringList numbers = before.split(' '), others = now.split(' ');
    for (int i = 0; i < numbers.size(); ++i) {
        bool isNumber = false;
        const double number = numbers[i].toDouble(&isNumber);
        if (!isNumber || std::abs(number - others.value(i).toDouble()) > 1e-4) return false;
    }
    return true;
}

}  // namespace

TEST(SavedPlans, OfTheVersionBeforeAreReadAndStayReadableForIt) {
    const QJsonObject entries = OldEntries();
    const QString bytes = "base64=";
    xVarororAzerudiDocument old, saved;
    for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
        const QString value = entry->toString();
        const QByteArray file = QByteArray::fromBase64(value.mid(bytes.size()).toLatin1());
        // Binary entries are stored with their size, so that zero bytes within them don't end them
        // early.
        value.startsWith(bytes) ? old.SetData(entry.key(), file.constData(), file.size())
                                : old.SetData(entry.key(), value);
    }
    PlanWindow window({{110, 100, 80}, {1, 1, 1}, {0, 42, 2}}, false);
    ASSERT_TRUE(window.Items.LoadFromXML(old, ""));
    std::set<plan::Kind> kinds;
    for (const TObject3D* const item : window.Items.AllItems())
        if (dynamic_cast<const TSurface*>(item)) kinds.insert(plan::InfoOf(item->GetName()).kind);
    // The set counts each kind once. The sum holds while the kinds are numbered from 0 and CutPart
    // is the last.
    EXPECT_EQ(kinds.size(), std::size_t(plan::Kind::CutPart) + 1);

    const auto& guide = dynamic_cast<TSurface&>(*window.Items.FindItem("Surgical Guide"));
    auto& scan = dynamic_cast<TSurface&>(*window.Items.FindItem("Anatomy"));
    // The old plan names no sources, yet a guide just loaded mustn't be reported as out of date.
    EXPECT_EQ(sources::Changes(guide), QStringList());
    const ItemPose pose = scan.Pose();
    scan.MoveDelta({{1, 0, 0}}, 1);
    EXPECT_EQ(sources::Changes(guide), QStringList("Anatomy"));
    // The scan goes back to its place, because the saved entries are compared with the old ones
    // below.
    scan.SetPose(pose);

    ASSERT_TRUE(window.Items.SaveToXML(saved, ""));
    // Goes through the old entries only, so new ones may be added but none may disappear. Binary
    // ones need only be there, as their bytes may be written differently.
    for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
        QString now;
        saved.GetData(entry.key(), now);
        EXPECT_TRUE(entry->toString().startsWith(bytes) ? saved.TagExists(entry.key()) : IsSame(entry->toString(), now))
            << entry.key().toStdString() << ": " << now.toStdString();
    }
}
