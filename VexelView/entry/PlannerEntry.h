#pragma once

#include <QString>
#include <optional>

class ProjectController;
class QWidget;
class STLLibraryManager;
namespace ssc {
class Client;
}

/// How the planner saves the projects of one session.
enum class EProjectSaveMode : int { Ordinary = 0, CommandLine = 1, DeepLink = 2, ZazadazOrder = 3 };

/// What the planner is opened for. Only a study has a volume.
enum class PlannerTask { Study, CadProject, CadFile, Decoding, TryInGuide };

/// What the browser knows about a project besides its files.
struct ProjectExtraInfo {
    PlannerTask task = PlannerTask::Study;
    std::optional<QString> cloudId;
    std::optional<QString> patientName;
};

/// The only way from the browser into the planner. The planner fills the table, the browser calls it,
/// all on the GUI thread. Numbers returned are 1 for success and 0 for failure.
///
/// Order of the calls: `xCreate` with the volume; when it gave 1, `xSetImageData` and the callbacks;
/// then the planner runs its window until the user closes it or `xDestroy` is called.
struct PlannerEntry {
    using DataCallback = void (*)(int);
    using TextCallback = int (*)(char*);
    using ReconstructCallback = int (*)(short*, int*, double*, double*, double*);

    /// Voxels (x fastest), three counts, three spacings in mm, nine direction cosines, the slices'
    /// positions (all x, all y, all z), window level, window width, a folder (not read), the callback
    /// that tells that the voxels aren't needed any more, start flags, the browser's window, which is
    /// hidden meanwhile, a callback (not called), and the services that both share.
    ///
    /// The browser hands over a regular grid along the patient's axes: cosines are the identity, slices
    /// ascend and lie `spacing[2]` apart. The voxels stay valid until the planner's window is destroyed
    /// or `released` is called.
    int (*xCreate)(short* voxels, int* dims, double* spacing, double* cosines, double* positions, int level, int width,
                   char* folder, DataCallback released, int flags, QWidget* browser, TextCallback stlExport,
                   ssc::Client* client, STLLibraryManager* library, ProjectController* projects, EProjectSaveMode mode,
                   ProjectExtraInfo* extra) = nullptr;
    int (*xDestroy)() = nullptr;
    int (*xSetSize)() = nullptr;
    /// Zero-terminated UTF-16: patient, series, image path, lines of KEY=value, project file, second document.
    int (*xSetImageData)(const unsigned short* patient, const unsigned short* series, const unsigned short* imagePath,
                         const unsigned short* dicom, const unsigned short* project,
                         const unsigned short* second) = nullptr;
    int (*xSetProjectData)() = nullptr;
    int (*xSetCloseCallback)(DataCallback) = nullptr;
    int (*xSetReportCallback)(TextCallback) = nullptr;
    int (*xSetReconstructCallback)(ReconstructCallback) = nullptr;
    int (*xSetAddImageToDBCallback)(TextCallback) = nullptr;
    void* (*xGetWindowHandle)() = nullptr;
    /// The planning window, null when there is none. The browser waits until this object is destroyed,
    /// so closing the window must also delete it.
    QWidget* (*xGetMainWindow)() = nullptr;
    /// Shows the asset library alone and returns 0 when it has been closed. Null stands for the program's own.
    int (*xExecSTLLibraryPreview)(STLLibraryManager*) = nullptr;
};
