#pragma once

#include <string>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/library/models/BottomGrid.h"
#include "VexelCAD/library/models/DrainPlace.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Makes printable models of jaws from surface scans. Lengths in mm. Inputs are only read.
namespace xModelBuilder {

/// What is left free for an implant's analog or a pin.
struct Extrusion {
    std::string Name;              ///< for messages
    xPolyData* Body = nullptr;     ///< its parts may overlap; where it is open, a channel leads on from there
    ml::vec3d Direction{0, 0, 1};  ///< out of the jaw
    double Access = 0;             ///< how far from the body the way in is free, along the direction
    bool IsPin = false;            ///< pins get no sleeve in a hollow model
    bool IsThrough = false;        ///< leads through the bottom, which doesn't get deeper for it
    float Wall = 0;                ///< around it in a hollow model; 0: as thick as the shell
};

struct ModelShape {
    float Height = 10;         ///< from the lowest point of the scan's rim to the bottom
    bool AdjustHeight = true;  ///< deeper where the scan or an extrusion needs it
    bool Shell = true;         ///< hollow and open below
    float ShellThickness = 2;  ///< of the wall, and around analogs in a hollow model
    bool Drain = false;        ///< channels through the wall at the bottom
    float DrainHeight = 2;
    int DrainChannels = 8;
    DrainPlace DrainMoved;
    ml::vec3d Front;    ///< towards the front teeth; needed for drains
    bool Grid = false;  ///< bars across the opening below a hollow model
    BottomGrid Bars;
    /// Out of the jaw, across the bottom; without a length what FindUp says.
    ml::vec3d Up;
};

/// A jaw on its base: solid, with nothing cut out yet. The walls go on below the floor, except for a scan that was
/// closed already, which has none.
struct ModelBase {
    xPolyDataPtr Body;
    ml::vec3d Up;      ///< of unit length
    double Floor = 0;  ///< where the flat bottom will be, measured along `Up`
    xPolyDataPtr Drain;
    bool IsClosedScan = false;
};

/// The way out of the jaw, across the plane that fits the scan's rim; zero for a closed scan.
ml::vec3d FindUp(xPolyData* scan);
/// Cuts a scan's ragged rim off, two triangles wide or so, along a smooth line. A mesh without a border stays as it is.
Status TrimRim(xPolyData* mesh);
/// Cuts off where the border, seen along the axis, folds over itself: a wall along the axis would run into the surface
/// there. The cut smooths the rim. Returns whether anything was cut; a failure leaves the mesh as it was.
Result<bool> FixExtrusionLoops(xPolyData* mesh, const ml::vec3d& axis, Job& job = Job::Silent());

/// The two halves of CreateModel, for who needs what lies between them. The extrusions only tell how deep the base has
/// to be.
Result<ModelBase> CreateBase(xPolyData* scan, const std::vector<Extrusion>& extrusions, const ModelShape& shape,
                             Job& job = Job::Silent());
Result<xPolyDataPtr> FinishModel(const ModelBase& base, const std::vector<Extrusion>& extrusions,
                                 const ModelShape& shape, Job& job = Job::Silent());

/// Puts a base under an open scan, hollows it and cuts the extrusions out. The result is one closed body that stands on
/// a flat bottom. A scan without a border gets only the holes. Fails with the name of the step that went wrong.
Result<xPolyDataPtr> CreateModel(xPolyData* scan, const std::vector<Extrusion>& extrusions, const ModelShape& shape,
                                 Job& job = Job::Silent());

/// The extrusion's body, closed, with a channel against its direction from its outermost opening.
Result<xPolyDataPtr> CloseExtrusion(const Extrusion& extrusion);

}  // namespace xModelBuilder
