#pragma once

#include <functional>

#include "VexelOpen/study/LoadRequest.h"
#include "VexelOpen/study/PlannerTexts.h"
#include "VexelOpen/study/SeriesReader.h"

/// What one run of the planner gets from the browser.
struct PlannerInput {
    StudyVolume volume;
    PlannerTexts texts;
    LoadRequest request;
    int flags = 0;
    ssc::Client* client = nullptr;
    STLLibraryManager* library = nullptr;
    ProjectController* projects = nullptr;
    /// The planner has saved a picture: study, folder and file.
    std::function<void(const QString&, const QString&, const QString&)> imageSaved;
};

/// Runs the planner through its table of entry points.
class TDllLoader {
public:
    explicit TDllLoader(const PlannerEntry& planner) : m_planner(planner) {}

    /// Hides the browser, shows the planner and returns when its window has been destroyed; only then are the voxels
    /// released. A conversion closes the planner at once; `converted` is then the file that it wrote.
    Status Init3D(PlannerInput input, QWidget* browser, QString* converted = nullptr);

private:
    const PlannerEntry& m_planner;
};
