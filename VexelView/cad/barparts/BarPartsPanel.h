/*
 * Lets the user shape what stands on a bar, with one panel for each aspect and a set of parameters
 * behind the fields. BarPartsPanel keeps the list and the choice in it, and leaves to its
 * subclasses how the chosen part is shown. They send edits back through Apply. No panel stores the
 * design: it is taken from the workflow when needed, so the list and the fields are just a view of
 * it.
 */
#pragma once

#include "VexelCAD/reconstructions/bars/BarParts.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/MillingPanels.h"

class QListWidget;

/// What stands on the bar of a jaw, in a list: one of them is worked on.
class BarPartsPanel : public BodiesPanel {
protected:
    /// Without a kind: all.
    BarPartsPanel(CrownReconstruction& workflow, QWidget* parent, std::optional<BarPart::Kind> kind = {});

    void OnToothChosen() override;
    void List();
    // Taken anew on each call, so it includes what Apply has just changed. Keep the result in a
    // local where several parts of it have to agree.
    BarDesign Bar() const { return BarWorkflow::TakeJaw(m_workflow, Jaw()); }
    /// 0: none.
    int Number() const;
    void Next() const;
    // Decides how a row is marked in the list. Declaring it would hide the IsDone of BodiesPanel,
    // hence the using below.
    virtual bool IsDone(const BarPart&) const { return false; }
    // The number has to be one in design.parts, so callers rule out the 0 of Number() first.
    virtual void Show(const BarDesign& design, int number) = 0;
    // False when the change failed; a panel then has to put its fields right itself.
    bool Apply(const QString& what, const Act<BarDesign>& act);
    using BodiesPanel::IsDone;

private:
    // Gives the order of the rows: the row at index 1 stands for the second number here. Number()
    // and the marks both depend on it.
    std::vector<int> Numbers() const;

    // Fixed for the life of the panel; empty means that parts of different kinds share the list.
    const std::optional<BarPart::Kind> m_kind;
    QListWidget* m_list;
    // Starts at -1, before any jaw has been listed. List keeps the row only if this is still the
    // current jaw.
    int m_listed = -1;  ///< the jaw
};

// The tables build the setters from these names, so renaming a number here means renaming it in
// its table as well.
class xBarSlotsParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(Rectangled, QObject::tr("Rectangled"), false, 0)
    PARAM_NUMBER(float, Angle, QObject::tr("Angle"), QString(QChar(0xb0)), 60, 1, 90, 1, 1)
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 5, 0.1f, 10, 0.1f, 2)
    PARAM_NUMBER(float, BaseDiameter, QObject::tr("Base Diameter"), "mm", 9, 0.2f, 20, 0.1f, 3)
    PARAM_NUMBER(float, BaseRoundness, QObject::tr("Base Roundness"), "mm", 0.5f, 0, 10, 0.1f, 4)
    PARAM_NUMBER(float, Width, QObject::tr("Width"), "mm", 8.5f, 0.1f, 10, 0.1f, 5)
    PARAM_NUMBER(float, Depth, QObject::tr("Depth"), "mm", 4.5f, 0.1f, 10, 0.1f, 6)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 7)
    /// Of the edges that all of them leave.
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, 8)
};

/// The pockets that the bar gets for them.
class BarSlotsPanel : public BarPartsPanel {
public:
    BarSlotsPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    TSlotParams Get() const;
    // Goes by the switch in the panel, not by the design, so it can run before an edit is applied.
    void ShowFields();
    void Show(const BarDesign& design, int number) override;

    // The callbacks in it capture the panel, so it has to live and end with the panel, as a member
    // does.
    xBarSlotsParams m_params;
};

