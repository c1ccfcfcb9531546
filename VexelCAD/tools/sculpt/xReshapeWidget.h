#pragma once

#include <array>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/sculpt/BrushOutline.h"
#include "VexelCAD/tools/sculpt/SculptedMesh.h"

/// The ways in which an object may be reshaped: bits of its free-form options.
enum TObjectFreeformOptions : int {
    MaySmooth = 0x01,
    MayFill = 0x02,
    MayAdd = 0x04,
    MayRemove = 0x08,
    MayScrape = 0x10,
    MayPull = 0x20,
};

class xMirrorFreeformParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(MirrorFreeform, QObject::tr("Mirror Freeform"), false, 0)
};

/// The same tooth on the patient's other side, and the way there from one tooth to the other.
struct MirroredTooth {
    int object = -1;
    std::array<double, 16> there{};  ///< from the world to the world, row by row

    /// For a tool that is started with these parameters.
    void Write(xObject& parameters) const;
    static MirroredTooth Read(const std::unique_ptr<xObject>& parameters);
};

/// What the tools that work surfaces by hand share: they find the place under the mouse, show the brush there, and make
/// each stroke one step of the history. They work on one object, or without one on those that are selected.
class xReshapeWidget : public xWidget {
public:
    static constexpr float DefaultSize = 5, SmallestSize = 0.1f, LargestSize = 30, SizeStep = 0.1f;

    explicit xReshapeWidget(xMeshLabel* object);
    ~xReshapeWidget() override;
    /// The panel then offers to work it too.
    void SetMirroredTooth(const MirroredTooth& tooth) { m_mirrored = tooth; }
    void OnLeave(xViewWidget*) override;

protected:
    struct Place {
        std::shared_ptr<SculptedMesh> mesh;
        int vertex = -1;
        ml::vec3d point;  ///< on the surface
        explicit operator bool() const { return vertex >= 0 && mesh->IsAlive(); }
    };
    /// Empty beside the objects, and where another one hides them.
    Place Find(int x, int y, xViewWidget* view);
    /// At the depth of a place in the world, from the viewer on.
    static ml::rtree::ray RayAt(int x, int y, const xViewWidget* view);

    /// On the tooth of the other side; empty without one, or while the user doesn't want it.
    Place Mirrored(const Place& place);
    ml::vec3d MirroredWay(const ml::vec3d& way) const;
    /// The tool's own controls, and that for the other tooth.
    TWidgetParams WithMirror(QObject& params);

    void ShowBrush(const Place& place, float radius, const xViewWidget* view);
    void HideBrush();

    std::shared_ptr<SculptedMesh> Sculpt(xMeshLabel* object);
    void BeginStroke(const QString& name);
    /// The object joins the stroke with its first dab.
    void Join(SculptedMesh& mesh, xView* view);
    void EndStroke(bool keep = true);
    bool IsInStroke() const { return m_step != nullptr; }
    /// The slices of the CT go to where the user has worked in space.
    static void ShowInSlices(const ml::vec3d& place, const xViewWidget* view);

    BrushOutline m_outline;

private:
    bool IsTarget(const xVisualObject& object) const;

    const int m_objectId;  ///< -1: those that are selected
    MirroredTooth m_mirrored;
    xMirrorFreeformParams m_mirror;
    static inline bool s_mirrors = false;  ///< also for the next tool
    std::vector<std::shared_ptr<SculptedMesh>> m_meshes;
    std::unique_ptr<xUndoStep> m_step;
};
