#include "VexelCAD/library/abutments/MakeAbutment.h"

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/library/boolean/SolidChain.h"

using ml::vec3d;
using ml::vec3f;

namespace abutments {

namespace {

constexpr float Beyond = 5;  ///< that channels reach out of the body at both ends

/// How high the abutment rises along its channel.
float Reach(const Plan& plan, const Post& post) {
    const ScrewChannel channel = FindChannel(plan.seat, plan.channel);
    float reach = 0;
    for (const Ring& ring : post.rings)
        for (const vec3f& p : ring) reach = std::max(reach, dot(p - channel.bend, channel.direction));
    return reach + distance(channel.bend, plan.seat.platform);
}

/// Where the wall around the channel ends, so that it doesn't rise out of the top.
float TubeEnd(const Plan& plan, const Post& post) {
    const ScrewChannel channel = FindChannel(plan.seat, plan.channel);
    const float across = dot(channel.direction, plan.direction), tilt = std::sqrt(std::max(0.f, 1 - across * across));
    const float radius =
        (plan.channel.Inclined ? plan.channel.BottomRadius : plan.channel.SlotRadii) + plan.params.TubeThickness;
    constexpr float Below = 0.1f;
    const float height = dot(post.top - channel.bend, plan.direction) - Below - radius * tilt;
    return height / std::max(0.1f, across) + distance(channel.bend, plan.seat.platform);
}

std::vector<vec3d> Directions(const Ring& from, const Ring& to) {
    std::vector<vec3d> all;
    for (std::size_t i = 0; i < from.size(); ++i) all.push_back(normalized(vec3d(to[i] - from[i])));
    return all;
}

/// The opening angle of the cone through two rings, from how much its lines lean towards their common direction.
double ConeAngle(const Ring& from, const Ring& to) {
    const std::vector<vec3d> lines = Directions(from, to);
    vec3d axis;
    for (const vec3d& line : lines) axis += line;
    axis = normalized(axis);
    const vec3d middle(Middle(from));
    double lean = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        vec3d out = vec3d(from[i]) - middle;
        out = normalized(out - axis * dot(out, axis));
        lean += std::atan2(-dot(lines[i], out), dot(lines[i], axis)) / static_cast<double>(lines.size());
    }
    return std::max(0., 2 * lean) * 180 / std::numbers::pi;
}

}  // namespace

Seat SeatOn(xPolyData* base, const Seat& implant) {
    const Frame frame(implant.platform, implant.axis);
    double widest = 0, height = 0;
    for (const vec3f& p : base->Points()) {
        const vec3d own = frame.In(p);
        widest = std::max(widest, own.z < -0.5 ? 0 : std::hypot(own.x, own.y));
    }
    for (const vec3f& p : base->Points()) {
        const vec3d own = frame.In(p);
        if (std::hypot(own.x, own.y) > 0.99 * widest) height = std::max(height, own.z);
    }
    if (widest == 0) return implant;
    return {frame.Out({0, 0, height}), implant.axis, static_cast<float>(widest)};
}

float HeightOver(xPolyData* base, const Plan& plan) {
    constexpr float Cover = 0.7f;
    const auto height = [&](const vec3f& p) { return dot(p - plan.seat.platform, plan.direction); };
    const float margin = height(std::ranges::max(Sample(plan.profile.controls.back()), {}, height));
    return height(std::ranges::max(base->Points(), {}, height)) + Cover - margin;
}

xPolyDataPtr MakeProfileSurface(const Plan& plan) {
    const Rings rings = SampleProfile(plan.seat, plan.profile);
    const vec3f top = Middle(rings.back());
    return MakeSurface(rings, &plan.seat.platform, &top);
}

xPolyDataPtr MakePostSurface(const Plan& plan) {
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    return MakeSurface(post.rings, nullptr, &post.top);
}

xPolyDataPtr MakeOutside(const Plan& plan) {
    Rings rings = SampleProfile(plan.seat, plan.profile);
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    rings.insert(rings.end(), post.rings.begin() + 1, post.rings.end());
    return MakeSurface(rings, &plan.seat.platform, &post.top);
}

