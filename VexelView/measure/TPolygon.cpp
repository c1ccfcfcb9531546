/*
 * Measures a closed outline in the view it is given and carries the result through text, undo and
 * project file. The values are worked out in one place and stored; text, undo state and project
 * record use the stored copy, because none of them is handed a view to measure in. Measuring and
 * loading therefore renew the shown text only after the copy is set. A negative standard deviation
 * marks a result without voxel values all the way through.
 */
#include "VexelView/measure/TPolygon.h"

#include <QCoreApplication>
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/measure/OutlinePixels.h"
#include "VexelView/measure/SliceReader.h"

using namespace views;

namespace {

struct PolygonState : Item2DState {
    RegionStatistic Statistic;
};

}  // namespace

void TPolygon::CalculateStatistic(xViewWidgetBase& view) {
    const TRawData* const volume = Host().Volume();
    const std::vector<VolumePoint>& points = Points();
    if (!volume || points.empty()) return;
    RegionStatistic found;
    VolumeVector area;
    // Sums the cross products of a fan of triangles from the first point; half the sum's length is
    // the area of a flat outline at any tilt, and dents cancel out. A square of 4 units gives 16 +
    // 16 = 32, so 16 square units, which at a spacing of 0.25 is 1 mm². The modulo closes the
    // outline for the perimeter.
    for (std::size_t i = 0; i < points.size(); ++i) {
        const VolumePoint& next = points[(i + 1) % points.size()];
        found.Length += views::Length(next - points[i]);
        area = area + Cross(points[i] - points[0], next - points[0]);
    }
    const double unit = volume->GetDataSpacing();
    found.Length *= unit;
    found.Area = views::Length(area) / 2 * unit * unit;

    // In a 3-D view, or when no pixel inside has a value, StdDev keeps its -1.
    if (!Is3DLike(view.GetImageType())) {
        const SliceReader slice(view);
        QPolygonF outline;
        for (const VolumePoint& point : points) outline << slice.Pixel(point);
        std::vector<int> values;
        ForEachInside(outline, [&](int column, int row) {
            if (const auto value = slice.At(column, row)) values.push_back(*value);
        });
        // Minimum and maximum can't be taken from an empty list. The deviation divides by the full
        // count: 10, 20 and 30 give the root of 200 / 3, about 8.2.
        if (!values.empty()) {
            double sum = 0, squares = 0;
            for (const int value : values) sum += value;
            found.Avg = sum / double(values.size());
            for (const int value : values) squares += (value - found.Avg) * (value - found.Avg);
            found.StdDev = std::sqrt(squares / double(values.size()));
            const auto [least, most] = std::minmax_element(values.begin(), values.end());
            found.Min = *least, found.Max = *most;
        }
    }
    m_statistic = found;
    UpdateInfo(nullptr);
}

// A sculpting outline bypasses TItem2D's ending and is in sculpt mode before finish is emitted, so
// that directly connected slots find it ready for the cut.
void TPolygon::EndDraw() {
    if (GetType() == _ROI_OBJECT) return TItem2D::EndDraw();
    TObject3D::EndDraw();
    SetMode(_SCULPT_MODE);
    emit finish(GetType());
}

QString TPolygon::TextFor(const std::vector<VolumePoint>&) const {
    const RegionStatistic& s = m_statistic;
    QString text = tr("Area: %1 mm²").arg(s.Area, 0, 'f', 1) + '\n' + tr("Perimeter: %1 mm").arg(s.Length, 0, 'f', 1);
    // Zero is a real result, that of an even region, so only a negative deviation drops the value
    // lines.
    if (s.StdDev < 0) return text;
    return text + '\n' + tr("Average: %1").arg(s.Avg, 0, 'f', 1) + '\n' + tr("Max: %1").arg(s.Max, 0, 'f', 0) + '\n' +
           tr("Min: %1").arg(s.Min, 0, 'f', 0) + '\n' + tr("Std Dev: %1").arg(s.StdDev, 0, 'f', 0);
}

void TPolygon::UpdateStatusInfo(Object3DMode mode) {
    if (GetType() == _SCULPTING_OBJECT) {
        if (mode == _DRAW_END_MODE)
            Host().ShowInfo(
                QCoreApplication::translate("QObject", "Use left mouse button to select the sculpting area. "));
        return;
    }
    const char* const text = mode == _IDLE_MODE    ? "Idle"
                             : mode == _MOVE_MODE  ? "Moving Point"
                             : mode == _POINT_MODE ? "Click to move the distance point"
                             : mode == _INFO_MODE  ? "Click to move the Info position"
                             : mode == _DRAW_END_MODE
                                 ? "Use left click to define the Surface (hold SHIFT key for freehand mode). Press "
                                   "Surface button to finish drawing!"
                                 : nullptr;
    // A mode without a text leaves the status line as it was.
    if (text) Host().ShowInfo(QCoreApplication::translate("QObject", text));
}

// The kind doesn't matter: each state holds the base part and the values, as going back doesn't
// measure again.
std::unique_ptr<UndoState> TPolygon::SaveUndoState(int) {
    auto state = std::make_unique<PolygonState>();
    StoreState(*state);
    state->Statistic = m_statistic;
    return state;
}

void TPolygon::RestoreState(const UndoState& state) {
    m_statistic = dynamic_cast<const PolygonState&>(state).Statistic;
    TItem2D::RestoreState(state);
}

/// The project's names of the values.
template <class Statistic, class Visit>
static void ForEachValue(Statistic& s, const Visit& visit) {
    // Saving passes a const statistic and loading a mutable one, so both share these names and
    // can't drift apart.
    visit("Area", s.Area);
    visit("Length", s.Length);
    visit("Avg", s.Avg);
    visit("Max", s.Max);
    visit("Min", s.Min);
    visit("StdDev", s.StdDev);
}

Status TPolygon::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status saved = TItem2D::SaveToXML(document, prefix); !saved) return saved;
    document.SetData(prefix + "STATISTICS", 1);
    ForEachValue(m_statistic,
                 [&](const char* name, double value) { document.SetData(prefix + "STATISTICS::" + name, value); });
    return {};
}

Status TPolygon::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    if (const Status loaded = TItem2D::LoadFromXML(document, prefix); !loaded) return loaded;
    ForEachValue(m_statistic,
                 [&](const char* name, double& value) { document.GetData(prefix + "STATISTICS::" + name, value); });
    UpdateInfo(nullptr);
    return {};
}
