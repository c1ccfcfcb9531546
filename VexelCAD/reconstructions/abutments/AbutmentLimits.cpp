/*
 * Sets what an implant's maker allows against what an abutment measures, and refuses to go on
 * while a value lies outside. The overload that takes a design looks up the tooth's implant, plan
 * and finished body and hands them to the other, which measures them and pairs each value with its
 * range. NeedLimits gets the lookup as a function, so plans kept in another kind of design pass
 * through the same check.
 */
#include "VexelCAD/reconstructions/abutments/AbutmentLimits.h"

#include <QStringList>

#include "VexelCAD/library/teeth/ToothText.h"

using AbutmentWorkflow::Limit;

// Two of the values depend on the margin alone and are listed for a bare profile too; the other
// four need a post. An empty list means there is nothing to hold the abutment to, and NeedLimits
// lets that tooth pass.
std::vector<Limit> AbutmentWorkflow::FindLimits(const xMarkerRegistration& implant, abutments::Plan plan,
                                                xPolyData* finished, bool profile) {
    const xImplantLibraryEntry& maker = *implant.implant;
    if (!maker.ShouldExportVerification()) return {};
    // Heights count from the implant, whatever base lies between.
    plan.seat.platform = ml::vec3f(implant.GetOrigin());
    // `plan` is a copy, so the platform moved above doesn't reach the caller's design.
    const abutments::Measures size = finished ? abutments::Measure(plan, finished) : abutments::Measure(plan);
    std::vector<Limit> limits{{QT_TR_NOOP("Gingival margin diameter"), QT_TR_NOOP("Gingival Margin Diameter Limits"),
                               "mm", *maker.gingivalMarginDiameterLimit, size.MarginDiameter},
                              {QT_TR_NOOP("Gingival margin height"), QT_TR_NOOP("Gingival Margin Height Limits"), "mm",
                               *maker.gingivalMarginHeightLimit, size.MarginHeight}};
    if (profile || plan.post.empty()) return limits;
    // Put in front, so that the full list runs from the heights over the margin to the angles.
    limits.insert(limits.begin(), {{QT_TR_NOOP("Abutment height"), QT_TR_NOOP("Abutment Height Limits"), "mm",
                                    *maker.heightAbutmentLimit, size.Height},
                                   {QT_TR_NOOP("Abutment post height"), QT_TR_NOOP("Abutment Post Height Limits"), "mm",
                                    *maker.heightAbutmentPostLimit, size.PostHeight}});
    limits.push_back({QT_TR_NOOP("Abutment angle"), QT_TR_NOOP("Abutment Angle Limits"), "°",
                      *maker.angulationAbutmentLimit, size.Angulation});
    limits.push_back({QT_TR_NOOP("Abutment apex angle"), QT_TR_NOOP("Abutment Apex Angle Limits"), "°",
                      *maker.abutmentExtrusionMaxAngulation, size.ExtrusionAngulation});
    return limits;
}

// A tooth with no registered implant or no plan gives no limits. While the Abutment mesh is still
// null, the plan is measured in its place.
std::vector<Limit> AbutmentWorkflow::FindLimits(const AbutmentDesign& design, int tooth, bool profile) {
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    const auto known = design.plans.find(tooth);
    if (!found || known == design.plans.end()) return {};
    return FindLimits(*found, known->second, design.Mesh(Abutment, tooth), profile);
}

Status AbutmentWorkflow::NeedLimits(const AbutmentPlans& plans, bool profile,
                                    const std::function<std::vector<Limit>(int, const abutments::Plan&)>& find) {
    QStringList outside;
    // Goes through all teeth before it refuses, so that one message names them all. The ends of a
    // range count as kept: with 1 to 3 mm, 3.0 passes and 3.1 puts the tooth on the list.
    for (const auto& [tooth, plan] : plans)
        if (!std::ranges::all_of(find(tooth, plan), &Limit::IsKept)) outside << ToothText(tooth);
    if (outside.isEmpty()) return {};
    const QString warning =
        profile ? QObject::tr(
                      "%1: Abutment parameters are outside constraints.\nPlease modify emergency profile(s) "
                      "prior to proceed with the next step.")
                : QObject::tr(
                      "%1: Abutment parameters are outside constraints.\nPlease modify abutment(s) prior to "
                      "proceed with the next step.");
    return Fail(Failure::Kind::BadInput, warning.arg(outside.join(", ")).toStdString());
}
