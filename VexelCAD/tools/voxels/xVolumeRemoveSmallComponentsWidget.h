/*
 * Declares the variant of the small components tool that works on voxels, by overriding how pieces
 * are found and removed.
 */
#pragma once

#include "VexelCAD/document/volumes/VolumeComponents.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"

/// The same for the loose pieces of a volume.
class xVolumeRemoveSmallComponentsWidget : public xRemoveSmallComponentsWidget {
public:
    static constexpr TTool Kind{317};

    explicit xVolumeRemoveSmallComponentsWidget(xVolumeLabel* label) : xRemoveSmallComponentsWidget(label) {}

private:
    std::vector<Found> FindPieces() override;
    bool Remove(const std::vector<int>& kept, const std::vector<int>& removed) override;

    // Made by FindPieces and used again by Remove; piece numbers are only valid for this object.
    std::unique_ptr<VolumeComponents> m_components;
};
