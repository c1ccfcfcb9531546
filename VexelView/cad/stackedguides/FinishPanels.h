#pragma once

#include "VexelView/cad/stackedguides/StackedPanel.h"

class QListWidget;
class QToolButton;

/// The finished pieces, by the names that their files get.
std::vector<std::pair<Role, QString>> GuidesToExport(const StackedGuideDesign& design);

/// Whether the pieces may leave the design. Asks when one of them doesn't fit its neighbours, or the sleeves.
bool MayLeave(const StackedGuideDesign& design, TMainForm& form);

/// All tools for the prosthesis.
class ProsthesisPanel : public StackedPanel {
public:
    ProsthesisPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);

private:
    void Edit();

    QWidget* m_tools = nullptr;
};

/// All tools for one of the guides: they mend, cut, sculpt, and put texts on.
class EditGuidesPanel : public StackedPanel {
public:
    EditGuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~EditGuidesPanel() override;

private:
    void Edit(int row);
    void ShowPiece() const;
    void AddTexts();
    void StartText();
    /// As an object of the project, which stays when the guide gets them.
    void KeepLetters(const QString& text, xPolyData& letters);
    void Follow();

    std::vector<Part> m_guides;
    QListWidget* m_list;
    QToolButton *m_add = nullptr, *m_remove = nullptr;
    QWidget* m_tools = nullptr;
};

class ExportGuidesPanel : public StackedPanel {
public:
    ExportGuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);

private:
    void Write();
};
