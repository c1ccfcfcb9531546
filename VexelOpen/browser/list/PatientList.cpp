/*
 * Holds the models behind the patient list and keeps the open doctor, the chosen study and its
 * series in step. Selections pass through Choose, which opens the doctor, loads the series, sets
 * the study and then tells listeners. The flag autoSelect remembers whether the program or the
 * user made the choice, and reloadStudies keeps the study only in the second case. A reload has a
 * fixed order: drop the cache, read the database, rebuild the doctor groups, and only then choose.
 */
#include "VexelOpen/browser/list/PatientList.h"

#include <QKeyEvent>
#include <QQuickWindow>

#include "VexelOpen/browser/list/PatientListData.h"
#include "VexelOpen/browser/models/SortFilterModel.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "foundation/settings/xIni.h"

namespace {

/// Flat rectangles and texts need no OpenGL: without it the window stands sooner and on every computer. Has to be
/// said before the first scene.
QWidget* WithPlainDrawing(QWidget* parent) {
    QQuickWindow::setSceneGraphBackend(QSGRendererInterface::Software);
    return parent;
}

// A missing setting reads as 0, which means one doctor only.
bool WantsOneDoctorOnly() {
    return ReadIntegerSetting("MainSettings", "MultipleDoctors", 0) == 0;
}

}  // namespace

// The backend is set within the argument for the base class, since that is evaluated before
// QQuickWidget's constructor runs.
PatientList::PatientList(const TDatabase& lists, QWidget* parent)
    : QQuickWidget(WithPlainDrawing(parent)), m(std::make_unique<Data>(lists)) {
    setObjectName("PatientList");
    setResizeMode(SizeRootObjectToView);
    setFocusPolicy(Qt::StrongFocus);
    m->database.reloadLocalStudies();
    m->shown.setSourceModel(&m->patients);  // thousands of rows are sorted at once
    m->doctors.rebuildGroups();
    m->oneDocOnly = WantsOneDoctorOnly();
    // Code outside can't have connected to the signals yet, so it has to ask for this first
    // selection itself.
    Choose(m->shown.getStudyIdAtIndex(0));
    initQML();

    const SortFilterModel* const sorting = m->manager.sortFilterModel();
    // The pin goes first, so that a study held on top by it isn't taken for the first result.
    const auto searchAnew = [this] {
        endTransientStudyPin();
        selectFirst();
    };
    connect(sorting, &SortFilterModel::filterStringChanged, this, searchAnew);
    // Unlike a new search, a changed filter leaves the selection alone while the chosen study is
    // still in the list.
    connect(sorting, &SortFilterModel::filterStateChanged, this, [this] {
        endTransientStudyPin();
        if (m->shown.getItemIndex(m->manager.selectedStudyId()) < 0) selectFirst();
    });
    connect(sorting, &SortFilterModel::sortOrderChanged, this, searchAnew);
    connect(sorting, &SortFilterModel::sortRoleChanged, this, searchAnew);
    // Selecting several studies clears the single choice; ending it picks a study again.
    connect(sorting, &SortFilterModel::multiSelectActiveChanged, this,
            [this, sorting] { sorting->multiSelectActive() ? studyIdChangedByUser({}) : selectFirst(); });
    // The series model isn't among these, because Choose emits countsChanged itself after setting
    // the series. The casts give the list one common type.
    for (const QAbstractItemModel* model :
         {static_cast<QAbstractItemModel*>(&m->patients), static_cast<QAbstractItemModel*>(&m->projects),
          static_cast<QAbstractItemModel*>(&m->files), static_cast<QAbstractItemModel*>(&m->doctors)}) {
        connect(model, &QAbstractItemModel::rowsInserted, this, &PatientList::countsChanged);
        connect(model, &QAbstractItemModel::rowsRemoved, this, &PatientList::countsChanged);
        connect(model, &QAbstractItemModel::modelReset, this, &PatientList::countsChanged);
    }
}

