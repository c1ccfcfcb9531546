#pragma once

#include <QAbstractListModel>
#include <vector>

#include "VexelOpen/browser/models/Property.h"
#include "VexelOpen/study/TDoctorInfo.h"

class PatientProxyModel;
class QVPatientsProjectDatabase;

/// The doctors among whom the user picks one, each with the number of his patients. Those whose doctor isn't
/// listed come last, under the null id. A search leaves doctors whose name or patients match.
class GroupedStudyModel : public QAbstractListModel {
    Q_OBJECT
    Q_PROPERTY(QString filterString READ filterString WRITE setFilterString NOTIFY filterStringChanged)
    Q_PROPERTY(bool sortDoctors READ getSortDoctors WRITE setSortDoctors NOTIFY sortDoctorsChanged)
public:
    enum Role { DoctorUuid = Qt::UserRole + 2, DoctorName, FilteredPatientCount = Qt::UserRole + 6 };

    /// Both must outlive it. `shown` tells which patients the dates leave.
    GroupedStudyModel(const QVPatientsProjectDatabase& database, const PatientProxyModel& shown,
                      QObject* parent = nullptr);

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : static_cast<int>(m_groups.size());
    }
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    QString filterString() const { return m_filter; }
    void setFilterString(const QString& text);
    /// By name; else in the order in which they were added. Kept in the settings.
    bool getSortDoctors() const { return m_sorted; }
    void setSortDoctors(bool sorted);

    Q_INVOKABLE QString getDoctorName(const QString& doctorId) const;
    /// False for one who was deleted, and for the null id when every patient has a doctor.
    bool hasDoctor(const QString& doctorId) const;

public slots:
    /// Counts anew.
    void rebuildGroups();

signals:
    void filterStringChanged();
    void sortDoctorsChanged();

private:
    struct Group {
        TDoctorInfo doctor;
        int patients = 0;
    };

    const QVPatientsProjectDatabase& m_database;
    const PatientProxyModel& m_shown;
    std::vector<Group> m_groups;
    QString m_filter;
    bool m_sorted;
};
