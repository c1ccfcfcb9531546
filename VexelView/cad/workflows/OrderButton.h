#pragma once

#include <functional>

#include "VexelView/cad/workflows/ExportParts.h"

class QBoxLayout;
class TMainForm;

/// Saves the project and orders it from a production centre, after a preview with this title. There is no button while
/// nobody is signed in to the cloud. `adapt` changes the list of what is ordered, as some centres want it.
void AddOrderButton(QBoxLayout* column, const QString& text, const QString& title, TMainForm& form,
                    QByteArray (*adapt)(const QByteArray& order) = nullptr);
/// The same, but only the files that `find` gives are sent, where the CT lies on the disk.
void AddOrderButton(QBoxLayout* column, const QString& text, const QString& title, const xReconstruction& workflow,
                    const std::function<std::vector<ExportPart>()>& find, TMainForm& form);
