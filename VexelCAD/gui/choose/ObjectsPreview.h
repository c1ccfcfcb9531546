#pragma once

#include <vtkActor.h>
#include <vtkSmartPointer.h>

#include "VexelCAD/views/xViewWidget.h"

/// Shows objects alone, as they look, in a view for dialogs. They needn't be in the document.
class ObjectsPreview : public x3DViewWidget {
    Q_OBJECT
public:
    explicit ObjectsPreview(QWidget* parent);
    ~ObjectsPreview() override;

    /// In place of those before.
    void Show(const std::vector<const xVisualObject*>& objects);
    void ShowActors(const std::vector<vtkSmartPointer<vtkActor>>& actors);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void LookAtAll();
    std::vector<vtkSmartPointer<vtkActor>> m_actors;
};
