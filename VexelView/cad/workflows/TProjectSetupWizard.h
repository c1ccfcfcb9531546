#pragma once

#include <QWidget>
#include <functional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/dispatch/dispatch.h"

class TMainForm;
class xDocument;

/// Gathers the material of the CAD project: scans from files and surfaces of the plan, or a whole project.
class TProjectSetupWizard : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

public:
    TProjectSetupWizard(TMainForm& form, xDocument& document);
    /// Scans of any kind that the program reads.
    void Import(const QStringList& files);

private:
    void ImportFiles();
    void ImportFromPlan();
    void OpenProject();
    void EncryptFiles(int kind);
    void DecryptFiles();
    void TurnFiles(const QString& title, const std::function<QStringList(const QString&, Job&)>& turn);
    struct Surface {
        QString name;
        xPolyDataPtr mesh;
    };
    /// As one step of undo.
    void Add(const std::vector<Surface>& surfaces);

    TMainForm& m_form;
    xDocument& m_document;
};
