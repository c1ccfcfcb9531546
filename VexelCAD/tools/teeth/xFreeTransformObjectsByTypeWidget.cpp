#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/teeth/xLaplacianLandmarkWidget.h"
#include "VexelCAD/tools/teeth/xSetTeethMarkersWidget.h"
#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"

using teeth::ToothPose;

namespace {

/// The same change in a mirror that stands across the row.
ToothPose Reflected(ToothPose change) {
    change.x.y = -change.x.y, change.z.y = -change.z.y, change.origin.y = -change.origin.y;
    change.y.x = -change.y.x, change.y.z = -change.y.z;
    return change;
}

}  // namespace

xFreeTransformObjectsByTypeWidget::xFreeTransformObjectsByTypeWidget(xMeshLabel* tooth) : xTeethSetupWidget(tooth) {
    for (const auto& [button, mode] :
         {std::pair(&m_modes.MoveTeeth, Mode::Move), std::pair(&m_modes.RotateTeeth, Mode::Rotate),
          std::pair(&m_modes.ScaleTeeth, Mode::Scale), std::pair(&m_modes.StretchTeeth, Mode::Stretch)})
        Bind(*button, [this, mode] { SetMode(mode); });
    // One way of resolving at a time.
    const auto resolve = [this](bool on, bool) {
        const auto free = [&](const params::Switch& own) { return !Resolves() || own.Value; };
        m_options.SetResolveWithoutChainEnable(free(m_options.ResolveWithoutChain));
        m_options.SetResolveWithOcclusionEnable(free(m_options.ResolveWithOcclusion));
        m_options.SetResolveWithoutOcclusionEnable(free(m_options.ResolveWithoutOcclusion));
        if (on && !m_options.ResolveWithoutChain.Value) Rearrange([this](auto& row) { Resolve(row); });
    };
    for (params::Switch* const element :
         {&m_options.ResolveWithoutChain, &m_options.ResolveWithOcclusion, &m_options.ResolveWithoutOcclusion})
        element->ChangedCallback = resolve;
    SetHint(QObject::tr("Drag the handles or the tooth itself."));
    SetMode(Mode::Move);
    SetTeeth({});
}

void xFreeTransformObjectsByTypeWidget::SetMode(Mode mode) {
    m_modes.SetMoveTeethState(mode == Mode::Move);
    m_modes.SetRotateTeethState(mode == Mode::Rotate);
    m_modes.SetScaleTeethState(mode == Mode::Scale);
    m_modes.SetStretchTeethState(mode == Mode::Stretch);
    const bool sizes = mode == Mode::Scale || mode == Mode::Stretch;
    m_handles.SetTranslationOptions(mode == Mode::Move ? 15 : 0);
    m_handles.SetRotationOptions(sizes ? 0 : 15);
    m_handles.SetScaleOptions(mode == Mode::Scale ? 15 : mode == Mode::Stretch ? 7 : 0);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xFreeTransformObjectsByTypeWidget::OnTeethSet() {
    const bool paired = m_active >= 0 && std::ranges::any_of(m_row, [this](const teeth::RowTooth& tooth) {
                            return tooth.number == teeth::MirroredNumber(Active().number);
                        });
    m_options.MirrorPlacement.Visible = paired;
    const bool others = m_row.size() > 1;
    m_options.CollisionOptions.Visible = m_options.ResolveWithoutChain.Visible = others;
    m_options.ResolveWithoutOcclusion.Visible = others;
    m_options.ResolveWithOcclusion.Visible = HasBothJaws();
}

void xFreeTransformObjectsByTypeWidget::Move(std::vector<teeth::RowTooth>& row, const ToothPose& moved) const {
    const ToothPose change = Active().pose.Inverse() * moved * Active().pose;
    row[m_active].pose = moved * Active().pose;
    if (!m_options.MirrorPlacement.Value) return;
    for (teeth::RowTooth& tooth : row)
        if (tooth.number == teeth::MirroredNumber(Active().number)) tooth.pose = tooth.pose * Reflected(change);
}

bool xFreeTransformObjectsByTypeWidget::Resolves() const {
    return m_options.ResolveWithoutChain.Value || m_options.ResolveWithOcclusion.Value ||
           m_options.ResolveWithoutOcclusion.Value;
}

void xFreeTransformObjectsByTypeWidget::Resolve(std::vector<teeth::RowTooth>& row) const {
    if (!m_options.ResolveWithoutChain.Value) {
        teeth::CloseContacts(row);
        if (HasBothJaws() && m_options.ResolveWithOcclusion.Value) m_bite->Close(row, false);
        return;
    }
    std::vector<int> moved{Active().number};
    if (m_options.MirrorPlacement.Value) moved.push_back(teeth::MirroredNumber(moved[0]));
    teeth::FreeTeeth(row, moved);
    if (!HasBothJaws()) return;
    for (std::size_t i = 0; i < row.size(); ++i) {
        if (!std::ranges::count(moved, row[i].number)) continue;
        const ml::vec3d up = ml::normalized(row[i].pose.z);
        row[i].pose = row[i].pose.Moved(up * std::min(0.0, m_bite->FreeWay(row, i, up)));
    }
}

void xFreeTransformObjectsByTypeWidget::Settle() {
    if (!Resolves()) return;
    std::vector<teeth::RowTooth> row = m_row;
    Resolve(row);
    PlaceAll(row);
}

void RegisterTeethTools() {
    RegisterMeshTool<xTeethChainsWidget>();
    RegisterMeshTool<xFreeTransformObjectsByTypeWidget>();
    RegisterMeshTool<xLaplacianLandmarkWidget>();
    RegisterMeshTool<xReorientateTeethChainWidget>();
    RegisterMeshTool<xSetTeethMarkersWidget>();
}
