/*
 * Runs a row of boolean steps on one closed body and stops at the first that fails. Each step asks
 * Begin for leave, makes a new mesh and passes it to Finish, which puts it in the body's place
 * once it proves closed and of a plausible volume. A failure stays in m_state, so later steps do
 * nothing and Take hands it out at the end.
 */
#include "VexelCAD/library/models/SolidChain.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

namespace {

xPolyDataPtr Combine(xPolyData* body, xPolyData* other, TBoolean operation, std::string& why) {
    xPolyDataPtr made = MakePolyData();
    const auto [done, reason] =
        xMeshLibrary::Boolean(body, other, made.get(), nullptr, operation, false, {}, false, true, nullptr, false, 1);
    if (done) return made;
    why = reason.toStdString();
    return nullptr;
}

}  // namespace

void SolidChain::Stop(Failure::Kind kind, const std::string& why) {
    m_state = Fail(kind, m_step + ": " + why);
}

bool SolidChain::Begin(const std::string& step) {
    if (!m_state) return false;
    m_step = step;
    if (m_job.IsCancelled()) {
        m_state = Cancelled();
        return false;
    }
    if (!m_body || !m_body->HasPointsPolys()) {
        Stop(Failure::Kind::BadInput, "there is no body.");
        return false;
    }
    // With three steps the reports are 0, 1/3 and 2/3. Steps beyond the announced number report 1.
    m_job.Report(std::min(1., static_cast<double>(m_done++) / m_steps));
    return true;
}

void SolidChain::Finish(xPolyDataPtr made, double least, double most) {
    if (m_job.IsCancelled()) {
        m_state = Cancelled();
        return;
    }
    if (!made || !made->HasPointsPolys()) return Stop(Failure::Kind::NoResult, "nothing is left of the body.");
    if (!xMeshLibrary::IsMeshClosed(made.get())) return Stop(Failure::Kind::NoResult, "the body doesn't stay closed.");
    // A body of 1000 less a cut of 50 may come out between 948.99 and 1001.01. The lower end fits
    // a cut wholly inside, the upper one that misses.
    const double volume = made->ComputeVolume(), slack = 0.01 + most * 1e-3;
    // Comparisons with NaN are false, so without isfinite it would pass as a good volume.
    if (!std::isfinite(volume) || volume < least - slack || volume > most + slack)
        return Stop(Failure::Kind::NoResult, "the body comes out with a wrong volume.");
    m_body = std::move(made);
}

SolidChain& SolidChain::Unite(const std::string& step, xPolyData* other) {
    // Begin comes first, so a step without another mesh still counts as progress and notices a
    // cancelled job. The body then stays as it is.
    if (!Begin(step) || !other || !other->HasPointsPolys()) return *this;
    const double own = m_body->ComputeVolume(), added = other->ComputeVolume();
    std::string why;
    xPolyDataPtr made = Combine(m_body.get(), other, BooleanUnion, why);
    if (!made)
        Stop(Failure::Kind::NoResult, why);
    else
        Finish(std::move(made), own, own + added);
    return *this;
}

SolidChain& SolidChain::Subtract(const std::string& step, xPolyData* other) {
    if (!Begin(step) || !other || !other->HasPointsPolys()) return *this;
    const double own = m_body->ComputeVolume(), taken = other->ComputeVolume();
    std::string why;
    xPolyDataPtr made = Combine(m_body.get(), other, BooleanDifference, why);
    if (!made)
        Stop(Failure::Kind::NoResult, why);
    else
        Finish(std::move(made), own - taken, own);
    return *this;
}

SolidChain& SolidChain::KeepLargest(const std::string& step) {
    if (!Begin(step)) return *this;
    const double before = m_body->ComputeVolume();
    xPolyDataPtr made = MakePolyData();
    xMeshLibrary::ExtractBiggestMesh(m_body.get(), made.get(), nullptr, false);
    // A cut buried in the body leaves an inner shell of negative volume. For 1000 less 5 the total
    // is 995, but the outer shell alone has 1000, above the limit of about 995.11.
    if (made->ComputeVolume() > before * (1 + 1e-4) + 0.01)
        Stop(Failure::Kind::NoResult, "a hole doesn't reach the surface.");
    else
        Finish(std::move(made), 0, before);
    return *this;
}

Result<xPolyDataPtr> SolidChain::Take() {
    if (!m_state) return tl::unexpected(m_state.error());
    m_job.Report(1);
    // Moves the body out, so this has to be the last call on a chain.
    return std::move(m_body);
}
