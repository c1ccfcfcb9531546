/*
 * Changes which teeth are restored, and how, and brings everything that depends on it up to date.
 * SetTooth edits only the plan and checks it; ChangeTooth builds on it and also makes the prepared
 * tooth, directions and library tooth that the others already have. ReviseMargin and Redirect
 * renew the insides after a new margin line or direction, with the parameters kept from before.
 * The order matters in all of them, as the old values have to be read before the change.
 */
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/steps/Implants.h"

namespace {

// The margins are checked only after a cut that succeeded; otherwise the error of the cut is
// returned.
Status CutPreparedTooth(CrownDesign& design, int tooth, Job& job) {
    const Status cut =
        MakeForEach({tooth}, design, CrownWorkflow::Prepared, [&](int) { return design.Prepare(tooth, job); });
    return cut ? CrownWorkflow::NeedOwnMargins(design, job) : cut;
}

}  // namespace

Status CrownWorkflow::CheckTeeth(const CrownDesign& design) {
    const std::vector<int> prepared = design.Crowned();
    if (prepared.empty())
        return Fail(Failure::Kind::BadInput, QObject::tr("Choose the teeth that get a crown.").toStdString());
    // The ends are taken by place in the row, not by tooth number. With crowns at places 3 and 6,
    // a pontic at 5 passes and one at 7 is refused.
    const auto [first, last] = std::ranges::minmax(prepared, {}, teeth::OrderOf);
    for (const auto& [tooth, kind] : design.teeth)
        if (teeth::OrderOf(tooth) < teeth::OrderOf(first) || teeth::OrderOf(tooth) > teeth::OrderOf(last))
            return Fail(
                Failure::Kind::BadInput,
                QObject::tr("The pontic %1 needs a prepared tooth on each side.").arg(ToothText(tooth)).toStdString());
    return {};
}

Act<CrownDesign> CrownWorkflow::SetTooth(int tooth, std::optional<Tooth> kind) {
    return [=](CrownDesign& design, Job&) -> Status {
        // A tooth of the other jaw is passed over without an error.
        if (teeth::IsUpper(tooth) != (design.jaw == xDocument::Maxilla)) return {};
        if (kind) {
            design.teeth[tooth] = *kind;
            // A margin line that is already there stays; only a new tooth gets an empty one, which
            // is still to be traced.
            if (kind->type == Tooth::Type::Crown) design.margins.try_emplace(tooth, xMarginLine{.tooth = tooth});
        } else {
            design.teeth.erase(tooth);
            design.margins.erase(tooth);
            design.gaps.erase(tooth);
        }
        // The row is judged as it is after the change, since taking a crown away can leave a
        // pontic without its support.
        return CheckTeeth(design);
    };
}

Act<CrownDesign> CrownWorkflow::ChangeTooth(int tooth, std::optional<Tooth> kind) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (teeth::IsUpper(tooth) != (design.jaw == xDocument::Maxilla)) return {};
        // Has to be asked before the meshes are erased, as this tooth may own the only merged one.
        const bool merged = std::ranges::any_of(design.meshes, [](const auto& m) { return m.first.first == Merged; });
        if (Status set = SetTooth(tooth, kind)(design, job); !set) return set;
        // Scans, implant parts and the natural tooth don't depend on what the tooth is to get, so
        // they outlive the change. All other meshes of the tooth are made anew.
        const std::set<Role> fixed{Roles::ScanBody, Roles::Implant, Roles::Support, Natural};
        std::erase_if(design.meshes,
                      [&](const auto& m) { return m.first.second == tooth && !fixed.count(m.first.first); });
        design.bottoms.erase(tooth);
        design.copings.erase(tooth);
        if (!kind) return {};
        if (kind->type == Tooth::Type::Crown) {
            if (!design.margins[tooth].IsDefined())
                return OfTooth(
                    tooth,
                    {Failure::Kind::BadInput,
                     design.implants.empty()
                         ? QT_TR_NOOP("It has no margin line. Go back to the step \"Margin Lines\" and trace it.")
                         : QT_TR_NOOP("It has no implant. Go back to the scan bodies, and find its own there.")});
            if (Status cut = CutPreparedTooth(design, tooth, job); !cut) return cut;
        }
        // The directions come first, through Redirect, so that insides which they invalidate are
        // made again before the library tooth is taken.
        for (const Act<CrownDesign>& act :
             {Redirect(FindDirections), Act<CrownDesign>(ShowMinimalThickness), TakeFromLibrary({tooth})})
            if (Status done = act(design, job); !done) return done;
        return merged ? NeedMerged(design, job) : Status();
    };
}

Act<CrownDesign> CrownWorkflow::ReviseMargin(const xMarginLine& line) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (!std::ranges::count(design.Crowned(), line.tooth)) return {};
        // Taken before SetMargin changes the design, so the new inside gets the values that the
        // old one had.
        const TMilledBottomParams params = design.BottomOf(line.tooth);
        if (Status set = SetMargin(line)(design, job); !set) return set;
        if (Status cut = CutPreparedTooth(design, line.tooth, job); !cut) return cut;
        return MakeBottoms(params, line.tooth)(design, job);
    };
}

Act<CrownDesign> CrownWorkflow::Redirect(const Act<CrownDesign>& turn) {
    return [=](CrownDesign& design, Job& job) -> Status {
        // A copy from before the turn. Afterwards the teeth that lack an inside are remade, so
        // `turn` has to remove the insides that it makes outdated; those still present are left as
        // they are.
        const PerTooth<TMilledBottomParams> before = design.bottoms;
        if (Status turned = turn(design, job); !turned) return turned;
        for (const int tooth : Without(design, design.Crowned(), Bottom)) {
            const auto known = before.find(tooth);
            const TMilledBottomParams params = known == before.end() ? design.BottomOf(tooth) : known->second;
            if (Status made = MakeBottoms(params, tooth)(design, job); !made) return made;
        }
        return {};
    };
}

std::vector<std::pair<int, int>> CrownWorkflow::GetBottomCollisionPairs(const CrownDesign& design) {
    std::vector<int> row = design.Crowned();
    std::ranges::sort(row, {}, teeth::OrderOf);
    std::vector<std::pair<int, int>> pairs;
    // A new vtkMatrix4x4 is the identity, so the meshes are compared where they lie.
    const vtkNew<vtkMatrix4x4> same;
    for (std::size_t i = 1; i < row.size(); ++i) {
        xPolyData *const one = design.Mesh(Bottom, row[i - 1]), *const next = design.Mesh(Bottom, row[i]);
        if (one && next && xMeshLibrary::AreColliding(one, same, next)) pairs.emplace_back(row[i - 1], row[i]);
    }
    return pairs;
}
