/*
 * Builds the XML record that goes with the mesh of a merged bar. MakeBarInfo reads the design and
 * leaves it unchanged; the two helpers hand it margin curves as lists of points. An empty curve on
 * the gum means that there is no scan or no border, and its entry is then left out.
 */
#include <numbers>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"
#include "VexelCAD/reconstructions/provisionals/Placing.h"
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"

namespace {

/// Where the bar leaves the gum that it lies on; the longest line.
std::vector<ml::vec3f> EdgeOnGum(const CrownDesign& design, xPolyData* bar) {
    xPolyData* const gum = design.Mesh(Roles::Model);
    if (!gum) return {};
    std::vector<xPolyDataPtr> borders;
    xMeshLibrary::BoundaryEdges(FindSeat(bar, gum).get(), borders);
    if (borders.empty()) return {};
    // Longest means most points, not most millimetres. The points are copied out because the
    // borders are released on return.
    const auto points = (*std::ranges::max_element(borders, {}, &xPolyData::GetNumberOfPoints))->Points();
    return {points.begin(), points.end()};
}

/// Where the bore of the pillar begins.
std::vector<ml::vec3f> EdgeOfBore(const TPillarTubeParams& pillar, const ml::frame& place) {
    constexpr int Points = 90;
    std::vector<ml::vec3f> edge;
    for (int i = 0; i < Points; ++i) {
        const double angle = 2 * std::numbers::pi * i / Points, radius = pillar.PillarInnerRadii;
        // The circle is laid out in the pillar's own frame, at the height of its offset, then
        // turned into jaw coordinates. Points are 4 degrees apart, and the last lies at 356, so
        // the first isn't repeated.
        edge.emplace_back(place.Out({radius * std::cos(angle), radius * std::sin(angle), pillar.PillarOffset}));
    }
    return edge;
}

}  // namespace

// The design must hold a bar.
QByteArray ProvisionalWorkflow::MakeBarInfo(const ProvisionalDesign& design, const QString& meshFile) {
    ConstructionWriter writer;
    xPolyData* const bar = design.Mesh(Bar);
    writer.Point(writer.root, "AxisBar", UpOf(design));
    writer.Point(writer.root, "Center", ml::vec3f(bar->GetPointsCenter()));
    if (const auto edge = EdgeOnGum(design, bar); !edge.empty()) writer.Curve(writer.root, "MarginBar", edge);
    QDomElement list = writer.Add(writer.root, "Teeth");
    for (const int tooth : design.Restored()) {
        QDomElement own = writer.Add(list, "Tooth");
        writer.Text(own, "Number", QString::number(tooth));
        const auto post = design.posts.find(tooth);
        // A restored tooth without a post is still listed, with its number alone.
        if (post == design.posts.end()) continue;
        const abutments::Frame place = FrameOf(design, tooth);
        writer.Point(own, "AxisPillar", ml::vec3f(place.z));
        writer.Curve(own, "MarginPillar", EdgeOfBore(post->second.pillar, place));
    }
    const std::vector<int> teeth = design.Restored();
    const QString name = TeethName(teeth, [](int one) { return QString::number(one); });
    return writer.Finish({meshFile, teeth, "MergedBar", "Teeth " + name + " - Merged bar", true, design.material});
}
