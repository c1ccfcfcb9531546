#include "VexelCAD/library/bars/ScrewSeat.h"

#include <numbers>

#include "VexelCAD/library/bars/Revolve.h"

namespace bars {

namespace {

double Tan(double degrees) {
    return std::tan(degrees * std::numbers::pi / 180);
}

}  // namespace

TParametricScrewSeatParams SeatFor(const ml::vec3d& size) {
    constexpr float Around = 0.4f;
    const auto rounded = [](double value) { return static_cast<float>(std::round(value * 100) / 100); };
    TParametricScrewSeatParams params;
    params.HeadHeight = params.CollarHeight = rounded(size.z / 4);
    params.CollarDiameter = rounded((size.x + size.y) / 2);
    params.HeadDiameter = params.CollarDiameter + Around;
    return params;
}

Result<xPolyDataPtr> MakeScrewSeat(const TParametricScrewSeatParams& p, const ml::frame& place) {
    constexpr double Wall = 0.3;  // around the head, at least
    const double head = p.HeadDiameter / 2, collar = p.CollarDiameter / 2, base = p.BaseDiameter / 2;
    const double chamfer = std::min(p.ChamferHeigth, p.CollarHeight / 2), bore = collar + chamfer / Tan(p.ChamferAngle);
    if (bore >= base)
        return Fail(Failure::Kind::BadInput, "The base of the screw seat is narrower than the bore in it.");
    const double cone = std::max(0., head - collar) * Tan(p.SeatAngle);
    const double wide = base + p.BaseAngledHeight / Tan(p.BaseAngle), foot = p.BaseAngledHeight + p.BaseHeight;
    const double top = std::max(p.CollarHeight + cone + p.HeadHeight, foot + Wall);
    const double outside = std::max(wide, std::max(head, collar) + Wall);
    return Revolve({{head, top},
                    {head, p.CollarHeight + cone},
                    {collar, p.CollarHeight},
                    {collar, chamfer},
                    {bore, 0},
                    {base, 0},
                    {wide, p.BaseAngledHeight},
                    {wide, foot},
                    {outside, foot},
                    {outside, top}},
                   place);
}

}  // namespace bars
