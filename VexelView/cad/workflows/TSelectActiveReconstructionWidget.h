#pragma once

#include <QDialog>

#include "VexelView/cad/workflows/ReconstructionInfo.h"

class QComboBox;
class xDocument;
class xReconstructionBase;

/// Lets the user choose one workflow of the project, and tells what each is made of. It begins with the active one.
class TSelectActiveReconstructionWidget : public QDialog {
    Q_OBJECT
public:
    /// Null when cancelled. `element`: offers only workflows of that kind.
    static xReconstructionBase* Ask(const xDocument& document, const QString& title, QWidget* parent,
                                    const QString& element = {});

private:
    TSelectActiveReconstructionWidget(const xDocument& document, const QString& title, QWidget* parent,
                                      const QString& element);
    xReconstructionBase* GetSelected() const;

    const xDocument& m_document;
    QComboBox* cmbActiveReconstruction;
    ReconstructionInfo m_info;
};
