/*
 * Takes a request from the browser to a running planner. `LoadFiles` reads the volume in the
 * background, by way of `ReadVolume` and, without a saved project, `ChooseSeries`; then it
 * collects texts, flags and services and hands them to `TDllLoader`, which returns when the
 * planner is closed. Questions to the user go through the optional handlers in `questions`.
 * `isBusy` admits one request at a time, and `job` is set only while a study is being read, so
 * that `abortLoading` has something to cancel.
 */
#include "VexelOpen/study/TLoader.h"

#include <QDir>
#include <QFileInfo>

#include "VexelOpen/study/Background.h"
#include "VexelOpen/study/SavedProject.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TDllLoader.h"
#include "VexelOpen/study/TSeries.h"
#include "foundation/log/tLog.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/TStudy.h"

namespace {

using Kind = LoadRequest::Kind;

// Single bits that are added to `modeWord`, which uses bit 0: a locked database and a read-only
// request together give 1 + 128 = 129.
constexpr int doubleScanFlag = 16, readOnlyFlag = 128;

PlannerTask TaskOf(Kind kind) {
    switch (kind) {
        case Kind::CadProject:
            return PlannerTask::CadProject;
        case Kind::CadFile:
            return PlannerTask::CadFile;
        case Kind::DecodingProject:
            return PlannerTask::Decoding;
        case Kind::TryInGuide:
            return PlannerTask::TryInGuide;
        default:
            return PlannerTask::Study;
    }
}

/// Tooth numbers of one project, forced while it is open. Other studies keep the user's own.
class ForcedToothNumbers {
public:
    // The old value is read before the body overwrites it. If there was none, -1 is kept and
    // written back at the end.
    explicit ForcedToothNumbers(std::optional<int> numbers) : m_old(ReadIntegerSetting("Custom", key, -1)) {
        if (numbers) WriteIntegerSetting("Custom", key, *numbers);
    }
    ~ForcedToothNumbers() { WriteIntegerSetting("Custom", key, m_old); }

private:
    static constexpr char key[] = "E_FORCE_TOOTH_MAP";
    int m_old;
};

/// A picture saved while the program works for the command line goes to the folder that it named.
void CopyToFolder(const QString& file, const QString& folder) {
    // The number is always put in front: "a.png" becomes "0a.png", and "1a.png" if that exists, so
    // earlier pictures stay.
    int number = 0;
    const auto target = [&] { return folder + "/" + QString::number(number) + QFileInfo(file).fileName(); };
    while (QFileInfo::exists(target())) ++number;
    if (!QFile::copy(file, target())) tLog->writeStringToLog("Can not copy file:" + file);
}

}  // namespace

struct TLoader::Data {
    Data(PlannerSource source, TDatabase& lists, Services shared)
        : planner(std::move(source)), database(lists), services(shared) {}

    Result<StudyVolume> ReadVolume(TLoader& loader, const LoadRequest& request);
    Result<QStringList> ChooseSeries(TLoader& loader, const QStringList& files);

    PlannerSource planner;
    TDatabase& database;
    Services services;
    Job* job = nullptr;  ///< of the study that is being read
    bool isBusy = false;
    QString converted;
};

TLoader::TLoader(PlannerSource planner, TDatabase& database, Services services)
    : m(std::make_unique<Data>(std::move(planner), database, services)) {}
TLoader::~TLoader() = default;

bool TLoader::isBusy() const {
    return m->isBusy;
}
QString TLoader::convertedProjectFile() const {
    return m->converted;
}
void TLoader::abortLoading() {
    if (m->job) m->job->Cancel();
}

/// Asks when the files hold more than one volume.
Result<QStringList> TLoader::Data::ChooseSeries(TLoader& loader, const QStringList& files) {
    const Result<std::vector<TSliceManager>> groups = InBackground([&] { return FindSeries(files, *job); });
    if (!groups) return tl::unexpected(groups.error());
    if (groups->empty()) return Fail(Failure::Kind::NotFound, "The series holds no images.");
    // Without a handler the first group is taken, which `FindSeries` makes the largest. An answer
    // outside the list, such as -1, counts as cancelling.
    const int chosen = groups->size() > 1 && loader.questions.chooseSeries ? loader.questions.chooseSeries(*groups) : 0;
    if (chosen < 0 || chosen >= static_cast<int>(groups->size())) return Cancelled();
    QStringList kept;
    // The group holds indices into `files`, so the same list has to be used here as in the search.
    for (const int file : groups->at(static_cast<std::size_t>(chosen)).files()) kept << files[file];
    return kept;
}

