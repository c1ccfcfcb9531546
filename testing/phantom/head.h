#pragma once

#include <memory>

#include "testing/phantom/mesh.h"
#include "testing/phantom/truth.h"
#include "testing/phantom/volume.h"

/// A patient whose truth is known: CT volumes, scans and measurements of one head, all taken from
/// the same exact surfaces. The same options give the same bytes.
namespace phantom {

struct HeadOptions {
    unsigned seed = 1;    ///< varies sizes and positions of the teeth a little
    bool varied = false;  ///< or jaws, ridges, nerves and crooked teeth too, so that each seed is another patient
    std::vector<int> missing = {18, 28, 38, 48, 24, 36, 46};  ///< FDI numbers
    bool edentulous = false;                                  ///< no tooth at all, whatever `missing` says
    std::vector<int> metalCrowns;                             ///< crowns of metal, which streak in the CT
    std::vector<int> stumps;                                  ///< teeth prepared for a crown
    std::vector<int> cavities;                                ///< and for an inlay
    std::vector<int> boxes;                                   ///< for one that reaches down to the neighbour behind
    std::vector<int> onlays;                                  ///< for one that also covers the outer cusps
    std::vector<int> implants;  ///< in places of missing teeth; scans show a scan body on each
    std::vector<double> leans;  ///< of their heads, towards the back, from where their teeth would stand, in degrees
    /// Heights of coded healing abutments that are there instead, 3, 5 or 7 mm; 0: none. Their recesses are hexagon and
    /// slot in turn.
    std::vector<int> abutments;
    double opening = 2;   ///< how far the lower jaw is from the full bite, in mm
    bool markers = true;  ///< a steel ball and a rod of 10.00 mm beside the chin
};

struct ScanOptions {
    Jaw jaw = Jaw::Lower;
    int triangles = 200'000;  ///< about; from 1,000 to 2 million
    bool closed = false;      ///< a solid with a flat base, otherwise a surface with a rim
    bool gingiva = true;      ///< false: the crowns alone, each a closed piece
    int holes = 0;            ///< holes of 1 to 2 mm radius
    int loosePieces = 0;      ///< small shells that float near the arch
    double noise = 0;         ///< standard deviation along the normal, in mm
};

/// Teeth modelled in wax, on prepared ones and in gaps. They have the shape that belongs there.
struct WaxupOptions {
    std::vector<int> teeth;  ///< FDI numbers along the arch; those that stand side by side are joined
    int triangles = 60'000;
    bool open = false;  ///< as it was scanned on its model, where nothing shows it from below
    bool gum = false;   ///< with a band of pink wax that joins all teeth under their necks
};

class Anatomy;

class Head {
public:
    explicit Head(const HeadOptions& options = {});
    ~Head();
    Head(Head&&) noexcept;
    Head& operator=(Head&&) noexcept;

    /// Hounsfield values on any grid; on all cores.
    phantom::Volume Volume(const Grid& grid = {}, const Scanner& scanner = {}) const;
    /// The same with the middle of the volume between the jaws.
    phantom::Volume Volume(std::array<int, 3> size, double spacing) const;
    /// What each voxel is: 0 none, an FDI number, or one of `Label`.
    std::vector<std::uint8_t> Labels(const Grid& grid) const;

    /// What an intraoral scanner would see, in the coordinates of the CT.
    Mesh Scan(const ScanOptions& options = {}) const;
    /// One whole tooth with its root, closed. Empty if the tooth is missing.
    Mesh Tooth(int fdi, int triangles = 20'000) const;
    Mesh Waxup(const WaxupOptions& options) const;
    /// What is left of it, in mm3, without the prepared teeth and this gap around them, which begins a millimetre from
    /// their margins, and without the gum.
    double WaxupVolume(const std::vector<int>& teeth, double gap) const;
    /// The lower jaw bone, or the upper one with the bones around it, closed; without teeth.
    Mesh Bone(Jaw jaw, int triangles = 200'000) const;
    /// The skin from forehead to chin, open at the back.
    Mesh Face(int triangles = 200'000) const;

    const phantom::Truth& Truth() const&;
    phantom::Truth Truth() const&& { return Truth(); }  ///< outlives a head that nobody keeps

private:
    std::unique_ptr<const Anatomy> m_anatomy;
};

}  // namespace phantom
