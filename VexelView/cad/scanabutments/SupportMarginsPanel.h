#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/CrownPanel.h"

class xScanAbutmentBottomMarginLinesParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Label, QObject::tr("Minimal Thickness"), 0)
    PARAM_LABEL(Help, QObject::tr("Define the value for each active tooth"), 1)
    PARAM_NUMBER(float, MinimalThickness, QObject::tr("Minimal Thickness"), "mm", 0.4f, 0.1f, 2, 0.05f, 2)
    PARAM_SWITCH(SupportBorder, QObject::tr("Enable Border"), true, 3)
    PARAM_NUMBER(float, Horizontal, "A - " + QObject::tr("Horizontal"), "mm", 0.05f, 0.01f, 0.5f, 0.01f, 4)
    PARAM_NUMBER(float, Angle, "B - " + QObject::tr("Angle"), QString(QChar(0xb0)), 60, 0, 90, 1, 5)
    PARAM_NUMBER(float, Angled, "C - " + QObject::tr("Angled"), "mm", 0.3f, 0.01f, 2, 0.01f, 6)
    PARAM_NUMBER(float, Vertical, "D - " + QObject::tr("Vertical"), "mm", 0.1f, 0, 2, 0.01f, 7)
    PARAM_IMAGE(Border, 8)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 9)

public:
    xScanAbutmentBottomMarginLinesParams();
    /// Within what the material and the implant's library allow.
    void Limit(const CrownDesign& design, int tooth);
    void Show(const TMilledBottomParams& bottom);
    /// Gives what is shown to these teeth of the jaw; those that have it already are left out.
    std::vector<Act<CrownDesign>> Apply(const CrownDesign& design, const std::vector<int>& teeth) const;
    /// `bottom` with what is shown here.
    TMilledBottomParams Take(TMilledBottomParams bottom) const;
    void OnChanged(const std::function<void()>& call);

private:
    std::array<params::Number<float>*, 4> Lengths() { return {&Horizontal, &Angle, &Angled, &Vertical}; }
    void ShowWhatCounts();

    bool m_allowsBorder = true;
};

/// Along which the crowns of a bridge come off together.
class SupportDirectionParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Label, QObject::tr("Insert Direction"), 0)
    PARAM_BUTTON(SetInsertDirectionFromView, QObject::tr("Set Insert Direction From View"), 1)
    PARAM_BUTTON(BestDirection, QObject::tr("Selection Based Best Direction"), 2)
    PARAM_BUTTON(ToothBestDirection, QObject::tr("Single Tooth Best Direction"), 3)

public:
    SupportDirectionParams() { Label.Title = true; }
};

/// How the crowns end on the bases of their implants.
class SupportMarginsPanel : public CrownPanel {
public:
    SupportMarginsPanel(CrownReconstruction& workflow, QWidget* parent);
    ~SupportMarginsPanel() override;

private:
    bool IsDone(const CrownDesign& design, int tooth) const override {
        return design.Mesh(CrownWorkflow::Bottom, tooth);
    }
    void OnToothChosen() override;
    void Apply(const std::vector<int>& teeth);
    /// The marked teeth, or else these.
    std::vector<int> MarkedOr(const std::vector<int>& teeth) const { return Marked().empty() ? teeth : Marked(); }
    /// Their insides follow.
    void Turn(const Act<CrownDesign>& act);
    /// An arrow on the base, for the chosen tooth.
    void ShowDirection();

    SupportDirectionParams m_direction;
    xScanAbutmentBottomMarginLinesParams m_params;
};

void RegisterScanAbutmentPanels();
