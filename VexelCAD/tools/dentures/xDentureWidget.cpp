/*
 * Lets the user draw one contour on a jaw and hands it, with the chosen measures, to whoever set
 * the callbacks; nothing here builds or removes a base. Set fills the panel and the curve, the
 * user edits both, and Finish reads them back and calls Generate. Between these two the panel
 * holds newer measures than m_values. Generate, Delete and Propose may stay unset and are then
 * skipped.
 */
#include "VexelCAD/tools/dentures/xDentureWidget.h"

#include "VexelCAD/library/dentures/PullBorder.h"
#include "VexelCAD/tools/area/CurveProposal.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;
using ml::vec3f;

void xDentureBaseParams::Show(const TDentureParams& values) {
    SetOffsetEmit(values.Offset, false);
    SetThicknessEmit(values.Thickness, false);
    SetPerimeterThicknessEmit(values.PerimeterThickness, false);
    SetGingivaExtensionEmit(values.GingivaExtension, false);
    SetGingivaThicknessEmit(values.GingivaThickness, false);
    SetGingivaSmoothnessEmit(values.GingivaSmoothness, false);
}

// Overwrites just these six fields, so whatever else the structure got from Set reaches Generate
// unchanged.
void xDentureBaseParams::Take(TDentureParams& values) const {
    values.Offset = Offset.Value;
    values.Thickness = Thickness.Value;
    values.PerimeterThickness = PerimeterThickness.Value;
    values.GingivaExtension = GingivaExtension.Value;
    values.GingivaThickness = GingivaThickness.Value;
    values.GingivaSmoothness = GingivaSmoothness.Value;
}

void xDentureBaseParams::SetForSplints() {
    // The declared range of both begins at 1 mm; from here on a value such as 0.5 mm lies within
    // it.
    constexpr float Thinnest = 0.3f;
    Thickness.Min = PerimeterThickness.Min = Thinnest;
    SetGingivaExtensionVisible(false);
    SetGingivaThicknessVisible(false);
    SetGingivaSmoothnessVisible(false);
    // The widget's constructor hides these two, as they matter only with the proposals that its
    // SetForSplints connects.
    SetCurveSmoothnessVisible(true);
    SetCurveHeightVisible(true);
}

void xDentureBaseParams::SetMade(bool made) {
    SetClearContourEnable(!made);
    SetTeethProjectionsEnable(!made);
    SetOffsetEnable(!made);
    SetThicknessEnable(!made);
    SetPerimeterThicknessEnable(!made);
    SetGingivaExtensionEnable(!made);
    SetGingivaThicknessEnable(!made);
    SetGingivaSmoothnessEnable(!made);
    SetCurveSmoothnessEnable(!made);
    SetCurveHeightEnable(!made);
    SetGenerateBaseEnable(!made);
    SetDeleteBaseEnable(made);
}

xDentureWidget::xDentureWidget(xMeshLabel* jaw) : xMeshEditWidget(jaw, false), m_contour(jaw, this) {
    m_parts.Add(m_contour);
    // m_holes is still empty here. SetHoles later fills the same data, so the marks are registered
    // just once.
    m_unknown.Add(m_holes, xColor(1, 0.55f, 0, 1));
    m_contour.Pull = dentures::PullBorder;
    m_params.SetTeethProjectionsVisible(false);
    m_params.SetCurveSmoothnessVisible(false);
    m_params.SetCurveHeightVisible(false);
    Bind(m_params.ClearContour, [this] { m_contour.Edit({}, false); });
    m_params.TeethProjections.ChangedCallback = [this](bool on, bool) { m_outlines.Show(on); };
    Bind(m_params.GenerateBase, [this] { Finish(); });
    Bind(m_params.DeleteBase, [this] {
        // Called through a copy: if the callback ends this tool, the member goes while the
        // function is still running.
        if (const auto remove = Delete) remove();
    });
}

void xDentureWidget::SetForSplints() {
    m_params.SetForSplints();
    FollowProposal(m_params, *m_document, [this](float height, int smoothness) {
        // Looked up when a proposal is wanted, so the owner may set Propose after this call.
        if (Propose) Propose(height, smoothness);
    });
}

void xDentureWidget::Set(const std::vector<vec3f>& contour, const TDentureParams& values, bool made) {
    m_values = values;
    m_params.Show(values);
    m_params.SetMade(made);
    // Closed from three points on, the number that Finish asks for too. With two, closing would
    // only lead back along the same line.
    m_contour.SetControlPoints({contour.begin(), contour.end()}, contour.size() > 2);
    m_contour.SetVisibility(!made);
    SetHint(made ? QString()
            : contour.empty()
                ? QObject::tr("Click a contour around the jaw, then press \"%1\".").arg(m_params.GenerateBase.Label)
                : QObject::tr("Pull the line to where the base is to end, then press \"%1\".")
                      .arg(m_params.GenerateBase.Label));
}

void xDentureWidget::SetHoles(const std::vector<std::vector<vec3f>>& holes) {
    constexpr double Radius = 0.25;
    shapes::SetTubes(m_holes, holes, true, Radius);
}

// Gives the points that were set, not the finer path between them, narrowed from double to float.
std::vector<vec3f> xDentureWidget::GetContour() const {
    std::vector<vec3f> contour;
    for (const vec3d& p : m_contour.GetControlPoints()) contour.emplace_back(p);
    return contour;
}

void xDentureWidget::SetTeeth(const std::vector<std::pair<xPolyData*, vec3d>>& teeth) {
    m_outlines.Set(*m_object, teeth);
    // Without teeth there is nothing to outline, so the switch goes as well.
    m_params.SetTeethProjectionsVisible(!teeth.empty());
}

void xDentureWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    // Neither the outlines nor the marks are among m_parts, so the event has to be passed on to
    // them here.
    m_outlines.OnViewWidgetEvent(view, event);
    m_unknown.OnViewWidgetEvent(view, event);
    xMeshEditWidget::OnViewWidgetEvent(view, event);
}

void xDentureWidget::Finish() {
    const std::vector<vec3f> contour = GetContour();
    if (contour.size() < 3)
        return (void)xError::ShowError(QObject::tr("At least 3 contour points have to be defined!"),
                                       QObject::tr("Warning"));
    // Taken only after the check, so a refused attempt leaves m_values as it was.
    m_params.Take(m_values);
    // It may end this tool.
    if (const auto generate = Generate) generate(m_values, contour, m_contour.GetPath(true));
}

void RegisterDentureTools() {
    RegisterMeshTool<xDentureWidget>();
}
