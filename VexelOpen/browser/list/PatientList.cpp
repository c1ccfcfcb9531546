#include "VexelOpen/browser/list/PatientList.h"

#include <QKeyEvent>
#include <QQmlContext>
#include <QQmlEngine>
#include <QQmlError>
#include <QQuickWindow>

#include "VexelOpen/browser/list/QMLImageProvider.h"
#include "VexelOpen/browser/list/SignalHandlers.h"
#include "VexelOpen/browser/list/xPatientListThemeModel.h"
#include "VexelOpen/browser/models/ObjectListModel.h"
#include "VexelOpen/browser/models/PLManager.h"
#include "VexelOpen/browser/models/PatientListModel.h"
#include "VexelOpen/browser/models/PatientProxyModel.h"
#include "VexelOpen/browser/models/ProjectLoader.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/SeriesListModel.h"
#include "VexelOpen/browser/models/SortFilterModel.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/study/TDatabase.h"
#include "foundation/log/tLog.h"
#include "foundation/widgets/ScreenScale.h"

struct PatientList::Data {
    explicit Data(const TDatabase& lists)
        : database(lists),
          loader(std::make_shared<SeriesLoader>(lists)),
          manager(database, {&patients, &shown, &projects, &files}, (lists.modeWord() & 1) != 0) {}

    StudySignalHandler studyHandler;
    ProjectSignalHandler projectHandler;
    SeriesSignalHandler seriesHandler;
    FileSignalHandler fileHandler;
    PatientListModel patients;
    PatientProxyModel shown;
    ProjectListModel projects;
    ProjectProxyModel sortedProjects{&projects};
    FileListModel files;
    FileProxyModel meshes{&files, "stl"}, documents{&files, "document"}, images{&files, "image"};
    SeriesListModel series;
    QVPatientsProjectDatabase database;
    std::shared_ptr<SeriesLoader> loader;  ///< QML's threads may still read when the list is gone
    PLManager manager;
    /// The list chose the study by itself and may choose another.
    bool autoSelect = true;
};

namespace {

/// Flat rectangles and texts need no OpenGL: without it the window stands sooner and on every computer. Has to be
/// said before the first scene.
QWidget* WithPlainDrawing(QWidget* parent) {
    QQuickWindow::setSceneGraphBackend(QSGRendererInterface::Software);
    return parent;
}

}  // namespace

PatientList::PatientList(const TDatabase& lists, QWidget* parent)
    : QQuickWidget(WithPlainDrawing(parent)), m(std::make_unique<Data>(lists)) {
    setObjectName("PatientList");
    setResizeMode(SizeRootObjectToView);
    setFocusPolicy(Qt::StrongFocus);
    m->database.reloadLocalStudies();
    m->shown.setSourceModel(&m->patients);  // thousands of rows are sorted at once
    selectFirst();
    initQML();

    const SortFilterModel* const sorting = m->manager.sortFilterModel();
    const auto searchAnew = [this] {
        endTransientStudyPin();
        selectFirst();
    };
    connect(sorting, &SortFilterModel::filterStringChanged, this, searchAnew);
    connect(sorting, &SortFilterModel::filterStateChanged, this, searchAnew);
    connect(sorting, &SortFilterModel::sortOrderChanged, this, searchAnew);
    connect(sorting, &SortFilterModel::sortRoleChanged, this, searchAnew);
    connect(sorting, &SortFilterModel::multiSelectActiveChanged, this,
            [this, sorting] { sorting->multiSelectActive() ? studyIdChangedByUser({}) : selectFirst(); });
    for (const QAbstractItemModel* model :
         {static_cast<QAbstractItemModel*>(&m->patients), static_cast<QAbstractItemModel*>(&m->projects),
          static_cast<QAbstractItemModel*>(&m->files)}) {
        connect(model, &QAbstractItemModel::rowsInserted, this, &PatientList::countsChanged);
        connect(model, &QAbstractItemModel::rowsRemoved, this, &PatientList::countsChanged);
        connect(model, &QAbstractItemModel::modelReset, this, &PatientList::countsChanged);
    }
}

PatientList::~PatientList() {
    // The scene looks at the models to its end.
    setSource({});
}

