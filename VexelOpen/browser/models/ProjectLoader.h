#pragma once

#include <QImage>
#include <vector>

#include "VexelOpen/browser/models/Project.h"

/// Finds and reads the planning projects of studies. Works on files alone, so any thread may call it.
namespace ProjectLoader {

/// The projects in `projectDir`, from what the folder tells; no project is opened.
std::vector<Project> getProjectsFromDirectory(const QString& projectDir, const QString& studyId);

/// Adds what the summary beside the project tells: how far the planning has come.
Project loadStepMobile(Project record);
/// Adds everything: picture, implants, the edition it was made with.
Project loadStepFull(Project record);

/// The picture that was saved with the project; null when there is none.
QImage getProjectPreviewImage(const QString& projectDir, const QString& name);

}  // namespace ProjectLoader
