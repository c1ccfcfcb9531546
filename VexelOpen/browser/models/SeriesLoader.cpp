/*
 * Answers the browser's questions about series from the database lists and the DICOM files, and
 * remembers lists, file names and header texts until invalidateStudyCache. Pictures are decoded
 * anew for each request. Both the picture and the text of a slice go through Find, which turns a
 * slice number into a path and a frame. One mutex guards the three caches, and the slow reading of
 * files happens outside it.
 */
#include "VexelOpen/browser/models/SeriesLoader.h"

#include <QDate>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/dcmOpen.h"

namespace {

// Takes `count` numbers from `first` on; the caller makes sure that there are so many. With 3 and
// 3 it joins elements 3, 4 and 5.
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
    // "20260501" becomes "01/05/2026"; a date that can't be read leaves its line out.
    const QDate date = QDate::fromString(slice.studyDateText.left(8), "yyyyMMdd");
    if (date.isValid()) add(QObject::tr("Study date:"), date.toString("dd/MM/yyyy"));
    return lines.join('\n');
}

}  // namespace

std::vector<SeriesInfo> SeriesLoader::getSeriesList(const QString& studyId) {
    // Held while the database is read, too, so a second thread that asks for the same study waits
    // and then finds the list.
    const QMutexLocker lock(&m_mutex);
    if (const auto known = m_series.constFind(studyId); known != m_series.constEnd()) return *known;
    std::vector<SeriesInfo> all;
    for (const TSeries& row : m_lists.loadSeriesData(studyId, "*")) {
        if (!row.isScan()) continue;
        SeriesInfo series;
        series.imageCount = row.imagesCount.toInt();
        // A series without a description is still listed under something: its identifier.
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
    m_files.clear();
    m_texts.clear();
}

SeriesLoader::Slice SeriesLoader::Find(const QString& studyId, const QString& seriesId, int slice) {
    const QString folder = QString("%1/Storage/%2/%3/").arg(m_lists.folder(), studyId, seriesId);
    QStringList files;
    {
        const QMutexLocker lock(&m_mutex);
        // A copy is taken under the lock, so the list can be used after the lock is gone. An empty
        // one means unknown, so a folder without files is read again on the next request.
        files = m_files.value(folder);
    }
    if (files.isEmpty()) {
        files = m_lists.loadImageData(studyId, seriesId, folder);
        const QMutexLocker lock(&m_mutex);
        m_files.insert(folder, files);
    }
    // One file may hold all slices.
    if (files.size() == 1) return {files[0], slice};
    return {files.value(slice), 0};
}

QImage SeriesLoader::getSeriesImage(const QString& studyId, const QString& seriesId, int slice) {
    const Slice found = Find(studyId, seriesId, slice);
    ImageDicomData image;
    // Find passes a negative number on as a frame when there is one file, so it is turned away
    // here.
    if (found.path.isEmpty() || slice < 0 || !OpenDicomFile(found.path, image, found.frame)) return {};
    return GetImage(image, 0);
}

QString SeriesLoader::getSeriesText(const QString& studyId, const QString& seriesId, int slice) {
    const QString path = Find(studyId, seriesId, slice).path;
    if (path.isEmpty()) return {};
    {
        const QMutexLocker lock(&m_mutex);
        // Kept by path, so all slices of a file with many frames share one text. The lock ends
        // before the header is read.
        if (const QString known = m_texts.value(path); !known.isEmpty()) return known;
    }
    ImageDicomData header;
    if (!OpenDicomHeader(path, header)) return {};
    const QMutexLocker lock(&m_mutex);
    return m_texts[path] = SliceText(header);
}
