#pragma once

#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/review/FinishedBody.h"
#include "VexelView/cad/abutments/AbutmentPanels.h"
#include "VexelView/cad/crowns/ShapePanels.h"

class xWaxupAbutmentParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Shape, QObject::tr("Abutment Shape"), {0, 1, 2},
                   {QObject::tr("Standard"), QObject::tr("Cylindrical"), QObject::tr("Angular")}, 0, 0)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 0.8f, 0, 2, 0.1f, 1)
    PARAM_NUMBER(float, ShrinkValue, QObject::tr("Shrink Value"), "mm", 0.8f, 0, 5, 0.1f, 2)
    PARAM_NUMBER(float, Angle, QObject::tr("Angle"), QString(QChar(0xb0)), 0, 0, 30, 1, 3)
    PARAM_NUMBER(float, BottomRadius, QObject::tr("Bottom Radius"), "mm", 0.5f, 0.05f, 2, 0.05f, 4)
    PARAM_SWITCH(FlatTop, QObject::tr("Flat Top"), false, 5)
    PARAM_BUTTON(ApplyToSelected, QObject::tr("Apply To Selected"), 6)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 6)

public:
    void Show(const TAbutmentParams& params);
    TAbutmentParams Get() const;

private:
    TAbutmentParams m_shown;  ///< with what has no control
};

/// The abutments under a waxup get their shape.
class WaxupAbutmentsPanel : public CrownPanel {
public:
    WaxupAbutmentsPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    bool IsDone(const CrownDesign& design, int tooth) const override {
        return design.Mesh(WaxupAbutments::Abutment, tooth);
    }
    void OnToothChosen() override;

    xWaxupAbutmentParams m_params;
};

/// Notches hold their crowns in place. The last one of the chosen abutment has handles, and its sizes are shown.
class WaxupNotchesPanel : public CrownPanel {
public:
    WaxupNotchesPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    bool IsDone(const CrownDesign& design, int tooth) const override {
        return design.Mesh(AbutmentNotches::Notch, tooth);
    }
    void OnToothChosen() override { Follow(); }
    std::vector<TAbutmentNotchParams> Notches() const;
    void Reshape();
    void Follow();

    xAbutmentNotchParams m_params;
};

/// The finished abutments, and their files.
class WaxupAbutmentFinishPanel : public ShapePanel {
public:
    WaxupAbutmentFinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent);

private:
    /// Brushes change only the outside.
    void ProtectFit() const;
    std::vector<FinishedBody> TakeBodies() const;
    /// `metadata`: with a file beside each that tells a milling partner what it is.
    void Export(TMainForm& form, std::optional<ConstructionFormat> metadata) const;
};
