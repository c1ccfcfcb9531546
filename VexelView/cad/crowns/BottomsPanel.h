#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/crowns/xCrownBridgeCrownBottomsWidget.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

/// For surfaces that lie on others to the last digit in places, where both would show in speckles.
void DrawInFront(const xMeshLabel& surface);

/// How the crowns sit on their teeth.
class TCrownBottomWidgetParams : public QObject {
    Q_OBJECT
    PARAM_COLLAPSIBLE(DirectionCollapsible, QObject::tr("Insert Directions"), TParamsGroup(6), 0)
    PARAM_BUTTON(SetInsertDirectionFromView, QObject::tr("Set Insert Direction From View"), 1)
    PARAM_BUTTON(BestDirection, QObject::tr("Selection Based Best Direction"), 2)
    PARAM_BUTTON(ToothBestDirection, QObject::tr("Single Tooth Best Direction"), 3)
    PARAM_COLLAPSIBLE(GapCollapsible, QObject::tr("Gap"), TParamsGroup(1), 4)
    PARAM_NUMBER(float, Gap, QObject::tr("Gap"), "mm", 0.03f, -0.1f, 2, 0.005f, 5)
    PARAM_NUMBER(float, CustomGap, QObject::tr("Custom Gap"), "mm", 0, -0.1f, 0.1f, 0.005f, 6)
    PARAM_NUMBER(float, NoCementGapOffset, QObject::tr("No Cement Gap Offset"), "mm", 0, 0, 0.1f, 0.005f, 7)
    PARAM_NUMBER(float, NoCementGap, QObject::tr("No Cement Gap"), "mm", 1, 0.1f, 3, 0.01f, 8)
    PARAM_BUTTON(NoCementGapCurve, QObject::tr("Edit No Cement Gap Curve"), 9)
    PARAM_BUTTON(ResetNoCementGapCurve, QObject::tr("Reset No Cement Gap Curve"), 10)
    PARAM_BUTTON(CustomGapArea, QObject::tr("Define Custom Gap Area"), 11)
    PARAM_COLLAPSIBLE(UndercutCollapsible, QObject::tr("Undercut"), TParamsGroup(2), 12)
    PARAM_SWITCH(ExtendUndercuts, QObject::tr("Extend Undercuts"), false, 13)
    PARAM_SWITCH(AllowUndercuts, QObject::tr("Allow Undercuts"), false, 14)
    PARAM_NUMBER(float, UndercutsUpTo, QObject::tr("Undercuts Up To"), "mm", 0.1f, 0, 2, 0.01f, 15)
    PARAM_COLLAPSIBLE(MillingCollapsible, QObject::tr("Milling"), TParamsGroup(3), 16)
    PARAM_SWITCH(AnticipateMilling, QObject::tr("Anticipate Milling"), true, 17)
    PARAM_SWITCH(FlatTool, QObject::tr("Flat Tool"), false, 18)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 1.04f, 0.1f, 2, 0.01f, 19)
    PARAM_NUMBER(float, FlatPercentage, QObject::tr("Flat Percentage"), "%", 80, 1, 100, 1, 20)
    PARAM_NUMBER(int, Smooth, QObject::tr("Smooth"), "", 10, 0, 20, 1, 21)
    PARAM_COLLAPSIBLE(BorderCollapsible, QObject::tr("Border"), TParamsGroup(4), 22)
    PARAM_NUMBER(float, Horizontal, "A - " + QObject::tr("Horizontal"), "mm", 0.15f, 0.01f, 0.5f, 0.01f, 23)
    PARAM_NUMBER(float, Angle, "B - " + QObject::tr("Angle"), QString(QChar(0xb0)), 60, 0, 90, 1, 24)
    PARAM_NUMBER(float, Angled, "C - " + QObject::tr("Angled"), "mm", 0.3f, 0.01f, 2, 0.01f, 25)
    PARAM_NUMBER(float, Vertical, "D - " + QObject::tr("Vertical"), "mm", 0.01f, 0.01f, 2, 0.01f, 26)
    PARAM_IMAGE(Border, 27)
    PARAM_COLLAPSIBLE(ThicknessCollapsible, QObject::tr("Minimal Thickness"), TParamsGroup(5), 28)
    PARAM_NUMBER(float, MinimalThickness, QObject::tr("Minimal Thickness"), "mm", 0.4f, 0.1f, 2, 0.05f, 29)
    PARAM_SWITCH(PostCore, QObject::tr("Post Core"), false, 30)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 30)
    PARAM_BUTTON(CreateBottom, QObject::tr("Selected Bottom"), 31)
    PARAM_BUTTON(CreateAllBottoms, QObject::tr("All Bottoms"), 31)

public:
    TCrownBottomWidgetParams();

    TMilledBottomParams Get() const;
    void Show(const TMilledBottomParams& values);
    /// Narrows the controls to what the material allows; one that isn't chosen has the widest limits.
    void Limit(const TProductionCenterMaterial& material);

private:
    void ShowWhatCounts();
};

/// The one in which all crowns of the jaw come off together.
Act<CrownDesign> BestForAll(int jaw);

/// The step in which the crowns get their insides.
class BottomsPanel : public CrownPanel, public AsksBeforeNext {
public:
    BottomsPanel(CrownReconstruction& workflow, QWidget* parent);
    ~BottomsPanel() override;

    bool MayGoOn() override;

private:
    void OnToothChosen() override;
    /// An arrow for the direction in which the crown comes off, and colours where the tooth holds it back.
    void ShowDirection();
    /// Colours the undercuts that are deeper than allowed.
    void ShowUndercuts() const;
    bool IsDone(const CrownDesign& design, int tooth) const override;

    /// Lets the user draw, or ends that when it is on already.
    void Draw(xCrownBridgeCrownBottomsWidget::Draws what);
    /// Takes over what was drawn, and ends the tool. False when nobody was drawing.
    bool KeepDrawing();
    void EndDrawing();
    void AddCopings();
    void ShowBottoms();
    void Make(const QString& step, std::optional<int> tooth);

    TCrownBottomWidgetParams m_params;
    QLabel* m_bridge;
};
