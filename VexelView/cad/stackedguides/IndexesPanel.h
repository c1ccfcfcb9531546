/*
 * Declares the panel for the abutment indexes and the parameters behind its controls. The numbers
 * in m_params serve two ends: they are the sizes for the next index, and they show and change
 * those of the selected one.
 */
#pragma once

#include "VexelCAD/library/stackedguides/AbutmentIndex.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"

class PlacedList;

class xVadoraPluginAbutmentIndexesParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Length, QObject::tr("Length"), "mm", 3.5f, 0.1f, 20, 0.1f, 0)
    PARAM_NUMBER(float, Width, QObject::tr("Width"), "mm", 3, 0.1f, 20, 0.1f, 1)
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 3, 0.1f, 20, 0.1f, 2)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 3)
    PARAM_BUTTON(AddAbutmentIndex, QObject::tr("Add Abutment Index"), 7)
    PARAM_BUTTON(RemoveLastAbutmentIndex, QObject::tr("Remove Last Abutment Index"), 8)
    PARAM_BUTTON(RemoveSelectedAbutmentIndex, QObject::tr("Remove Selected Abutment Index"), 9)
    PARAM_BUTTON(RemoveAllAbutmentIndexes, QObject::tr("Remove All Abutment Indexes"), 10)
};

/// The notches of the carrier guide beside tilted abutments.
class IndexesPanel : public StackedPanel {
public:
    IndexesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~IndexesPanel() override;

private:
    void Place();
    void Resize(bool all);
    // The predicate is asked once for each row, with the row and the count of rows before the
    // removal.
    void Remove(const QString& what, const std::function<bool(int row, int rows)>& goes);
    // Every change to the indexes has to pass through here, so that the tool is never left on
    // objects that are gone.
    void Apply(const QString& what, const Act<StackedGuideDesign>& act);
    void ShowSizes();
    void Follow();
    TVadoraPluginAbutmentIndexParams Sizes() const;

    // Its callbacks capture the panel, and the controls made from it are deleted in the
    // destructor, before this member goes.
    xVadoraPluginAbutmentIndexesParams m_params;
    PlacedList* m_list;
};
