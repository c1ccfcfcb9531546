/*
 * Sets up a workflow in which objects are laid over a reference jaw and looked at together. Begin
 * turns the chosen material into one design, with the reference as its Model and the compared
 * objects numbered from 1 under Generic. Table describes four steps in a row, and Register makes
 * the workflow and the names of its objects known to the program.
 */
#include "VexelCAD/reconstructions/copies/CompareWorkflow.h"

#include <array>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/TreeGroups.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

using CompareWorkflow::Generic;
using Roles::Model;

namespace {

// Numbers count from 1 and the colours repeat after four: object 5 gets (5 - 1) % 4 = 0, the
// colour of object 1.
xColor ColorOf(int number) {
    constexpr std::array<std::array<float, 3>, 4> Palette{{{170, 167, 0}, {93, 158, 59}, {0, 120, 114}, {47, 72, 88}}};
    const auto& [red, green, blue] = Palette[static_cast<std::size_t>(number - 1) % Palette.size()];
    return {red / 255, green / 255, blue / 255, 1};
}

Result<std::vector<Design>> Begin(const WorkflowCase& material) {
    Design design;
    design.jaw = material.lowerJaw ? xDocument::Mandible : xDocument::Maxilla;
    // The lower jaw is the reference when both are given, in line with the jaw chosen above.
    const MeshPtr reference = material.lowerJaw ? material.lowerJaw : material.upperJaw;
    int count = 0;
    // The prosthesis takes number 1 if there is one, and the companions follow. Without it the
    // first companion is number 1.
    if (material.prosthesis) design.meshes[{Generic, ++count}] = material.prosthesis;
    for (const int id : material.companions)
        if (xMeshLabel* const object = xDocument::GetInstance()->GetMeshLabelById(id);
            object && !IsPicture(object->GetType())) {
            // Companions stay objects of the document and are noted by their id, while the
            // prosthesis is kept as a mesh. Ids that are no longer found and pictures are passed
            // over and use up no number.
            design.used[{Generic, ++count}] = id;
            object->SetColor(ColorOf(count), false);
        }
    if (!reference || count == 0)
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("Import a reference and at least one generic object!").toStdString());
    design.meshes[{Model, 0}] = reference;
    return std::vector{design};
}

}  // namespace

// clang-format off
const Workflow<Design>& CompareWorkflow::Table() {
    // Built at the first call and kept until the program ends, so references to it stay valid.
    static const Workflow<Design> table = [] {
        const std::map<Role, double> all{{Model, 1}, {Generic, 1}};
        Workflow<Design> own(56, "QuenraCompareReconstruction", QT_TR_NOOP("Clarvet Compare"), "QuenraCompareJaws");
        // Each step but the last has one way, to the step after it. All of them show the reference
        // and the compared objects alike.
        own.step(0, QT_TR_NOOP("Preliminary Matching"), "MatchingGenerics").shows(all)
                .next(0, 1, QT_TR_NOOP("Next Step"))
            .step(1, QT_TR_NOOP("Scan Orientering"), "ScanOrientering").shows(all)
                .next(0, 2, QT_TR_NOOP("Next Step"))
            .step(2, QT_TR_NOOP("Scan Edit"), "FreeformModels").shows(all)
                .next(0, 3, QT_TR_NOOP("Next Step"))
            .step(3, QT_TR_NOOP("Final Matching"), "MatchingGenerics").shows(all);
        own.waxup = own.waxes = true;
        return own;
    }();
    return table;
}
// clang-format on

void CompareWorkflow::Register() {
    // QT_TR_NOOP only marks a text for translation and returns it as it is. Every role but Model
    // is named as a generic of the design's jaw.
    TreeGroups::Register(Table().element, [](const Role& role, const Design& design) {
        if (role == Model) return QT_TR_NOOP("Reference");
        return design.jaw == xDocument::Maxilla ? QT_TR_NOOP("Upper Generic") : QT_TR_NOOP("Lower Generic");
    });
    Workflows::Register<Design>(Table(), "Compare",
                                QT_TR_NOOP("<b>QUENRA Implant Check Compare</b> workflow<ul><li>Jaw: the reference<li>"
                                           "Waxup, and objects that are ticked: what is compared with it</ul>"),
                                Begin);
}
