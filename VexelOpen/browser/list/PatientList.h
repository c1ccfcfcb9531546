#pragma once

#include <QQuickWidget>
#include <memory>

class FileSignalHandler;
class PLManager;
class ProjectController;
class ProjectSignalHandler;
class QVPatientsProjectDatabase;
class SeriesSignalHandler;
class StudySignalHandler;
class TDatabase;

/// The patient list: studies at the left, what the chosen one holds at the right. QML draws it; this
/// widget owns what QML shows and knows it as `handler`.
class PatientList : public QQuickWidget {
    Q_OBJECT
    /// Off: the patients are grouped by their doctors, of whom the user opens one.
    Q_PROPERTY(bool oneDocOnly READ showOneDoctorOnly NOTIFY singleMultipleDocChanged)
    /// Neither patients nor doctors to show.
    Q_PROPERTY(bool isEmpty READ isEmpty NOTIFY countsChanged)
    /// The user is signed in to the cloud.
    Q_PROPERTY(bool isOnline READ isOnline NOTIFY onlineChanged)
    Q_PROPERTY(int projectCount READ projectCount NOTIFY countsChanged)
    Q_PROPERTY(int seriesCount READ seriesCount NOTIFY countsChanged)
    Q_PROPERTY(int imageCount READ imageCount NOTIFY countsChanged)
    Q_PROPERTY(int documentCount READ documentCount NOTIFY countsChanged)
    Q_PROPERTY(int stlCount READ stlCount NOTIFY countsChanged)

public:
    /// Shows the studies of `lists`, which must outlive it.
    explicit PatientList(const TDatabase& lists, QWidget* parent = nullptr);
    ~PatientList() override;

    const StudySignalHandler& studies() const;
    const ProjectSignalHandler& projects() const;
    const SeriesSignalHandler& series() const;
    const FileSignalHandler& files() const;
    PLManager& manager() const;
    QVPatientsProjectDatabase& database() const;
    /// To and from the cloud; the rows show how far they are.
    ProjectController& transfers() const;

    /// Reads the lists again and keeps the chosen study while it is shown.
    void reloadStudies();
    /// The same, with this study chosen.
    void reloadAndSelectStudy(const QString& studyId);
    /// Reads the folder of one study again.
    void updateStudy(const QString& studyId);
    /// Chooses the study that was looked at last with the open doctor, else the first one.
    void selectFirst();
    /// Follows the settings when they have changed.
    void updateStudiesGui();
    /// Keeps a study in sight, and first, whatever the filters say, until the user searches or sorts anew.
    void beginTransientStudyPin(const QString& studyId);
    void endTransientStudyPin() { beginTransientStudyPin({}); }
    /// Scrolls to the project when its study is the chosen one.
    void ensureProjectVisibility(const QString& studyId, const QString& projectName);

    Q_INVOKABLE void studyIdChangedByUser(const QString& studyId);
    /// Opens the doctor; with an empty id the user picks one.
    Q_INVOKABLE void selectFirstFromDoctor(const QString& doctorId);

    bool showOneDoctorOnly() const;

    bool isOnline() const;
    void setOnline(bool online);
    bool isEmpty() const;
    int projectCount() const;
    int seriesCount() const;
    int imageCount() const;
    int documentCount() const;
    int stlCount() const;

signals:
    void studySelectionChanged(const QString& studyId);
    void countsChanged();
    void onlineChanged();
    void singleMultipleDocChanged();
    void projectShown(int index);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void initQML();
    void PublishModels();
    void Choose(const QString& studyId);
    void OpenDoctorOf(const QString& studyId);

    struct Data;
    std::unique_ptr<Data> m;
};
