/*
 * Settles whether finished bodies may leave: faults found under a progress display join the known
 * findings, only the wrong ones are kept, and the user is asked about them. `TakeBody` makes the
 * input for this out of a mesh, and `DescribeFinding` words a finding for the question.
 */
#include "VexelView/cad/review/MayExport.h"

#include <algorithm>

#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

QString DescribeFinding(const Finding& finding) {
    if (finding.tooth == 0) return finding.text;  // of the whole work
    return QObject::tr("Tooth %1: %2").arg(ToothText(finding.tooth)).arg(finding.text);
}

FinishedBody TakeBody(int tooth, const ml::vec3f& up, xPolyData& mesh, const FinishedBody::Mesh& antagonist) {
    FinishedBody body;
    FinishedBody::Tooth& own = body.teeth.emplace_back();
    own.number = tooth;
    own.up = up;
    own.middle = ml::vec3f(ml::vec3d(mesh.GetPointsCenter()));
    xPolyDataPtr copy = MakePolyData();
    xMeshLibrary::CopyMesh(&mesh, copy.get(), false, false);
    body.body = std::move(copy);
    body.antagonist = antagonist;
    return body;
}

bool MayExport(const std::vector<FinishedBody>& bodies, std::vector<Finding> known, QWidget* parent) {
    const auto looked = RunWithProgress(QObject::tr("Review"), [&](Job& job) -> Status {
        for (Finding& one : FindFaults(bodies, job)) known.push_back(std::move(one));
        return job.IsCancelled() ? Cancelled() : Status();
    });
    // A look that was cancelled or failed counts as a refusal, so that nothing leaves without it.
    if (!Succeeded(looked, QObject::tr("Review"), parent)) return false;
    std::erase_if(known, [](const Finding& one) { return !one.wrong; });
    if (known.empty()) return true;
    // Stable, so that findings of one tooth keep their order. Those of the whole work have tooth 0
    // and come first.
    std::ranges::stable_sort(known, {}, &Finding::tooth);
    constexpr std::size_t most = 10;
    QString text;
    for (std::size_t i = 0; i < std::min(most, known.size()); ++i) text += DescribeFinding(known[i]) + '\n';
    // With 13 findings, ten are listed and the last line speaks of 3 more.
    if (known.size() > most) text += QObject::tr("and %1 more").arg(known.size() - most) + '\n';
    xError::QtShowErrorConfig config(QObject::tr("Review"), true, parent, true, true);
    config.cautious = true;
    return xError::ShowError(text + '\n' + QObject::tr("Do you want to export it anyway?"), config) == 0;
}
