#pragma once

#include <QSet>
#include <mutex>

#include "VexelOpen/study/ImageDicomData.h"
#include "VexelOpen/study/import/ImageIds.h"
#include "VexelOpen/study/import/SourceFiles.h"
#include "VexelOpen/study/importDir.h"

class DatabaseChange;
class StorageFiles;

/// The image files of one import: read, copied and listed.
class ImageImport {
public:
    ImageImport(const TDatabase& database, const ImportRequest& request, StorageFiles& storage);

    /// Reads and copies on all cores. Fails only when the storage does, or by a cancel.
    Status Run(const std::vector<SourceFile>& files, Job& job);
    /// Rows for what was copied; fills the report.
    void List(DatabaseChange& change, ImportReport& report) const;

    /// Whose images lie nearest to a folder.
    struct Neighbour {
        QString study;  ///< empty when there is none, or when as near images belong to several patients
        QString patientName;
        bool isSure = false;  ///< false: the images have a folder of their own, apart from this one
    };
    Neighbour Near(const QString& folder) const;

private:
    struct Image {
        enum class State { Skipped, Added, Known, Refused, OtherPatient } state = State::Skipped;
        QString path;
        QString reason;
        QString patient;  ///< tells patients apart; empty when the file doesn't say whose it is
        ImageIds ids;
        ImageDicomData header;
    };
    struct Groups;
    Status Take(const QString& path, Image& image);
    bool IsOtherPatient(const ImageDicomData& header) const;
    void ListStudy(const Image& image, int frames, int& unknown, DatabaseChange& change) const;
    void ListSeries(const Image& image, int frames, DatabaseChange& change) const;

    const TDatabase& m_database;
    const ImportRequest& m_request;
    StorageFiles& m_storage;
    std::vector<Image> m_images;
    std::mutex m_mutex;
    QSet<QString> m_taken;  ///< files in the storage that this import has claimed
};
