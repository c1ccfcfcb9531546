#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"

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
