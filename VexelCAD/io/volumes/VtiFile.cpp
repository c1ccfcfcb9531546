#include <vtkCallbackCommand.h>
#include <vtkImageData.h>
#include <vtkInformation.h>
#include <vtkMatrix3x3.h>
#include <vtkStreamingDemandDrivenPipeline.h>
#include <vtkXMLImageDataReader.h>

#include <QFile>
#include <map>

#include "VexelCAD/io/volumes/VolumeHeads.h"

namespace xFileUtils::volumes {
namespace {

/// Nothing can be packed more tightly, so no memory is taken for what can't come.
bool MayHold(qint64 bytes, double voxels) {
    constexpr double kDensest = 1040, kMost = 1u << 31;
    return voxels > 0 && voxels <= std::min(kMost, kDensest * static_cast<double>(bytes));
}

vtkSmartPointer<vtkImageData> ReadXml(const QString& path, qint64 bytes) {
    vtkNew<vtkXMLImageDataReader> reader;
    // Only the failure counts; all three would print it.
    vtkNew<vtkCallbackCommand> quiet;
    reader->AddObserver(vtkCommand::ErrorEvent, quiet);
    reader->GetExecutive()->AddObserver(vtkCommand::ErrorEvent, quiet);
    reader->SetParserErrorObserver(quiet);
    reader->SetFileName(path.toLocal8Bit().constData());
    reader->UpdateInformation();
    const int* const extent = reader->GetOutputInformation(0)->Get(vtkStreamingDemandDrivenPipeline::WHOLE_EXTENT());
    double voxels = extent ? 1 : 0;
    for (int axis = 0; extent && axis < 3; ++axis) voxels *= 1. + extent[2 * axis + 1] - extent[2 * axis];
    if (reader->GetErrorCode() != 0 || !MayHold(bytes, voxels)) return nullptr;
    reader->Update();
    return reader->GetErrorCode() == 0 ? reader->GetOutput() : nullptr;
}

}  // namespace

Result<VolumeHead> ReadVti(const QString& path, std::vector<char>& voxels) {
    using Type = VolumeHead::Type;
    static const std::map<int, Type> types{
        {VTK_CHAR, Type::Int8},           {VTK_SIGNED_CHAR, Type::Int8},      {VTK_UNSIGNED_CHAR, Type::UInt8},
        {VTK_SHORT, Type::Int16},         {VTK_UNSIGNED_SHORT, Type::UInt16}, {VTK_INT, Type::Int32},
        {VTK_UNSIGNED_INT, Type::UInt32}, {VTK_FLOAT, Type::Float},           {VTK_DOUBLE, Type::Double}};
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return Fail(Failure::Kind::Io, file.errorString().toStdString());
    const auto image = ReadXml(path, file.size());
    if (!image || image->GetNumberOfPoints() == 0 || !image->GetScalarPointer())
        return Fail(Failure::Kind::BadFile, "it holds no volume that can be read");
    const auto type = types.find(image->GetScalarType());
    if (type == types.end() || image->GetNumberOfScalarComponents() != 1)
        return Fail(Failure::Kind::BadFile, "it holds something else than one number a voxel");
    VolumeHead head;
    head.type = type->second;
    double first[3];
    image->TransformIndexToPhysicalPoint(image->GetExtent()[0], image->GetExtent()[2], image->GetExtent()[4], first);
    for (int axis = 0; axis < 3; ++axis) {
        head.size[axis] = image->GetDimensions()[axis];
        head.spacing[axis] = image->GetSpacing()[axis];
        head.origin[axis] = first[axis];
        for (int k = 0; k < 3; ++k) head.axes[axis][k] = image->GetDirectionMatrix()->GetElement(k, axis);
    }
    const auto* const bytes = static_cast<const char*>(image->GetScalarPointer());
    voxels.assign(bytes, bytes + head.Bytes());
    return Check(head);
}

}  // namespace xFileUtils::volumes
