#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelView/cad/crowns/BottomsPanel.h"

/// The steps in which the user works the chosen crown by hand.
class ShapePanel : public CrownPanel {
protected:
    ShapePanel(CrownReconstruction& workflow, const Role& shaped, QWidget* parent);
    ~ShapePanel() override;

    /// Colours the chosen crown where it touches the other jaw, or its neighbours; a finished one also by its thickness
    /// and its undercuts.
    void AddContacts(bool finished = false);
    void ShowContacts();
    /// The free-form tools, with the panel of the one that is on.
    void AddTools();
    void OnToothChosen() override;
    bool IsDone(const CrownDesign& design, int tooth) const override {
        return design.Mesh(m_shaped, PlaceOf(design, tooth));
    }
    /// Of the chosen tooth.
    xMeshLabel* Shape() const { return m_workflow.Find({m_shaped, PlaceOf(Design(), Tooth())}); }

    const Role m_shaped;

private:
    /// The crowns that are made for the other jaw, or for the neighbours of the chosen one.
    std::vector<const xMeshLabel*> FindCrownsOf(const Role& scan) const;
    int PlaceOf(const CrownDesign& design, int tooth) const {
        return m_shaped == CrownWorkflow::Finished ? design.BodyOf(tooth) : tooth;
    }

    std::map<Role, QToolButton*> m_contacts;  ///< by what the crown touches
    std::map<SurfaceColors::By, QToolButton*> m_measures;
    QToolButton* m_distances = nullptr;
};

/// Library crowns are pushed into their place.
class PlacementPanel : public ShapePanel {
public:
    PlacementPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void Start(TTool tool);
    void OnToothChosen() override;
};

class TCrownMergeWidgetParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(HelpLabel, QObject::tr("If needed, check the teeth positions and then\npress \"Merge\""), 0)
    PARAM_NUMBER(float, PreservationIndex, QObject::tr("Preservation Index"), "%", 80, 0, 100, 1, 1)
    PARAM_BUTTON(ApplyMerge, QObject::tr("Apply Merge"), 2)
    PARAM_BUTTON(ResetMerge, QObject::tr("Reset Merge"), 2)
};

class TCutPonticParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0, -1, 1, 0.01f, 0)
    PARAM_BUTTON(Cut, QObject::tr("Cut Pontic"), 1)
};

/// The crowns stand on their margins and get their shape.
class ModelationPanel : public ShapePanel {
public:
    ModelationPanel(CrownReconstruction& workflow, QWidget* parent);
    ~ModelationPanel() override;

private:
    void OnToothChosen() override {
        ShapePanel::OnToothChosen();
        m_bottoms.Show(Design().BottomOf(Tooth()));
        Follow();
    }
    void AddBottoms();
    void AddPontics();
    void Follow();

    TCrownMergeWidgetParams m_params;
    TCrownBottomWidgetParams m_bottoms;
    TCutPonticParams m_pontics;
};

/// The finished bodies, and their files for milling.
class FinishPanel : public ShapePanel {
public:
    FinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent);
};
