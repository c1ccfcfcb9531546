/*
 * Keeps two tables from element names to functions that make a new object or workflow. The one for
 * visual objects knows MeshLabel from the start, the one for reconstructions begins empty.
 * Registering fills them, making looks a name up, and the caller owns what comes back.
 */
#include "VexelCAD/document/DocumentClasses.h"

#include <map>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xReconstructionBase.h"

namespace {

template <class T>
using Makers = std::map<QString, std::function<std::unique_ptr<T>()>>;

Makers<xVisualObject>& Objects() {
    // Built at the first call, so a module may register during static initialisation, whatever
    // order that runs in.
    static Makers<xVisualObject> makers{{"MeshLabel", [] { return std::make_unique<xMeshLabel>(); }}};
    return makers;
}

Makers<xReconstructionBase>& Reconstructions() {
    static Makers<xReconstructionBase> makers;
    return makers;
}

template <class T>
std::unique_ptr<T> Make(const Makers<T>& makers, const QString& name) {
    const auto found = makers.find(name);
    return found == makers.end() ? nullptr : found->second();
}

}  // namespace

void DocumentClasses::RegisterObject(const QString& name, std::function<std::unique_ptr<xVisualObject>()> make) {
    // A name registered again gets the new maker, even MeshLabel.
    Objects()[name] = std::move(make);
}

void DocumentClasses::RegisterReconstruction(const QString& name,
                                             std::function<std::unique_ptr<xReconstructionBase>()> make) {
    Reconstructions()[name] = std::move(make);
}

std::unique_ptr<xVisualObject> DocumentClasses::MakeObject(const QString& name) {
    return Make(Objects(), name);
}

std::unique_ptr<xReconstructionBase> DocumentClasses::MakeReconstruction(const QString& name) {
    return Make(Reconstructions(), name);
}
