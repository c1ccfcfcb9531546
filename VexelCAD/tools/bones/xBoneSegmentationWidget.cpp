/*
 * Collects the seeds that the user brushes in 2D slices and shows them there as coloured fills,
 * next to the CT values between two thresholds. The list of seeds is what counts, and the label
 * volumes are redrawn from it. A drag goes from OnMouseLeftBeginDrag, which keeps the seeds as
 * they were, through Paint to OnMouseLeftEndDrag, which makes one step of undo of it. Seeds lie in
 * world coordinates, so a view that shows another space gets a label volume of its own. Work on
 * bones goes out through callbacks, which may be empty.
 */
#include "VexelCAD/tools/bones/xBoneSegmentationWidget.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/tools/base/SwapUndo.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/ColorText.h"

using ml::vec3d;
using ml::vec3f;

static constexpr const char *Context = "BoneSegmentation", *UpperKey = "BoneThresholdUpper";
// Stands in the settings for "no upper limit", and is clamped to the range of the CT when it is
// read.
static constexpr float Brightest = 1e9f;
static OfStudy<bool> brushing(false);  ///< undo must not end it

/// Nothing is painted there yet.
static void Prepare(vtkImageData& painted, vtkImageData* ct) {
    constexpr double Finest = 0.5, Most = 3e7;  // mm; voxels
    const ml::voxel::grid g(ct);
    const ml::vec3d size(g.size[0] * g.spacing.x, g.size[1] * g.spacing.y, g.size[2] * g.spacing.z);
    // Voxels are cubes that grow with the volume, to bound the memory. A cube of 100 mm would need
    // 0.32 mm and gets 0.5, so 201 voxels a side; one of 200 mm gets cbrt(8e6 / 3e7) = 0.64 mm,
    // about 311 a side.
    const double side = std::max(Finest, std::cbrt(size.x * size.y * size.z / Most));
    painted.SetSpacing(side, side, side);
    painted.SetOrigin(ct->GetOrigin());
    painted.SetDimensions(static_cast<int>(size.x / side) + 1, static_cast<int>(size.y / side) + 1,
                          static_cast<int>(size.z / side) + 1);
    painted.AllocateScalars(VTK_SIGNED_CHAR, 1);
    // AllocateScalars leaves the memory as it was, so the zeros have to be written.
    std::fill_n(static_cast<signed char*>(painted.GetScalarPointer()), painted.GetNumberOfPoints(),
                static_cast<signed char>(0));
}

// Overwrites what is there, so where balls overlap the one drawn last wins. Callers have to keep
// the order of the seeds.
static void DrawBall(vtkImageData& painted, const vec3f& place, float size, signed char value) {
    const ml::voxel::grid g(&painted);
    auto* const voxels = static_cast<signed char*>(painted.GetScalarPointer());
    // With a radius of at least one voxel, a seed inside the volume reaches the centre of some
    // voxel. A brush of 0.1 mm on voxels of 0.5 mm is drawn with a radius of 0.5, not 0.05.
    const float radius = std::max(size, static_cast<float>(g.spacing.x));
    std::array<int, 3> low{}, high{};
    for (int k = 0; k < 3; ++k) {
        // Both are counted in voxels. At 10 mm from the origin, with a radius of 1 and voxels of
        // 0.5, they are 20 and 2, so the loops run from 18 to 22. For a ball far outside, low
        // passes high or the test of the distance fails, and nothing is written.
        const double at = (place[k] - g.origin[k]) / g.spacing[k], reach = radius / g.spacing[k];
        low[k] = std::max(0, static_cast<int>(std::ceil(at - reach)));
        high[k] = std::min(g.size[k] - 1, static_cast<int>(at + reach));
    }
    for (int z = low[2]; z <= high[2]; ++z)
        for (int y = low[1]; y <= high[1]; ++y)
            for (int x = low[0]; x <= high[0]; ++x)
                if (length(g.at(x, y, z) - place) <= radius) voxels[g.index(x, y, z)] = value;
    painted.Modified();
}

