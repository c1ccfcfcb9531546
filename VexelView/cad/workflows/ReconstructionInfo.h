#pragma once

#include <QPointer>

class QBoxLayout;
class QGridLayout;
class QWidget;
class TTeethView;
class xReconstructionBase;

/// Tells what a workflow is made of: its kind, name and objects in rows, and its teeth in a chart of each jaw.
class ReconstructionInfo {
public:
    /// Rows and charts stand in columns of the caller's.
    void AddRows(QBoxLayout& column);
    void AddCharts(QBoxLayout& column);

    /// Nothing without a workflow.
    void Show(const xReconstructionBase* workflow);
    /// Forgets what it shows: the document goes.
    void Clear();

private:
    QWidget* m_rows = nullptr;
    QGridLayout* m_grid = nullptr;
    TTeethView* m_charts[2]{};
};
