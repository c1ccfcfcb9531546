#pragma once

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/widgets/objecttree/ObjectTree.h"

class xVisualObject;

/// The document's objects. Each workflow has a row, over their kinds. Below them are the measurements. Made
/// while the CAD module is loaded, and gone before it is unloaded.
class TTreeListWidget : public ObjectTree,
                        public qv::enable_dispatch_t,
                        private IxObjectsChangeEvent,
                        private IxReconstructionNameChangeEvent {
    Q_OBJECT

public:
    explicit TTreeListWidget(QWidget* parent = nullptr);
    ~TTreeListWidget() override;

    /// Builds the rows anew.
    void LoadObjects();
    /// Brings what the rows show of their objects up to date.
    void UpdateCheckStates();
    void DeleteSelected() override;

private:
    enum Role { ObjectId = OwnRole, MeasureId, DesignId };

    void Later(void (TTreeListWidget::*update)());
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty property) override;
    void OnObjectGroupsChange(IxObjectsChangeEvent*) override;
    void OnReconstructionNameChange(IxReconstructionNameChangeEvent*, xReconstructionBase*) override;

    /// What a row and those below it stand for.
    std::vector<int> NumbersOf(const QModelIndex& row, Role role) const;
    std::vector<xVisualObject*> ObjectsOf(const QModelIndex& row) const;
    std::vector<xVisualObject*> SelectedObjects() const;
    bool ShowMenuOfMeasures(const QModelIndex& row, QPoint place);

    void ToggleVisibility(const QModelIndex& row) override;
    void ShowMenu(const QModelIndex& row, QPoint place) override;
    void BeginFade(const QModelIndex& row) override;
    void Fade(double opacity) override;
    void EndFade() override;

    bool m_waiting = false;
    int m_dragged = -1;  ///< the object whose opacity follows the mouse
    double m_opacityBefore = 1;
};