PatientList::~PatientList() {
    // The scene looks at the models to its end.
    setSource({});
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

ProjectController& PatientList::transfers() const {
    return m->transfers;
}

bool PatientList::isEmpty() const {
    // Doctors count only while patients are grouped: a doctor without patients still gives the
    // user something to open.
    return m->patients.rowCount() == 0 && (m->oneDocOnly || m->database.doctors().isEmpty());
}
bool PatientList::isOnline() const {
    return m->isOnline;
}
void PatientList::setOnline(bool online) {
    if (m->isOnline == online) return;
    m->isOnline = online;
    emit onlineChanged();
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

void PatientList::ensureProjectVisibility(const QString& studyId, const QString& projectName) {
    if (m->database.shownStudy(studyId) != m->manager.selectedStudyId()) return;
    const ProjectDataModel* const project = m->database.getProjectByName(studyId, projectName);
    // Walks the sorted model, since the signal needs the row as displayed and not the one in the
    // source model.
    for (int row = 0; row < m->sortedProjects.rowCount(); ++row)
        if (m->sortedProjects.index(row, 0).data(ObjectListModel::ObjectRole).value<QObject*>() == project)
            emit projectShown(row);
}

void PatientList::studyIdChangedByUser(const QString& studyId) {
    // From now on reloadStudies tries to keep this study instead of going to the first.
    m->autoSelect = false;
    Choose(studyId);
}

void PatientList::selectFirstFromDoctor(const QString& doctorId) {
    endTransientStudyPin();
    m->manager.setSelectedDoctorId(doctorId);
    selectFirst();
}

bool PatientList::showOneDoctorOnly() const {
    return m->oneDocOnly;
}

void PatientList::updateStudiesGui() {
    // Nothing to do while the setting matches the view; past this line the mode is known to have
    // changed, so it can simply be flipped.
    if (m->oneDocOnly == WantsOneDoctorOnly()) return;
    // This may run selectFirst through the connection made in the constructor. The Choose at the
    // end replaces whatever that picked.
    m->manager.sortFilterModel()->setMultiSelectActive(false);
    m->oneDocOnly = !m->oneDocOnly;
    m->manager.setSelectedDoctorId({});
    emit singleMultipleDocChanged();
    emit countsChanged();
    m->autoSelect = true;
    Choose(m->shown.getStudyIdAtIndex(0));
}

void PatientList::OpenDoctorOf(const QString& studyId) {
    // With one doctor only, or for an unknown or empty id, the open doctor stays as it is.
    const StudyModel* const study = m->oneDocOnly ? nullptr : m->database.getStudyById(studyId);
    if (!study) return;
    const QString doctor = study->doctorUuid().toString();
    m->manager.setSelectedDoctorId(doctor);
    // Lets selectFirst return to this study when the doctor is opened again.
    m->lastStudies.rememberStudyForDoctor(doctor, studyId);
}

void PatientList::Choose(const QString& studyId) {
    OpenDoctorOf(studyId);
    // An empty id clears the series without asking the loader.
    m->series.setSeries(studyId.isEmpty() ? std::vector<SeriesInfo>() : m->loader->getSeriesList(studyId));
    m->manager.setSelectedStudyId(studyId);
    // The signals come last, so that listeners find the doctor, the series and the study already
    // changed.
    emit countsChanged();
    emit studySelectionChanged(studyId);
}

void PatientList::selectFirst() {
    // While several studies are being selected, no single one may be chosen.
    if (m->manager.sortFilterModel()->multiSelectActive()) return;
    m->autoSelect = true;
    const QString doctor = m->manager.selectedDoctorId(), last = m->lastStudies.studyForDoctor(doctor);
    // Grouped by doctors and with none open, no study is chosen until the user opens one.
    if (!m->oneDocOnly && doctor.isEmpty())
        Choose({});
    else
        Choose(!last.isEmpty() && m->shown.getItemIndex(last) >= 0 ? last : m->shown.getStudyIdAtIndex(0));
}

void PatientList::reloadStudies() {
    // A study that the program chose isn't worth keeping, so no id is passed and the first one can
    // be chosen anew.
    reloadAndSelectStudy(m->autoSelect ? QString() : m->manager.selectedStudyId());
}

void PatientList::reloadAndSelectStudy(const QString& wanted) {
    // Has to precede the reading of series in Choose, which could otherwise get the old lists from
    // the cache.
    m->loader->invalidateStudyCache();
    m->database.reloadLocalStudies();
    const QString studyId = m->database.shownStudy(wanted);
    m->doctors.rebuildGroups();
    OpenDoctorOf(studyId);
    // Needs the rebuilt groups: a doctor who is no longer among them is closed.
    if (!m->doctors.hasDoctor(m->manager.selectedDoctorId())) m->manager.setSelectedDoctorId({});
    // The study may be gone or hidden by a filter.
    if (studyId.isEmpty() || m->shown.getItemIndex(studyId) < 0) return selectFirst();
    m->manager.fullUpdateForStudy(studyId);
    // Ending the multiple selection can choose another study by itself, so the wanted one is
    // chosen after it.
    m->manager.sortFilterModel()->setMultiSelectActive(false);
    studyIdChangedByUser(studyId);
}

void PatientList::updateStudy(const QString& studyId) {
    m->manager.fullUpdateForStudy(studyId);
}

void PatientList::keyPressEvent(QKeyEvent* event) {
    // F2 keeps the current study even if the program chose it, unlike reloadStudies. The key is
    // still passed on to the scene afterwards.
    if (event->key() == Qt::Key_F2) reloadAndSelectStudy(m->manager.selectedStudyId());
    QQuickWidget::keyPressEvent(event);
}