xBoneSegmentationWidget::xBoneSegmentationWidget(vtkImageData* ct) : xWidget(false), m_ct(ct) {
    Prepare(*m_painted, ct);
    const double* const range = ct->GetScalarRange();
    for (params::Number<float>* const threshold : {&m_params.BoneThresholdLower, &m_params.BoneThresholdUpper}) {
        threshold->Min = static_cast<float>(range[0]);
        threshold->Max = static_cast<float>(range[1]);
        threshold->DoubleRowLayout = true;
    }
    // Needs Min and Max from the loop above. Without a stored value, Brightest ends at the highest
    // value of this CT.
    m_params.BoneThresholdUpper.Value =
        m_params.BoneThresholdUpper.Clamped(m_document->ReadContextFloatSetting(Context, UpperKey, Brightest));
    m_remembered.Keep(m_params.IncludeTeeth, "IncludeTeeth");
    m_remembered.Keep(m_params.BoneThresholdLower, "BoneThresholdLower");
    m_remembered.Keep(m_params.BoneFilling, "BoneFilling");
    m_remembered.Keep(m_params.MaximalNumberOfObjects, "MaximalNumberOfObjects");
    m_remembered.Keep(m_params.AutomaticProcessing, "AutomaticProcessing");
    m_remembered.Keep(m_params.BrushAddDiameter, "BrushAddDiameter");
    m_remembered.Keep(m_params.BrushRemoveDiameter, "BrushRemoveDiameter");
    m_params.ThresholdSegmentationLabel.Title = m_params.BrushModeLabel.Title = true;
    m_params.AutomaticSegmentationLabel.Title = m_params.AutomaticSegSpacer1.BottomBorder = true;
    for (const bool upper : {true, false}) {
        params::Button& find = upper ? m_params.MaxillaSegmentAutomatic : m_params.MandibleSegmentAutomatic;
        find.AIIconAdded = true;
        Bind(find, [this, upper] {
            if (FindJaw) FindJaw(upper, m_params.IncludeTeeth.Value);
        });
    }
    m_params.ViewThreshold.ChangedCallback = [this](bool, bool) { ShowThreshold(); };
    m_params.BoneThresholdLower.ChangedCallback = [this](float lower, float) {
        // The upper threshold is pushed ahead: if both come to 1500, it goes to 1501. The callback
        // of the other one pushes the opposite way, and its condition no longer holds after this,
        // so the two do not chase each other.
        if (lower >= m_params.BoneThresholdUpper.Value) m_params.SetBoneThresholdUpperEmit(lower + 1, false);
        ShowThreshold();
    };
    m_params.BoneThresholdUpper.ChangedCallback = [this](float upper, float) {
        if (upper <= m_params.BoneThresholdLower.Value) m_params.SetBoneThresholdLowerEmit(upper - 1, false);
        const bool all = upper >= m_params.BoneThresholdUpper.Max;  // the next CT may be brighter
        // The top of the range is stored as Brightest, not as its number. Otherwise a limit of
        // 3071 from one CT would cut off the values above it in a CT that reaches 4095.
        m_document->WriteContextFloatSetting(Context, UpperKey, all ? Brightest : upper);
        ShowThreshold();
    };
    // Set before the callback is there, so FollowBrushMode is called by hand at the end of the
    // constructor.
    m_params.BrushMode.Value = *brushing;
    m_params.BrushMode.ChangedCallback = [this](bool on, bool) {
        *brushing = on;
        if (on) m_params.SetViewThresholdEmit(true, true);  // with it the seeds are seen
        FollowBrushMode();
    };
    // What is freed around a seed is never less than the seed.
    m_params.BrushAddDiameter.ChangedCallback = [this](float add, float) {
        // Equal diameters are left alone, which ends the exchange with the callback below. Adding
        // 5 mm with 3 mm to remove raises the latter to 5; removing 1 mm with 2 mm to add lowers
        // the latter to 1.
        if (add > m_params.BrushRemoveDiameter.Value) m_params.SetBrushRemoveDiameterEmit(add, false);
    };
    m_params.BrushRemoveDiameter.ChangedCallback = [this](float remove, float) {
        if (remove < m_params.BrushAddDiameter.Value) m_params.SetBrushAddDiameterEmit(remove, false);
    };
    Bind(m_params.BoneSegment, [this] {
        if (Segment) Segment(GetWindow(), m_seeds);
    });
    m_params.ExportSegmentations.Visible =
        m_document->ReadContextIntegerSetting("Reference_Segmentation_Tools", "Enabled", 0) != 0;
    m_params.ImportSegmentation.Visible = ReadIntegerSetting("Custom", "IMPORT_SEGMENTATION", 0) != 0;
    Bind(m_params.ExportSegmentations, [this] {
        if (Export) Export();
    });
    Bind(m_params.ImportSegmentation, [this] {
        if (Import) Import();
    });
    Bind(m_params.ClearSeeds, [this] {
        if (m_seeds.empty()) return;
        // Copied first, since SetSeeds replaces the list and the step of undo needs the old one.
        std::vector<BoneSeed> before = m_seeds;
        SetSeeds({});
        Finish(std::move(before), QObject::tr("Clear Seeds"));
    });
    SetSeeds({});
    FollowBrushMode();
}

