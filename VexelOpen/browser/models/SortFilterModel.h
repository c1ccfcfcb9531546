#pragma once

#include <QDate>
#include <QSet>

#include "VexelOpen/browser/models/PatientListModel.h"
#include "VexelOpen/browser/models/Property.h"

/// What the user has chosen for the patient list: search text, order, dates and marked studies. The
/// order is kept in the settings.
class SortFilterModel : public QObject {
    Q_OBJECT
public:
    enum class SortOrder { NONE, ASCENDING, DESCENDING };
    Q_ENUM(SortOrder)

private:
    QV_PROPERTY(QString, filterString, setFilterString)
    Q_PROPERTY(SortOrder sortOrder READ sortOrder WRITE setSortOrder NOTIFY sortOrderChanged)
    Q_PROPERTY(PatientListModel::Role sortRole READ sortRole WRITE setSortRole NOTIFY sortRoleChanged)
    Q_PROPERTY(bool filtersActive READ filtersActive NOTIFY filterStateChanged)
    Q_PROPERTY(QDate filterStartDate READ filterStartDate NOTIFY filterStateChanged)
    Q_PROPERTY(QDate filterEndDate READ filterEndDate NOTIFY filterStateChanged)
    Q_PROPERTY(bool multiSelectActive READ multiSelectActive WRITE setMultiSelectActive NOTIFY multiSelectActiveChanged)
    Q_PROPERTY(int multiSelectCount READ multiSelectCount NOTIFY selectionChanged)
    Q_PROPERTY(QStringList selectedStudies READ selectedStudyIds NOTIFY selectionChanged)

public:
    static constexpr int mostSelected = 10;

    explicit SortFilterModel(QObject* parent = nullptr);

    SortOrder sortOrder() const { return m_sortOrder; }
    void setSortOrder(SortOrder order);
    PatientListModel::Role sortRole() const { return m_sortRole; }
    void setSortRole(PatientListModel::Role role);

    QDate filterStartDate() const { return m_start; }
    QDate filterEndDate() const { return m_end; }
    /// Only with both dates.
    bool filtersActive() const { return m_start.isValid() && m_end.isValid(); }
    /// By the day of the last change, both ends included.
    Q_INVOKABLE void setFilterDateRange(const QDate& start, const QDate& end);
    Q_INVOKABLE void clearFilterDateRange() { setFilterDateRange({}, {}); }
    Q_INVOKABLE void clearFilters() { clearFilterDateRange(); }

    bool multiSelectActive() const { return m_multiSelect; }
    /// Ending it forgets the marks.
    Q_INVOKABLE void setMultiSelectActive(bool active);
    Q_INVOKABLE void toggleMultiSelect() { setMultiSelectActive(!m_multiSelect); }
    int multiSelectCount() const { return m_selected.size(); }
    QStringList selectedStudyIds() const { return m_selected.values(); }
    Q_INVOKABLE bool isStudySelected(const QString& studyId) const { return m_selected.contains(studyId); }
    /// Marks the study or takes the mark away. Past the most that can be marked, only a warning is asked for.
    Q_INVOKABLE void toggleStudySelection(const QString& studyId);

signals:
    void sortOrderChanged();
    void sortRoleChanged();
    void filterStateChanged();
    void multiSelectActiveChanged();
    void selectionChanged();
    void selectionWarningRequested(int selectedCount, int threshold);

private:
    void saveToSettings() const;

    SortOrder m_sortOrder;
    PatientListModel::Role m_sortRole;
    QDate m_start, m_end;
    bool m_multiSelect = false;
    QSet<QString> m_selected;
};
