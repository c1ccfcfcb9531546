#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

Status CrownWorkflow::CheckTeeth(const CrownDesign& design) {
    const std::vector<int> prepared = design.Crowned();
    if (prepared.empty())
        return Fail(Failure::Kind::BadInput, QObject::tr("Choose the teeth that get a crown.").toStdString());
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
        if (teeth::IsUpper(tooth) != (design.jaw == xDocument::Maxilla)) return {};
        if (kind) {
            design.teeth[tooth] = *kind;
        } else {
            design.teeth.erase(tooth);
            design.margins.erase(tooth);
            design.gaps.erase(tooth);
        }
        return CheckTeeth(design);
    };
}

std::vector<std::pair<int, int>> CrownWorkflow::GetBottomCollisionPairs(const CrownDesign& design) {
    std::vector<int> row = design.Crowned();
    std::ranges::sort(row, {}, teeth::OrderOf);
    std::vector<std::pair<int, int>> pairs;
    const vtkNew<vtkMatrix4x4> same;
    for (std::size_t i = 1; i < row.size(); ++i) {
        xPolyData *const one = design.Mesh(Bottom, row[i - 1]), *const next = design.Mesh(Bottom, row[i]);
        if (one && next && xMeshLibrary::AreColliding(one, same, next)) pairs.emplace_back(row[i - 1], row[i]);
    }
    return pairs;
}
