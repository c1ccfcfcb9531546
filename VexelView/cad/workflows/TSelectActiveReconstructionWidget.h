#pragma once

#include <QDialog>
#include <functional>
#include <optional>
#include <vector>

#include "VexelView/cad/workflows/ReconstructionInfo.h"

class QComboBox;
class xDocument;
class xReconstruction;
class xReconstructionBase;

/// Lets the user choose one workflow of the project, and tells what each is made of. It begins with the active one.
class TSelectActiveReconstructionWidget : public QDialog {
    Q_OBJECT
public:
    using Offers = std::function<bool(const xReconstructionBase&)>;
    /// Null when cancelled. `offers`: only these; empty: all.
    static xReconstructionBase* Ask(const xDocument& document, const QString& title, QWidget* parent,
                                    const Offers& offers = {});
    /// For a page of one kind, of which the project has these: the number of the one to go on with, -1 to begin
    /// another, nothing when cancelled. `question`: tells that there are some.
    static std::optional<int> AskForKnown(const std::vector<xReconstruction*>& known, const QString& question,
                                          const QString& title, QWidget* parent);

private:
    TSelectActiveReconstructionWidget(const xDocument& document, const QString& title, QWidget* parent,
                                      const Offers& offers);
    xReconstructionBase* GetSelected() const;

    const xDocument& m_document;
    QComboBox* cmbActiveReconstruction;
    ReconstructionInfo m_info;
};
