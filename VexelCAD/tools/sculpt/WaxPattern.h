#pragma once

#include <vtkImageData.h>
#include <vtkSmartPointer.h>

#include <QString>
#include <array>
#include <memory>

#include "VexelCAD/library/deform/FlatPatch.h"

/// A relief on a painted area of a surface: one picture again and again, which can be pushed, turned and scaled.
/// Lengths are in mm, and places in the mesh's frame, which has no scale.
class WaxPattern {
public:
    /// The reliefs there are.
    static const std::vector<QString>& GetNames();
    /// One of them in shades of grey: what is dark rises. Its sides fit together.
    static vtkSmartPointer<vtkImageData> GetPicture(int relief);

    /// Of a piece of surface with one border; null without.
    static std::unique_ptr<WaxPattern> On(xPolyDataPtr patch);

    int relief = 0;
    float size = 2;        ///< of the picture
    float protection = 0;  ///< so far along the border there is no relief
    float turn = 0;

    using Flat = FlatPatch::Flat;
    Flat FlatAt(const ml::vec3f& place) const { return m_patch->Find(place).flat; }
    void Push(const Flat& way);
    Flat GetMiddle() const { return m_patch->GetMiddle(); }
    void Reset();

    /// The patch without its border, with places in the picture.
    xPolyDataPtr GetPreview() const;
    bool Covers(const ml::vec3f& place) const;
    /// How much of the full height the surface rises there: from 0 to 1.
    float HeightAt(const ml::vec3f& place, bool inverted) const;

private:
    Flat InPicture(const Flat& flat) const;

    std::shared_ptr<const FlatPatch> m_patch;
    Flat m_shift{};
};
