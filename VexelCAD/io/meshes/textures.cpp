/*
 * Finds the picture that a name means in a folder, reads it and turns it into image data for VTK.
 * A picture that can't be read travels on as a null one, which ends as a null pointer.
 */
#include "VexelCAD/io/meshes/textures.h"

#include <QDir>
#include <QImageReader>
#include <numeric>

namespace xFileUtils {
namespace {

/// How many letters have to be put in, taken out or replaced.
int Distance(const QString& a, const QString& b) {
    // row[k] is the distance from the first i letters of a to the first k of b; at i = 0 that is k
    // insertions. From "cat" to "cart" the last entry ends as 1.
    std::vector<int> row(static_cast<std::size_t>(b.size()) + 1);
    std::iota(row.begin(), row.end(), 0);
    for (int i = 1; i <= a.size(); ++i) {
        int diagonal = std::exchange(row[0], i);
        for (int k = 1; k <= b.size(); ++k) {
            const int replaced = diagonal + (a[i - 1] != b[k - 1]);
            // The old row[k] is the diagonal of the next k, so it is saved before it is
            // overwritten.
            diagonal = row[k];
            row[k] = std::min({replaced, row[k] + 1, row[k - 1] + 1});
        }
    }
    return row.back();
}

}  // namespace

QString FindMostSimilarFile(const QString& name, const QString& folder) {
    if (QFileInfo::exists(folder + "/" + name)) return name;
    const QStringList files =
        QDir(folder).entryList({"*." + QFileInfo(name).suffix().toLower()}, QDir::Files, QDir::Name);
    // Among equally near names min_element takes the first, and the list is sorted by name.
    const auto nearest = std::min_element(files.begin(), files.end(), [&](const QString& a, const QString& b) {
        return Distance(name, a) < Distance(name, b);
    });
    return nearest == files.end() ? name : *nearest;
}

QImage ReadPicture(const QString& path) {
    constexpr qint64 kMostPixels = qint64(1) << 28;
    if (!QFileInfo(path).isFile()) return {};
    QImageReader reader(path);
    // Suffixes of textures are often wrong.
    reader.setDecideFormatFromContent(true);
    const QSize size = reader.size();
    // Checked before decoding, which is what takes the memory. 16384 x 16384 pixels are just
    // allowed; a format that can't tell its size is read all the same.
    if (size.isValid() && qint64(size.width()) * size.height() > kMostPixels) return {};
    return reader.read();
}

vtkSmartPointer<vtkImageData> ToImageData(const QImage& picture) {
    if (picture.isNull()) return nullptr;
    // Qt begins with the top row, hence the flip. This format has its bytes in the order red,
    // green, blue, alpha on every machine.
    const QImage plain = picture.convertToFormat(QImage::Format_RGBA8888).mirrored();
    const auto image = vtkSmartPointer<vtkImageData>::New();
    image->SetDimensions(plain.width(), plain.height(), 1);
    image->AllocateScalars(VTK_UNSIGNED_CHAR, 4);
    // Four bytes a pixel leave no gaps between the rows.
    std::copy_n(plain.constBits(), plain.sizeInBytes(), static_cast<unsigned char*>(image->GetScalarPointer()));
    return image;
}

QImage LoadPicture(const QString& name, const QString& folder) {
    if (name.isEmpty()) return {};
    return ReadPicture(folder + "/" + FindMostSimilarFile(name, folder));
}

vtkSmartPointer<vtkImageData> LoadTexture(const QString& name, const QString& folder) {
    return ToImageData(LoadPicture(name, folder));
}

}  // namespace xFileUtils
