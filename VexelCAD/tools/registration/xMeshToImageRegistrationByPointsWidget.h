#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/registration/MatchingWidget.h"

class PictureRefinement;

class xMeshToImageRegistrationByPointsParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(To, QObject::tr("To:"), {}, {}, 0, 0)
    PARAM_BUTTON(ClearLastToPoint, QObject::tr("Remove Left Point"), 1)
    PARAM_BUTTON(ClearLastFromPoint, QObject::tr("Remove Right Point"), 1)
    PARAM_BUTTON(ClearPoints, QObject::tr("Clear All Points"), 2)
    PARAM_BUTTON(Fit, QObject::tr("Fit"), 3)
    PARAM_BUTTON(Assisted, QObject::tr("Assisted"), 3)
    PARAM_BUTTON(Adjust, QObject::tr("Adjust Placement"), 4)
    PARAM_SWITCH(ReOrientateWidget, QObject::tr("Re-Orientate Widget"), false, 5)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 6)
    PARAM_BUTTON(Edit, QObject::tr("Edit"), 6)
};

/// Brings a picture of the patient onto a scan, so that it shows what one sees from there. The user turns the scan to
/// how the picture beside it shows it, and marks the same places on both. What was found can be corrected before the
/// picture moves.
class xMeshToImageRegistrationByPointsWidget : public MatchingWidget {
public:
    static constexpr TTool Kind{134};

    explicit xMeshToImageRegistrationByPointsWidget(xMeshLabel* picture);

    /// Set by whoever knows where the lips are on a picture, as a closed line in its own frame. What it shows between
    /// them then corrects the user's marks.
    static std::function<std::vector<ml::vec3f>(const xMeshLabel& picture)> FindLips;

    /// Null while points are marked.
    PictureRefinement* GetRefinement() const { return m_refinement; }

    void SetOther(const xMeshLabel& other) override { ChooseOnly(m_params, other); }
    QString GetLabel() const override { return m_isAssisted ? QObject::tr("Assisted") : QObject::tr("Fit By Points"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    xMeshLabel* GetOther() const { return FindChosen(m_params.To); }
    void ChooseOther() override;
    void BorrowLooks();
    void FacePicture();
    void UpdateButtons() override;
    void Fit();
    /// Without any marks, by the patient's smile.
    void FitBySmile();
    /// The user corrects the picture after this move.
    void Refine(vtkMatrix4x4* move, bool isAssisted = false);
    void Apply();
    void EndRefinement();

    xMeshToImageRegistrationByPointsParams m_params;
    PictureRefinement* m_refinement = nullptr;
    bool m_isAssisted = false;  ///< names the step of undo
};
