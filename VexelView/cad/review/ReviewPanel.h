#pragma once

#include <QTimer>
#include <QWidget>
#include <functional>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/review/FinishedBody.h"
#include "VexelView/cad/review/MarginAnnotations.h"
#include "VexelView/cad/review/ReviewActions.h"

class QLabel;
class QListWidget;
class QListWidgetItem;

/// Finished bodies before they are milled: a row for each thing that is wrong with a tooth, and for what was measured.
/// It looks in the background, and again whenever an object was changed.
class ReviewPanel : public QWidget, private IxMeshLabelEvent {
    Q_OBJECT
public:
    /// `take` gives copies of what may still be edited. `known`: what needs no measuring.
    ReviewPanel(std::function<std::vector<FinishedBody>()> take, std::vector<Finding> known, QWidget* parent);
    ~ReviewPanel() override;

    /// See ReviewActions.
    void SetActions(xReconstruction& workflow, std::function<std::vector<ReviewAction>()> actions);
    /// Shows them as long as the panel is there.
    void SetMargins(xReconstruction& workflow, std::vector<xMarginLine> lines);
    void AddToothActions(QMenu& menu) const { m_actions->AddToothActions(menu); }

signals:
    void Chosen(int tooth);

private:
    void Choose(const QListWidgetItem& row);
    void Look();
    void Show(std::vector<Finding> found);
    void OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel*) override { m_later.start(); }
    void OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel*) override { m_later.start(); }

    const std::function<std::vector<FinishedBody>()> m_take;
    const std::vector<Finding> m_known;
    ReviewActions* m_actions = nullptr;
    std::unique_ptr<MarginAnnotations> m_margins;
    QLabel* m_state;
    QListWidget* m_rows;
    QTimer m_later;
    Preview m_preview;
};
