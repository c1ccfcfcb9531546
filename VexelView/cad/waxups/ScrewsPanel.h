#pragma once

#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/CrownPanel.h"

class xScrewAccessParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(Enabled, QObject::tr("Enable"), true, 0)
    PARAM_COMBOBOX(Type, QObject::tr("Type"), {0, 1}, {QObject::tr("Slot"), QObject::tr("Inclined")}, 0, 1)
    PARAM_NUMBER(float, SlotDiameter, QObject::tr("Diameter"), "mm", 3, 0.1f, 30, 0.01f, 2)
    PARAM_NUMBER(float, Inclination, QObject::tr("Inclination"), QString(QChar(0xb0)), 0, -30, 30, 1, 3)
    PARAM_NUMBER(float, Rotation, QObject::tr("Rotation"), QString(QChar(0xb0)), 0, -180, 180, 1, 4)
    PARAM_NUMBER(float, TopDiameter, QObject::tr("Top Diameter"), "mm", 2.55f, 0.1f, 30, 0.1f, 5)
    PARAM_NUMBER(float, BottomDiameter, QObject::tr("Bottom Diameter"), "mm", 3.5f, 0.1f, 30, 0.1f, 6)
    PARAM_NUMBER(float, ToleranceOffset, QObject::tr("Tolerance Offset"), "mm", 0.02f, -0.5f, 0.5f, 0.01f, 7)
    PARAM_BUTTON(SetAxisFromView, QObject::tr("Set Axis From View"), 8)

public:
    void Show(const abutments::Plan& plan);
    TPillarParams Get() const;
};

/// The channel through which each crown is screwed on. Its handles move it.
class ScrewsPanel : public CrownPanel {
public:
    ScrewsPanel(CrownReconstruction& workflow, QWidget* parent);

protected:
    void OnToothChosen() override { Follow(); }

private:
    bool IsDone(const CrownDesign& design, int tooth) const override;
    std::optional<abutments::Plan> Channel(int tooth) const { return WaxupBridge::FindChannel(m_workflow, tooth); }
    void Apply(int tooth, bool enabled, const TPillarParams& shape, const std::optional<ml::vec3f>& axis = {});
    void Follow();

    xScrewAccessParams m_params;
};
