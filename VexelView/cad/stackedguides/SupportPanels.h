/*
 * Two panels edit the supports of a stacked guide design, one for pins and one for sleeves, on top
 * of a base that holds the list of sites. Values pass through a pair of virtual methods: Take is
 * const and gets a site it may write to, so settings go from the panel into the design, and Show
 * gets a const site and may alter the panel, so they come back. The settings are declared as
 * parameter classes, and each panel holds its own by value. The pin panel also handles the
 * connectors between guides, with a second parameter class and a list of placed ones.
 */
#pragma once

#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"

// Declared by name only, which is enough for the pointers below. Code that calls them must include
// their headers.
class PlacedList;
class QListWidget;

/// The supports of all pins, or of all implants, in a list: one of them is worked on.
class SupportsPanel : public StackedPanel {
protected:
    // While this constructor runs the derived part doesn't exist yet, so the pure virtual Take and
    // Show can't be reached from it. That is why List is a step of its own.
    SupportsPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent, bool pins);

    /// Once the controls are there.
    void List();
    void Apply(bool toAll);
    virtual void Take(StackedSite& site) const = 0;
    virtual void Show(const StackedSite& site) = 0;
    /// 0: none.
    int Number() const;

    /// Beside its support; the chosen one's stands out.
    virtual QString LabelOf(const StackedSite& site) const { return site.name; }
    void ShowLabels();

    /// Keeps it for all guides to come, and gives it to these.
    void SetTolerance(const char* setting, float value);

    bool m_showing = false;

private:
    // Fixed for the panel's life, so the kind of site can't change under a list that is already
    // filled.
    const bool m_pins;
    QListWidget* m_list;
    std::vector<int> m_numbers;
    ToolLabels m_labels;
};

// A number row gives its start value, lowest, highest and step before its position: the pin sleeve
// support starts at 5 mm, runs from 0 to 20 and moves by 0.1. A tolerance may be 0, but the hole
// diameter stops at 0.01, so it can't become zero.
class xVadoraPluginPinSupportsConnectorsParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(CreatePinSupport, QObject::tr("Enable Pin Support"), true, 0)
    PARAM_NUMBER(float, PinSleeveSupport, QObject::tr("Pin Sleeve Support"), "mm", 5, 0, 20, 0.1f, 1)
    PARAM_NUMBER(float, PinSleeveSupportAngle, QObject::tr("Pin Sleeve Angle"), QString(QChar(0xb0)), 0, 0, 60, 1, 2)
    PARAM_NUMBER(float, PinSleeveTolerance, QObject::tr("Pin Sleeve Tolerance"), "mm", 0.12f, 0, 1, 0.01f, 3)
    PARAM_SWITCH(ParametricPinHole, QObject::tr("Parametric Pin Hole"), false, 4)
    PARAM_NUMBER(float, PinHoleDiameter, QObject::tr("Pin Hole Diameter"), "mm", 3.2f, 0.01f, 30, 0.01f, 5)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 6)
    PARAM_BUTTON(RestoreDefaultSettings, QObject::tr("Restore Default Settings"), 7)
};

// The size values 0 to 3 must stay in step with TBRGPluginConnectorParams::Size, because
// PinSupportsPanel::Size casts the selected one to it without a check. The start choice is 2,
// Large.
class StackedConnectorsParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Size, QObject::tr("Size"), {0, 1, 2, 3},
                   {QObject::tr("Small"), QObject::tr("Medium"), QObject::tr("Large"), QObject::tr("Extra Large")}, 2,
                   0)
    PARAM_BUTTON(AddConnector, QObject::tr("Add Connector"), 1)
    PARAM_BUTTON(RemoveSelectedConnector, QObject::tr("Remove Selected Connector"), 2)
    PARAM_BUTTON(RemoveAllConnectors, QObject::tr("Remove All Connectors"), 3)
};

/// The supports, and the connectors that join the guides.
class PinSupportsPanel : public SupportsPanel {
public:
    PinSupportsPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~PinSupportsPanel() override;

private:
    void Take(StackedSite& site) const override;
    void Show(const StackedSite& site) override;

    void AddConnectors();
    /// Lets one of the chosen size follow the mouse until a click puts it down.
    void PlaceConnector();
    /// The selected one gets the chosen size.
    void Resize();
    void ApplyConnectors(const QString& what, const Act<StackedGuideDesign>& act);
    void ListConnectors();
    TBRGPluginConnectorParams::Size Size() const { return TBRGPluginConnectorParams::Size(m_connectors.Size.Selected); }

    xVadoraPluginPinSupportsConnectorsParams m_params;
    StackedConnectorsParams m_connectors;
    // Null until a list is assigned, so code that can run earlier has to test it.
    PlacedList* m_placed = nullptr;
    ml::vec3d m_picked;
};

// The number of notches starts at 0, yet their height, length and rotation still hold valid values
// then, ready for when a count from 1 to 6 is chosen.
class xVadoraPluginSleeveSupportsParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(HideAdjacentSleeveSupports, QObject::tr("Hide Adjacent Sleeve Supports"), false, 0)
    PARAM_SWITCH(CreateSleeveSupport, QObject::tr("Enable Sleeve Support"), true, 1)
    PARAM_NUMBER(float, SleeveSupport, QObject::tr("Sleeve Support"), "mm", 5, 0, 20, 0.1f, 2)
    PARAM_LABEL(Wall, QString(), 3)
    PARAM_NUMBER(float, SleeveSupportAngle, QObject::tr("Sleeve Angle"), QString(QChar(0xb0)), 0, 0, 60, 1, 4)
    PARAM_NUMBER(float, SleeveTolerance, QObject::tr("Sleeve Tolerance"), "mm", 0.12f, 0, 1, 0.01f, 5)
    PARAM_COMBOBOX(Notches, QObject::tr("No. Of Notches"), {0, 1, 2, 3, 4, 5, 6}, {"0", "1", "2", "3", "4", "5", "6"},
                   0, 5)
    PARAM_NUMBER(float, NotchesHeight, QObject::tr("Notches Height"), "mm", 1.5f, 0.01f, 30, 0.01f, 6)
    PARAM_NUMBER(float, NotchesLength, QObject::tr("Notches Length"), "mm", 1, 0.01f, 10, 0.01f, 7)
    PARAM_NUMBER(float, NotchesRotation, QObject::tr("Notches Rotation"), QString(QChar(0xb0)), 180, 0, 360, 1, 8)
    PARAM_SWITCH(ParametricSleeveHole, QObject::tr("Parametric Sleeve Hole"), false, 9)
    PARAM_NUMBER(float, SleeveHoleDiameter, QObject::tr("Sleeve Hole Diameter"), "mm", 3.2f, 0.01f, 30, 0.01f, 10)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 11)
    PARAM_BUTTON(RestoreDefaultSettings, QObject::tr("Restore Default Settings"), 12)
};

class SleeveSupportsPanel : public SupportsPanel {
public:
    SleeveSupportsPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~SleeveSupportsPanel() override;

private:
    void Take(StackedSite& site) const override;
    void Show(const StackedSite& site) override;
    // The pin panel keeps the base's label, the plain site name; sleeves make their own.
    QString LabelOf(const StackedSite& site) const override;
    void ShowSupports();

    xVadoraPluginSleeveSupportsParams m_params;
};
