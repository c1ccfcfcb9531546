/*
 * Holds series as a flat list for views, which look up the fields by the names of the roles.
 */
#pragma once

#include <QAbstractListModel>

#include "VexelOpen/browser/models/SeriesLoader.h"

/// The series of the chosen study for QML.
class SeriesListModel : public QAbstractListModel {
    Q_OBJECT
public:
    enum Role { Name = Qt::UserRole, ImageCount, PreviewUrl, StudyId, Modality, Description, SeriesId, Date };

    using QAbstractListModel::QAbstractListModel;
    // A valid parent has no children, as a flat list must say; otherwise a view could see rows
    // nested in rows.
    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : static_cast<int>(m_series.size());
    }
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    void setSeries(std::vector<SeriesInfo> series);

private:
    std::vector<SeriesInfo> m_series;
};
