#pragma once

#include "VexelCAD/reconstructions/crowns/CutSteps.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/review/FinishedBody.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelView/cad/crowns/BottomsPanel.h"

/// Brushes leave what fits as it is: the insides, what was cut by intent, the ways of screws, and these surfaces.
void ProtectInsides(xMeshLabel& finished, const CrownDesign& design, int body, std::vector<xPolyData*> fitted = {});

/// The steps in which the user works the chosen crown by hand.
class ShapePanel : public CrownPanel {
protected:
    ShapePanel(CrownReconstruction& workflow, const Role& shaped, QWidget* parent);
    ~ShapePanel() override;

    /// Colours the crowns of the jaw where they touch the other one, or their neighbours; a finished one that is chosen
    /// also by its thickness and its undercuts.
    void AddContacts(bool finished = false);
    void ShowContacts();
    /// What is wrong with finished bodies, and the ways back to where that is mended, which the chart has, too.
    void AddFindings(std::function<std::vector<FinishedBody>()> take, std::vector<Finding> known, TMainForm& form);
    /// The free-form tools, with the panel of the one that is on, and above them the size of sections.
    /// `first`: they come before all that the panel offers besides.
    void AddTools(bool first = false);
    /// Just before the palette of these tools.
    void PutAboveTools(QWidget* controls);
    /// Makes the insides anew, while the shapes stay. `before`: ends what works on the crowns.
    void AddBottoms(const std::function<void()>& before);
    void ShowBottoms();
    void OnToothChosen() override;
    bool IsDone(const CrownDesign& design, int tooth) const override {
        return design.Mesh(m_shaped, PlaceOf(design, tooth));
    }
    /// Of the chosen tooth.
    xMeshLabel* Shape() const { return ShapeOf(Design(), Tooth()); }

    const Role m_shaped;

private:
    /// Free-form tools work the chosen crown, and the same tooth of the other side if the user likes.
    std::unique_ptr<xObject> ToolParameters() const;
    /// As it is worked on: a placed crown may be merged already.
    xMeshLabel* ShapeOf(const CrownDesign& design, int tooth) const;
    /// Those that are made for the jaw that is worked on, or for the other one.
    std::vector<xMeshLabel*> FindCrowns(bool ofThisJaw) const;
    int PlaceOf(const CrownDesign& design, int tooth) const {
        return m_shaped == CrownWorkflow::Finished ? design.BodyOf(tooth) : tooth;
    }

    const int m_top;                          ///< place in the panel below the chart
    std::map<Role, QToolButton*> m_contacts;  ///< by what the crown touches
    std::map<SurfaceColors::By, QToolButton*> m_measures;
    QToolButton* m_distances = nullptr;
    std::unique_ptr<TCrownBottomWidgetParams> m_bottoms;
};

class TCrownMergeWidgetParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(HelpLabel, QObject::tr("If needed, check the teeth positions and then\npress \"Merge\""), 0)
    PARAM_NUMBER(float, PreservationIndex, QObject::tr("Preservation Index"), "%", 80, 0, 100, 1, 1)
    PARAM_BUTTON(ApplyMerge, QObject::tr("Apply Merge"), 2)
    PARAM_BUTTON(ResetMerge, QObject::tr("Reset Merge"), 2)
};

/// The steps in which crowns are led to their margins, and back to where they were placed.
class MergePanel : public ShapePanel {
protected:
    MergePanel(CrownReconstruction& workflow, const Role& shaped, QWidget* parent);
    ~MergePanel() override;

    void AddMerge();
    /// After every change of the design. Crowns that aren't merged are shown as they were placed.
    virtual void Follow();
    bool AreMerged() const;

private:
    TCrownMergeWidgetParams m_params;
};

/// Library crowns are pushed into their place.
class PlacementPanel : public MergePanel {
public:
    PlacementPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void Start(TTool tool);
    void OnToothChosen() override;
    void Follow() override;

    std::map<TTool, QToolButton*> m_modes;
};

/// The crowns stand on their margins and get their shape.
class ModelationPanel : public MergePanel, public AsksBeforeNext {
public:
    ModelationPanel(CrownReconstruction& workflow, QWidget* parent);
    ~ModelationPanel() override;

    /// What the review of finished crowns leads to, above the tools.
    void AddReview(TMainForm& form);
    bool MayGoOn() override;

private:
    void OnToothChosen() override;
    void Follow() override;
    void AddCuts();
    void AddGums();
    static bool IsCutting();
    /// Or ends it when it is on already.
    void StartCut(TCutIntersections kind);
    void EndCut();
    void Cut(TCutIntersections kind, const CrownWorkflow::CutParams& params);
    /// Shows the prepared tooth without its crown, and the tool that traces its margin.
    void ReviseMargin(bool on);

    QToolButton* m_margin = nullptr;
    std::vector<QWidget*> m_forMerged;  ///< there is nothing to cut before
    std::vector<std::unique_ptr<BorrowedLook>> m_hidden;
};

/// The finished bodies, and their files for milling.
class FinishPanel : public ShapePanel {
public:
    FinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent);
};
