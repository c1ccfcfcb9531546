/*
 * Serves a study's series to QML views as read-only rows, each role giving one field of a
 * SeriesInfo. Rows come in through setSeries as a whole, and data answers from that copy.
 */
#include "VexelOpen/browser/models/SeriesListModel.h"

#include <QDate>

QVariant SeriesListModel::data(const QModelIndex& index, int role) const {
    if (index.row() < 0 || index.row() >= rowCount()) return {};
    const SeriesInfo& series = m_series[static_cast<std::size_t>(index.row())];
    switch (role) {
        case Name:
            return series.name;
        case ImageCount:
            return series.imageCount;
        case PreviewUrl:
            return series.previewUrl;
        case StudyId:
            return series.studyId;
        case Modality:
            return series.modality;
        case Description:
            return series.description;
        case SeriesId:
            return series.seriesId;
        case Date:
            // Only the first eight characters count, so text with a time after the day still
            // works; unreadable text gives an invalid date.
            return QDate::fromString(series.date.left(8), "yyyyMMdd");
        default:
            return {};
    }
}

QHash<int, QByteArray> SeriesListModel::roleNames() const {
    return {{Name, "name"},         {ImageCount, "imageCount"},   {PreviewUrl, "previewUrl"}, {StudyId, "studyId"},
            {Modality, "modality"}, {Description, "description"}, {SeriesId, "seriesId"},     {Date, "date"}};
}

void SeriesListModel::setSeries(std::vector<SeriesInfo> series) {
    // Views drop their old indexes here, so the rows may change in number and order until
    // endResetModel.
    beginResetModel();
    m_series = std::move(series);
    endResetModel();
}
