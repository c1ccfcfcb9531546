/*
 * Reads scans and volumes from files and adds them to the document as objects of a jaw or of the
 * generic type. Import works in two stages. Reading runs under a progress display and just
 * collects results and problems; then the objects are made, placed, told apart and coloured, and
 * Add puts them into the document in one undo step. Since the document changes at the very end, a
 * cancelled or failed import leaves it as it was.
 */
#include "VexelView/cad/workflows/ScanImport.h"

#include <vtkTransform.h>

#include <QFileInfo>

#include "VexelCAD/document/objects/ImportedObject.h"
#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/ImportVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/volumes/VolumeFile.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelView/cad/workflows/TellJawsApart.h"
#include "VexelView/scans/ScanNames.h"
#include "VexelView/scans/SideFiles.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

/// Only such ones are taken for jaws without being asked: a closed one may be anything.
static bool IsOpen(xPolyData& mesh) {
    // An up direction without length means that none was found.
    return length(xModelBuilder::FindUp(&mesh)) > 0;
}

TCADObjectType ScanImport::TypeOf(xPolyData& mesh, const QString& file) {
    // What the file name tells outranks the shape, and a bite is generic however it is oriented.
    const ScannedPart part = PartOf(file);
    if (part == ScannedPart::UpperJaw) return UpperJaw;
    if (part == ScannedPart::LowerJaw) return LowerJaw;
    if (part == ScannedPart::Bite) return TCADObjectType::Generic;
    const double up = xModelBuilder::FindUp(&mesh)[2];
    // The sign of the up direction's z decides: 0.9 gives a lower jaw, -0.9 an upper one. Between
    // -0.2 and 0.2, as with 0.1 or with no direction at all, the mesh stays generic.
    return up > 0.2 ? LowerJaw : up < -0.2 ? UpperJaw : TCADObjectType::Generic;
}

std::shared_ptr<xMeshLabel> ScanImport::Object(const xFileUtils::ImportedMesh& read, TCADObjectType type,
                                               const QString& path) {
    auto object = ImportedObject::Make(read, type, path);
    SetJaw(*object, type == UpperJaw);
    return object;
}

void ScanImport::Add(xDocument& document, const std::vector<std::shared_ptr<xVisualObject>>& objects,
                     const QString& step) {
    if (objects.empty()) return;
    // Asked before anything is added, because afterwards the document is no longer empty.
    const bool first = document.GetVisualObjects().empty();
    {
        const xUndoStep open(xDocument::GetUndoManager().get(), step);
        for (const auto& object : objects) {
            // Each object is added before the next one asks for an id, so that the next finds this
            // one taken.
            object->SetId(document.GetFirstAvailableObjectId());
            document.AddVisualObject(object, true);
        }
    }
    xDocument::GetDocumentState()->SceneRepaint(first);
}

/// Where a scan lies whose files were made together with another one's. That may have been moved since it came.
static vtkSmartPointer<vtkTransform> PlaceLike(const xVisualObject& other, vtkTransform* side) {
    auto place = vtkSmartPointer<vtkTransform>::New();
    // Makes each further matrix apply after those before it: first the scan's own side file, then
    // back out of the other's import place, then to where the other lies now. With shifts along
    // one axis of 5, 2 and 10, the scan ends at 5 - 2 + 10 = 13. If the other hasn't moved from 2,
    // it stays at 5.
    place->PostMultiply();
    if (side) {
        place->SetMatrix(side->GetMatrix());
        if (vtkTransform* const first = other.GetImportTransform())
            place->Concatenate(first->GetLinearInverse()->GetMatrix());
    }
    place->Concatenate(other.GetTransform()->GetMatrix());
    return place;
}

/// Tells those apart whose kind nobody knows. The first one keeps the colour of its kind.
static void ColorizeVisualObject(xVisualObject& object, std::ptrdiff_t others) {
    const xColor second(1, 150 / 255.f, 2 / 255.f), more(0, 213 / 255.f, 1);
    // The count is of generic objects before this one: none keeps the colour, one gives the
    // second, and from two on they share the third.
    if (others > 0) object.SetColor(others == 1 ? second : more, false);
}

