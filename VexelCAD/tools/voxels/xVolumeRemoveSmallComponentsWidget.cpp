/*
 * Finds the loose pieces of a volume, shows the first of them as meshes and clears the unwanted
 * ones from the voxels. FindPieces has to run before Remove, which works on the components found
 * there and takes piece numbers that refer to them.
 */
#include "VexelCAD/tools/voxels/xVolumeRemoveSmallComponentsWidget.h"

#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"

std::vector<xRemoveSmallComponentsWidget::Found> xVolumeRemoveSmallComponentsWidget::FindPieces() {
    // Thresholded bone has thousands of specks. Only the largest are shown; the others go by the ratio.
    constexpr int Most = 100;
    m_components = std::make_unique<VolumeComponents>(static_cast<xVolumeLabel*>(m_object)->GetVolume());
    std::vector<Found> pieces;
    for (int piece = 0; piece < std::min(m_components->GetCount(), Most); ++piece) {
        pieces.push_back({piece, MakePolyData()});
        xVolumeLibrary::MeshReconstruct(m_components->Extract(piece, 0), 0, pieces.back().mesh.get(),
                                        xVolumeLibrary::Inside::Above);
    }
    return pieces;
}

bool xVolumeRemoveSmallComponentsWidget::Remove(const std::vector<int>& kept, const std::vector<int>& removed) {
    // Kept and removed pieces together are the ones that were shown, so the first number after
    // them is the first piece nobody could choose.
    const int shown = static_cast<int>(kept.size() + removed.size());
    return ApplyToVolumes({static_cast<xVolumeLabel*>(m_object)}, GetLabel(),
                          [&](vtkImageData& volume, Job&) -> Status {
                              for (const int piece : removed) m_components->Remove(piece, &volume);
                              // The ratio is a percentage of piece 0. With 50000 voxels there and
                              // a ratio of 2, least is 100000: a hidden piece of 999 voxels goes,
                              // one of 1000 stays.
                              const long least = m_components->GetVoxels(0) * GetRatio();
                              for (int piece = shown; piece < m_components->GetCount(); ++piece)
                                  if (100 * m_components->GetVoxels(piece) < least)
                                      m_components->Remove(piece, &volume);
                              volume.Modified();
                              return {};
                          });
}
