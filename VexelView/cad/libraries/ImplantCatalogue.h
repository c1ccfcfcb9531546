#pragma once

#include <QString>
#include <functional>
#include <memory>
#include <optional>

#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelView/cad/libraries/Catalogue.h"

class QWidget;

/// All implant libraries, as they were read last. With a window while that takes long.
std::shared_ptr<const xImplantsDatabase> ImplantLibraries();

/// What an implant with its meshes consists of, from outside to inside, and where its scan body is to be clicked.
std::vector<Catalogue::Body> BodiesOf(const xImplantLibraryEntry& implant);

/// Lets the user choose an implant, without its meshes. It begins with `first`, which may be a whole line.
std::optional<xImplantLibraryEntry> ChooseImplant(const xImplantLibraryEntry* first, const QString& hint,
                                                  QWidget* parent);

/// A tooth that gets an implant.
struct ImplantPlace {
    int tooth;
    std::shared_ptr<const xImplantLibraryEntry> first;  ///< to begin with; null: nothing is known
    std::shared_ptr<xPolyData> scan;  ///< what the scan shows there, in the implant's frame; null when that isn't known
    std::optional<teeth::ToothPose> pose{};  ///< in the patient, once it is known
    std::optional<ml::vec3d> point{};        ///< on its scan body, in the patient
    bool isFound = false;                    ///< the user needn't choose it again
    bool isStock = false;  ///< it gets a ready-made abutment; all places that are asked for together have or lack it
};
/// For several teeth of a jaw, one after the other; `jaw` is its scan in the patient. Only entries that suit are
/// offered, of the given libraries or of all that are installed.
std::vector<std::optional<xImplantLibraryEntry>> ChooseImplants(
    const std::vector<ImplantPlace>& places, std::size_t begin, const std::shared_ptr<xPolyData>& jaw,
    const QString& hint, const std::function<bool(const xImplantLibraryEntry&)>& suits, QWidget* parent,
    const std::shared_ptr<const xImplantsDatabase>& libraries = nullptr);
