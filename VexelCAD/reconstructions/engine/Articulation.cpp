#include "VexelCAD/reconstructions/engine/Articulation.h"

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"

void Articulation::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const {
    if (library) library->Write(document, parent, name, project);
}

void Articulation::Read(const QDomElement& element, xLoadProject* project) {
    library = xArticulatorLibrary::Read(element, project);
}

static MeshPtr StandingPart(const xArticulatorLibrary& articulator, const xArticulatorLibrary::Part& part) {
    return MeshPtr(teeth::PlacedTooth(part.mesh.get(), articulator.place * articulator.GetPose(part)));
}

std::shared_ptr<const xArticulatorLibrary> xReconstruction::GetArticulator() const {
    return m_jaws.front().values->articulation.library;
}

Status xReconstruction::SetArticulator(std::shared_ptr<const xArticulatorLibrary> articulator, const QString& what) {
    const int first = m_jaws.front().values->jaw;
    return Change(what, {[=](Design& design, Job&) -> Status {
                      if (design.jaw != first) return {};
                      design.articulation.library = articulator;
                      std::erase_if(design.meshes, [](const auto& own) { return own.first.first == ArticulatorPart; });
                      for (std::size_t i = 0; articulator && i < articulator->parts.size(); ++i)
                          if (articulator->parts[i].mesh)
                              design.meshes[{ArticulatorPart, FirstArticulatorPart + static_cast<int>(i)}] =
                                  StandingPart(*articulator, articulator->parts[i]);
                      return {};
                  }});
}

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

std::vector<ArticulatorLandmark> xReconstruction::GetLandmarks() const {
    return m_jaws.front().values->landmarks;
}

Status xReconstruction::SetLandmarks(const std::vector<ArticulatorLandmark>& landmarks, const QString& what) {
    const int first = m_jaws.front().values->jaw;
    return Change(what, {[=](Design& design, Job&) -> Status {
                      if (design.jaw == first) design.landmarks = landmarks;
                      return {};
                  }});
}
