#pragma once

#include <vtkColorTransferFunction.h>
#include <vtkSmartPointer.h>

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

/// Colours meshes and bodies of voxels of the document by where they touch others, how far that is, how they bend, how
/// thick they are, or how far they reach below their own overhangs. The colours follow while any of them is moved or
/// edited. There is one while the CAD module is loaded; it goes before the document.
class SurfaceColors : private IxMeshLabelEvent, private IxObjectsChangeEvent {
public:
    enum class By { Contacts, Distances, Curvature, Thickness, Undercuts };

    /// The legend stands in the view.
    explicit SurfaceColors(QWidget* view);
    ~SurfaceColors() override;
    static SurfaceColors* Get();

    /// `others`: for contacts and distances only; what is among them itself looks at the rest. Undercuts are those
    /// against the object's undercut direction; protected points are an inside, which comes off along it.
    void Show(const std::vector<xMeshLabel*>& objects, By by, const std::vector<const xMeshLabel*>& others);
    void Show(xMeshLabel& object, By by, const xMeshLabel* other);
    /// The same for shapes that aren't in the document, too. Each has another number, and whoever moves them calls
    /// Follow. `acrossJaws`: only those of the other jaw count.
    using Shapes = std::vector<std::shared_ptr<xVisualObject>>;
    void ShowLoose(const Shapes& shapes, By by, const Shapes& others, bool acrossJaws = false);
    void Follow() { m_later.start(); }
    void Hide();
    /// For the menu of an object.
    static void AddEntries(QMenu& menu, const xVisualObject& object);

private:
    void ShowIds(const std::vector<int>& objects, By by, const std::vector<int>& others);
    void Add(QMenu& menu, const xVisualObject& object);
    void Follow(const xMeshLabel* changed, bool shape);
    void Update();
    std::vector<float> Measure(xVisualObject& object, float reach);
    void SetColors(vtkColorTransferFunction& colors, const xScalarBar::Table& table, const xColor& own,
                   float reach) const;
    void OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel* label) override { Follow(label, true); }
    void OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel* label) override { Follow(label, false); }
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;

    QPointer<xScalarBar> m_legend;
    QTimer m_later;
    struct Shown {
        std::weak_ptr<xVisualObject> object;  ///< also when the document has lost it
        vtkSmartPointer<vtkColorTransferFunction> colors;
    };
    std::map<int, Shown> m_shown;
    struct Other {
        std::weak_ptr<const xVisualObject> object;
        std::unique_ptr<xMeshLibrary::xMeshContacts> contacts;  ///< prepared for its shape as it is
    };
    std::map<int, Other> m_others;
    bool m_acrossJaws = false;
    By m_by = By::Contacts;
};
