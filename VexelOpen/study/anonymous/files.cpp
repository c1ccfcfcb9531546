#include <dcmtk/config/osconfig.h>

#include <dcmtk/dcmdata/dctk.h>
#include <vtkImageData.h>

#include <QCryptographicHash>
#include <QDir>
#include <QImageReader>
#include <QPainter>
#include <QtEndian>

#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelOpen/study/anonymous/AnonymousCopy.h"

namespace {

/// Codes, numbers and identifiers of the image itself. Texts, names and dates go, as do the groups of the patient, of
/// orders, of drawings over the image and those that only the scanner's maker understands.
bool MayStay(const DcmElement& element) {
    switch (element.getGTag()) {
        case 0x7FE0:
            return true;
        case 0x0008:
        case 0x0018:
        case 0x0020:
        case 0x0028:
        case 0x5200:
            break;
        default:
            return false;
    }
    switch (element.ident()) {
        case EVR_CS:
        case EVR_DS:
        case EVR_IS:
        case EVR_US:
        case EVR_SS:
        case EVR_UL:
        case EVR_SL:
        case EVR_FL:
        case EVR_FD:
        case EVR_AT:
        case EVR_UI:
        case EVR_SQ:
        case EVR_xs:
            return true;
        case EVR_OW:
        case EVR_lt:
            return element.getGTag() == 0x0028;  // tables of grey values
        default:
            return false;
    }
}

/// The same for the same identifier, and of no use to find that one.
std::string NewUid(const char* uid, const QString& study) {
    const QByteArray hash = QCryptographicHash::hash(study.toUtf8() + uid, QCryptographicHash::Sha256);
    return "2.25." + std::to_string(qFromBigEndian<quint64>(hash.constData()));
}

void Clean(DcmItem& item, const QString& study) {
    for (unsigned long i = item.card(); i-- > 0;) {
        DcmElement* const element = item.getElement(i);
        if (!MayStay(*element)) {
            delete item.remove(i);
            continue;
        }
        if (auto* const inner = dynamic_cast<DcmSequenceOfItems*>(element); inner && element->ident() == EVR_SQ)
            for (unsigned long n = 0; n < inner->card(); ++n) Clean(*inner->getItem(n), study);
        char* uid = nullptr;
        // Those of the standard say what kind of image it is.
        if (element->ident() == EVR_UI && element->getString(uid).good() && uid &&
            !std::string_view(uid).starts_with("1.2.840.10008."))
            element->putString(NewUid(uid, study).c_str());
    }
}

Status Written(bool done, const QString& path) {
    if (done) return {};
    return Fail(Failure::Kind::Io, "The file can't be copied: " + path.toStdString());
}

}  // namespace

Status AnonymousCopy::Series(const QString& folder, const QString& target, const QString& study, Job& job) {
    const QFileInfoList files = QDir(folder).entryInfoList(QDir::Files, QDir::Name);
    int number = 0;
    for (const QFileInfo& path : files) {
        if (job.IsCancelled()) return Cancelled();
        DcmFileFormat file;
        // A volume with a gap is worse than none.
        if (file.loadFile(path.filePath().toLocal8Bit().constData()).bad() || file.loadAllDataIntoMemory().bad())
            return Written(false, path.filePath());
        const E_TransferSyntax syntax = file.getDataset()->getOriginalXfer();
        Clean(*file.getDataset(), study);
        DcmFileFormat clean(file.getDataset());
        const QString copy = target + QString("/IMG%1.dcm").arg(++number, 5, 10, QChar('0'));
        const OFCondition saved = clean.saveFile(copy.toLocal8Bit().constData(), syntax);
        if (saved.bad()) return Written(false, path.filePath());
        job.Report(double(number) / files.size());
    }
    return number ? Status() : Fail(Failure::Kind::BadFile, "The series holds no images.");
}

Status AnonymousCopy::Picture(const QString& path, const QString& target) {
    QImageReader reader(path);
    reader.setAutoTransform(true);
    const QImage image = reader.read();
    // An image carries its file's texts along, its pixels don't.
    QImage clean(image.size(), image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (image.isNull() || clean.isNull()) return Fail(Failure::Kind::BadFile, "The picture can't be read.");
    clean.fill(Qt::transparent);
    QPainter(&clean).drawImage(0, 0, image);
    return Written(clean.save(target, nullptr, 95), path);
}

Status AnonymousCopy::Mesh(const QString& path, const QString& target) {
    const auto read = xFileUtils::ReadMeshFile(path);
    if (!read) return tl::unexpected(read.error());
    return target.endsWith(".stl") ? xFileUtils::STLWrite(target, read->mesh.get())
                                   : xFileUtils::PLYWrite(target, read->mesh.get(), read->texture);
}