void xBoneSegmentationWidget::FollowBrushMode() {
    const bool on = *brushing;
    m_params.SetBrushAddDiameterEnable(on);
    m_params.SetBrushRemoveDiameterEnable(on);
    m_params.SetForegroundLabelEnable(on);
    m_params.SetBackgroundLabelEnable(on);
    m_params.SetHardRemoveLabelEnable(on);
    if (!on) m_brush.Hide();
    xDocument::GetDocumentState()->SceneRefresh();
}

BoneWindow xBoneSegmentationWidget::GetWindow() const {
    return {m_params.BoneThresholdLower.Value, m_params.BoneThresholdUpper.Value, m_params.BoneFilling.Value,
            m_params.MaximalNumberOfObjects.Value, m_params.AutomaticProcessing.Value};
}

// Expects the new seeds in m_seeds already. The step holds a reference to that member and swaps it
// with `before`, so the same step serves undo and redo.
void xBoneSegmentationWidget::Finish(std::vector<BoneSeed> before, const QString& step) {
    const auto undone = [this] {
        // The swap changes just the list; this redraws the volumes and sets the button. The
        // argument is a copy, so the member can be assigned from it.
        SetSeeds(m_seeds);
        if (Painted) Painted();
    };
    xDocument::GetUndoManager()->PushPop(
        this, std::make_unique<SwapUndo<std::vector<BoneSeed>>>(m_seeds, std::move(before), undone), step,
        TUndoEvent::Refresh);
    if (Painted) Painted();
}

// Draws everything anew, because a voxel does not tell which seeds covered it. Taking one seed
// away this way brings back what it had hidden of its neighbours.
void xBoneSegmentationWidget::SetSeeds(std::vector<BoneSeed> seeds) {
    m_seeds = std::move(seeds);
    Clear();
    for (const BoneSeed& seed : m_seeds) Draw(seed);
    m_params.SetClearSeedsEnable(!m_seeds.empty());
    xDocument::GetDocumentState()->SceneRefresh();
}

void xBoneSegmentationWidget::Clear() {
    const auto clear = [](vtkImageData* painted) {
        std::fill_n(static_cast<signed char*>(painted->GetScalarPointer()), painted->GetNumberOfPoints(),
                    static_cast<signed char>(0));
        painted->Modified();
    };
    clear(m_painted);
    // Views without a volume of their own show m_painted, which is cleared above.
    for (const auto& [view, fills] : m_fills)
        if (fills.painted) clear(fills.painted);
}

void xBoneSegmentationWidget::Draw(const BoneSeed& seed) {
    const signed char value = seed.bone ? 1 : -1;
    DrawBall(*m_painted, seed.place, seed.radius, value);
    for (const auto& [view, fills] : m_fills)
        if (fills.painted)
            DrawBall(*fills.painted, vec3f(dynamic_cast<const xViewWidget*>(view)->FromWorld(vec3d(seed.place))),
                     seed.radius, value);
}

