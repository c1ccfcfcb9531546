/*
 * Stores what moves the jaws in projects and gives the workflow access to it. All of it lives in
 * the first jaw's design, whichever jaw is worked on. The `Set` methods go through `Change` with
 * an act, while the `Keep` methods write into that design directly and then tell the document. An
 * articulator and recorded movements exclude each other: setting one clears the other together
 * with its meshes.
 */
#include "VexelCAD/reconstructions/engine/Articulation.h"

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/catalogues/xMovementMarkerLibrary.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/movements/xMovements.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"

template <class T>
void Articulation<T>::Write(QDomDocument& document, QDomElement& parent, const char* name,
                            xSaveProject* project) const {
    // Without a library no element is written.
    if (library) library->Write(document, parent, name, project);
}

template <class T>
void Articulation<T>::Read(const QDomElement& element, xLoadProject* project) {
    library = T::Read(element, project);
}

// The header only declares these as extern, since it knows the libraries by name alone. Another
// kind of library needs a line in both places.
template struct Articulation<xArticulatorLibrary>;
template struct Articulation<xMovementMarkerLibrary>;
template struct Articulation<xMovements>;

// Joins the part's pose within the articulator with the articulator's own place, because meshes of
// a design lie where they are in the patient.
static MeshPtr StandingPart(const xArticulatorLibrary& articulator, const xArticulatorLibrary::Part& part) {
    return MeshPtr(teeth::PlacedTooth(part.mesh.get(), articulator.place * articulator.GetPose(part)));
}

std::shared_ptr<const xArticulatorLibrary> xReconstruction::GetArticulator() const {
    return m_jaws.front().values->articulation.library;
}

Status xReconstruction::SetArticulator(std::shared_ptr<const xArticulatorLibrary> articulator, const QString& what) {
    const int first = m_jaws.front().values->jaw;
    return Change(what, {[=](Design& design, Job&) -> Status {
                      // Acts may get the design of either jaw; any but the first is left as it is.
                      if (design.jaw != first) return {};
                      design.articulation.library = articulator;
                      design.movementMarker = {};
                      design.movements = {};
                      design.meshes.erase({MovementMarker, 0});
                      // All old parts go first, as the new articulator may have fewer. With a null
                      // articulator the loop below adds none, so this is also how one is removed.
                      std::erase_if(design.meshes, [](const auto& own) { return own.first.first == ArticulatorPart; });
                      // Numbers follow the index in `parts`, and parts without a mesh leave a gap.
                      // If part 1 has none, part 2 still gets `FirstArticulatorPart` + 2, which is
                      // where `GetArticulatorPart` looks for it.
                      for (std::size_t i = 0; articulator && i < articulator->parts.size(); ++i)
                          if (articulator->parts[i].mesh)
                              design.meshes[{ArticulatorPart, FirstArticulatorPart + static_cast<int>(i)}] =
                                  StandingPart(*articulator, articulator->parts[i]);
                      return {};
                  }});
}

// For an articulator with the same parts in other poses: the objects that are there get new
// meshes, but none are added or removed. Unlike in `SetArticulator`, it must not be null.
void xReconstruction::KeepArticulator(std::shared_ptr<const xArticulatorLibrary> articulator) {
    m_jaws.front().values->articulation.library = articulator;
    for (std::size_t i = 0; i < articulator->parts.size(); ++i)
        if (xMeshLabel* const part = GetArticulatorPart(i); part && articulator->parts[i].mesh)
            part->UpdateMesh(StandingPart(*articulator, articulator->parts[i]).get(), false);
    xDocument::GetInstance()->Changed();
}

xMeshLabel* xReconstruction::GetArticulatorPart(std::size_t part) const {
    return Find({ArticulatorPart, FirstArticulatorPart + static_cast<int>(part)});
}

std::shared_ptr<const xMovementMarkerLibrary> xReconstruction::GetMovementMarker() const {
    return m_jaws.front().values->movementMarker.library;
}

std::shared_ptr<const xMovements> xReconstruction::GetMovements() const {
    return m_jaws.front().values->movements.library;
}

Status xReconstruction::SetMovements(std::shared_ptr<const xMovementMarkerLibrary> marker,
                                     std::shared_ptr<const xMovements> movements, const QString& what) {
    const int first = m_jaws.front().values->jaw;
    return Change(what, {[=](Design& design, Job&) -> Status {
                      if (design.jaw != first) return {};
                      design.articulation = {};
                      std::erase_if(design.meshes, [](const auto& own) { return own.first.first == ArticulatorPart; });
                      design.movements.library = movements;
                      // The same marker, compared by pointer, keeps its mesh untouched; the
                      // movements have been taken over by then.
                      if (design.movementMarker.library == marker) return {};
                      design.movementMarker.library = marker;
                      design.meshes.erase({MovementMarker, 0});
                      // A marker without polygons is remembered but gets no mesh, and the old one
                      // is gone already.
                      if (marker && marker->mesh && marker->mesh->HasPointsPolys())
                          design.Set(MovementMarker, 0,
                                     teeth::PlacedTooth(marker->mesh.get(), marker->initialTransform));
                      return {};
                  }});
}

// Exchanges the movements alone; the marker and its mesh stay.
void xReconstruction::KeepMovements(std::shared_ptr<const xMovements> movements) {
    m_jaws.front().values->movements.library = std::move(movements);
    xDocument::GetInstance()->Changed();
}

xMeshLabel* xReconstruction::GetMovementMarkerLabel() const {
    return Find({MovementMarker, 0});
}

std::vector<ArticulatorLandmark> xReconstruction::GetLandmarks() const {
    return m_jaws.front().values->landmarks;
}

// Replaces the whole list, so landmarks to be kept have to be passed again.
Status xReconstruction::SetLandmarks(const std::vector<ArticulatorLandmark>& landmarks, const QString& what) {
    const int first = m_jaws.front().values->jaw;
    return Change(what, {[=](Design& design, Job&) -> Status {
                      if (design.jaw == first) design.landmarks = landmarks;
                      return {};
                  }});
}
