/*
 * Cuts the volume along the view direction through a polygon drawn in a view. The outline is
 * turned into a map of display pixels, then one line is cut through the volume for each chosen
 * pixel. The mask must be ready before the cutting, and all of it lies between the start and end
 * of one undo step.
 */
#undef emit  // Qt's word, which TBB uses as a name
#include <tbb/parallel_for.h>

#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/measure/OutlinePixels.h"
#include "VexelView/measure/TPolygon.h"
#include "VexelView/views/xViewWidgetBase.h"

Status TPolygon::CutSculptingPolygon(const xViewWidgetBase& view) {
    TRawData* const volume = Host().Volume();
    if (!volume || GetPointCount() < 3) return Fail(Failure::Kind::BadInput, "There is nothing to cut");
    if (const Status ready = volume->InitMask(); !ready) return ready;
    const QSize size = view.DisplaySize();
    QPolygonF outline;
    for (const VolumePoint& point : Points()) {
        const DisplayPoint at = view.WorldToDisplay(point);
        outline << QPointF(at.v[0], at.v[1]);
    }
    std::vector<char> inside(std::size_t(size.width()) * size.height());
    ForEachInside(outline, [&](int x, int y) {
        // Parts of the outline may lie beyond the view; the check keeps them from writing outside
        // the map.
        if (QRect(QPoint(), size).contains(x, y)) inside[std::size_t(y) * size.width() + x] = 1;
    });

    // The view is parallel: rays start on a grid and share their direction.
    const auto start = [&view](int x, int y) {
        VolumePoint origin;
        VolumeVector way;
        view.GetWorldPointRay(x, y, {}, origin, way);
        return origin;
    };
    const VolumePoint corner = start(0, 0);
    const VolumeVector right = start(1, 0) - corner, up = start(0, 1) - corner;
    // The difference of two converted points gives the viewing direction in voxel coordinates.
    const VoxelPoint from = volume->Convert3D_Raw(corner), to = volume->Convert3D_Raw(corner + view.GetWidgetNormal());
    std::array<double, 3> way{};
    for (std::size_t a = 0; a < 3; ++a) way[a] = to.v[a] - from.v[a];

    const int step = Host().StartUndoOperation(volume, tr("Sculpting"));
    // Rounds the spacing of the rays up to whole units: 1.3 gives 2, while the small deduction
    // keeps 2.0000001 from becoming 3.
    const double thickness = std::ceil(views::Length(right) - 1e-6);
    tbb::parallel_for(0, size.height(), [&](int y) {
        for (int x = 0; x < size.width(); ++x) {
            // Normally pixels outside the outline are skipped; when inverted, those inside are.
            if ((inside[std::size_t(y) * size.width() + x] != 0) == m_inverted) continue;
            volume->CutLine(volume->Convert3D_Raw(corner + right * x + up * y), thickness, way);
        }
    });
    volume->CutRegion(false, short(volume->ScalarRange()[0]));
    Host().EndUndoOperation(step);
    Host().SetIsSceneChanged();
    Host().OnItemChange(this, false);
    Host().Draw();
    return {};
}
