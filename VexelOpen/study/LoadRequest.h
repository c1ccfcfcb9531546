#pragma once

#include <QStringList>
#include <functional>
#include <vector>

#include "VexelView/entry/PlannerEntry.h"
#include "foundation/Result.h"

class TSliceManager;

/// Gives the planner's table once a study is ready for it; a failure is the sentence to show.
using PlannerSource = std::function<Result<const PlannerEntry*>()>;

/// What to open in the planner.
struct LoadRequest {
    enum class Kind {
        Series = 1,           ///< image files, or a saved project when `projectFile` is given
        CadProject = 2,       ///< scans only, no volume
        Conversion = 3,       ///< a series that is saved as a project at once
        DecodingProject = 4,  ///< coded abutments, no volume
        CadFile = 5,          ///< a CAD file opened by itself
        TryInGuide = 6,       ///< try-in and prescription guide, no volume
    };
    Kind kind = Kind::Series;

    QStringList files;
    QString projectFile;  ///< saved project without its extension
    QString cadProjectFile;
    QString projectFolder;  ///< where the planner keeps the study's projects
    QString studyId;        ///< ids in the patient lists; empty for files that aren't in them
    QString seriesId;
    bool readOnly = false;
    bool isCommandLine = false;
    bool isDoubleScan = false;  ///< also when the series doesn't say so
    EProjectSaveMode mode = EProjectSaveMode::Ordinary;
    ProjectExtraInfo extra;
};

/// What only the user can answer while a study loads. Asked on the GUI thread.
struct LoadQuestions {
    /// Index of the sub-series to open, or -1 to open none. Without it the largest is taken.
    std::function<int(const std::vector<TSliceManager>&)> chooseSeries;
    /// Shows each sentence; false to open nothing.
    std::function<bool(const QStringList&)> acceptWarnings;
    /// The project was saved with the other tooth numbering; true to convert it to the local one.
    std::function<bool(bool savedWithUsNumbers)> convertToothNumbers;
};
