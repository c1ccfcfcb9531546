/*
 * Lists a user's 3Shape cases through the cloud client and downloads their files, as a
 * ScannerPortal made by MakeThreeShapePortal. FindCases gathers the pages, keeps the records and
 * turns each into a table row; Fetch later picks a record by its place in that list. Accounts and
 * previews are left to the base class, which reports none. File names from the portal are cleaned
 * and sorted into the folders a study reads before anything is written.
 */
#include <QCoreApplication>
#include <QDir>
#include <QLocale>
#include <QSet>

#include "VexelOpen/browser/portals/ScannerPortal.h"
#include "cloud/Client.h"
#include "cloud/portals.h"

using namespace ssc;

namespace {

QString Text(const char* text) {
    return QCoreApplication::translate("TThreeShapeCasesModel", text);
}

// Gives one text for each title in columns(), in the same order; the two must be changed together.
QStringList TextsOf(const threeShape::Case& record) {
    QStringList actors, teeth, types;
    int units = 0;
    QString delivery = record.deliveryDate;
    for (const threeShape::Actor& actor : record.actors) actors << actor.name;
    for (const threeShape::ModelElement& element : record.modelElements) {
        // The case's own delivery date comes first; without it, the first element that has one
        // supplies it.
        if (delivery.isEmpty()) delivery = element.deliveryDate;
        for (const threeShape::Restoration& one : element.restorations) {
            // Units count each restoration, while teeth and types are listed once: crowns on 11
            // and 12 give 2 units, "11, 12" and a single "Crown".
            ++units;
            teeth << one.tooth;
            types << one.type;
        }
    }
    for (QStringList* const texts : {&actors, &teeth, &types}) {
        texts->removeAll({});
        texts->removeDuplicates();
    }
    // A date that can't be parsed is shown as it came.
    const QDateTime date = QDateTime::fromString(delivery, Qt::ISODate);
    return {(record.state + ' ' + record.stateFlag).trimmed(),
            record.patientName.simplified(),
            record.orderNumber.isEmpty() ? record.id : record.orderNumber,
            actors.join(", "),
            QString::number(units),
            teeth.join(", "),
            types.join(", "),
            date.isValid() ? QLocale::system().toString(date.date(), QLocale::ShortFormat) : delivery};
}

/// Names come from outside: nothing in them may lead elsewhere.
QString SafeName(QString text) {
    text = text.trimmed();
    // Separators, wildcards, brackets and control characters each become an underscore: "a/b:c"
    // turns into "a_b_c".
    for (QChar& letter : text)
        if (letter < ' ' || QString("\\/:*?\"<>|[]").contains(letter)) letter = '_';
    // Fetch also sends suffixes through here, so a file without one ends in ".download".
    return text.isEmpty() ? "download" : text;
}

/// Studies take pictures and documents from folders of these names.
QString FolderOf(const QString& suffix) {
    // Case is ignored, so "JPG" goes with the pictures. Other kinds, such as scans, get an empty
    // text and land in the case folder itself.
    const QString small = suffix.toLower();
    if (small == "pdf") return "Documents/";
    return small == "png" || small == "jpg" || small == "jpeg" || small == "bmp" ? "SavedImages/" : QString();
}

class ThreeShapePortal : public ScannerPortal {
public:
    explicit ThreeShapePortal(Client& client) : m_client(client) {}

    QString name() const override { return "3Shape"; }
    QStringList columns() const override;
    Result<Login> CheckLogin(Job& job) override;
    Status Leave(Job& job) override;
    Result<QList<Case>> FindCases(int account, Job& job) override;
    Status Fetch(int number, const QString& folder, Job& job) override;

private:
    Client& m_client;
    // Set by FindCases; Fetch takes its number as an index here.
    QList<threeShape::Case> m_cases;
};

}  // namespace

std::unique_ptr<ScannerPortal> MakeThreeShapePortal(Client& client) {
    return std::make_unique<ThreeShapePortal>(client);
}

QStringList ThreeShapePortal::columns() const {
    return {Text("State"), Text("Patient"), Text("Case Number"), Text("Collaborator(s)"),
            Text("Units"), Text("Tooth"),   Text("Design Type"), Text("Delivery Date")};
}

Result<ScannerPortal::Login> ThreeShapePortal::CheckLogin(Job& job) {
    auto token = m_client.Run(threeShape::GetToken(), job);
    // A token that isn't signed in is replaced by the answer of GetLogin, so the address handed
    // back is the one from that second call.
    if (token && !token->loggedIn) token = m_client.Run(threeShape::GetLogin(), job);
    if (!token) return tl::unexpected(token.error());
    return Login{token->loggedIn, QUrl(token->loginUrl)};
}

Status ThreeShapePortal::Leave(Job& job) {
    return m_client.Run(threeShape::DeleteToken(), job);
}

// The account is ignored because this portal lists none. Cases keep the order in which the server
// sends them.
Result<QList<ScannerPortal::Case>> ThreeShapePortal::FindCases(int, Job& job) {
    QList<threeShape::Case> found;
    for (int page = 0;; ++page) {
        const auto got = m_client.Run(threeShape::Cases(page), job);
        if (!got) return tl::unexpected(got.error());
        found += got->cases;
        // With a count of 45 and pages of 20, the loop ends after the third page. The test for an
        // empty page stops it when the server counts more cases than it sends.
        if (got->cases.isEmpty() || found.size() >= got->count) break;
    }
    // Replaced only when all pages are in; an error on the way leaves the former records.
    m_cases = found;
    QList<Case> cases;
    for (const threeShape::Case& record : m_cases) cases << Case{TextsOf(record), {}};
    return cases;
}

Status ThreeShapePortal::Fetch(int number, const QString& folder, Job& job) {
    const threeShape::Case& record = m_cases[number];
    QSet<QString> fetched;
    const QList<threeShape::File> files = record.attachments + record.scans;
    for (int i = 0; i < files.size(); ++i) {
        const threeShape::File& file = files[i];
        // The hash is what a file is downloaded by, so one without it can't be fetched, and a hash
        // seen before would bring the same file again.
        if (file.hash.isEmpty() || fetched.contains(file.hash)) continue;
        fetched << file.hash;
        // Only the last suffix is cut off: "jaw.v2.stl" gives "jaw.v2". A file with no name is
        // called by its type and jaw, joined by an underscore if there is a jaw.
        QString name = QFileInfo(file.name).completeBaseName();
        if (name.isEmpty()) name = file.type + (file.jawType.isEmpty() ? "" : "_") + file.jawType;
        QString suffix = SafeName(file.fileType.isEmpty() ? QFileInfo(file.name).suffix() : file.fileType);
        while (suffix.startsWith('.')) suffix.remove(0, 1);
        // FolderOf brings its own closing slash. A file "jaw.stl" whose hash starts with 0a1b2c3d
        // ends up as "jaw_0a1b2c3d.stl" in the case folder.
        const QString target = folder + '/' + FolderOf(suffix);
        QDir().mkpath(target);
        // Two scans of a jaw share their name.
        const QString path = target + SafeName(name) + '_' + SafeName(file.hash.left(8)) + '.' + suffix;
        const Status got = m_client.Run(threeShape::Download(record.id, file.hash, path), job);
        // A BadFile failure costs just that file and the rest are still fetched; any other failure
        // ends the download and is returned.
        if (!got && got.error().kind != Failure::Kind::BadFile) return got;
    }
    return {};
}
