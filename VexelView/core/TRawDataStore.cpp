/*
 * Writes the volume's description to the project document and its voxels to disk, and keeps voxel
 * copies for undo. Saving a project's voxels and saving an undo state share WriteVoxels, which
 * dumps the shorts as they lie in memory. Undo states hold voxels and dimensions but neither
 * spacing nor origin, so they fit only changes within one grid.
 */
#include <QDir>
#include <QSaveFile>
#include <QTemporaryFile>
#include <algorithm>

#include "VexelView/core/SaveVoxels.h"
#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/settings/xIni.h"

void TRawData::SaveToXML(xVarororAzerudiDocument& document, const QString& versionText,
                         const QString& companyText) const {
    for (int a = 0; a < 3; ++a) {
        document.SetData(QString("DIM_%1").arg(a), m_dims[a]);
        document.SetData(QString("MM_%1").arg(a), m_spacing[a]);
    }
    // These are the initial window values, not the current WindowWidth and WindowLevel.
    document.SetData("WW", InitialWindowWidth());
    document.SetData("WL", InitialWindowLevel());
    document.SetData("PATIENT_DATA", PatientData);
    document.SetData("SERIES_DATA", SeriesData);
    document.SetData("DICOM_DATA", DicomData);
    document.SetData("GENERAL_NOTES", GeneralNotes);
    if (TeethSetupImageOrigin) document.SetVector("TEETH_SETUP_IMAGE_ORIGIN", TeethSetupImageOrigin->data(), 3);
    document.SetVector("TEETH_SETUP_DELTA_TRANSFORM", TeethSetupDeltaTransform.data(), 16);
    StudyPlace::Of(*this).Save(document);
    document.SetData("VERSION_STRING", versionText);
    if (!companyText.isEmpty()) document.SetData("VERSION_COMPANY", companyText);
    for (int a = 0; a < 3; ++a) document.SetData(QString("OFFSET_%1").arg(a), m_origin.v[a]);
}

/// In pieces, so that progress shows and a cancel is heard.
static Status WriteVoxels(QIODevice& file, std::span<const short> voxels, Job& job) {
    const char* bytes = reinterpret_cast<const char*>(voxels.data());
    const qint64 total = qint64(voxels.size_bytes());
    // An empty volume skips the loop, so the progress division never sees a total of 0.
    for (qint64 done = 0; done < total;) {
        if (job.IsCancelled()) return Cancelled();
        // A piece is at most 8 MiB: 400 x 400 x 400 voxels make 128,000,000 bytes, or 16 pieces.
        // The device may accept less than offered, so the loop goes on from what was really
        // written.
        const qint64 written = file.write(bytes + done, std::min<qint64>(total - done, 8 << 20));
        if (written <= 0) return Fail(Failure::Kind::Io, file.errorString().toStdString());
        done += written;
        job.Report(double(done) / double(total));
    }
    return {};
}

Status SaveVoxels(const QString& path, std::span<const short> voxels, Job& job) {
    // QSaveFile writes to a temporary file and replaces the target only on commit. Each early
    // return therefore leaves an existing file as it was.
    QSaveFile file(path);
    const auto failed = [&](const std::string& why) {
        return Fail(Failure::Kind::Io, "Can not save project file " + path.toStdString() + ": " + why);
    };
    if (!file.open(QIODevice::WriteOnly)) return failed(file.errorString().toStdString());
    if (const auto written = WriteVoxels(file, voxels, job); !written) {
        // A cancel is passed on unchanged so that the caller can tell it from a write error.
        return written.error().kind == Failure::Kind::Cancelled ? written : failed(written.error().text);
    }
    if (!file.flush() || !file.commit()) return failed(file.errorString().toStdString());
    return {};
}

Status TRawData::SaveDataFile(const QString& path, Job& job) const {
    return SaveVoxels(path, GetMainImageArray(), job);
}

namespace {

/// Voxels in a file of their own, which goes with the state.
struct VoxelState : UndoState {
    QTemporaryFile File{QDir::temp().filePath("quvero-undo-XXXXXX")};
    std::array<int, 3> Dims{};
    // Makes TUndoList count this state against LargeCapacity.
    bool IsLarge() const override { return true; }
};

}  // namespace

// The kind is ignored, as the voxels are saved whole. Null tells TUndoList that there is no state,
// and StartUndoOperation then begins no operation.
std::unique_ptr<UndoState> TRawData::SaveUndoState(int) {
    auto state = std::make_unique<VoxelState>();
    state->Dims = m_dims;
    // The flush matters because LoadUndoRedoState reads the file through a second handle, which
    // can't see data still buffered in this one.
    if (!state->File.open() || !WriteVoxels(state->File, GetMainImageArray(), Job::Silent()) || !state->File.flush()) {
        return nullptr;
    }
    return state;
}

bool TRawData::LoadUndoRedoState(const UndoState& state) {
    const auto* saved = dynamic_cast<const VoxelState*>(&state);
    // The file size alone can't tell a 10 x 20 slice from a 20 x 10 one, so the dimensions are
    // compared too.
    if (!saved || saved->Dims != m_dims) return false;
    QFile file(saved->File.fileName());
    const qint64 size = qint64(VoxelCount() * sizeof(short));
    if (!file.open(QIODevice::ReadOnly) || file.size() != size) return false;
    const uchar* bytes = file.map(0, size);
    if (!bytes) return false;
    // Nothing can fail from here on; each refusal above leaves the voxels untouched.
    std::copy_n(bytes, size, reinterpret_cast<uchar*>(m_voxels.get()));
    m_modified = true;
    m_image->Modified();
    emit VoxelsChanged();
    return true;
}

bool TRawData::IsPrimeDataset() const {
    // The fifth part between dots decides: "a.b.c.d.12" matches, while a text with fewer parts
    // simply fails the comparison.
    return ReadIntegerSetting("MainSettings", "KelvaroStyle", 0) && DicomExtraItem.split('.').value(4) == "12";
}

QString TRawData::PrimeDatasetWarning() const {
    if (!IsPrimeDataset()) return {};
    return "Represented HU values should only be used for a qualitative assessment of the different\n"
           "densities represented, so they can not be considered to predict implant primary stability\n"
           "and make any bone density related diagnosis.";
}
