/*
 * Decides which files of a saved project go to the cloud and boils them down to one hash.
 * ContentOfProject hashes just the files that ProjectFilesToSend lists, so a file that is kept
 * back can't make a project look changed. The order of the suffixes, the labels and the sizes all
 * enter the hash; changing any of them makes equal projects look different from those sent before.
 */
#include "cloud/transfers/ProjectContent.h"

#include <QCryptographicHash>
#include <QDirIterator>
#include <QFileInfo>

#include "foundation/projects/ProjectFileSuffixes.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/settings/xIni.h"

namespace {

/// CAD modules by the setting that sends their projects; each project has the suffixes "...pr" and "...bd".
constexpr std::pair<const char*, const char*> modules[] = {
    {"BoneSegmentation", "bs"},
    {"ToothSegmentation", "ts"},
    {"BoneGraft", "bga"},
    {"BoneGrid", "bgi"},
    {"CrownSegmentation", "cs"},
    {"Sandbox", "ipsc"},
    {"Sandbox", "sc"},
    {"Sandbox", "ipss"},
    {"Sandbox", "ss"},
    {"Sandbox", "s"},
    {"GuideDesign", "sg"},
    {"ModelDesign", "m"},
    {"Plugins", "p"},
    {"CAD", "qv"},
    {"TryInRxGuide", "iptiqv"},
};

bool IsKeptBack(const QString& suffix) {
    // The whole suffix must match: "spr" belongs to "s", "sspr" to "ss". Without a setting the
    // default 1 applies, so only an explicit 0 keeps a module back.
    for (const auto& [setting, module] : modules)
        if (suffix == QString(module) + "pr" || suffix == QString(module) + "bd")
            return ReadIntegerSetting("SharingSettings", setting, 1) == 0;
    return false;
}

bool Add(const QString& path, QCryptographicHash& hash, const Job& job) {
    QFile file(path);
    // Reads 1 MiB at a time, which keeps memory small for large files and lets a cancelled job
    // stop between two pieces.
    if (!file.open(QIODevice::ReadOnly)) return false;
    while (!file.atEnd() && !job.IsCancelled()) hash.addData(file.read(1 << 20));
    return file.error() == QFile::NoError && !job.IsCancelled();
}

}  // namespace

QStringList ProjectFilesToSend(const QString& folder, const QString& name) {
    const bool isJson = xProjectFileUtil::isJsonFromDirProject(folder, name);
    QStringList files;
    for (const QString& suffix : ProjectFileSuffixes::GetAllProjectSaveFileSuffixes()) {
        const QString path = folder + '/' + name + '.' + suffix;
        // A document may lie there in an older form, too.
        const auto& documents = ProjectFileSuffixes::GetDocumentProjectFileSuffixes();
        // Only the part before the first dot is looked up. If "mobile" is among the documents and
        // the project is in JSON form, "mobile.json" is taken and "mobile" left out; for the older
        // form it is the other way round.
        const bool isOtherForm = std::count(documents.begin(), documents.end(), suffix.section('.', 0, 0)) &&
                                 suffix.contains(".json") != isJson;
        if (!isOtherForm && !IsKeptBack(suffix) && QFileInfo::exists(path)) files << path;
    }
    return files;
}

QString ContentOfProject(const QString& folder, const QString& name, Job& job) {
    QCryptographicHash hash(QCryptographicHash::Sha256);
    const QStringList files = ProjectFilesToSend(folder, name);
    for (const QString& path : files) {
        QStringList parts(path);
        if (QFileInfo(path).isDir()) {
            parts.clear();
            for (QDirIterator inside(path, QDir::Files, QDirIterator::Subdirectories); inside.hasNext();)
                parts << inside.next();
            // QDirIterator promises no order, and the hash depends on it.
            parts.sort();
        }
        for (const QString& part : parts) {
            // The project's name may be another one in the copy.
            const QString label = part.mid(folder.size() + 1 + name.size());
            // With the size ahead of the bytes, it is clear where one file ends and the next
            // begins. A ".pr" of 8 bytes starts with ".pr", a line break, "8" and another line
            // break.
            hash.addData(label.toUtf8() + '\n' + QByteArray::number(QFileInfo(part).size()) + '\n');
            if (!Add(part, hash, job)) return {};
        }
    }
    // Without files the hash would be that of nothing, which is the same for every missing
    // project, so the text is empty instead.
    return files.isEmpty() ? QString() : QString::fromLatin1(hash.result().toHex());
}