Result<xPolyDataPtr> MakeAbutment(const Plan& plan, xPolyData* base, Job& job, xPolyData* notch) {
    if (plan.channel.SlotRadii + plan.params.TubeThickness > plan.seat.radius)
        return Fail(Failure::Kind::BadInput, "The screw channel is too wide for the implant's platform.");
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    const float reach = Reach(plan, post);
    SolidChain chain(MakeOutside(plan), 7, job);
    plan.notch.Subtract ? chain.Subtract("Abutment Notch", notch) : chain.Unite("Abutment Notch", notch);
    // The wall around the channel ends a little below the top, which stays as it was shaped.
    if (plan.params.TubeThickness > 0)
        for (const xPolyDataPtr& tube :
             MakeScrewChannel(plan.seat, plan.channel, 0, TubeEnd(plan, post), plan.params.TubeThickness))
            chain.Unite("Screw Access Protection", tube.get());
    chain.Subtract("Base", base);
    for (const xPolyDataPtr& channel : MakeScrewChannel(plan.seat, plan.channel, Beyond, reach + Beyond))
        chain.Subtract("Screw Access", channel.get());
    // What lay within the hollow base.
    return chain.KeepLargest("Screw Access").Take();
}

std::vector<Ring> FindMeetings(xPolyData* first, xPolyData* second) {
    std::vector<Ring> all;
    const xPolyDataPtr curves = MakePolyData();
    if (!xMeshLibrary::IntersectionCurve(first, second, curves.get())) return all;
    const auto lines = curves->Lines();
    for (int i = 0; i < lines.size(); ++i) {
        Ring& ring = all.emplace_back();
        for (const long long id : lines[i]) ring.push_back(curves->Points()[id]);
    }
    return all;
}

std::pair<Ring, Ring> FindScrewMargins(const Plan& plan) {
    const xPolyDataPtr outside = MakeOutside(plan);
    const auto bodies = MakeScrewChannel(plan.seat, plan.channel, Beyond, 4 * Beyond);
    const auto highest = [&](xPolyData* channel, const vec3f& up) {
        const std::vector<Ring> all = FindMeetings(outside.get(), channel);
        return all.empty() ? Ring()
                           : std::ranges::max(all, {}, [&](const Ring& ring) { return dot(Middle(ring), up); });
    };
    return {highest(bodies.front().get(), -plan.seat.axis), highest(bodies.back().get(), plan.seat.axis)};
}

Result<xPolyDataPtr> CutScrewAccess(xPolyData* crown, const Plan& plan, Job& job) {
    const ScrewChannel channel = FindChannel(plan.seat, plan.channel);
    float reach = 0;
    for (const vec3f& p : crown->Points()) reach = std::max(reach, dot(p - channel.bend, channel.direction));
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(crown);
    SolidChain chain(std::move(copy), 3, job);
    for (const xPolyDataPtr& body :
         MakeScrewChannel(plan.seat, plan.channel, 0, reach + 2 * Beyond, plan.channel.ExtendToleranceOffset))
        chain.Subtract("Screw Access", body.get());
    return chain.KeepLargest("Screw Access").Take();
}

Measures Measure(const Plan& plan) {
    const Frame frame(plan.seat.platform, plan.seat.axis);
    const auto height = [&](const vec3f& p) { return static_cast<float>(frame.In(p).z); };
    const Ring margin = Sample(plan.profile.controls.back());
    Measures all{};
    all.MarginHeight = height(std::ranges::max(margin, {}, height));
    for (int turn = 0; turn < 180; ++turn) {
        const double angle = turn * std::numbers::pi / 180;
        double least = 1e9, most = -1e9;
        for (const vec3f& p : margin) {
            const vec3d own = frame.In(p);
            const double along = own.x * std::cos(angle) + own.y * std::sin(angle);
            least = std::min(least, along), most = std::max(most, along);
        }
        all.MarginDiameter = std::max(all.MarginDiameter, static_cast<float>(most - least));
    }
    if (plan.post.empty()) return all;

    all.Height = height(std::ranges::min(Sample(plan.post.back()), {}, height));
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    all.PostHeight = height(post.top);
    for (const Ring& ring : post.rings)
        all.PostHeight = std::max(all.PostHeight, height(std::ranges::max(ring, {}, height)));
    const vec3d a(plan.seat.axis), b(plan.direction);
    all.Angulation = static_cast<float>(std::atan2(length(cross(a, b)), dot(a, b)) * 180 / std::numbers::pi);
    all.ExtrusionAngulation = static_cast<float>(ConeAngle(post.rings[post.wall], post.rings[post.wallEnd]));
    return all;
}

}  // namespace abutments
