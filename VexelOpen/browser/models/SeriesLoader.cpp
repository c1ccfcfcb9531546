#include "VexelOpen/browser/models/SeriesLoader.h"

#include <QDate>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/dcmOpen.h"

namespace {

template <class Numbers>
QString Join(const Numbers& numbers, std::size_t first, std::size_t count) {
    QStringList texts;
    for (std::size_t i = first; i < first + count; ++i) texts << QString::number(numbers[i]);
    return texts.join(", ");
}

QString SliceText(const ImageDicomData& slice) {
    QStringList lines;
    const auto add = [&](const QString& label, const QString& value) { lines << label + ' ' + value; };
    QStringList position;
    for (const double coordinate : slice.origin) position << QString::number(coordinate, 'f', 1);
    add(QObject::tr("Position:"), position.join(", "));
    add(QObject::tr("Thickness:"), slice.sliceThicknessText);
    add(QObject::tr("Dimensions:"), QString("%1x%2").arg(slice.dimensions[0]).arg(slice.dimensions[1]));
    add(QObject::tr("Pixel Dimension:"),
        QString("%1x%2").arg(slice.spacing[0], 0, 'f', 3).arg(slice.spacing[1], 0, 'f', 3));
    add(QObject::tr("Direction X:"), Join(slice.directionCosines, 0, 3));
    add(QObject::tr("Direction Y:"), Join(slice.directionCosines, 3, 3));
    add(QObject::tr("Instance number:"), slice.instanceNumber);
    // Some devices put a number there that tells nobody anything.
    const auto isName = [](const QString& text) { return !text.isEmpty() && text.toInt() == 0; };
    if (isName(slice.manufacturer)) add(QObject::tr("Manufacturer:"), slice.manufacturer);
    if (isName(slice.manufacturerModelName)) add(QObject::tr("Manufacturer model name:"), slice.manufacturerModelName);
    const QDate date = QDate::fromString(slice.studyDateText.left(8), "yyyyMMdd");
    if (date.isValid()) add(QObject::tr("Study date:"), date.toString("dd/MM/yyyy"));
    return lines.join('\n');
}

}  // namespace

std::vector<SeriesInfo> SeriesLoader::getSeriesList(const QString& studyId) {
    const QMutexLocker lock(&m_mutex);
    if (const auto known = m_series.constFind(studyId); known != m_series.constEnd()) return *known;
    std::vector<SeriesInfo> all;
    for (const TSeries& row : m_lists.loadSeriesData(studyId, "*")) {
        SeriesInfo series;
        series.directory = QString("%1/Storage/%2/%3").arg(m_lists.folder(), studyId, row.seriesId);
        series.files = m_lists.loadImageData(studyId, row.seriesId);
        series.multiFrame = series.files.size() == 1 && row.imagesCount.toInt() > 1;
        series.imageCount = series.multiFrame ? row.imagesCount.toInt() : series.files.size();
        series.name = row.description.isEmpty() ? row.seriesId : row.description;
        series.seriesId = row.seriesId;
        series.previewUrl = QString("image://series/%1/%2").arg(studyId, row.seriesId);
        series.studyId = studyId;
        series.modality = row.modality;
        series.description = row.description;
        series.date = row.date;
        all.push_back(std::move(series));
    }
    m_series.insert(studyId, all);
    return all;
}

void SeriesLoader::invalidateStudyCache() {
    const QMutexLocker lock(&m_mutex);
    m_series.clear();
    m_texts.clear();
}

std::optional<SeriesInfo> SeriesLoader::getSeriesInfo(const QString& studyId, const QString& seriesId) {
    for (const SeriesInfo& series : getSeriesList(studyId))
        if (series.seriesId == seriesId) return series;
    return {};
}

QImage SeriesLoader::getSeriesImage(const QString& studyId, const QString& seriesId, int slice) {
    const std::optional<SeriesInfo> series = getSeriesInfo(studyId, seriesId);
    if (!series || slice < 0 || slice >= series->imageCount) return {};
    ImageDicomData image;
    const QString path = series->directory + '/' + series->files[series->multiFrame ? 0 : slice];
    if (!OpenDicomFile(path, image, series->multiFrame ? slice : 0)) return {};
    return GetImage(image, 0);
}

QString SeriesLoader::getSeriesText(const QString& studyId, const QString& seriesId, int slice) {
    const std::optional<SeriesInfo> series = getSeriesInfo(studyId, seriesId);
    if (!series || slice < 0 || slice >= series->imageCount) return {};
    const QString path = series->directory + '/' + series->files[series->multiFrame ? 0 : slice];
    {
        const QMutexLocker lock(&m_mutex);
        if (const QString known = m_texts.value(path); !known.isEmpty()) return known;
    }
    ImageDicomData header;
    if (!OpenDicomHeader(path, header)) return {};
    const QMutexLocker lock(&m_mutex);
    return m_texts[path] = SliceText(header);
}