void PatientList::initQML() {
    const auto log = [](const QList<QQmlError>& errors) {
        for (const QQmlError& error : errors) tLog->writeStringToLog("Patient list: " + error.toString());
    };
    connect(engine(), &QQmlEngine::warnings, this, log);
    engine()->addImageProvider("icon", new IconImageProvider);
    engine()->addImageProvider("series", new QMLImageProvider([loader = m->loader](const QString& id) {
                                   return loader->getSeriesImage(id.section('/', 0, 0), id.section('/', 1, 1),
                                                                 id.section('/', 2).toInt());
                               }));
    engine()->addImageProvider(
        "project", new QMLImageProvider([folder = m->database.studyFolder({})](const QString& id) {
            const QString name = QUrl::fromPercentEncoding(id.section('/', 2, 2).toUtf8());
            return ProjectLoader::getProjectPreviewImage(folder + id.section('/', 1, 1) + "/Projects/", name);
        }));
    const std::pair<const char*, QObject*> names[] = {
        {"handler", this},
        {"ThemeStyle", new xPatientListThemeModel(this)},
        {"plManager", &m->manager},
        {"patientModel", &m->shown},
        {"orderProjectModel", &m->sortedProjects},
        {"seriesModel", &m->series},
        {"stlModel", &m->meshes},
        {"documentModel", &m->documents},
        {"imagesModel", &m->images},
        {"series", m->loader.get()},
        {"studyHandler", &m->studyHandler},
        {"projectHandler", &m->projectHandler},
        {"seriesHandler", &m->seriesHandler},
        {"fileHandler", &m->fileHandler},
    };
    for (const auto& [name, object] : names) rootContext()->setContextProperty(name, object);
    rootContext()->setContextProperty("screenScale", adjustHeight(1080) / 1080.0);
    setSource(QUrl("qrc:///Main.qml"));
    if (status() == Error) log(errors());
}

const StudySignalHandler& PatientList::studies() const {
    return m->studyHandler;
}
const ProjectSignalHandler& PatientList::projects() const {
    return m->projectHandler;
}
const SeriesSignalHandler& PatientList::series() const {
    return m->seriesHandler;
}
const FileSignalHandler& PatientList::files() const {
    return m->fileHandler;
}
PLManager& PatientList::manager() const {
    return m->manager;
}
QVPatientsProjectDatabase& PatientList::database() const {
    return m->database;
}

int PatientList::patientCount() const {
    return m->patients.rowCount();
}
int PatientList::projectCount() const {
    return m->projects.rowCount();
}
int PatientList::seriesCount() const {
    return m->series.rowCount();
}
int PatientList::imageCount() const {
    return m->images.rowCount();
}
int PatientList::documentCount() const {
    return m->documents.rowCount();
}
int PatientList::stlCount() const {
    return m->meshes.rowCount();
}

void PatientList::beginTransientStudyPin(const QString& studyId) {
    m->shown.setPinnedStudyId(studyId);
}

void PatientList::studyIdChangedByUser(const QString& studyId) {
    m->autoSelect = false;
    Choose(studyId);
}

void PatientList::Choose(const QString& studyId) {
    m->series.setSeries(studyId.isEmpty() ? std::vector<SeriesInfo>() : m->loader->getSeriesList(studyId));
    m->manager.setSelectedStudyId(studyId);
    emit countsChanged();
    emit studySelectionChanged(studyId);
}

void PatientList::selectFirst() {
    if (m->manager.sortFilterModel()->multiSelectActive()) return;
    m->autoSelect = true;
    Choose(m->shown.getStudyIdAtIndex(0));
}

void PatientList::reloadStudies() {
    reloadAndSelectStudy(m->autoSelect ? QString() : m->manager.selectedStudyId());
}

void PatientList::reloadAndSelectStudy(const QString& studyId) {
    m->loader->invalidateStudyCache();
    m->database.reloadLocalStudies();
    if (studyId.isEmpty() || m->shown.getItemIndex(studyId) < 0) return selectFirst();
    m->manager.fullUpdateForStudy(studyId);
    m->autoSelect = false;
    Choose(studyId);
}

void PatientList::updateStudy(const QString& studyId) {
    m->manager.fullUpdateForStudy(studyId);
}

void PatientList::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_F2) reloadAndSelectStudy(m->manager.selectedStudyId());
    QQuickWidget::keyPressEvent(event);
}
