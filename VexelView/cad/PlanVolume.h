#pragma once

#include <vtkNew.h>
#include <vtkSmartPointer.h>

#include <QTimer>
#include <memory>
#include <optional>

#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelView/views/viewTypes.h"

class ScoutPlanes;
class TMainForm;
class vtkActor;
class vtkMatrix4x4;
class vtkVolume;
class xDataset;
class xViewLayout;
class xViewWidget;

/// The plan's CT in the space view of the CAD module: the volume as it looks in the plan, and where the slices cut it.
/// Hidden until asked for. Made while the module is loaded.
class PlanVolume {
public:
    PlanVolume(TMainForm& form, xViewLayout& views, xDataset& dataset);
    ~PlanVolume();

    void SetVisibility(bool visible);
    bool GetVisibility() const;
    void ShowScoutPlanes(TScoutMode mode);

private:
    void Place(vtkActor* actor, bool in) const;
    void OnSliceMoved() { m_moved.start(0); }  ///< once for all three
    void FollowSlices();
    /// Where the slices cross each other, or the arch that one of them stands across.
    void ShowCrossings();
    /// Fast while the camera moves, and well once it rests.
    void SetQuality(bool fast);
    void Widen();
    /// What is seen of the volume along a line of sight.
    std::optional<ml::vec3d> Pick(const ml::vec3d& start, const ml::vec3d& direction) const;

    TMainForm& m_form;
    xViewLayout& m_views;
    xDataset& m_dataset;
    xViewWidget& m_space;
    vtkNew<vtkMatrix4x4> m_place;  ///< of the volume's units in the patient
    vtkSmartPointer<vtkVolume> m_volume;
    std::unique_ptr<ScoutPlanes> m_scout;
    vtkNew<vtkPolyData> m_lines;
    ToolActors m_crossings;
    TScoutMode m_mode = TScoutMode::None;
    QTimer m_rest, m_moved;
    unsigned long m_observers[3]{};
};