// Needs m_stroke to be set, which OnMouseLeftBeginDrag does before its first call.
void xBoneSegmentationWidget::Paint(int x, int y, const xViewWidget* view) {
    const auto* const slice = dynamic_cast<const x2DViewWidget*>(view);
    if (!slice) return;
    const vec3f place(slice->ToWorld(slice->PickedWorldPoint(x, y)));
    const float radius = m_params.BrushAddDiameter.Value / 2;
    if (*m_stroke == TModifierKeys::ShiftControl) {
        // Places are thinned out to half the reach: at 15 mm to remove, the reach is 7.5 and a new
        // one is taken after more than 3.75 mm. They stay out of m_seeds, so such a stroke makes
        // no step of undo.
        if (m_freed.empty() || length(m_freed.back().place - place) > GetReach() / 2)
            m_freed.push_back({place, GetReach(), BoneSeed::Free});
        return;
    }
    std::vector<BoneSeed> seeds = m_seeds;
    if (*m_stroke == TModifierKeys::Alt) {
        // Takes away seeds whose centre is within reach, whichever stroke they came from. If none
        // is hit, the redrawing is spared.
        if (!std::erase_if(seeds, [&](const BoneSeed& s) { return length(s.place - place) < GetReach(); })) return;
        return SetSeeds(std::move(seeds));
    }
    // Within a stroke, seeds keep at least half a radius apart: 0.5 mm for a brush of 2 mm. The
    // comparison of sizes lets a new stroke place its first seed even right on the last one of the
    // stroke before.
    if (!m_seeds.empty() && m_seeds.size() > m_before.size() && length(m_seeds.back().place - place) < radius / 2)
        return;
    const BoneSeed& seed = m_seeds.emplace_back(BoneSeed{place, radius, *m_stroke == TModifierKeys::Control});
    Draw(seed);
    m_params.SetClearSeedsEnable(true);
    for (const auto& [shown, fills] : m_fills) xDocument::GetDocumentState()->SceneRefresh(shown);
}

bool xBoneSegmentationWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (keys == TModifierKeys::None || view->IsViewMode3D() || !*brushing) return false;
    // The keys at the press decide for the whole stroke, whatever is held later.
    m_stroke = keys;
    m_before = m_seeds;
    Paint(x, y, view);
    return true;
}

bool xBoneSegmentationWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    // Between strokes the brush follows the keys held now, as a preview of what a press would do.
    if (*brushing) ShowBrush(x, y, m_stroke.value_or(keys), view);
    if (!m_stroke) return false;
    Paint(x, y, view);
    return true;
}

bool xBoneSegmentationWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    // The stroke is over before any callback runs, and a release without a stroke is left to
    // others.
    if (!std::exchange(m_stroke, std::nullopt)) return false;
    if (const auto freed = std::exchange(m_freed, {}); !freed.empty() && Freed) Freed(freed);
    // An Alt stroke that hit nothing leaves the lists equal and adds no step.
    if (m_seeds != m_before) Finish(std::move(m_before), QObject::tr("Bone Brushing"));
    return true;
}

/// What a stroke would mark, and how far around it a bone may change.
void xBoneSegmentationWidget::ShowBrush(int x, int y, TModifierKeys keys, const xViewWidget* view) {
    const auto* const slice = dynamic_cast<const x2DViewWidget*>(view);
    // Keys that place no seed get an inner radius of 0, so what remains is the reach.
    const bool marks = keys != TModifierKeys::Alt && keys != TModifierKeys::ShiftControl;
    const xColor color = keys == TModifierKeys::Shift ? xColor(1, 0.24f, 0.24f) : xColor(0, 1, 0);
    if (slice)
        m_brush.ShowInSlices(slice->ToWorld(slice->PickedWorldPoint(x, y)),
                             marks ? m_params.BrushAddDiameter.Value / 2 : 0, GetReach(), color, false);
    else
        m_brush.Hide();
    for (const auto& [shown, fills] : m_fills) xDocument::GetDocumentState()->SceneRefresh(shown);
}

bool xBoneSegmentationWidget::OnMouseWheel(double delta, TModifierKeys keys, xViewWidget* view) {
    if (view->IsViewMode3D() || !*brushing) return false;
    // The keys match those of the strokes loosely: Control sizes the seed, Shift the reach. A
    // delta of 1 changes the diameter by 0.5 mm.
    if (keys == TModifierKeys::Shift)
        m_params.SetBrushRemoveDiameterEmit(m_params.BrushRemoveDiameter.Value + static_cast<float>(delta) / 2, true);
    else if (keys == TModifierKeys::Control)
        m_params.SetBrushAddDiameterEmit(m_params.BrushAddDiameter.Value + static_cast<float>(delta) / 2, true);
    else
        return false;
    return true;
}

