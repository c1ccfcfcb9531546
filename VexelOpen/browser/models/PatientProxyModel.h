#pragma once

#include <QDate>
#include <QSortFilterProxyModel>
#include <QUuid>
#include <optional>

class StudyModel;

/// The patient list as the user has sorted and filtered it. A pinned study stays whatever is searched, and comes
/// first.
class PatientProxyModel : public QSortFilterProxyModel {
    Q_OBJECT
public:
    explicit PatientProxyModel(QObject* parent = nullptr);

    /// Found in the patient's name or the study's description.
    void setFilterString(const QString& text);
    /// Leaves the patients of one doctor, the null id being that of those without one.
    void setDoctor(const std::optional<QUuid>& doctor);
    /// By the day of the last change; without both dates nothing is left out.
    void setFilterDateRange(const QDate& start, const QDate& end);
    void setPinnedStudyId(const QString& studyId);

    static bool hasText(const StudyModel& study, const QString& text);
    bool isInDateRange(const StudyModel& study) const;

    /// Row of the study; -1 when it isn't shown.
    Q_INVOKABLE int getItemIndex(const QString& studyId) const;
    /// Empty outside the rows.
    Q_INVOKABLE QString getStudyIdAtIndex(int index) const;

protected:
    bool filterAcceptsRow(int row, const QModelIndex& parent) const override;
    bool lessThan(const QModelIndex& left, const QModelIndex& right) const override;

private:
    QString m_filter;
    QDate m_start, m_end;
    std::optional<QUuid> m_doctor;
    QString m_pinned;
};
