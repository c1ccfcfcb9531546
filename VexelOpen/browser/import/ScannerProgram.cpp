/*
 * Runs a scanner's own program and then gives the meshes it left names that tell kind and jaw.
 * These are two steps on the same folder: RunScannerProgram blocks until the program has ended,
 * and NameHandedScans then moves the STL files whose names fit the protocol into the subfolder
 * "named". With the Named protocol the file name is enough; with Project the *.sop files are read
 * first to learn which jaw is the antagonist.
 */
#include "VexelOpen/browser/import/ScannerProgram.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QXmlStreamReader>

namespace {

std::string Text(const char* text) {
    return QCoreApplication::translate("VexelOpen", text).toStdString();
}

/// The jaw that the project calls the antagonist, by the kind of its first tooth: "upperjaw", "lowerjaw" or none.
/// Nothing when the project can't be read.
std::optional<QString> AntagonistOf(const QString& project) {
    QFile file(project);
    if (!file.open(QIODevice::ReadOnly)) return {};
    QXmlStreamReader xml(&file);
    while (!xml.atEnd()) {
        // Only the first "Tooth" element counts, as both paths after this line return.
        if (xml.readNext() != QXmlStreamReader::StartElement || xml.name() != "Tooth") continue;
        const int number = xml.attributes().value("Number").toInt();
        const int preparation = xml.attributes().value("Preparation").toInt();
        // An empty string means that the project was read but names no antagonist, unlike the
        // empty optional of a project that can't be read.
        if (preparation != 6 && preparation != 7) return QString();
        // Tooth 16 gives "upperjaw" and 36 gives "lowerjaw". A missing or unreadable number
        // becomes 0 and gives an empty string.
        return number >= 11 && number <= 28 ? "upperjaw" : number >= 31 && number <= 48 ? "lowerjaw" : "";
    }
    return xml.hasError() ? std::nullopt : std::optional(QString());
}

QString KindOf(const QString& word, const QList<std::pair<const char*, const char*>>& kinds) {
    for (const auto& [written, kind] : kinds)
        if (word.compare(QLatin1String(written), Qt::CaseInsensitive) == 0) return kind;
    // An unknown word is kept as it was written.
    return word;
}

/// "[Kind]Jaw", or nothing for a name that says less.
QString StoredName(const QStringList& parts, ScannerProtocol protocol, const QStringList& antagonists) {
    QString kind, jaw;
    if (protocol == ScannerProtocol::Named) {
        // "Case-UpperJaw-rxmarker" becomes "[Marker Scan]-UpperJaw".
        if (parts.size() < 3) return {};
        jaw = parts[1];
        kind = KindOf(parts[2], {{"antagonist", "Antagonist"},
                                 {"model", "Model"},
                                 {"rxmarker", "Marker Scan"},
                                 {"marker", "Marker"},
                                 {"waxup", "Waxup"},
                                 {"gingiva", "Gingiva"}});
    } else {
        // "a-b-c-d-LowerJaw" has no sixth part, so its kind is "Antagonist" if a project named
        // "lowerjaw", else "Anatomy". With "-situ" at its end it is "Waxup-Prosthesis".
        if (parts.size() < 5) return {};
        jaw = parts[4];
        kind = parts.size() > 5 ? KindOf(parts[5], {{"situ", "Waxup-Prosthesis"}, {"marker", "Marker Scan"}})
               : antagonists.contains(jaw.toLower()) ? "Antagonist"
                                                     : "Anatomy";
    }
    return '[' + kind + "]-" + jaw;
}

}  // namespace

Status RunScannerProgram(const QString& program, ScannerProtocol protocol, const QString& folder,
                         const QString& studyId, Job& job) {
    // In milliseconds: half a minute to start, then a look at the job ten times a second.
    constexpr int mostToStart = 30000, betweenLooks = 100;
    const QString place = QDir::toNativeSeparators(folder);
    QProcess scanner;
    scanner.setProcessChannelMode(QProcess::ForwardedChannels);
    scanner.start(program, protocol == ScannerProtocol::Named ? QStringList{"-quvero", place, "-uid", studyId}
                                                              : QStringList{"--project-dir", place});
    if (!scanner.waitForStarted(mostToStart)) return Fail(Failure::Kind::Io, Text("Error starting scanner software"));
    // The wait also returns false for a process that has ended already, so the state is checked as
    // well to leave the loop.
    while (!scanner.waitForFinished(betweenLooks) && scanner.state() != QProcess::NotRunning) {
        if (!job.IsCancelled()) continue;
        // The program is asked to close and has three seconds for it before it is killed.
        scanner.terminate();
        if (!scanner.waitForFinished(3000)) scanner.kill();
        return Cancelled();
    }
    // Only a crash is an error here; the exit code isn't looked at.
    if (scanner.exitStatus() != QProcess::NormalExit)
        return Fail(Failure::Kind::Io, Text("Error ending scanner software"));
    return {};
}

Result<HandedScans> NameHandedScans(const QString& folder, ScannerProtocol protocol) {
    const QDir dir(folder);
    HandedScans scans;
    QStringList antagonists;
    if (protocol == ScannerProtocol::Project)
        for (const QFileInfo& project : dir.entryInfoList({"*.sop"}, QDir::Files)) {
            const std::optional<QString> antagonist = AntagonistOf(project.filePath());
            scans.projects << project.filePath();
            // One unreadable project turns this off for good, while the others still contribute
            // their antagonists.
            scans.areProjectsRead &= antagonist.has_value();
            antagonists << antagonist.value_or(QString());
        }
    // Otherwise a scan with an empty jaw part would match as an antagonist.
    antagonists.removeAll({});
    const QDir named(dir.filePath("named"));
    if (!named.mkpath(".")) return Fail(Failure::Kind::Io, "There is no place for the scans.");
    // Subfolders aren't searched, so scans already in "named" aren't taken again. The order by
    // name makes the numbers below repeatable.
    for (const QFileInfo& scan : dir.entryInfoList({"*.stl"}, QDir::Files, QDir::Name)) {
        const QString name = StoredName(scan.completeBaseName().split('-'), protocol, antagonists);
        if (name.isEmpty()) {
            // Refused scans stay where they are.
            scans.refused << scan.fileName();
            continue;
        }
        QString target = named.filePath(name + ".stl");
        // A second "[Anatomy]-UpperJaw" gets " 2" at its end, because a rename doesn't replace an
        // existing file.
        for (int n = 2; QFileInfo::exists(target); ++n) target = named.filePath(QString("%1 %2.stl").arg(name).arg(n));
        if (!QFile::rename(scan.filePath(), target))
            return Fail(Failure::Kind::Io, "The file can't be read: " + scan.filePath().toStdString());
        scans.files << target;
    }
    return scans;
}
