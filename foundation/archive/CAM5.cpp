/*
 * Runs an external packing or unpacking program on files in a private temporary folder. Run first
 * deciphers the tools into that folder, then starts the program with one path as its argument and
 * waits. The exit code isn't looked at; the two constructors judge by the files they find
 * afterwards, and return early on failure with their result fields still empty.
 */
#include "foundation/archive/CAM5.h"

#include <QCoreApplication>
#include <QProcess>
#include <QStandardPaths>

#include "foundation/crypto/CryptoUtil.h"
#include "foundation/files/WriteFile.h"
#include "foundation/paths/folders.h"

namespace {

constexpr char containerName[] = "temp.cam5zip";
constexpr int kLongestRun = 10 * 60 * 1000;

// QTemporaryDir replaces the six X with random characters, but needs the parent folder to exist.
QString MakeWorkFolder(const QString& name) {
    const QString parent = getUserTempDir() + "tmp";
    QDir().mkpath(parent);
    return parent + '/' + name + "-XXXXXX";
}

// Nothing means that the file couldn't be opened; an empty file gives an empty array.
std::optional<QByteArray> ReadWhole(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return std::nullopt;
    return file.readAll();
}

QByteArray Attachment(const QString& file) {
    return "<Attachments>" + file.toUtf8() + "</Attachments>";
}

}  // namespace

QString CAM5Tool::InstalledTools() {
    return QCoreApplication::applicationDirPath() + "/../Resources/cad/ivoclar/";
}

CAM5Tool::CAM5Tool(const QString& name, const QString& toolDir)
    : m_toolName(name + ".exe"), m_toolDir(toolDir), m_workDir(MakeWorkFolder(name)) {}

/// Deciphers the tools. A resource X.yexe becomes X.exe.
bool CAM5Tool::Prepare() const {
    for (const QFileInfo& info : QDir(m_toolDir).entryInfoList(QDir::Files)) {
        // Inner dots are kept: a.b.ydll becomes a.b.dll.
        const QString target = WorkFile(info.completeBaseName() + '.' + info.suffix().mid(1));
        CryptoUtil::decryptFileAes256(info.filePath().toStdString(), target.toStdString(),
                                      CryptoUtil::GetCADEncryptionPassword(), CryptoUtil::GetCADEncryptionAlgorithm());
    }
    // This fails for a file that doesn't exist, which is how a missing program is noticed.
    return QFile::setPermissions(WorkFile(m_toolName), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

bool CAM5Tool::Run(const QString& argument) const {
    if (!m_workDir.isValid() || !Prepare()) return false;
    QString program = WorkFile(m_toolName);
    QStringList arguments(argument);
    QFile file(program);
    // Windows programs begin with MZ and are handed to wine as its first argument; others start
    // directly.
    if (file.open(QIODevice::ReadOnly) && file.read(2) == "MZ") {
        arguments.prepend(program);
        program = QStandardPaths::findExecutable("wine");
    }
    file.close();
    QProcess process;
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    process.start(program, arguments);
    // A program still running after ten minutes counts as failed and is killed when `process` is
    // destroyed.
    return process.waitForStarted(-1) && process.waitForFinished(kLongestRun) &&
           process.exitStatus() == QProcess::NormalExit;
}

TCAM5Decryptor::TCAM5Decryptor(const QString& container, const QString& toolDir)
    : CAM5Tool("WielandCAMDecryptor", toolDir) {
    const QString copy = WorkFile(containerName);
    if (!QFile::copy(container, copy) || !Run(copy)) return;
    for (const QFileInfo& info : QDir(WorkFile("temp")).entryInfoList(QDir::Files)) {
        const QString suffix = info.suffix().toLower();
        if (suffix == "stl") stlFiles << info.filePath();
        // With several such files the last one listed wins.
        if (suffix == "cam5") cam5File = info.filePath();
    }
}

TCAM5Encryptor::TCAM5Encryptor(const QString& mesh, const QString& job, const QString& toolDir)
    : CAM5Tool("WielandCAMEncryptor", toolDir) {
    const QFileInfo meshInfo(mesh);
    const QString surface = "Surface_A." + meshInfo.suffix();
    const QString input = WorkFile("temp");
    std::optional<QByteArray> description = ReadWhole(job);
    if (!description || !QDir().mkpath(input) || !QFile::copy(mesh, input + '/' + surface)) return;
    // The mesh was copied under a fixed name, so the description has to follow: a reference to
    // crown.stl becomes Surface_A.stl.
    description->replace(Attachment(meshInfo.fileName()), Attachment(surface));
    if (!WriteFile(input + '/' + QFileInfo(job).fileName(), *description) || !Run(input)) return;

    // A container of an earlier design must not pass for this one, so it is replaced.
    const std::optional<QByteArray> container = ReadWhole(WorkFile(containerName));
    // The mesh crown.stl gives crown.cam5zip in the same folder.
    const QString target = meshInfo.absolutePath() + '/' + meshInfo.completeBaseName() + ".cam5zip";
    if (container && WriteFile(target, *container)) cam5ZipFile = target;
}
