#pragma once

#include <QWidget>
#include <functional>

class QGridLayout;
class QLabel;
class QToolButton;
class TMainForm;
class TTeethView;
class xDocument;

/// The workflows of the CAD project: adds and deletes them, chooses the active one and tells what it is made of.
class TReconstructionSetupWizard : public QWidget {
    Q_OBJECT

public:
    TReconstructionSetupWizard(TMainForm& form, xDocument& document);

    void LoadActiveReconstruction();
    void AddReconstruction();
    /// Forgets what it shows: the document goes.
    void Clear();

    std::function<void()> Added;  ///< a new workflow stands at its first step

private:
    void DeleteReconstruction();
    void SelectActiveReconstruction();
    /// Its number, or -1 when the user cancelled.
    int Ask(const QString& title) const;

    TMainForm& m_form;
    xDocument& m_document;
    QToolButton *btnDeleteReconstruction, *btnSelectActiveReconstruction;
    QLabel* lblActiveReconstruction;
    QWidget* m_info;
    QGridLayout* m_grid;
    TTeethView* m_charts[2];
};
