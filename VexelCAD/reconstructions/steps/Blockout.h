#pragma once

#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

/// How the undercuts of a jaw are filled, so that what is made on it comes off. Lengths in mm.
struct TBlockoutParams {
    /// What a brush on the finished surface can't take away again: the fillings, or only the jaw itself.
    enum Protection : int { Nothing = -1, Fillings = 0, Jaw = 1 };

    float Offset = 0.1f;
    float CustomOffset = 0.1f;                     ///< where the user has painted
    std::vector<ml::vec3f> CustomOffsetArea = {};  ///< that are these places on the scan
    float BlockoutAngle = 0;                       ///< in degrees: the fillings widen downwards
    bool AllowUndercuts = false;
    float Retention = 0.1f;  ///< undercuts up to this depth stay
    float Smooth = 1;
    float RepairMesh = 0;     ///< iterations that even out the scan first
    ml::vec3d UndercutDir{};  ///< the way off the jaw; zero: out of its gum
    bool ApplyTool = true;    ///< leaves room for a milling tool
    bool FlatTool = false;
    float ToolDiameter = 1;
    float FlatPercentage = 80;
    float FillIters = 10;
    float MinimalThickness = 0.2f;  ///< of what is made over it, where a workflow asks for that
    Protection BlockoutProtectionMode = Fillings;
    unsigned long long Made = 0;  ///< the surface as it was made, by its hash

    bool operator==(const TBlockoutParams&) const = default;
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// The scan without its undercuts. `up`: out of the gum; the way off can't lead against it.
Result<MeshPtr> MakeBlockout(xPolyData* scan, const ml::vec3d& up, const TBlockoutParams& params, Job& job);
/// The surface without what the user pressed in where it is protected; null when it stays as it is.
Result<MeshPtr> ProtectBlockout(xPolyData* surface, xPolyData* scan, const ml::vec3d& up, const TBlockoutParams& params,
                                Job& job);

/// The step "Blockout" of workflows: their designs have `up` and `TBlockoutParams blockout`, their tables name
/// Roles::BlockoutSurface, and its panel is registered by RegisterBlockoutPanel.
namespace Blockout {

template <class D>
Status Make(D& design, Job& job) {
    return MakeBlockout(design.Mesh(Roles::Model), design.up, design.blockout, job).map([&](MeshPtr&& surface) {
        design.blockout.Made = surface->GetHash(0);
        design.meshes[{Roles::BlockoutSurface, 0}] = std::move(surface);
    });
}

/// For the way on.
template <class D>
Status Need(D& design, Job& job) {
    xPolyData* const surface = design.Mesh(Roles::BlockoutSurface);
    if (!surface) return Make(design, job);
    return ProtectBlockout(surface, design.Mesh(Roles::Model), design.up, design.blockout, job)
        .map([&](MeshPtr&& whole) {
            if (whole) design.meshes[{Roles::BlockoutSurface, 0}] = std::move(whole);
        });
}

}  // namespace Blockout
