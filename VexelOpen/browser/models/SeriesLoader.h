#pragma once

#include <QHash>
#include <QImage>
#include <QMutex>
#include <QObject>
#include <QStringList>
#include <optional>
#include <vector>

class TDatabase;

/// One image series as the browser shows it.
struct SeriesInfo {
    QString directory;
    int imageCount = 0;
    QString name;
    QString seriesId;
    QString previewUrl;  ///< without the number of the slice
    QString studyId;
    QString modality;
    QString description;
    QString date;
    bool multiFrame = false;  ///< one file holds all slices
    QStringList files;        ///< in the order of the slices
};

/// The series of studies, their pictures and what their headers say. Any thread may ask.
class SeriesLoader : public QObject {
    Q_OBJECT
public:
    /// `lists` must outlive it.
    explicit SeriesLoader(const TDatabase& lists, QObject* parent = nullptr) : QObject(parent), m_lists(lists) {}

    std::vector<SeriesInfo> getSeriesList(const QString& studyId);
    /// The next requests read the lists again.
    void invalidateStudyCache();
    std::optional<SeriesInfo> getSeriesInfo(const QString& studyId, const QString& seriesId);
    /// A slice, counted from 0; null when it can't be read.
    QImage getSeriesImage(const QString& studyId, const QString& seriesId, int slice);
    /// What its header says, a fact a line; empty when it can't be read.
    Q_INVOKABLE QString getSeriesText(const QString& studyId, const QString& seriesId, int slice);

private:
    const TDatabase& m_lists;
    QMutex m_mutex;
    QHash<QString, std::vector<SeriesInfo>> m_series;
    QHash<QString, QString> m_texts;
};
