#pragma once

#include <QVector3D>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelView/cad/FrameToolbar.h"
#include "foundation/dispatch/dispatch.h"

class PlanVolume;

/// The toolbar of the space view has more: the CT, a button for each kind of object that is there, which hides and
/// shows all of them, or fades them in while it is held, photographs of the patient, the places of the slices and the
/// grid. Made while the module is loaded, and gone before it is unloaded.
class T3DToolbarCAD : public FrameToolbar, public qv::enable_dispatch_t, private IxObjectsChangeEvent {
    Q_OBJECT
public:
    /// Without a CT `volume` is null.
    T3DToolbarCAD(TMainForm& form, xViewLayout& views, PlanVolume* volume);
    ~T3DToolbarCAD() override;

private:
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;
    bool eventFilter(QObject* view, QEvent* event) override;
    void moreTransparent(bool more);
    void ShowKinds();
    void AddGridMenu(xViewLayout& views);
    void AddPictures();

    struct Kind;
    std::vector<std::unique_ptr<Kind>> m_kinds;
    QToolButton *m_elements, *m_pictures;
    bool m_waiting = false;
    const QVector3D m_gridOrigin;  ///< that of the plan, which measures places in other units
};
