#pragma once

#include "VexelCAD/library/matching/SurfaceMatch.h"
#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/registration/MatchingWidget.h"

class xSTLRegistrationParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(To, QObject::tr("To:"), {}, {}, 0, 0)
    PARAM_BUTTON(Assisted, QObject::tr("Assisted"), 1)
    PARAM_COMBOBOX(Method, QObject::tr("Matching Options"), {0, 1}, {QObject::tr("By Points"), QObject::tr("By Brush")},
                   0, 2)
    PARAM_NUMBER(float, MatchingDiameter, QObject::tr("Matching Diameter"), "mm", 5, 0, 50, 1, 3)
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 10, 1, 15, 0.5f, 4)
    PARAM_SWITCH(BestFit, QObject::tr("Apply Best Fit"), true, 5)
    PARAM_BUTTON(ClearLastToPoint, QObject::tr("Remove Left Point"), 6)
    PARAM_BUTTON(ClearLastFromPoint, QObject::tr("Remove Right Point"), 7)
    PARAM_BUTTON(ClearPoints, QObject::tr("Clear All Points"), 8)
    PARAM_BUTTON(ClearToArea, QObject::tr("Clear Left Area"), 9)
    PARAM_BUTTON(ClearFromArea, QObject::tr("Clear Right Area"), 10)
    PARAM_BUTTON(ClearAreas, QObject::tr("Clear All Areas"), 11)
    PARAM_BUTTON(InvertToArea, QObject::tr("Invert Left Area"), 12)
    PARAM_BUTTON(InvertFromArea, QObject::tr("Invert Right Area"), 13)
    PARAM_BUTTON(Fit, QObject::tr("Fit"), 14)
};

/// Brings an object onto another one that shows some of the same: without any marks, by points, or by areas that the
/// user paints. While he marks, the object stands at the right of the other one, turned alike. It moves when he agrees
/// to the error.
class xSTLRegistrationWidget : public MatchingWidget {
public:
    static constexpr TTool Kind{103};

    explicit xSTLRegistrationWidget(xMeshLabel* object);

    void SetOther(const xMeshLabel& other) override { ChooseOnly(m_params, other); }
    /// The object fits into the other one, which shows it from within, such as a jaw into its denture.
    void SetCoping(bool on);
    QString GetLabel() const override { return QObject::tr("Matching"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    using Found = Result<ml::matching::Match>;
    struct Surfaces;
    xMeshLabel* GetOther() const { return FindChosen(m_params.To); }
    void ChooseOther() override;
    void ChooseMethod();
    void StandBeside(const xMeshLabel& other);
    void UpdateButtons() override;
    /// `isSure`: what is found fits everywhere. Otherwise the user is warned where the rest of the surfaces differs.
    void Match(const std::function<Found(const Surfaces&, Job&)>& find, bool isSure);
    Found ByPoints(const Surfaces& both, Job& job) const;
    Found ByAreas(const Surfaces& both, Job& job) const;

    xSTLRegistrationParams m_params;
    bool m_coping = false;
    xAreaSelectionWidget *m_left = nullptr, *m_right = nullptr;
};
