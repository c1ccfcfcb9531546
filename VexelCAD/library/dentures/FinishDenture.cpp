#include "VexelCAD/library/dentures/FinishDenture.h"

#include <vtkImageData.h>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

namespace dentures {

namespace {

constexpr float Spacing = 0.15f;

xPolyDataPtr Copy(xPolyData* mesh) {
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(mesh);
    return copy;
}

std::string NameOf(const Tooth& tooth) {
    return "Tooth " + std::to_string(tooth.number);
}

/// All that lies less than `height` above the jaw, as far as there are teeth.
Result<xPolyDataPtr> MakeProtection(xPolyData* jaw, std::span<const Tooth> teeth, float height, Job& job) {
    double bounds[6]{1e9, -1e9, 1e9, -1e9, 1e9, -1e9}, longest = 0;
    for (const Tooth& tooth : teeth) {
        double own[6];
        tooth.body->GetBounds(own);
        for (int k = 0; k < 6; ++k) bounds[k] = k % 2 ? std::max(bounds[k], own[k]) : std::min(bounds[k], own[k]);
    }
    for (int k = 0; k < 6; k += 2) longest = std::max(longest, bounds[k + 1] - bounds[k]);
    const std::array<float, 6> margins{1, 1, 1, 1, 1, 1};
    vtkNew<vtkImageData> volume;
    const auto laid = xVolumeLibrary::MeshVolumeOffset(jaw, volume, height, true, margins.data(),
                                                       static_cast<int>(longest / (2 * Spacing)), {}, job, bounds);
    if (!laid) return tl::unexpected(laid.error());
    double range[2];
    volume->GetScalarRange(range);
    xPolyDataPtr body = MakePolyData();
    if (range[0] >= height) return body;
    xVolumeLibrary::CloseUndercutVolume(volume.Get(), std::max<double>(range[1], height + 1), true, true);
    xVolumeLibrary::MeshReconstruct(volume, height, body.get(), xVolumeLibrary::Inside::Below);
    return body;
}

}  // namespace

Result<Finished> Finish(xPolyData* base, xPolyData* jaw, std::span<const Tooth> teeth, const TDentureParams& shape,
                        const std::optional<xMillingTool>& tool, Job& job) {
    Finished made;
    if (teeth.empty()) {
        made.base = Copy(base);
        return made;
    }
    const float gap = shape.ToothReductionCoping ? shape.TeethOffset : 0;
    const auto protection = MakeProtection(jaw, teeth, shape.Offset + shape.MinDentureThickness + gap, job);
    if (!protection) return tl::unexpected(protection.error());
    std::vector<xPolyDataPtr> pockets;
    std::vector<xPolyData*> bodies;
    for (const Tooth& tooth : teeth) {
        if (job.IsCancelled()) return Cancelled();
        xPolyData* body = tooth.body;
        if (Meet(body, protection->get())) {
            auto cut = SolidChain(Copy(body), 2, Job::Silent())
                           .Subtract(NameOf(tooth), protection->get())
                           .KeepLargest(NameOf(tooth))
                           .Take();
            if (!cut) return tl::unexpected(cut.error());
            body = (made.teeth[tooth.number] = std::move(*cut)).get();
        }
        if (!shape.ToothReductionCoping) {
            bodies.push_back(body);
            continue;
        }
        auto pocket = BlockOutUndercuts(
            body, -normalized(tooth.up),
            {.Tool = tool, .Offset = shape.TeethOffset, .Retention = 0, .SmoothDiameter = 0, .Spacing = Spacing}, job);
        if (!pocket) return Fail(pocket.error().kind, NameOf(tooth) + ": " + pocket.error().text);
        pockets.push_back(std::move(*pocket));
    }
    SolidChain chain(Copy(base), static_cast<int>(teeth.size()) + 1, job);
    for (std::size_t i = 0; i < teeth.size(); ++i)
        shape.ToothReductionCoping ? chain.Subtract(NameOf(teeth[i]), pockets[i].get())
                                   : chain.Unite(NameOf(teeth[i]), bodies[i]);
    constexpr double Crumb = 0.02;
    auto whole = chain.DropSmall("Finalize Denture", Crumb).Take();
    if (!whole) return tl::unexpected(whole.error());
    made.base = std::move(*whole);
    return made;
}

}  // namespace dentures