bool xBoneSegmentationWidget::OnKeyPress(int key, bool, TModifierKeys keys, xViewWidget*) {
    if (key != Qt::Key_Space || keys != TModifierKeys::Control) return false;
    m_params.SetViewThresholdEmit(!m_params.ViewThreshold.Value, true);
    return true;
}

void xBoneSegmentationWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_brush.OnViewWidgetEvent(view, event);
    if (view->IsViewMode3D() || !view->GetPlane()) return;
    if (event == TViewEvent::Closed) return (void)m_fills.erase(view);
    const auto [own, added] = m_fills.try_emplace(view);
    const Fills& fills = own->second;
    // The fills are null until Add has run, so it comes before the event is passed on, whichever
    // event is the first from this view.
    if (added) Add(view, own->second);
    fills.threshold->OnViewWidgetEvent(event);
    fills.seeds->OnViewWidgetEvent(event);
}

void xBoneSegmentationWidget::Add(xView* view, Fills& fills) {
    const auto* const slice = dynamic_cast<const x2DViewWidget*>(view);
    vtkImageData* ct = m_ct;
    if (slice && !slice->ShowsWorld() && slice->GetDataset()) {
        ct = slice->GetDataset()->GetImage();
        fills.painted = vtkSmartPointer<vtkImageData>::New();
        Prepare(*fills.painted, ct);
        // Draw reaches the new volume because it is already in m_fills. The other volumes are
        // drawn over as well, in the same order, so they end up unchanged.
        for (const BoneSeed& seed : m_seeds) Draw(seed);
    }
    fills.threshold = std::make_unique<VolumeFill>(view, ct, m_place);
    fills.seeds = std::make_unique<VolumeFill>(view, fills.painted ? fills.painted : m_painted, m_place);
    // Four bytes of colour and opacity go with each value: red at -1, nothing at -0.5, green at
    // 0.5 and at 1.
    fills.seeds->SetColors({}, 1, false,
                           {{-1, -0.5, 0.5, 1}, {255, 60, 60, 200, 0, 0, 0, 0, 60, 255, 90, 200, 60, 255, 90, 200}});
    ShowThreshold(fills);
}

void xBoneSegmentationWidget::ShowThreshold() {
    for (const auto& [view, fills] : m_fills) {
        ShowThreshold(fills);
        xDocument::GetDocumentState()->SceneRefresh(view);
    }
}

void xBoneSegmentationWidget::ShowThreshold(const Fills& fills) const {
    constexpr double Edge = 20;  // a colour has to be wider than a step of the table
    const double lower = m_params.BoneThresholdLower.Value, upper = m_params.BoneThresholdUpper.Value;
    const QColor chosen = getRGBFromString(ReadStringSetting("Segmentation", "Bone_Threshold_Color", "0, 255, 0"));
    const auto red = static_cast<unsigned char>(chosen.red()), green = static_cast<unsigned char>(chosen.green()),
               blue = static_cast<unsigned char>(chosen.blue());
    VolumeColors colors{{lower - Edge, lower}, {0, 0, 0, 0, red, green, blue, 110}};
    // With 400 and 1500 the values are 380, 400, 1500, 1520 and the opacities 0, 110, 0, 0. With
    // the upper threshold at its maximum they are 380, 400, 420 and 0, 110, 110, so no entry ends
    // the colour.
    const bool cut = upper < m_params.BoneThresholdUpper.Max;
    colors.values.push_back(cut ? upper : lower + Edge);
    colors.colors.insert(colors.colors.end(), {red, green, blue, static_cast<unsigned char>(cut ? 0 : 110)});
    if (cut) {
        colors.values.push_back(upper + Edge);
        colors.colors.insert(colors.colors.end(), {0, 0, 0, 0});
    }
    fills.threshold->SetColors({}, 1, false, colors);
    // The switch hides the threshold alone; the fill of the seeds is not touched.
    fills.threshold->SetVisibility(m_params.ViewThreshold.Value);
}
