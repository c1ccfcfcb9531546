#pragma once

#include <string>
#include <vector>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Works on a closed body step by step. After each step the body must be closed, hold something, and have a volume
/// that the step can give. The first step that fails, or a cancel, ends the chain, and the failure names it. Bodies
/// that are united or subtracted are only read; null and empty ones change nothing.
class SolidChain {
public:
    /// `steps`: how many there will be, for the progress.
    SolidChain(xPolyDataPtr body, int steps, Job& job) : m_body(std::move(body)), m_steps(steps), m_job(job) {}
    /// The same for a copy of a body.
    SolidChain(xPolyData* body, int steps, Job& job);

    SolidChain& Unite(const std::string& step, xPolyData* other) { return Combine(step, other, BooleanUnion); }
    SolidChain& Subtract(const std::string& step, xPolyData* other) { return Combine(step, other, BooleanDifference); }
    /// Leaves only the largest piece. Fails when that fills a hollow: what was cut out doesn't reach the surface then.
    SolidChain& KeepLargest(const std::string& step) { return DropSmall(step, 1); }
    /// The same for bodies of several pieces: leaves those with at least this share of the largest one's volume.
    SolidChain& DropSmall(const std::string& step, double share);

    Result<xPolyDataPtr> Take();

private:
    SolidChain& Combine(const std::string& step, xPolyData* other, TBoolean operation);
    bool Begin(const std::string& step);
    /// Takes the new body over if it is sound and its volume is within the limits.
    void Finish(xPolyDataPtr made, double least, double most);
    void Stop(Failure::Kind kind, const std::string& why);

    xPolyDataPtr m_body;
    int m_steps, m_done = 0;
    Job& m_job;
    std::string m_step;
    Status m_state;
};

/// All bodies as one, however many there are and wherever they overlap. They are only read; null and empty ones change
/// nothing.
Result<xPolyDataPtr> UniteAll(const std::vector<xPolyData*>& bodies, Job& job);
