/*
 * Fills the browser's function table with functions that work on a single planning window. xCreate
 * takes the voxels and opens the window, xSetImageData then adds patient and project, and xDestroy
 * asks the window to close. The window and the callbacks are shared by the whole table, and each
 * xCreate starts by discarding both. Refusals and exceptions while opening meet in Refuse, which
 * removes the window, brings the browser back and answers 0.
 */
#include "VexelView/window/PlannerTable.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>

#include "VexelView/core/TRawData.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/log/tLog.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/widgets/xError.h"

namespace {

// The window deletes itself after closing. QPointer then turns null, which the functions below
// test before they use it.
QPointer<TMainForm> window;

struct Callbacks {
    PlannerEntry::DataCallback Close = nullptr;
    PlannerEntry::TextCallback AddImage = nullptr;
} callbacks;

// Text without an entry in the "Planner" context comes back unchanged, for instance a message that
// ends in an exception's own words.
QString Translated(const char* text) {
    return QCoreApplication::translate("Planner", text);
}

/// Takes the browser's voxels as they are. The last who holds them tells the browser.
Result<VolumeSource> Source(short* voxels, const int* dims, const double* spacing, const double* cosines,
                            const double* positions, int level, int width, PlannerEntry::DataCallback released) {
    // Stands before the checks so that a refused volume is handed back too: shared_ptr calls its
    // deleter even for a null pointer. The deleter frees nothing; it only tells the browser that
    // the voxels are no longer in use.
    std::shared_ptr<short[]> shared(voxels, [released](short*) {
        if (released) released(0);
    });
    if (!voxels || !dims || !spacing) return Fail(Failure::Kind::BadInput, "There is no volume.");
    if (!positions) return Fail(Failure::Kind::BadInput, "Position vector missing!");
    // One single voxel stands for a study without images. So 1 x 1 x 1 passes below, while 512 x
    // 512 x 1 is refused as a series of one slice.
    const bool isWithoutImages = dims[0] == 1 && dims[1] == 1 && dims[2] == 1;
    if (dims[0] < 1 || dims[1] < 1 || (dims[2] < 2 && !isWithoutImages))
        return Fail(Failure::Kind::BadInput, "Series must contain more then one image!");
    VolumeSource source;
    source.Voxels = std::move(shared);
    // Widened before multiplying: 2048 x 2048 x 1024 is 4294967296, which no longer fits into 32
    // bits.
    source.Count = std::uint64_t(dims[0]) * std::uint64_t(dims[1]) * std::uint64_t(dims[2]);
    std::copy_n(dims, 3, source.Dims.begin());
    std::copy_n(spacing, 3, source.Spacing.begin());
    // Optional, unlike the positions; without it the source keeps the cosines it was constructed
    // with.
    if (cosines) std::copy_n(cosines, 9, source.Cosines.begin());
    // Three coordinates for each slice, so 400 slices need 1200 doubles from the caller.
    source.Positions.assign(positions, positions + 3 * std::size_t(dims[2]));
    source.WindowLevel = level;
    source.WindowWidth = width;
    return source;
}

/// A failure leaves no half-made window, and the browser visible.
int Refuse(const Failure& reason, QWidget* browser) {
    // Deleting directly bypasses closeEvent: nobody is asked about saving, and the close callback
    // isn't called. Does nothing if no window was made yet.
    delete window;
    // Before the message, because the browser is the parent of its dialog.
    if (browser) browser->show();
    tLog->writeStringToLog("Finish xCreate with Error: " + QString::fromStdString(reason.text));
    xError::ShowError(Translated(reason.text.c_str()), Translated("Warning"), false, browser);
    return 0;
}

int Create(short* voxels, int* dims, double* spacing, double* cosines, double* positions, int level, int width, char*,
           PlannerEntry::DataCallback released, int flags, QWidget* browser, PlannerEntry::TextCallback,
           ssc::Client* client, STLLibraryManager* library, ProjectController* projects, EProjectSaveMode mode,
           ProjectExtraInfo* extra) {
    // Forgets the callbacks of the previous window, so the browser has to set its callbacks after
    // xCreate, not before.
    callbacks = {};
    delete window;
    try {
        auto source = Source(voxels, dims, spacing, cosines, positions, level, width, released);
        if (!source) return Refuse(source.error(), browser);
        window = new TMainForm({client, library, projects, extra ? *extra : ProjectExtraInfo(), mode, flags, browser});
        // The callback is looked up when the window closes, not now, so one that is set after
        // xCreate still counts.
        QObject::connect(window, &TMainForm::closed, [] {
            if (callbacks.Close) callbacks.Close(1);
        });
        if (const Status loaded = window->LoadRawData(std::move(*source)); !loaded)
            return Refuse(loaded.error(), browser);
        window->ShowForTheFirstTime();
        return 1;
    } catch (const std::exception& problem) {
        // Turns an exception into the same answer as a refusal, so that it doesn't travel on into
        // the browser's code.
        return Refuse({Failure::Kind::Internal, std::string("Error opening the dataset! ") + problem.what()}, browser);
    }
}

QString Text(const unsigned short* utf16) {
    return utf16 ? QString::fromUtf16(utf16) : QString();
}

int SetImageData(const unsigned short* patient, const unsigned short* series, const unsigned short* imagePath,
                 const unsigned short* dicom, const unsigned short* project, const unsigned short* second) {
    if (!window) return 0;
    // Set whenever there is a window, since Create removes one whose volume failed to load.
    TRawData& volume = *window->Volume();
    volume.PatientData = Text(patient);
    volume.SeriesData = Text(series);
    volume.DicomData = Text(dicom);
    window->parseAllDicomData(volume.DicomData, false);
    // The slash added here may double one that is already there. cleanPath below drops both and a
    // single one is put back: "D:/scans/a/" becomes "D:/scans/a//" and ends as "D:/scans/a/".
    const QString file = Text(project), folder = QFileInfo(Text(imagePath)).absoluteFilePath() + '/';
    // For a CAD task the file is a scan, not a project, so it goes to OpenScan and the project
    // stays without a name.
    if (window->Services.Extra.task == PlannerTask::CadFile) {
        window->SetProject(QDir::cleanPath(folder) + '/', {});
        if (window->Project) window->Project->StartAutosave();
        if (window->OpenScan) window->OpenScan(file);
        return 1;
    }
    QString name = xProjectFileUtil::GetProjectName(file);
    // Only an existing project keeps the name taken from the file. Otherwise the name is the
    // series text if bit 16 is set in the flags, or empty. Flags of 17, for example, set this bit
    // and the one that IsCDMode reads.
    const bool saved = !file.isEmpty() && xProjectFileUtil::PrExists(QFileInfo(file).absolutePath(), name);
    constexpr int nameAfterSeries = 16;
    if (!saved) name = window->Services.Flags & nameAfterSeries ? volume.SeriesData : QString();
    // Folder and name are set before the project loads or saves anything.
    window->SetProject(QDir::cleanPath(folder) + '/', name);
    if (window->Project) {
        if (saved) window->Project->LoadProjectFile(file, Text(second));
        // A path with this mark and no project behind it gets its file at once, without waiting
        // for the user to save.
        if (!saved && file.contains("[convert")) window->Project->SaveProjectFile(file);
        // Comes last, so that background saves begin only after the saved plan has been read.
        window->Project->StartAutosave();
    }
    for (const QString& notice : volume.TakeNotices()) xError::ShowError(notice, {}, false, window);
    window->Draw();
    return 1;
}

int Destroy() {
    // Goes through closeEvent, so the user may still cancel; the answer is 1 even if the window
    // stays open.
    if (window) window->close();
    return 1;
}

int SetSize() {
    if (!window) return 0;
    window->showMaximized();
    return 1;
}

}  // namespace

const PlannerEntry& GetPlannerEntry() {
    // Built at the first call and then kept, so the reference stays valid and later calls get the
    // same table.
    static const PlannerEntry entry = [] {
        PlannerEntry table;
        table.xCreate = Create;
        table.xDestroy = Destroy;
        table.xSetSize = SetSize;
        table.xSetImageData = SetImageData;
        table.xSetProjectData = [] { return 1; };
        table.xSetCloseCallback = [](PlannerEntry::DataCallback call) {
            callbacks.Close = call;
            return 1;
        };
        table.xSetReportCallback = [](PlannerEntry::TextCallback) { return 1; };
        table.xSetReconstructCallback = [](PlannerEntry::ReconstructCallback) { return 1; };
        table.xSetAddImageToDBCallback = [](PlannerEntry::TextCallback call) {
            callbacks.AddImage = call;
            return 1;
        };
        table.xGetWindowHandle = []() -> void* { return nullptr; };
        // Null before xCreate and again once the window has been deleted.
        table.xGetMainWindow = []() -> QWidget* { return window; };
        return table;
    }();
    return entry;
}