void ScanImport::Import(TMainForm& form, xDocument& document, const Choice& chosen) {
    const auto& [files, type, sameAs, again, matches, upright] = chosen;
    std::vector<xFileUtils::ImportedMesh> read;
    std::vector<std::shared_ptr<xVisualObject>> objects;
    QStringList meshes, problems, moved;
    const Status done = RunWithProgress(QObject::tr("Import Object"), [&](Job& job) -> Status {
        for (const QString& file : files) {
            if (xFileUtils::VolumeFile::IsOne(file)) {
                auto body = ImportVolumeLabelFromFile(file, type.value_or(TCADObjectType::Generic), job);
                // Cancelling ends the whole import, while a volume that can't be read is noted and
                // the next file gets its turn.
                if (!body && job.IsCancelled()) return Cancelled();
                if (!body) {
                    problems << QString::fromStdString(body.error().text);
                    continue;
                }
                (*body)->SetDisplayText(QFileInfo(file).baseName());
                if (sameAs) (*body)->SetTransform(PlaceLike(*sameAs, nullptr));
                objects.push_back(std::move(*body));
                continue;
            }
            // Stays in step with read, whose entries are matched to these names by index below.
            // The one way out between here and the push ends the import.
            meshes << file;
            // The seams of a texture stay open where it is shown as it is.
            auto one =
                xFileUtils::ImportMeshFiles({file}, {.weld = !(type && ImportedObject::KeepsTexture(*type))}, job);
            if (!one) return tl::unexpected(one.error());
            for (const Failure& failure : one->failures) problems << QString::fromStdString(failure.text);
            // A place found beside the file replaces the one that came with the mesh, and the user
            // is told so at the end.
            if (const SidePlace place = ReadSidePlace(file); place.Transform && one->content.mesh) {
                one->transform = place.Transform;
                moved << QObject::tr("%1 lies where %2 beside it says.").arg(QFileInfo(file).fileName(), place.File);
            }
            read.push_back(std::move(*one));
        }
        return {};
    });
    if (!Succeeded(done, QObject::tr("Error"))) return;
    std::vector<NewScan> jaws;
    for (std::size_t i = 0; i < read.size(); ++i)
        if (const QString& file = meshes[static_cast<int>(i)]; read[i].content.mesh) {
            // A type the user chose holds for all the files; otherwise each mesh is judged by its
            // name and shape.
            const auto object = Object(read[i], type ? *type : TypeOf(*read[i].content.mesh, file), file);
            objects.push_back(object);
            // Where its files had it stays known, for those that come later.
            if (sameAs) object->SetTransform(PlaceLike(*sameAs, read[i].transform));
            const ScannedPart part = PartOf(file);
            const bool isTold = part != ScannedPart::Unknown;
            // Without a chosen type, a scan goes to TellJawsApart if upright is set, or if its
            // name tells nothing and its surface is open.
            if (!type && (upright || (!isTold && IsOpen(*read[i].content.mesh))))
                jaws.push_back({object, isTold, part != ScannedPart::Bite});
        }
    // A refusal ends the import only if upright is set. Otherwise the scans come in with the types
    // found above.
    if (!jaws.empty() && !TellJawsApart(jaws, upright && !sameAs, frmmainform) && upright) return;
    const auto isGeneric = [](const auto& object) { return object->GetType() == TCADObjectType::Generic; };
    // Carries on from the generic objects already there: with one in the document, two new ones
    // count as 1 and 2 and get the second and third colour.
    std::ptrdiff_t generic = std::ranges::count_if(document.GetUnarrangedVisualObjects(), isGeneric);
    for (const auto& object : objects)
        if (isGeneric(object)) ColorizeVisualObject(*object, generic++);
    // With no objects this does nothing, and the problems are still shown below.
    Add(document, objects, QObject::tr("Import Object"));
    if (!moved.isEmpty()) form.ShowInfo(List(moved));
    if (!problems.isEmpty()) xError::ShowError(List(problems), QObject::tr("Error"));
}

QString ScanImport::List(const QStringList& lines) {
    constexpr int most = 10;
    // Keeps a message box from outgrowing the screen: 12 lines become 10 and an ellipsis, while
    // exactly 10 are shown as they are.
    return lines.mid(0, most).join('\n') + (lines.size() > most ? "\n…" : "");
}
