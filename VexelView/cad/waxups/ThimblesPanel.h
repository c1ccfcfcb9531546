#pragma once

#include "VexelCAD/reconstructions/waxups/WaxupThimbles.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/CrownPanel.h"

class xThimbleParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(SetDirectionFromView, QObject::tr("Set Direction From View"), -1)
    PARAM_COMBOBOX(Shape, QObject::tr("Abutment Shape"), {0, 1, 2},
                   {QObject::tr("Standard"), QObject::tr("Cylindrical"), QObject::tr("Angular")}, 0, -1)
    PARAM_NUMBER(float, ShapeRotation, QObject::tr("Shape Rotation"), QString(QChar(0xb0)), 0, -180, 180, 1, -1)
    PARAM_NUMBER(float, ShrinkValue, QObject::tr("Shrink Value"), "mm", 0.8f, 0.1f, 5, 0.1f, 0)
    PARAM_NUMBER(float, ShrinkAngle, QObject::tr("Shrink Angle"), QString(QChar(0xb0)), 5, 0, 30, 1, 1)
    PARAM_NUMBER(float, BottomRadius, QObject::tr("Bottom Radius"), "mm", 0.5f, 0.05f, 2, 0.05f, 2)
    PARAM_NUMBER(int, ShoulderValue, QObject::tr("Shoulder Value"), "", 3, 0, 10, 1, 2)
    PARAM_BUTTON(ShrinkSelected, QObject::tr("Shrink Selected"), 3)
    PARAM_BUTTON(ShrinkAll, QObject::tr("Shrink All"), 4)
    PARAM_BUTTON(OffsetByBrush, QObject::tr("Offset By Brush"), 5)
};

/// How a workflow makes what its crowns will stand on.
struct ThimbleSource {
    Role role;
    std::function<std::optional<abutments::Plan>(int tooth)> find;  ///< only its parameters and its direction count
    std::function<Act<CrownDesign>(const TAbutmentParams&, std::optional<int> tooth)> shape;
    std::function<Act<CrownDesign>(int tooth, const ml::vec3f& direction)> redirect;
    bool smoothsShoulder = false;  ///< the user says how often, in place of a radius
};

/// How much is taken off the crowns, in which direction new ones come off, and a brush for the rest.
class ThimblesPanel : public CrownPanel {
public:
    ThimblesPanel(CrownReconstruction& workflow, const ThimbleSource& source, QWidget* parent, bool pontics = false);
    ~ThimblesPanel() override;

private:
    void OnToothChosen() override;
    bool IsDone(const CrownDesign& design, int tooth) const override { return design.Mesh(m_source.role, tooth); }
    void ShowRotation(int shape);
    void Make(std::optional<int> tooth);
    /// With the marked teeth: into the same direction, or by as much from where each of them points to.
    void Redirect(const ml::vec3f& direction, bool same);
    void ShowDirection();
    void Brush();

    const ThimbleSource m_source;
    xThimbleParams m_params;
};

class xThimbleScrewParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(Extend, QObject::tr("Extend On Over-Structure"), false, 1)
    PARAM_NUMBER(float, ExtendToleranceOffset, QObject::tr("Tolerance Offset"), "mm", 0.02f, -0.5f, 0.5f, 0.01f, 2)
};

/// The same for a bridge on screws: their ways may go on through the crowns.
class WaxupThimblesPanel : public ThimblesPanel {
public:
    WaxupThimblesPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    xThimbleScrewParams m_screws;
};
