/*
 * Builds the body of an abutment's screw channel from its plan, and proposes the sizes of such a
 * channel from the implant's entry, its seat and the base. Both makers share one path: the access
 * is the same mesh with a fixed height and more radius.
 */
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/library/holes/MergeMeshes.h"

xPolyDataPtr MakeChannelMesh(const abutments::Plan& plan, float height, float wider, float below) {
    xPolyDataPtr channel = MakePolyData();
    xMeshLibrary::MergePolys(abutments::MakeScrewChannel(plan.seat, plan.channel, below, height, wider), channel, true,
                             false);
    return channel;
}

xPolyDataPtr MakeScrewAccess(const abutments::Plan& plan, float below) {
    constexpr float AnyCrown = 25;
    return MakeChannelMesh(plan, AnyCrown, plan.channel.ExtendToleranceOffset, below);
}

TPillarParams ChannelFor(const xImplantLibraryEntry& implant, xPolyData* base, const abutments::Seat& seat) {
    constexpr float Wall = 0.4f, WiderBend = 0.2f;
    TPillarParams channel;
    const float wanted = implant.angulatedScrewChannelDiameter.value_or(0) / 2;
    // A diameter of 3 asks for 1.5, but a seat of radius 1.8 caps that at 1.4, so that the wall
    // stays.
    channel.SlotRadii = std::min(wanted > 0 ? wanted : channel.SlotRadii, seat.radius - Wall);
    channel.TopRadius = std::max(channel.TopRadius, wanted);
    channel.BottomRadius = std::max(channel.BottomRadius, channel.TopRadius + WiderBend);
    if (!base) return channel;
    float top = 0;
    for (const ml::vec3f& p : base->Points()) top = std::max(top, dot(p - seat.platform, seat.axis));
    channel.VerticalOffset = std::max(0.f, top - channel.BottomRadius);
    return channel;
}
