/*
 * Settles for each new jaw scan whether it is upper or lower, and writes type, colour and jaw to
 * its label. A job first sorts the scans into those that show teeth and the rest; a type already
 * told then wins over the one found, and the user is asked where there is neither. With `upright`
 * the toothless jaws are settled from the others before anything is moved. Scans, sights, types,
 * jaws and places belong together by index, so none of them may be filtered or sorted alone.
 */
#include "VexelView/cad/workflows/TellJawsApart.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "ai/dialogs/xAIErrorText.h"
#include "ai/scans/xMandibleMaxillaClassification.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/log/xLog.h"
#include "foundation/widgets/xError.h"

namespace {

/// Those that show teeth, and what is seen of them.
struct Seen {
    std::vector<NewScan> scans, others;
    std::vector<ai::ScanSight> sights;
};

Result<Seen> Look(const std::vector<NewScan>& scans, Job& job) {
    Seen seen;
    for (const NewScan& scan : scans) {
        if (!scan.isJaw) {
            seen.others.push_back(scan);
            continue;
        }
        const xPolyDataPtr mesh = MakePolyData();
        scan.label->GetTransformedMesh(mesh.get());
        auto sight = LookAtScan({mesh->Points(), mesh->Triangles()}, ai::Models::OfProgram(), job);
        // `NoResult` only means that no teeth were seen, and the scan goes to `others`. Another
        // failure ends the whole look, and the sights found so far are dropped.
        if (!sight && sight.error().kind != Failure::Kind::NoResult) return tl::unexpected(sight.error());
        (sight ? seen.scans : seen.others).push_back(scan);
        if (sight) seen.sights.push_back(std::move(*sight));
    }
    return seen;
}

std::optional<ai::Jaw> Ask(const xMeshLabel& scan, QWidget* parent) {
    const int answer = xError::AskQuestion(QObject::tr("Which jaw does %1 show?").arg(scan.GetDisplayText()),
                                           QObject::tr("Jaw Classification"),
                                           {QObject::tr("Upper Jaw"), QObject::tr("Lower Jaw")}, parent);
    return answer < 0 ? std::nullopt : std::optional(answer == 0 ? ai::Jaw::Upper : ai::Jaw::Lower);
}

// Each row holds an axis of `place` and minus its dot product with the origin, so the origin goes
// to zero and the axes to x, y and z. With the origin at (5, 0, 0) and x along (1, 0, 0) the first
// row is 1 0 0 -5, which takes x = 5 to 0.
void Move(xMeshLabel& scan, const ml::frame& place) {
    vtkNew<vtkMatrix4x4> move;
    for (int row = 0; const ml::vec3d& axis : {place.x, place.y, place.z}) {
        for (int i = 0; i < 3; ++i) move->SetElement(row, i, axis[i]);
        move->SetElement(row++, 3, -ml::dot(axis, place.origin));
    }
    vtkNew<vtkTransform> whole;
    // The new move has to act after the transform that the scan already has, not before it.
    whole->PostMultiply();
    whole->SetMatrix(scan.GetTransform()->GetMatrix());
    whole->Concatenate(move);
    scan.SetTransform(whole);
}

void SetType(xMeshLabel& scan, ai::Jaw jaw) {
    scan.SetType(jaw == ai::Jaw::Upper ? ScanImport::UpperJaw : ScanImport::LowerJaw);
    scan.SetPaletteColor(false);
    SetJaw(scan, jaw == ai::Jaw::Upper);
}

ai::Jaw TypeOf(const xMeshLabel& scan) {
    return scan.GetType() == ScanImport::UpperJaw ? ai::Jaw::Upper : ai::Jaw::Lower;
}

/// Without teeth only the other scan tells the jaw. False when the user cancelled.
bool TellToothless(const std::vector<NewScan>& scans, std::vector<ai::Jaw> told, QWidget* parent) {
    for (const NewScan& scan : scans)
        if (scan.isJaw && scan.isTold) told.push_back(TypeOf(*scan.label));
    for (const NewScan& scan : scans) {
        if (!scan.isJaw || scan.isTold) continue;
        // Exactly one known jaw means that this is the opposite one. With none, or with two or
        // more, the user is asked: beside one upper scan the first toothless one becomes lower,
        // and a second one is asked about.
        const auto jaw = told.size() != 1            ? Ask(*scan.label, parent)
                         : told[0] == ai::Jaw::Upper ? std::optional(ai::Jaw::Lower)
                                                     : std::optional(ai::Jaw::Upper);
        if (!jaw) return false;
        told.push_back(*jaw);
        SetType(*scan.label, *jaw);
    }
    return true;
}

}  // namespace

bool TellJawsApart(const std::vector<NewScan>& scans, bool upright, QWidget* parent) {
    const auto seen = RunWithProgress(QObject::tr("Jaw Classification"), [&](Job& job) { return Look(scans, job); });
    if (!seen) {
        if (seen.error().kind == Failure::Kind::Cancelled) return false;
        if (upright)
            xAIErrorText::ShowError(seen.error(), parent);
        else
            logging::xGlobalLogger::GetLogger()->WriteString(QString::fromStdString(seen.error().text));
        return !upright;
    }
    const auto types = xMandibleMaxillaClassification::GetTypes(seen->sights);
    std::vector<ai::Jaw> jaws;
    for (std::size_t i = 0; i < types.size(); ++i) {
        xMeshLabel& scan = *seen->scans[i].label;
        const auto jaw = seen->scans[i].isTold ? std::optional(TypeOf(scan)) : types[i] ? types[i] : Ask(scan, parent);
        // Scans settled before the user cancelled keep their new type.
        if (!jaw) return false;
        jaws.push_back(*jaw);
        SetType(scan, *jaw);
    }
    if (!upright) return true;
    if (!TellToothless(seen->others, jaws, parent)) return false;
    const auto places = xMandibleMaxillaClassification::GetTransforms(seen->sights, jaws);
    for (std::size_t i = 0; i < places.size(); ++i) Move(*seen->scans[i].label, places[i]);
    // Scans without teeth have no place of their own and follow the first one that has. Without
    // places nothing moves.
    if (!places.empty())
        for (const NewScan& scan : seen->others) Move(*scan.label, places[0]);
    return true;
}
