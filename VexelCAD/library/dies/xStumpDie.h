#pragma once

#include <span>

#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/dies/TStumpDieParams.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// What a printed model stands on: a plane so high along a unit vector, which leads out of the jaw.
struct ModelFloor {
    ml::vec3d up;
    double height = 0;
};

/// A prepared tooth as a part of its own, which is lifted out of the printed model and sits in a socket there. It goes
/// down to the model's bottom.
class xStumpDie {
public:
    /// `margin`: the closed line around the preparation. `out`: the way along which the die comes out; one that doesn't
    /// lead away from the floor is replaced by the floor's own. Fails when there is no room for its shape.
    static Result<xStumpDie> Make(std::span<const ml::vec3f> margin, const ml::vec3d& out, const ModelFloor& floor,
                                  const TStumpDieParams& params);

    /// Out of the model.
    const ml::vec3d& GetDirection() const { return m_out; }
    /// The die, taken out of a model that is solid still.
    Result<xPolyDataPtr> GetStumpDieMesh(xPolyData* model, Job& job = Job::Silent()) const;
    /// What the model leaves free, so that the die sits with that gap at its sides and comes out.
    xPolyDataPtr GetSocketMesh(float gap) const;
    /// What else is cut out of the model around the stump; null for nothing. Without an
    /// offset or an angle the socket leaves it free anyway. It ends half a stump above the die.
    xPolyDataPtr GetStumpDieConeMesh(xPolyData* die) const;
    /// The die on a foot of its own, to stand beside the model. `letters` lie flat, x along the line from its middle, y
    /// up and z towards the reader, and are cut into the foot's wall; null for none.
    Result<xPolyDataPtr> GetStumpDieReplicaMesh(xPolyData* die, xPolyData* letters, Job& job = Job::Silent()) const;
    /// In the middle of the die's bottom, with z along its way out.
    abutments::Frame GetBottomFrame() const;
    /// How wide a round hole in its bottom can be, there. Below 0 beside the die.
    double GetBottomRadius(const ml::vec3f& place) const;

private:
    xStumpDie(Outline outline, const abutments::Frame& frame, const ml::vec3d& out, const ModelFloor& floor,
              const TStumpDieParams& params)
        : m_outline(std::move(outline)), m_frame(frame), m_out(out), m_floor(floor), m_params(params) {}
    std::vector<Level> Shape(double grown, bool isSocket) const;
    Level OnFloor(std::vector<double> radii, double above) const;
    double PinRadius() const;
    double TaperInset() const;
    double BottomInset() const;
    /// Of its bottom, above the floor.
    double BottomHeight() const;

    Outline m_outline;
    abutments::Frame m_frame;
    ml::vec3d m_out;
    ModelFloor m_floor;
    TStumpDieParams m_params;
};
