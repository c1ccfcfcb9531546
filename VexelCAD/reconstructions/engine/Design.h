#pragma once

#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/io/implants/xMarkerRegistration.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/reconstructions/engine/Articulation.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class xReconstruction;

/// What a mesh is to a workflow. Each role is a constant, declared beside the acts that make the mesh.
struct Role {
    const char* element;  ///< names the numbers of its objects in projects, such as "CrownId"
    TCADObjectType type;
    const char* name;  ///< of the objects, untranslated

    friend bool operator==(const Role& a, const Role& b) { return std::strcmp(a.element, b.element) == 0; }
    friend bool operator<(const Role& a, const Role& b) { return std::strcmp(a.element, b.element) < 0; }
};
/// And of which tooth, or 0: of the jaw.
using Part = std::pair<Role, int>;

/// Acts never change a mesh that they find: they put a new one in its place.
using MeshPtr = std::shared_ptr<xPolyData>;

struct Tooth {
    enum class Type : int { Crown = 0, Pontic = 1 };
    Type type = Type::Crown;
    bool operator==(const Tooth&) const = default;
};

/// What the user had further on before he went back, for acts on the way there again.
struct Past {
    /// Parts of teeth that his hand has shaped, there or later. An act that makes one anew may lead the old one on.
    std::map<Part, MeshPtr> shaped;
    std::set<Part> changed;  ///< by him, since he went back

    MeshPtr Take(const Role& role, int tooth) {
        const auto found = shaped.extract({role, tooth});
        return found ? found.mapped() : nullptr;
    }
};

/// All that a workflow makes and remembers for one jaw, as a plain value: what acts work on. Each workflow derives its
/// own, with more values, which it lists in `Fields`.
struct Design {
    int step = 0;                ///< the engine's: ways lead from step to step, acts don't
    int jaw = 0;                 ///< as xDocument counts them
    std::map<int, Tooth> teeth;  ///< by their numbers, 11 to 48
    ToothImplants implants;      ///< that carry them, in workflows with scan bodies (steps/Implants.h)
    Articulation<xArticulatorLibrary> articulation;  ///< of both jaws, in the first design
    std::vector<ArticulatorLandmark> landmarks;      ///< there, too, as all that follows; one of each kind at most
    Articulation<xMovementMarkerLibrary> movementMarker;
    Articulation<xMovements> movements;
    /// Objects of the user, by their numbers. Their meshes are among the others, but only to be read; one that was
    /// deleted has none.
    std::map<Part, int> used;
    std::map<Part, MeshPtr> meshes;  ///< where they lie in the patient
    /// The workflow that stood in for the step, for acts that take its results over.
    const xReconstruction* guest = nullptr;
    Past past;
    const Design* opposite = nullptr;  ///< that of the other jaw, while acts run; theirs may have run already
    std::set<std::string> agreed;      ///< what the user confirmed for the present acts
    std::string question;              ///< that stopped them

    /// For what looks wrong but may be meant: fails with the question until the user agrees, see xReconstruction::Ask.
    Status Confirm(const std::string& text) {
        if (agreed.count(text)) return {};
        question = text;
        return Fail(Failure::Kind::BadInput, text);
    }

    /// Null when there is none.
    xPolyData* Mesh(const Role& role, int tooth = 0) const { return Shared(role, tooth).get(); }
    /// The same, to be kept or put somewhere else, too.
    MeshPtr Shared(const Role& role, int tooth = 0) const {
        const auto found = meshes.find({role, tooth});
        return found == meshes.end() ? nullptr : found->second;
    }
    void Set(const Role& role, int tooth, xPolyDataPtr mesh) { meshes[{role, tooth}] = MeshPtr(std::move(mesh)); }

    /// The values by the names of their elements: for projects, undo and the way back.
    static void Fields(auto&& field) {
        field("BoneType", &Design::jaw);
        field("TeethInfo", &Design::teeth);
        field("MarkerRegistrations", &Design::implants);
        field("ArticulatorLibrary", &Design::articulation);
        field("ArticulatorLandmarks", &Design::landmarks);
        field("MovementMarkerLibrary", &Design::movementMarker);
        field("Movements", &Design::movements);
    }
};

/// One thing that a workflow does, on a worker and on a copy. What it reports as a failure is shown to the user.
template <class D>
using Act = std::function<Status(D&, Job&)>;
