/*
 * Finds a place and size at which a text fits on the front of a model. The transformed mesh is
 * measured along three directions, up, ahead and right, and the letters are built in falling sizes
 * until their width fits. That measured width also says where the text begins, and a ray towards
 * the body puts this start on the surface.
 */
#include "VexelCAD/tools/voxels/PlaceOnFront.h"

#include <algorithm>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"

using ml::vec3d;

namespace {

// Starts inside out, so that the first point sets both ends. A mesh without points leaves low
// above high, hence the check of the body and of the letters before they are measured.
struct Range {
    double low = 1e300, high = -1e300;
};

Range Extent(xPolyData* mesh, const vec3d& along) {
    Range range;
    for (const ml::vec3f& p : mesh->Points()) {
        range.low = std::min(range.low, dot(vec3d(p), along));
        range.high = std::max(range.high, dot(vec3d(p), along));
    }
    return range;
}

}  // namespace

std::optional<PlacedText> PlaceOnFront(const xVisualObject& model, const QString& text, const vec3d& up,
                                       const vec3d& front) {
    constexpr double AboveBottom = 5, Outside = 10, Most = 0.7;
    const xPolyDataPtr body = MakePolyData();
    model.GetTransformedMesh(body.get());
    // Takes the part along up out of front, so a tilted front still gives directions square to
    // each other. This needs an up of length 1.
    const vec3d ahead = normalized(front - up * dot(front, up)), right = cross(up, ahead);
    if (text.trimmed().isEmpty() || !body->HasPointsPolys() || length(ahead) == 0) return {};
    const Range width = Extent(body.get(), right);
    const vec3d middle = right * ((width.low + width.high) / 2) + ahead * (Extent(body.get(), ahead).high + Outside) +
                         up * (Extent(body.get(), up).low + AboveBottom);
    PlacedText placed{.text = text.trimmed(),
                      .depth = 1,
                      .spacing = 0.5f,
                      .engraved = true,
                      .anchor = middle,
                      .direction = right,
                      .up = up,
                      .curve = {}};
    // Largest first. On a base 60 wide the letters may take 42: a text 50 wide at size 3 and 34 at
    // size 2 gets size 2.
    for (const float size : {3.f, 2.f, 1.5f}) {
        placed.size = size;
        const xPolyDataPtr letters = xVolumeAddTextWidget::MakeLetters(placed, model);
        if (!letters->HasPointsPolys()) return {};
        const Range written = Extent(letters.get(), right);
        const double wide = written.high - written.low;
        if (wide > Most * (width.high - width.low)) continue;
        // They begin at the point that is given.
        const auto start = body->polygon_tree()->first_hit({middle - right * (wide / 2), -ahead});
        if (start) placed.anchor = vec3d(start.point);
        return placed;
    }
    return {};
}
