#pragma once

#include <QAbstractListModel>
#include <vector>

class StudyModel;

/// All studies, one a row, in the order in which they were added. The database owns them.
class PatientListModel : public QAbstractListModel {
    Q_OBJECT
public:
    enum Role {
        PatientObjectRole = Qt::UserRole + 1,
        LastModifiedRole,
        NameRole,
        DateOfBirthRole,
        StatusRole,
        StudyId,
    };
    Q_ENUM(Role)

    using QAbstractListModel::QAbstractListModel;
    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    /// The study of the row, or null.
    Q_INVOKABLE QObject* get(int index) const;

public slots:
    /// Each study is added once.
    void addPatient(StudyModel* patient);
    void removePatient(StudyModel* patient);

private:
    void Refresh(StudyModel* patient, Role role);

    std::vector<StudyModel*> m_patients;
};
