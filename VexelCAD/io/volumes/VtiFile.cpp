/*
 * Reads a VTK XML image into a head and a pointer to its voxels. ReadXml first lets Inspection
 * look through the raw bytes, then has the toolkit read only the description, and loads the voxels
 * once ChooseVoxels has picked the array and the count is plausible for the size of the file. Any
 * failure on that way comes back as a null image. ReadVti then turns type, size and placement into
 * a VolumeHead, which Check has the last word on, and ties the image's life to the voxels it hands
 * out.
 */
#include <vtkCallbackCommand.h>
#include <vtkDataObject.h>
#include <vtkImageData.h>
#include <vtkInformation.h>
#include <vtkMatrix3x3.h>
#include <vtkStreamingDemandDrivenPipeline.h>
#include <vtkXMLImageDataReader.h>

#include <QXmlStreamReader>
#include <QtEndian>
#include <map>

#include "VexelCAD/io/volumes/VolumeHeads.h"

namespace xFileUtils::volumes {
namespace {

/// Looks through the file before the toolkit does, which goes as deep as the elements lie and takes memory for as many
/// blocks as a packed array promises.
class Inspection {
public:
    // Keeps only a view, so the file's bytes have to outlive the inspection.
    explicit Inspection(const FileBytes& file) : m_file(file.View()) {}

    // Walks the XML up to the appended data. Packed arrays within it are checked on the spot; for
    // appended ones only the offsets are collected, as the place they count from is found after
    // the walk. Offsets pile up in the member, so call this once for each object.
    bool IsSound() {
        // What follows needn't be XML.
        const std::size_t appended = m_file.find("<AppendedData");
        // Without appended data the search gives npos, and the whole file is taken as XML.
        const std::size_t end = std::min(appended, m_file.size());
        if (end > std::numeric_limits<int>::max()) return false;
        QXmlStreamReader xml(QByteArray::fromRawData(m_file.data(), static_cast<int>(end)));
        for (int depth = 0; !xml.atEnd();) {
            constexpr int kDeepest = 64;
            const auto token = xml.readNext();
            if (token == QXmlStreamReader::DTD) return false;
            if (token == QXmlStreamReader::EndElement) --depth;
            if (token != QXmlStreamReader::StartElement) continue;
            if (++depth > kDeepest) return false;
            // The outermost element says how all block counts are stored, so it has to be read
            // before the first array.
            if (depth == 1) TakeForm(xml.attributes());
            // Arrays that aren't packed have no block count in front, so only the XML around them
            // is checked.
            if (!m_isPacked || !xml.name().endsWith(QLatin1String("Array"))) continue;
            const QStringRef format = xml.attributes().value("format");
            if (format == "appended") m_offsets.push_back(xml.attributes().value("offset").toULongLong());
            if (format != "binary") continue;
            // The count comes first in the text, so its first letters are enough.
            if (!HasBlocks(xml.readElementText(Skip).trimmed().left(kWord).toLatin1(), true)) return false;
            // readElementText has already consumed the end of this element, so the loop won't see
            // it and the depth is lowered here.
            --depth;
        }
        if (appended == m_file.npos) return !xml.hasError();
        // The XML was cut off in front of the appended data with elements still open, so this is
        // the one error that has to occur.
        if (xml.error() != QXmlStreamReader::PrematureEndOfDocumentError) return false;
        const std::size_t start = m_file.find('_', appended);
        const bool isText = m_file.substr(appended, start - appended).find("base64") != m_file.npos;
        return std::ranges::all_of(m_offsets, [&](std::size_t offset) {
            // Subtracting keeps a huge offset from wrapping around. With 100 bytes and the
            // underscore at 40, offset 59 still passes and gives an empty word, which HasBlocks
            // turns down; 60 fails here.
            if (start == m_file.npos || offset >= m_file.size() - start) return false;
            const std::string_view word = m_file.substr(start + 1 + offset, kWord);
            return HasBlocks({word.data(), static_cast<int>(word.size())}, isText);
        });
    }

private:
    static constexpr auto Skip = QXmlStreamReader::SkipChildElements;
    // As base64, 12 letters are three whole groups of four and give nine bytes.
    static constexpr int kWord = 12;  ///< enough letters for eight bytes

    // Without these attributes, counts are taken as 32 bits wide and little endian.
    void TakeForm(const QXmlStreamAttributes& attributes) {
        m_isPacked = attributes.hasAttribute("compressor");
        m_isWide = attributes.value("header_type") == "UInt64";
        m_isBigEndian = attributes.value("byte_order") == "BigEndian";
    }
    // The bytes have to be at least as many as T has; HasBlocks checks that first.
    template <class T>
    std::uint64_t Number(const QByteArray& bytes) const {
        return m_isBigEndian ? qFromBigEndian<T>(bytes.constData()) : qFromLittleEndian<T>(bytes.constData());
    }
    /// Each has its size in the file.
    bool HasBlocks(const QByteArray& word, bool isText) const {
        const QByteArray bytes = isText ? QByteArray::fromBase64(word) : word;
        const std::size_t width = m_isWide ? 8 : 4;
        if (static_cast<std::size_t>(bytes.size()) < width) return false;
        // As every block needs a number of its own, a file of 4000 bytes with 32-bit numbers can't
        // have more than 1000 blocks.
        return (m_isWide ? Number<quint64>(bytes) : Number<quint32>(bytes)) <= m_file.size() / width;
    }

