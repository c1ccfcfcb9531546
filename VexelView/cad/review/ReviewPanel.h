#pragma once

#include <QTimer>
#include <QWidget>
#include <functional>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/review/FinishedBody.h"

class QLabel;
class QListWidget;

/// Finished bodies before they are milled: a row for each thing that is wrong with a tooth, and for what was measured.
/// It looks in the background, and again whenever an object was changed.
class ReviewPanel : public QWidget, private IxMeshLabelEvent {
    Q_OBJECT
public:
    /// `take` gives copies of what may still be edited.
    ReviewPanel(std::function<std::vector<FinishedBody>()> take, QWidget* parent);
    ~ReviewPanel() override;

    /// What is known without measuring.
    void SetKnown(std::vector<Finding> known);

signals:
    void Chosen(int tooth);

private:
    void Look();
    void Show(std::vector<Finding> found);
    void OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel*) override { m_later.start(); }
    void OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel*) override { m_later.start(); }

    const std::function<std::vector<FinishedBody>()> m_take;
    std::vector<Finding> m_known;
    QLabel* m_state;
    QListWidget* m_rows;
    QTimer m_later;
    Preview m_preview;
};
