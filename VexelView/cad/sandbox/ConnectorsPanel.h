/*
 * Declares the tool that places and moves connectors in the view, the two groups of buttons it
 * shows, and the panel that drives it. The panel binds its own actions to the tool's buttons and
 * writes the results to the workflow's design. It also tells the tool which connectors stand,
 * whether they may be scaled and when the common axis is shown.
 */
#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/sandbox/ConnectorsWorkflow.h"
#include "VexelCAD/tools/barparts/PlacingTool.h"
#include "VexelCAD/tools/models/ArrowHandles.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/dispatch/dispatch.h"

class QListWidget;

class xConnectorsParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AddConnector, QObject::tr("Add Connector"), 0)
    PARAM_BUTTON(DuplicateLastConnector, QObject::tr("Duplicate Last Connector"), 1)
    PARAM_BUTTON(ChangeSelectedConnector, QObject::tr("Change Selected Connector"), 2)
    PARAM_BUTTON(RemoveLastConnector, QObject::tr("Remove Last Connector"), 3)
    PARAM_BUTTON(RemoveSelectedConnector, QObject::tr("Remove Selected Connector"), 4)
    PARAM_BUTTON(RemoveAllConnectors, QObject::tr("Remove All Connectors"), 5)
};

class xAlignConnectorsParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ToPatientsZAxis, QObject::tr("To Patient's Z Axis"), 0)
    PARAM_BUTTON(FromView, QObject::tr("From View"), 1)
};

/// Puts connectors onto the bodies that they join, and moves them.
class xConnectorsWidget : public PlacingTool {
public:
    static constexpr TTool Kind{133};

    // The object handed in is not used; the panel passes the bodies along with each call to Place.
    explicit xConnectorsWidget(xMeshLabel*)
        : PlacingTool(
              TCADObjectType{128},
              QObject::tr("Add a connector and click its place. Those that stand are moved by their handles.")) {
        m_parts.Add(m_axis);
    }

    xConnectorsParams& GetButtons() { return m_params; }
    xAlignConnectorsParams& GetAlignment() { return m_align; }
    /// For the way in which all of them stand.
    ArrowHandles& GetAxis() { return m_axis; }
    void SetScaling(bool scaling) { m_scaling = scaling; }
    QString GetLabel() const override { return QObject::tr("Connectors"); }
    TWidgetParams GetParams() override {
        return {{{}, &m_params, false, false}, {QObject::tr("Align Connectors"), &m_align, true, false}};
    }

private:
    bool MayScale() const override { return m_scaling; }

    xConnectorsParams m_params;
    xAlignConnectorsParams m_align;
    ArrowHandles m_axis;
    // One flag serves all connectors, as the handles ask MayScale without saying which one they
    // mean. The panel sets it anew in each Follow.
    bool m_scaling = true;
};

/// The step "Define Connectors".
class SandboxConnectorsPanel : public QWidget, public qv::enable_dispatch_t {
public:
    SandboxConnectorsPanel(Reconstruction<ConnectorsDesign>& workflow, QWidget* parent);
    ~SandboxConnectorsPanel() override;

private:
    // The design is read under Mandible whichever bodies are joined. It comes by value, so
    // pointers to its connectors are good only while the caller keeps the copy.
    ConnectorsDesign Design() const { return m_workflow.TakeJaw(xDocument::Mandible); }
    PlacingTool::Parts PartsOf(int number) const;
    /// Its way up, as it stands now.
    ml::vec3d AxisOf(const PlacedConnector& connector) const;
    /// Around its middle.
    ml::frame PlaceOf(const PlacedConnector& connector) const;
    // Empty when the dialog gives no part, when loading fails, or when the part lacks one of its
    // halves.
    std::optional<ConnectorsWorkflow::NewConnector> Choose();
    const PlacedConnector* Selected(const ConnectorsDesign& design) const;
    void Place(const ConnectorsWorkflow::NewConnector& connector);
    void Duplicate();
    void ChangeSelected();
    void TurnTo(const ml::vec3d& way, const QString& what);
    /// An arrow in place of their handles, by which all turn together.
    void ShowAxis();
    void Apply(const QString& what, const Act<ConnectorsDesign>& act);
    // Has to run after each change to the design, or the list rows and handles no longer match it.
    void Follow();

    // Held by reference, so the workflow must outlive the panel.
    Reconstruction<ConnectorsDesign>& m_workflow;
    QListWidget* m_list;
};