// All its numbers have a row in SeatFields, so Read alone makes the shape and no switch has to be
// added.
class xBarParametricScrewSeatParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, HeadDiameter, QObject::tr("Head Diameter"), "mm", 3.1f, 0.5f, 5, 0.01f, 0)
    PARAM_NUMBER(float, HeadHeight, QObject::tr("Head Height"), "mm", 2.5f, 0.1f, 10, 0.01f, 1)
    PARAM_NUMBER(float, CollarDiameter, QObject::tr("Collar Diameter"), "mm", 2.7f, 0.25f, 5, 0.01f, 2)
    PARAM_NUMBER(float, CollarHeight, QObject::tr("Collar Height"), "mm", 5, 0.1f, 15, 0.01f, 3)
    PARAM_NUMBER(float, SeatAngle, QObject::tr("Seat Angle"), QString(QChar(0xb0)), 45, 0, 89, 1, 4)
    PARAM_NUMBER(float, ChamferHeigth, QObject::tr("Chamfer Heigth"), "mm", 0.25f, 0, 1, 0.01f, 5)
    PARAM_NUMBER(float, ChamferAngle, QObject::tr("Chamfer Angle"), QString(QChar(0xb0)), 45, 1, 90, 1, 6)
    PARAM_NUMBER(float, BaseDiameter, QObject::tr("Base Diameter"), "mm", 3.5f, 0.5f, 5, 0.01f, 7)
    PARAM_NUMBER(float, BaseHeight, QObject::tr("Base Height"), "mm", 0.4f, 0, 1, 0.01f, 8)
    PARAM_NUMBER(float, BaseAngle, QObject::tr("Base Angle"), QString(QChar(0xb0)), 45, 1, 90, 1, 9)
    PARAM_NUMBER(float, BaseAngledHeight, QObject::tr("Base Angled Height"), "mm", 0.4f, 0, 1, 0.01f, 10)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 11)
};

/// What the heads of the screws sit in.
class BarSeatsPanel : public BarPartsPanel {
public:
    BarSeatsPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void Show(const BarDesign& design, int number) override;

    xBarParametricScrewSeatParams m_params;
};

// A number added here also needs a row in SpacerFields. The constructor attaches the callbacks by
// walking that table, so without a row an edit would go unnoticed.
class xBarSpacersParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 6.5f, 0.5f, 10, 0.1f, 0)
    PARAM_NUMBER(float, TopDiameter, QObject::tr("Top Diameter"), "mm", 4.5f, 0.2f, 30, 0.1f, 1)
    PARAM_NUMBER(float, TopRoundness, QObject::tr("Top Roundness"), "mm", 0.5f, 0.1f, 1.5f, 0.01f, 2)
    PARAM_NUMBER(float, BottomOffset, QObject::tr("Bottom Offset"), "mm", 0.3f, 0, 10, 0.1f, 3)
    PARAM_NUMBER(float, BottomIntDiameter, QObject::tr("Bottom Int. Diameter"), "mm", 5.5f, 0.3f, 30, 0.1f, 4)
    PARAM_NUMBER(float, BottomExtDiameter, QObject::tr("Bottom Ext. Diameter"), "mm", 5.5f, 0.3f, 30, 0.1f, 5)
    PARAM_NUMBER(float, BottomIntRoundness, QObject::tr("Bottom Int. Roundness"), "mm", 0, 0, 0.2f, 0.01f, 6)
    PARAM_NUMBER(float, BottomExtRoundness, QObject::tr("Bottom Ext. Roundness"), "mm", 0, 0, 0.2f, 0.01f, 7)
    PARAM_NUMBER(float, BottomExtension, QObject::tr("Bottom Extension"), "mm", 0, 0, 0.5f, 0.01f, 8)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 9)
};

// With its own Apply To All, the channel can go to all locators without changing the shapes of
// their spacers.
class xBarLocatorChannelParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(Skip, QObject::tr("Skip"), false, 0)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 3, 0.1f, 30, 0.01f, 1)
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 20, 0.1f, 100, 0.1f, 2)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 3)
};

/// The room that the denture leaves around the locators, and its openings above them.
class BarSpacersPanel : public BarPartsPanel {
public:
    BarSpacersPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void Show(const BarDesign& design, int number) override;
    // Sets the visibility along with the values, so both loading a part and editing the channel go
    // through it.
    void ShowChannel(const TLocatorChannelParams& channel);

    xBarSpacersParams m_params;
    xBarLocatorChannelParams m_channel;
};

/// Where the denture ends around each locator: the user clicks the edge.
class LocatorMarginsPanel : public BarPartsPanel {
public:
    LocatorMarginsPanel(CrownReconstruction& workflow, QWidget* parent);
    ~LocatorMarginsPanel() override;

private:
    // A locator is marked as done once its margin has a radius above 0; at 0 it still waits for a
    // click.
    bool IsDone(const BarPart& part) const override { return part.marginRadius > 0; }
    // Has no fields to fill: it hands the locator to the tool and ties the next click to this
    // number.
    void Show(const BarDesign& design, int number) override;
};
