/*
 * Gives locators and screw seats one common face, so a panel can run either through BarPartsTool.
 * It takes the buttons from GetButtons and reports through SetCount how many parts stand, which
 * enables or disables removing and turning. Picking, preview and handles come from PlacingTool;
 * the two widgets add their texts, their look and, for locators, a switch that restricts turning.
 */
#pragma once

#include "VexelCAD/tools/barparts/PlacingTool.h"

/// Parts of one kind, which come from a library.
class BarPartsTool : public PlacingTool {
public:
    // References into the widget's own parameters, not copies, so they hold only as long as the
    // widget lives.
    struct Buttons {
        params::Button &add, &removeLast, &removeAll, &fromView;
    };
    virtual Buttons GetButtons() = 0;
    /// How many stand on the bar: without any there is nothing to remove or to turn.
    virtual void SetCount(std::size_t count) = 0;

protected:
    using PlacingTool::PlacingTool;
};

class xBarLocatorsParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AddLocator, QObject::tr("Add Locator"), 0)
    PARAM_BUTTON(RemoveLastLocator, QObject::tr("Remove Last Locator"), 1)
    PARAM_BUTTON(RemoveAllLocators, QObject::tr("Remove All Locators"), 2)
    PARAM_BUTTON(FromView, QObject::tr("From View"), 3)
    PARAM_SWITCH(LockAxis, QObject::tr("Lock Axis"), false, 4)
};

class xBarLocatorsWidget : public BarPartsTool {
public:
    static constexpr TTool Kind{92};

    explicit xBarLocatorsWidget(xMeshLabel*)
        : BarPartsTool(TCADObjectType{88},
                       QObject::tr("Add a locator and click its place on the bar. Those that stand are moved by their "
                                   "handles.")) {
        // Handles that already stand take the new rotation options when the switch changes, and
        // need not wait for the next SetStanding.
        Follow(m_params.LockAxis);
    }

    Buttons GetButtons() override {
        // The order must be that of the fields in Buttons: they share one type, so a swapped pair
        // would still compile.
        return {m_params.AddLocator, m_params.RemoveLastLocator, m_params.RemoveAllLocators, m_params.FromView};
    }
    void SetCount(std::size_t count) override {
        m_params.SetRemoveLastLocatorEnable(count > 0);
        m_params.SetRemoveAllLocatorsEnable(count > 0);
        m_params.SetFromViewEnable(count > 0);
    }
    QString GetLabel() const override { return QObject::tr("Locators"); }
    TWidgetParams GetParams() override { return {{{}, &m_params, false, false}}; }

private:
    bool IsAxisLocked() const override { return m_params.LockAxis.Value; }

    xBarLocatorsParams m_params;
};

class xBarScrewSeatsParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AddScrewSeat, QObject::tr("Add Screw Seat"), 0)
    PARAM_BUTTON(RemoveLastScrewSeat, QObject::tr("Remove Last Screw Seat"), 1)
    PARAM_BUTTON(RemoveAllScrewSeats, QObject::tr("Remove All Screw Seats"), 2)
    PARAM_BUTTON(FromView, QObject::tr("From View"), 3)
};

class xBarScrewSeatsWidget : public BarPartsTool {
public:
    static constexpr TTool Kind{93};

    // No switch is followed here and IsAxisLocked stays false as in the base class, so the handles
    // get the full rotation options.
    explicit xBarScrewSeatsWidget(xMeshLabel*)
        : BarPartsTool(TCADObjectType{18},
                       QObject::tr("Add a screw and click its place on the bar. Those that stand are moved by their "
                                   "handles.")) {}

    Buttons GetButtons() override {
        return {m_params.AddScrewSeat, m_params.RemoveLastScrewSeat, m_params.RemoveAllScrewSeats, m_params.FromView};
    }
    void SetCount(std::size_t count) override {
        // With a count of 0 these three go off, with 1 or more they come on; adding is possible
        // either way.
        m_params.SetRemoveLastScrewSeatEnable(count > 0);
        m_params.SetRemoveAllScrewSeatsEnable(count > 0);
        m_params.SetFromViewEnable(count > 0);
    }
    QString GetLabel() const override { return QObject::tr("Screw Seats"); }
    TWidgetParams GetParams() override { return {{{}, &m_params, false, false}}; }

private:
    xBarScrewSeatsParams m_params;
};
