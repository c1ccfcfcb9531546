#pragma once

#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/repair/MeshCheck.h"

class xMeshDocParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(NonManifoldEdges, QObject::tr("Non-Manifold Edges"), false, -1)
    PARAM_SWITCH(InvOrientation, QObject::tr("Inverted Orientation"), false, -1)
    PARAM_SWITCH(SelfIntersecting, QObject::tr("Self-Intersections"), false, -1)
    PARAM_SWITCH(HighCurvatureArea, QObject::tr("High Curvature Area"), false, -1)
    PARAM_SWITCH(HighlyCreasedEdges, QObject::tr("Highly-Creased Edges"), false, -1)
    PARAM_SWITCH(SmallHoles, QObject::tr("Small Holes"), false, -1)
    PARAM_LABEL(Empty1, "", -1)
    PARAM_SWITCH(ExpandRegions, QObject::tr("Enlarge Region Preview"), false, -1)
    PARAM_BUTTON(FixMesh, QObject::tr("Repair"), -1)
};

/// Shows what is wrong with a mesh, each kind in a colour of its own, and repairs the chosen kinds. The tool stays.
class xMeshDocWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{147};

    explicit xMeshDocWidget(xMeshLabel* object);
    ~xMeshDocWidget() override;

    QString GetLabel() const override { return QObject::tr("Mesh Repair"); }
    TWidgetParams GetParams() override { return {{QString(), &m_params, false, false}}; }

private:
    /// One kind of flaw: its box in the panel, what was found, and where it shows.
    struct Row {
        params::Switch* box;
        void (xMeshDocParams::*enable)(bool);
        QString label;
        bool chosen = true;  ///< by the user, also while there is nothing to mend
        std::size_t count = 0;
        std::vector<int> triangles;
        vtkSmartPointer<vtkPolyData> shape;
    };

    void RunCheck();
    void Take(const MeshCheck& check);
    void UpdateSelection();
    void FixMesh();

    xMeshDocParams m_params;
    std::vector<Row> m_rows;
    Remembered m_remembered{"MESH_DOC", true};
    ToolActors m_actors;
    std::shared_ptr<xPolyData> m_copy;  ///< for the background
    bool m_warned = false;
    Preview m_preview;
};
