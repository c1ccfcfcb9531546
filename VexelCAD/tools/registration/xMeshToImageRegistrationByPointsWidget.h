#pragma once

#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/OtherObjects.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/registration/PointPairs.h"

class PictureRefinement;

class xMeshToImageRegistrationByPointsParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(To, QObject::tr("To:"), {}, {}, 0, 0)
    PARAM_BUTTON(ClearLastToPoint, QObject::tr("Remove Left Point"), 1)
    PARAM_BUTTON(ClearLastFromPoint, QObject::tr("Remove Right Point"), 1)
    PARAM_BUTTON(ClearPoints, QObject::tr("Clear All Points"), 2)
    PARAM_BUTTON(Fit, QObject::tr("Fit"), 3)
    PARAM_BUTTON(Adjust, QObject::tr("Adjust Placement"), 4)
    PARAM_SWITCH(ReOrientateWidget, QObject::tr("Re-Orientate Widget"), false, 5)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 6)
    PARAM_BUTTON(Edit, QObject::tr("Edit"), 6)
};

/// Brings a picture of the patient onto a scan, so that it shows what one sees from there. The picture stands beside
/// the scan and faces the viewer, who turns the scan to how the picture shows it and marks the same places on both.
/// What was found can be corrected before the picture moves.
class xMeshToImageRegistrationByPointsWidget : public xMeshEditWidget, private IxActiveCameraEvent {
public:
    static constexpr TTool Kind{134};

    explicit xMeshToImageRegistrationByPointsWidget(xMeshLabel* picture);
    ~xMeshToImageRegistrationByPointsWidget() override;

    /// What stands for the picture while it is marked.
    const xMeshLabel& GetStand() const { return m_stand; }
    /// Null while points are marked.
    PictureRefinement* GetRefinement() const { return m_refinement; }

    /// For panels that have a list of their own to choose the scan from.
    void SetOther(const xMeshLabel& other) { ChooseOnly(m_params, other); }

    QString GetLabel() const override { return QObject::tr("Fit By Points"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

protected:
    void OnStarted() override;

private:
    xMeshLabel* GetOther() const { return FindChosen(m_params.To); }
    void OnActiveCameraChange(IxActiveCameraEvent*, xView* view) override;
    void ChooseOther();
    void BorrowLooks();
    void StandBeside(const xMeshLabel& other, const xView& view);
    void UpdateButtons();
    void Fit();
    /// The user corrects the picture after this move.
    void Refine(vtkMatrix4x4* move);
    void Apply();
    void EndRefinement();

    xMeshToImageRegistrationByPointsParams m_params;
    std::vector<std::unique_ptr<BorrowedLook>> m_looks;
    xMeshLabel m_stand;  ///< not in the document
    PointPairs m_pairs;
    PictureRefinement* m_refinement = nullptr;
};
