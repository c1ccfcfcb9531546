/*
 * Finds screwed implants under one finished body whose axes differ too much for it. FindLocked
 * picks the teeth that count, and FindImplantClashes keeps for each the partner with the largest
 * angle from AngleBetween.
 */
#include "VexelCAD/reconstructions/crowns/ImplantClashes.h"

#include <numbers>

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

namespace {

/// What is glued or laid onto abutments has no way for a screw, and needn't fit the implants.
std::vector<int> FindLocked(const CrownDesign& design, int body) {
    std::vector<int> locked = design.TeethOf(body);
    std::erase_if(locked, [&](int tooth) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        return !found || !found->implant->isWithRotationLock || !design.Mesh(CrownWorkflow::ScrewAccess, tooth);
    });
    return locked;
}

double AngleBetween(const CrownDesign& design, int one, int other) {
    const double cosine = dot(design.implants.at(one).GetAxis(), design.implants.at(other).GetAxis());
    // Rounding can bring the product of parallel unit axes slightly above 1, where acos gives no
    // number.
    return std::acos(std::clamp(cosine, -1., 1.)) * 180 / std::numbers::pi;
}

}  // namespace

std::vector<ImplantClash> FindImplantClashes(const CrownDesign& design) {
    constexpr double Play = 1;  // degree: 0.04 mm over the 2 mm that connections are deep
    std::vector<ImplantClash> clashes;
    for (const int body : design.Restored()) {
        if (!design.Mesh(CrownWorkflow::Finished, body)) continue;
        const std::vector<int> locked = FindLocked(design, body);
        for (const int tooth : locked) {
            // The other tooth stays 0 unless an angle exceeds Play. With axes in one plane at 0, 5
            // and 12 degrees, the first is paired with the third (12) and the second with the
            // third (7). The third finds the first again, which is already known.
            ImplantClash worst{tooth, 0, Play};
            for (const int other : locked)
                if (const double angle = AngleBetween(design, tooth, other); angle > worst.angle)
                    worst = {tooth, other, angle};
            const auto isKnown = [&](const auto& one) { return one.tooth == worst.other && one.other == tooth; };
            if (worst.other && std::ranges::none_of(clashes, isKnown)) clashes.push_back(worst);
        }
    }
    return clashes;
}
