/*
 * Copies a planning project under a new name and takes the patient's words out of its values.
 * Project reads the plan, which also says whether the voxels are packed, then sends each document
 * that exists through CopyDocument and copies the voxels last. CopyDocument saves a document as
 * plain text in a temporary folder, erases and cleans tags in that tree, and loads the result
 * again to save it in the project's format. What was copied before a failure or a cancel stays in
 * the target.
 */
#include <QDir>
#include <QTemporaryDir>

#include "VexelOpen/study/anonymous/AnonymousCopy.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/archive/ArchiveUtil.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/study/TStudy.h"
#include "foundation/xml/CXml.h"

namespace {

/// Who the patient is, what others wrote about him, and the sums of files that change here.
constexpr const char* dropped[] = {"PATIENT_DATA",  "SERIES_DATA", "DICOM_DATA",      "GENERAL_NOTES",
                                   "CUSTOM_REPORT", "CHECKSUM_PR", "CHECKSUM_STLINFO"};

/// Makers and products by whose names the libraries find them; a patient may share one.
bool IsFromLibrary(const QByteArray& tag) {
    for (const char* part : {"MANUFACTURER", "MODEL_NAME", "ORIGINAL_NAME", "SLEEVE_", "VERSION_"})
        if (tag.contains(part)) return true;
    return false;
}

/// Numbers stay, whatever they are: they place what is planned.
bool IsNumeric(const QByteArray& value) {
    // A zero byte passes too, because strchr also finds the end of its string; a number stored
    // with its closing zero thus counts as one.
    return std::all_of(value.begin(), value.end(), [](char c) { return std::strchr("0123456789.+-eE ", c); });
}

void Clean(CXml& parent, const Identity& whose) {
    for (CXml* node = parent.GetChildObject(); node; node = node->GetNextObject()) {
        if (node->GetChildObject()) {
            Clean(*node, whose);
            continue;
        }
        char* data = nullptr;
        int length = 0;
        const QByteArray tag = node->GetTagName();
        // Library tags must leave before the test below, since MODEL_NAME contains NAME and would
        // count as words.
        if (node->GetData(nullptr, data, length) != 0 || length == 0 || IsFromLibrary(tag)) continue;
        const QByteArray value(data, length), clean = whose.Without(value);
        const bool isWords = tag.contains("NAME") || tag.contains("TEXT") || tag.contains("NOTE");
        // For a patient with the number 4711, the value 4711 becomes X under a tag with NOTE, but
        // stays under one without such a part, where it may be a measure.
        if (clean != value && (isWords || !IsNumeric(value))) node->SetData(nullptr, clean.constData(), clean.size());
    }
}

/// Whom the plan was made for: he may have had another name or number then.
Identity Planned(const xVarororAzerudiDocument& plan) {
    QString text;
    plan.GetData("PATIENT_DATA", text);
    // The lines are name, number and birth date in this order. value() gives an empty string for a
    // missing line, and Identity takes no word from that.
    const QStringList lines = text.split('\n');
    TStudy study;
    study.patient_name = lines.value(0);
    study.patient_id_num = lines.value(1);
    study.patient_dob = lines.value(2);
    return Identity(study);
}

Status CopyDocument(const QString& from, const Identity& whose, const QString& to) {
    const auto document = xVarororAzerudiDocument::LoadAuto(from);
    if (!document) return tl::unexpected(document.error());
    // The text form is the one whose values can be visited.
    const QTemporaryDir folder;
    const QString plain = folder.filePath("plain");
    if (Status saved = document->SaveCXml(plain); !saved) return saved;
    CXml tree;
    // Load reports success with 0, Save below with 1.
    if (tree.Load(plain.toUtf8().constData()) != 0) return Fail(Failure::Kind::BadFile, "The project can't be read.");
    for (const char* tag : dropped) tree.EraseTag(tag);
    // CopyVoxels unpacks the archive, so the copy must not claim to be packed.
    tree.EraseTag("COMPRESSED_PROJECT");
    Clean(tree, whose);
    // Taken from the loaded document, because the tree has lost PATIENT_DATA by now.
    Clean(tree, Planned(*document));
    if (tree.Save(plain.toUtf8().constData()) != 1) return Fail(Failure::Kind::Io, "The project can't be written.");
    auto clean = xVarororAzerudiDocument::LoadCxml(plain);
    if (!clean) return tl::unexpected(clean.error());
    if (to.endsWith(".mobile")) clean->forceDataInliningMode(DataInliningMode::Inline);
    return clean->SaveProject(to);
}

/// Older projects have them in an archive, in which the project's name stands.
Status CopyVoxels(const QString& from, bool isPacked, const QString& to) {
    const auto failed = [&] { return Fail(Failure::Kind::Io, "The project's images can't be copied."); };
    // QFile::copy doesn't overwrite, so a target that exists already is a failure.
    if (!isPacked) return QFile::copy(from, to) ? Status() : failed();
    const QTemporaryDir folder;
    if (!ArchiveUtil::extractArchive(ArchiveUtil::ArchiveType::Zip, from.toStdString(), folder.path().toStdString(),
                                     {}))
        return failed();
    const QFileInfoList files = QDir(folder.path()).entryInfoList(QDir::Files);
    // The name inside is that of the old project, so the file is known only by being the single
    // one; none or several is a failure.
    return files.size() == 1 && QFile::copy(files[0].filePath(), to) ? Status() : failed();
}

}  // namespace

Status AnonymousCopy::Project(const QString& folder, const QString& name, const Identity& whose, const QString& target,
                              const QString& newName, Job& job) {
    const QString from = folder + '/' + name, to = target + '/' + newName;
    const auto plan = xVarororAzerudiDocument::LoadAuto(from + ".pr");
    if (!plan) return tl::unexpected(plan.error());
    int isPacked = 0;
    plan->GetData("COMPRESSED_PROJECT", isPacked);
    // Other files beside the project aren't copied, apart from the voxels below. The plan has to
    // be readable, the other two may be missing.
    for (const char* suffix : {".pr", ".stlinfo", ".mobile"}) {
        if (job.IsCancelled()) return Cancelled();
        if (!xProjectFileUtil::GetRealPathBasedOnSuffix(from + suffix)) continue;
        if (Status copied = CopyDocument(from + suffix, whose, to + suffix); !copied) return copied;
    }
    if (job.IsCancelled()) return Cancelled();
    const auto voxels = xProjectFileUtil::GetRealPathBasedOnSuffix(from + ".prinfo");
    // A project without voxels is complete, too.
    return voxels ? CopyVoxels(*voxels, isPacked != 0, to + ".prinfo") : Status();
}
