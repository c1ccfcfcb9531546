#pragma once

#include "VexelCAD/tools/area/AreaOverlay.h"
#include "VexelCAD/tools/base/OtherObjects.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xMeshToMeshRegistrationMergeParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(To, QObject::tr("To:"), {}, {}, 0, 0)
    PARAM_NUMBER(float, MergeDistance, QObject::tr("Merge Distance"), "mm", 1, 0, 2, 0.05f, 1)
    PARAM_SWITCH(SimplifyMesh, QObject::tr("Simplify Mesh After Merge"), true, 2)
    PARAM_BUTTON(Merge, QObject::tr("Merge"), 3)
    PARAM_NUMBER(float, SmoothDistance, QObject::tr("Smoothing Distance"), "mm", 0.5f, 0, 5, 0.1f, 4)
    PARAM_NUMBER(int, SmoothStrength, QObject::tr("Smoothing Strength"), "", 5, 1, 10, 1, 5)
    PARAM_BUTTON(Smooth, QObject::tr("Smooth Merge Boundary"), 6)
    PARAM_BUTTON(Finalize, QObject::tr("Finalize"), 7)
};

/// Makes one closed surface of an object and another one that it was matched to. Where both show the same, which is
/// tinted beforehand, the other one counts. Then the seam can be smoothed.
class xMeshToMeshRegistrationMergeWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{98};

    explicit xMeshToMeshRegistrationMergeWidget(xMeshLabel* object);
    ~xMeshToMeshRegistrationMergeWidget() override;

    /// For panels that have a list of their own to choose the other object from.
    void SetOther(const xMeshLabel& other) { ChooseOnly(m_params, other); }

    QString GetLabel() const override { return QObject::tr("Merge"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

protected:
    void OnStarted() override { Measure(); }

private:
    class SmoothedUndo;
    xMeshLabel* GetOther() const { return FindChosen(m_params.To); }
    /// Null before the merge, and after it was undone.
    xMeshLabel* GetMerged() const { return m_document->GetMeshLabelById(m_merged); }
    void Measure();
    void ShowOverlap();
    void ShowState();
    void Merge();
    void Smooth();

    xMeshToMeshRegistrationMergeParams m_params;
    Remembered m_remembered{"Merge"};
    AreaOverlay m_overlap;
    std::vector<float> m_distances;
    int m_merged = -1;
    std::vector<unsigned char> m_original;  ///< of its points: 0 at the seam
    AreaOverlay* m_seam = nullptr;
    bool m_smoothed = false;
};
