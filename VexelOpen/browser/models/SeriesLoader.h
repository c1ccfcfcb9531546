#pragma once

#include <QHash>
#include <QImage>
#include <QMutex>
#include <QObject>
#include <QStringList>
#include <vector>

class TDatabase;

/// One image series as the browser shows it.
struct SeriesInfo {
    int imageCount = 0;
    QString name;
    QString seriesId;
    QString previewUrl;  ///< without the number of the slice
    QString studyId;
    QString modality;
    QString description;
    QString date;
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
    /// A slice, counted from 0; null when it can't be read.
    QImage getSeriesImage(const QString& studyId, const QString& seriesId, int slice);
    /// What its header says, a fact a line; empty when it can't be read.
    Q_INVOKABLE QString getSeriesText(const QString& studyId, const QString& seriesId, int slice);

private:
    struct Slice {
        QString path;
        int frame;
    };
    /// Empty when there is no such slice.
    Slice Find(const QString& studyId, const QString& seriesId, int slice);

    const TDatabase& m_lists;
    QMutex m_mutex;
    QHash<QString, std::vector<SeriesInfo>> m_series;
    QHash<QString, QStringList> m_files;  ///< by folder, in the order of the slices
    QHash<QString, QString> m_texts;
};