Result<StudyVolume> TLoader::Data::ReadVolume(TLoader& loader, const LoadRequest& request) {
    SeriesOptions options;
    options.maxSlices = ReadIntegerSetting("Volume", "MaxSlices", 800);
    Result<StudyVolume> volume;
    // A saved project is read with all files of the request; the question about several series is
    // asked only without one.
    if (!request.projectFile.isEmpty()) {
        volume = InBackground([&] { return ReadProject(request.projectFile, request.files, *job); });
    } else {
        const Result<QStringList> files = ChooseSeries(loader, request.files);
        if (!files) return tl::unexpected(files.error());
        volume = InBackground([&] { return ReadSeries(*files, options, *job); });
        const int window = ReadIntegerSetting("", "DefaultWindow", -1);
        // -1 stands for no setting. The user's window replaces the one of the volume only if the
        // third dimension in the header is below 2.
        if (volume && window != -1 && volume->header.dimensions[2] < 2) {
            volume->window = window;
            volume->level = ReadIntegerSetting("", "DefaultLevel", -1);
        }
    }
    // Without a handler the warnings don't stop the loading.
    if (volume && !volume->warnings.isEmpty() && loader.questions.acceptWarnings &&
        !loader.questions.acceptWarnings(volume->warnings))
        return Cancelled();
    return volume;
}

Status TLoader::showLibrary() {
    const Result<const PlannerEntry*> planner = m->planner();
    if (!planner) return tl::unexpected(planner.error());
    if (!(*planner)->xExecSTLLibraryPreview)
        return Fail(Failure::Kind::NotFound, "The planner comes without a library.");
    (*planner)->xExecSTLLibraryPreview(m->services.library);
    return {};
}

Status TLoader::LoadFiles(const LoadRequest& request, QWidget* browser) {
    if (m->isBusy) return Fail(Failure::Kind::BadInput, "Another study is open.");
    // Resets the state on each way out of the function, also after a failure.
    struct Busy {
        explicit Busy(Data& data) : data(data) { data.isBusy = true; }
        ~Busy() {
            data.isBusy = false;
            data.job = nullptr;
        }
        Data& data;
    } busy(*m);
    // Progress is queued to the thread of the loader, because the reading runs in the background.
    // 0.25 is shown as 25.
    Job job([this](double done) {
        QMetaObject::invokeMethod(
            this, [this, done] { emit updateProgress("3D - press ESC to abort", 100 * done); }, Qt::QueuedConnection);
    });
    m->job = &job;
    m->converted.clear();

    PlannerInput input;
    input.request = request;
    input.request.extra.task = TaskOf(request.kind);
    std::optional<int> toothNumbers;
    if (request.kind == Kind::Series || request.kind == Kind::Conversion) {
        if (!request.projectFile.isEmpty()) {
            const int local = ReadIntegerSetting("MainSettings", "UseUSToothMap", 0) != 0;
            const std::optional<bool> saved = UsesUsNumbers(request.projectFile);
            // Asks only if the project and the user's setting differ. With US numbers in the
            // project and 0 in the setting, yes forces 0 and no forces 1; without a handler the
            // project's numbers stay.
            if (saved && *saved != local)
                toothNumbers = questions.convertToothNumbers && questions.convertToothNumbers(*saved) ? local : *saved;
        }
        Result<StudyVolume> volume = m->ReadVolume(*this, request);
        if (!volume) return tl::unexpected(volume.error());
        input.volume = std::move(*volume);
        const bool isEmpty = input.volume.dims == std::array<int, 3>{1, 1, 1};
        if (isEmpty && QFileInfo::exists(request.projectFile + ".iptiqvpr"))
            input.request.extra.task = PlannerTask::TryInGuide;
    }
    // The reading is over, so from here on `abortLoading` does nothing.
    m->job = nullptr;
    emit updateProgress("Generating Volume", 100);

    const QList<TStudy> studies =
        request.studyId.isEmpty() ? QList<TStudy>() : m->database.loadStudyData(request.studyId);
    const QList<TSeries> series = m->database.loadSeriesData(request.studyId, request.seriesId);
    // The description is used only if exactly one row matches; otherwise it stays empty.
    const QString listedSeries = series.size() == 1 ? series[0].description : QString();
    input.texts =
        PlannerTexts::Of(request, studies.isEmpty() ? nullptr : &studies[0], listedSeries, input.volume.header);
    input.flags = m->database.modeWord();
    if (request.readOnly) input.flags |= readOnlyFlag;
    // The listed description counts only without a saved project; the request's own flag counts in
    // both cases.
    if (request.isDoubleScan || (IsDoubleScan(listedSeries) && request.projectFile.isEmpty()))
        input.flags |= doubleScanFlag;
    input.client = m->services.client;
    input.library = m->services.library;
    input.projects = m->services.projects;
    // Captures by reference, which holds because `Init3D` returns only after the planner's window
    // is gone.
    input.imageSaved = [&](const QString& study, const QString& folder, const QString& file) {
        if (request.isCommandLine)
            CopyToFolder(file, folder);
        else
            emit imageSaved(study, file);
    };

    const Result<const PlannerEntry*> planner = m->planner();
    if (!planner) return tl::unexpected(planner.error());
    WriteIntegerSetting("Custom", "USER_INFO", 0);
    // Has to live until `Init3D` has returned; its destructor then puts the user's setting back.
    // `SyncSettings` follows the writes, so that it covers them before the planner starts.
    const ForcedToothNumbers forced(toothNumbers);
    SyncSettings();
    tLog->writeStringToLog("Starting viewer");
    const Status run = TDllLoader(**planner).Init3D(std::move(input), browser, &m->converted);
    tLog->writeStringToLog("After start viewer");
    emit updateProjectsTable();
    return run;
}
