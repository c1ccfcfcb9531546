#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/tools/params/elements.h"
#include "foundation/dispatch/dispatch.h"

class QMenu;
class QToolButton;
class QVBoxLayout;
class RingsWidget;
class xMeshLabel;
class xVisualObject;

using AbutmentReconstruction = Reconstruction<AbutmentDesign>;

/// What the panels of all steps have in common: a button for each abutment, one of which is worked on.
class AbutmentPanel : public QWidget, public qv::enable_dispatch_t {
protected:
    AbutmentPanel(AbutmentReconstruction& workflow, QWidget* parent);
    ~AbutmentPanel() override;

    int Tooth() const { return m_tooth; }
    bool HasSeveral() const { return m_teeth.size() > 1; }
    const AbutmentDesign& Design() const { return m_design; }
    abutments::Plan Plan() const;
    xMeshLabel* Find(const Role& role) const { return m_workflow.Find({role, m_tooth}); }
    /// Another one is worked on, or the one that is has changed.
    virtual void Follow() {}

    /// As one step of undo. Tells why it can't be done.
    bool Change(const QString& what, const Act<AbutmentDesign>& act);
    void Bind(params::Button& button, std::function<void()> action);
    QWidget* AddControls(QObject& params);
    void Choose(int tooth);

    AbutmentReconstruction& m_workflow;
    QVBoxLayout* m_items;

private:
    void ShowJaw() const;
    void LookAtTooth() const;
    void Read();

    std::map<int, QToolButton*> m_teeth;
    std::vector<QWidget*> m_controls;  ///< they read the parameters as long as they live
    AbutmentDesign m_design;           ///< of the jaw
    int m_tooth = 0;
};

/// Steps in which the user shapes a surface by its rings, within what the maker of the implant allows.
class RingsPanel : public AbutmentPanel {
protected:
    /// `profile`: the rings are those of the emergence profile, otherwise those above the margin.
    RingsPanel(AbutmentReconstruction& workflow, bool profile, QWidget* parent);
    ~RingsPanel() override;

public:
    /// What can be done with an implant, or with what stands on it, while such a step is open.
    static void OfferEntries(QMenu& menu, const xVisualObject& object);

protected:
    /// Starts the tool for the abutment that is worked on now.
    void Follow() override;
    /// Red for one outside its limits. With `tell` the user hears which limit that is.
    void ShowLimits(bool tell) const;
    void ChangePlan(const QString& what, const abutments::Plan& plan);
    std::vector<AbutmentWorkflow::Limit> Limits() const;
    RingsWidget* Tool() const;
    bool IsAnatomical() const { return !m_profile && Plan().params.Kind == TAbutmentKind::Anatomical; }
    /// Something on the abutment was pressed that the panel has offered.
    virtual void OnChosen(int /*number*/) {}
    /// In steps after that of the profiles.
    virtual void EditProfile() {}

    bool m_alongOnly = true;  ///< an anatomical abutment is pulled up and down, otherwise in and out
    bool m_atMargin = false;  ///< in the step after: only the margin is moved, and what stands above it follows

private:
    void ShowNames(RingsWidget& tool);
    void AddEntries(QMenu& menu, int tooth);
    /// To the step of the scan bodies, where that tooth's implant can be found anew or replaced.
    void GoToScanBody(int tooth, bool replace) const;

    const bool m_profile;
};
