/*
 * Keeps the strips of a guide as numbered paths and turns each path into a body that is cut out of
 * the finished guide. The path is what goes into the project file; its body lies in `meshes` under
 * the same number, and LayStrip writes both while RemoveStrips erases both. A first path is worked
 * out from the base and the landmarks, so these have to be there before a strip is added. The cut
 * comes last, once there is a finished body, with the roundness that RoundStrips has stored.
 */
#include "VexelCAD/reconstructions/splints/Strips.h"

#include "VexelCAD/library/milling/MillingCut.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"

using namespace TryInGuide;
using DentureWorkflow::Base;
using ml::vec3d;

static constexpr const char* Number = "Number";

void TStrips::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const {
    // Without strips no element is written. Read clears the map first, so a null element gives an
    // empty set again.
    if (!project || empty()) return;
    QDomElement own = parent.appendChild(document.createElement(name)).toElement();
    for (const auto& [number, path] : *this) {
        path.Write(document, own, "Strip", project);
        // Counts on the path having just appended its element as the last child of `own`.
        own.lastChildElement().setAttribute(Number, number);
    }
}

void TStrips::Read(const QDomElement& element, xLoadProject* project) {
    clear();
    for (QDomElement own = element.firstChildElement(); !own.isNull(); own = own.nextSiblingElement()) {
        BarPath path;
        path.Read(own, project);
        // A path that isn't whole is dropped with its number. Of two with the same number the
        // later one stays, and a number that can't be read becomes 0.
        if (path.IsWhole()) (*this)[own.attribute(Number).toInt()] = std::move(path);
    }
}

/// Behind the front teeth, from where the user drags it to its place.
static BarPath StartPath(const TryInDesign& design) {
    constexpr double Behind = 6, High = 100;
    constexpr float Diameter = 2.6f;
    vec3d middle;
    // The mean of all markers, whatever their tooth. It lies inside the arch, so the way towards
    // it leads behind the teeth.
    for (const ToothMarker& marker : design.markers)
        middle += vec3d(marker.place) / static_cast<double>(design.markers.size());
    const auto guide = design.Mesh(Base)->polygon_tree();
    BarPath path{.roundedEnd = true};
    for (const int tooth : {13, 11, 23})
        for (const ToothMarker& marker : design.markers) {
            if (marker.tooth != tooth) continue;
            const vec3d place(marker.place), behind = place + normalized(middle - place) * Behind;
            // The ray comes down from high above, so it meets the outer side of the guide first.
            // Where it misses, the closest point of the guide is taken, and the marker still gives
            // a point.
            const auto hit = guide->first_hit({behind + design.up * High, -design.up});
            const vec3d on = hit ? hit.point : vec3d(guide->closest(ml::vec3f(behind)).point);
            path.points.push_back({on.x, on.y, on.z});
        }
    path.constraints.assign(path.points.size(), 0);
    path.sections.assign(path.points.size(),
                         {.shape = TCrossSectionShape::Circle, .minorDiameter = Diameter, .maxilla = true});
    return path;
}

Act<TryInDesign> TryInGuide::LayStrip(int jaw, int number, const BarPath& path) {
    return [=](TryInDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        design.strips[number] = path;
        // Swept anew from the whole path, so that a body already under this number never outlives
        // its old path.
        design.Set(Strip, number, BarWorkflow::Sweep(path, ml::vec3f(design.up)));
        return {};
    };
}

Act<TryInDesign> TryInGuide::AddStrip(int jaw, int number) {
    return [=](TryInDesign& design, Job& job) -> Status {
        if (design.jaw != jaw || !design.Mesh(Base)) return {};
        const BarPath path = StartPath(design);
        if (path.points.size() < 2)
            return Fail(Failure::Kind::BadInput, QObject::tr("Teeth landmarks have to be placed first.").toStdString());
        return LayStrip(jaw, number, path)(design, job);
    };
}

Act<TryInDesign> TryInGuide::RemoveStrips(const std::vector<int>& numbers) {
    return [=](TryInDesign& design, Job&) -> Status {
        for (const int number : numbers) {
            design.strips.erase(number);
            design.meshes.erase({Strip, number});
        }
        return {};
    };
}

Act<TryInDesign> TryInGuide::RoundStrips(float roundness) {
    return [=](TryInDesign& design, Job&) -> Status {
        design.stripRoundness = roundness;
        return {};
    };
}

Status TryInGuide::SubtractStrips(TryInDesign& design, Job& job) {
    // Goes through a copy of the map, as Set changes `meshes` within the loop. Each strip is cut
    // from what the one before has left.
    for (const auto& [part, strip] : std::map(design.meshes)) {
        if (!(part.first == Strip)) continue;
        auto cut = milling::Attach(design.Mesh(DentureWorkflow::Finished), strip.get(), true, design.stripRoundness,
                                   design.Mesh(Roles::BlockoutSurface), job);
        if (!cut) return tl::unexpected(cut.error());
        if (!*cut)
            return Fail(
                Failure::Kind::BadInput,
                QObject::tr("Strip %1 doesn't touch the guide. Remove it, or move it.").arg(part.second).toStdString());
        design.Set(DentureWorkflow::Finished, 0, std::move((*cut)->body));
    }
    return {};
}
