#pragma once

#include <vtkColorTransferFunction.h>
#include <vtkNew.h>

#include <QPointer>
#include <QTimer>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelCAD/views/colors/xScalarBar.h"

class QMenu;
namespace xMeshLibrary {
class xMeshContacts;
}

/// Colours one object of the document by where it touches another, how far that is, how it bends, how thick it is, or
/// how far it reaches below its own overhangs. The colours follow while either object is moved or edited. There is one
/// while the CAD module is loaded; it goes before the document.
class SurfaceColors : private IxMeshLabelEvent, private IxObjectsChangeEvent {
public:
    enum class By { Contacts, Distances, Curvature, Thickness, Undercuts };

    /// The legend stands in the view.
    explicit SurfaceColors(QWidget* view);
    ~SurfaceColors() override;
    static SurfaceColors* Get();

    /// `other`: for contacts and distances only. Undercuts are those against the object's undercut direction; protected
    /// points are an inside, which comes off along it. `more` count like parts of the other.
    void Show(xMeshLabel& object, By by, const xMeshLabel* other, const std::vector<const xMeshLabel*>& more = {});
    void Hide();
    /// For the menu of an object.
    static void AddEntries(QMenu& menu, const xVisualObject& object);

private:
    void Add(QMenu& menu, const xMeshLabel& label);
    xMeshLabel* Find(int id) const;
    void Follow(const xMeshLabel* changed, bool shape);
    void Update();
    std::vector<float> Measure(xMeshLabel& object, float reach);
    void SetColors(const xScalarBar::Table& table, const xColor& own, float reach);
    void OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel* label) override { Follow(label, true); }
    void OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel* label) override { Follow(label, false); }
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;

    QPointer<xScalarBar> m_legend;
    QTimer m_later;
    int m_object = -1;
    /// The others, with what was prepared for their shapes as they are.
    std::map<int, std::unique_ptr<xMeshLibrary::xMeshContacts>> m_others;
    std::weak_ptr<xVisualObject> m_shown;  ///< also when the document has lost it
    By m_by = By::Contacts;
    double m_scale = 1;
    vtkNew<vtkColorTransferFunction> m_colors;
};