    std::string_view m_file;
    std::vector<std::size_t> m_offsets;
    bool m_isPacked = false, m_isWide = false, m_isBigEndian = false;
};

/// Of the array that is the volume: the only one that is read.
double ChooseVoxels(vtkXMLImageDataReader* reader) {
    // Needs UpdateInformation before it, and has to run before Update, which loads the arrays that
    // are switched on. Returns the number of voxels, or 0 if there is no active array with one
    // component.
    vtkInformation* const output = reader->GetOutputInformation(0);
    const int* const extent = output->Get(vtkStreamingDemandDrivenPipeline::WHOLE_EXTENT());
    vtkInformation* const scalars = vtkDataObject::GetActiveFieldInformation(
        output, vtkDataObject::FIELD_ASSOCIATION_POINTS, vtkDataSetAttributes::SCALARS);
    if (!extent || !scalars || scalars->Get(vtkDataObject::FIELD_NUMBER_OF_COMPONENTS()) != 1) return 0;
    const std::string_view name = scalars->Get(vtkDataObject::FIELD_NAME());
    for (int i = 0; i < reader->GetNumberOfPointArrays(); ++i)
        reader->SetPointArrayStatus(reader->GetPointArrayName(i), reader->GetPointArrayName(i) == name);
    for (int i = 0; i < reader->GetNumberOfCellArrays(); ++i)
        reader->SetCellArrayStatus(reader->GetCellArrayName(i), 0);
    double voxels = 1;
    // Both ends of an extent belong to it: 0 to 511 are 512 voxels. Counting in doubles keeps
    // absurd extents from overflowing.
    for (int axis = 0; axis < 3; ++axis) voxels *= 1. + extent[2 * axis + 1] - extent[2 * axis];
    return voxels;
}

vtkSmartPointer<vtkImageData> ReadXml(const QString& path) {
    std::size_t bytes = 0;
    // Only the size is kept, so the bytes read here are gone before the toolkit opens the file
    // itself.
    if (const auto file = FileBytes::Read(path); file && Inspection(*file).IsSound()) bytes = file->View().size();
    if (bytes == 0) return nullptr;
    vtkNew<vtkXMLImageDataReader> reader;
    // Only the failure counts; all three would print it.
    vtkNew<vtkCallbackCommand> quiet;
    // A callback command without a function does nothing, but an observer for errors keeps the
    // toolkit from printing them.
    reader->AddObserver(vtkCommand::ErrorEvent, quiet);
    reader->GetExecutive()->AddObserver(vtkCommand::ErrorEvent, quiet);
    reader->SetParserErrorObserver(quiet);
    reader->SetFileName(path.toLocal8Bit().constData());
    reader->UpdateInformation();
    if (reader->GetErrorCode() != 0) return nullptr;
    // 1024 x 1024 x 2048 voxels are exactly this many and still pass.
    constexpr double kMost = 1u << 31;
    const double voxels = ChooseVoxels(reader);
    if (!(voxels > 0 && voxels <= kMost && CanHold(bytes, voxels))) return nullptr;
    reader->Update();
    // The smart pointer takes its own reference, so the image outlives the reader.
    return reader->GetErrorCode() == 0 ? reader->GetOutput() : nullptr;
}

}  // namespace

Result<VolumeHead> ReadVti(const QString& path, std::shared_ptr<const char>& voxels) {
    using Type = VolumeHead::Type;
    static const std::map<int, Type> types{
        {VTK_CHAR, Type::Int8},           {VTK_SIGNED_CHAR, Type::Int8},      {VTK_UNSIGNED_CHAR, Type::UInt8},
        {VTK_SHORT, Type::Int16},         {VTK_UNSIGNED_SHORT, Type::UInt16}, {VTK_INT, Type::Int32},
        {VTK_UNSIGNED_INT, Type::UInt32}, {VTK_FLOAT, Type::Float},           {VTK_DOUBLE, Type::Double}};
    const auto image = ReadXml(path);
    if (!image || image->GetNumberOfPoints() == 0 || !image->GetScalarPointer())
        return Fail(Failure::Kind::BadFile, "it holds no volume that can be read");
    const auto type = types.find(image->GetScalarType());
    if (type == types.end() || image->GetNumberOfScalarComponents() != 1)
        return Fail(Failure::Kind::BadFile, "it holds something else than one number a voxel");
    VolumeHead head;
    head.type = type->second;
    double first[3];
    // An extent needn't start at 0, so the first voxel may lie away from the image's origin. With
    // origin 0, a spacing of 0.5, unturned axes and an extent from 10, it lies at 5.
    image->TransformIndexToPhysicalPoint(image->GetExtent()[0], image->GetExtent()[2], image->GetExtent()[4], first);
    for (int axis = 0; axis < 3; ++axis) {
        head.size[axis] = image->GetDimensions()[axis];
        head.spacing[axis] = image->GetSpacing()[axis];
        head.origin[axis] = first[axis];
        // The columns of the direction matrix are the axes, hence the swapped indices.
        for (int k = 0; k < 3; ++k) head.axes[axis][k] = image->GetDirectionMatrix()->GetElement(k, axis);
    }
    // The deleter frees nothing itself; the image it holds keeps the memory alive until the last
    // copy of the pointer is gone.
    voxels = {static_cast<const char*>(image->GetScalarPointer()), [image](const char*) {}};
    return Check(head);
}

}  // namespace xFileUtils::volumes
