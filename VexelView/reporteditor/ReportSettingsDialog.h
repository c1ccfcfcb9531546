/*
 * Declares the dialog that edits the look, header, logo and paper of the editor's report and
 * writes them on Apply.
 */
#pragma once

#include <QDialog>
#include <functional>
#include <vector>

class QComboBox;
class QDoubleSpinBox;
class QFormLayout;
class QLabel;
class QSpinBox;
class QTabWidget;
class TTemplateEditor;

/// How the report looks, what its header tells, its logo and its paper.
class ReportSettingsDialog : public QDialog {
    Q_OBJECT

public:
    explicit ReportSettingsDialog(TTemplateEditor& editor);

private:
    QFormLayout* AddTab(const char* name, const QString& title);
    void AddOptions();
    void AddHeader();
    void AddLogo();
    void AddPaper();
    void ShowLogo();
    void ChoosePaper();
    void ShowSize();
    void Apply();

    TTemplateEditor& m_editor;
    QTabWidget* m_tabs;
    QLabel* m_logo;
    QComboBox *m_paper, *m_orientation, *m_unit;
    QDoubleSpinBox *m_width, *m_height;
    QSpinBox* m_dpi;
    // Kept upright or wide as chosen; the boxes only show it.
    QSizeF m_size;  // mm
    // Filled while the tabs are built, run in that order by Apply.
    std::vector<std::function<void()>> m_apply;
};
