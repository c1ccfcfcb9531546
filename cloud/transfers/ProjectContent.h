#pragma once

#include <QStringList>

#include "foundation/Job.h"

/// What of a saved project goes to the cloud: its files in the form in which it was saved last, and those of the CAD
/// modules, but for the modules that the settings keep back.
QStringList ProjectFilesToSend(const QString& folder, const QString& name);

/// The same text for two copies of a project that hold the same, whatever their names. Empty when a file can't be read,
/// there is none, or the job was cancelled.
QString ContentOfProject(const QString& folder, const QString& name, Job& job = Job::Silent());
