/*
 * Runs the smile design as a guest: Open gives it the jaw and scan of each host, and its steps
 * take lip lines, calibration and helper shapes. Changes to lips and guides pass through
 * ChangeSmile, which writes them to the design of one jaw only. Constructor and destructor keep a
 * list of living objects, in which FindFor looks up the smile that belongs to a picture.
 */
#include "VexelCAD/reconstructions/smile/SmileDesign.h"

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

// clang-format off
const Workflow<SmileDesign> xSmileDesignReconstruction::Table =
    Workflow<SmileDesign>(44, Element, QT_TR_NOOP("Smile Design"), "SmileDesignJaws")
        .step(LipLine, QT_TR_NOOP("Lip Line"), "SmileLipLine")
            .next(0, Calibration, QT_TR_NOOP("Next Step"))
        .step(Calibration, QT_TR_NOOP("Picture Calibration"), "SmileCalibration")
            .next(0, HelperTemplate, QT_TR_NOOP("Next Step"))
        .step(HelperTemplate, QT_TR_NOOP("Helper Template"), "SmileTemplate").shows({{Roles::Model, 1}});
// clang-format on

static std::vector<const xSmileDesignReconstruction*>& All() {
    // Created at first use, so it exists before the first object enters itself. It doesn't own
    // what it points to.
    static std::vector<const xSmileDesignReconstruction*> all;
    return all;
}

xSmileDesignReconstruction::xSmileDesignReconstruction() : Reconstruction(Table) {
    All().push_back(this);
}

xSmileDesignReconstruction::~xSmileDesignReconstruction() {
    // FindFor follows these pointers, so none may outlive its object.
    std::erase(All(), this);
}

bool xSmileDesignReconstruction::IsFor(const std::vector<int>& objects) {
    return std::ranges::any_of(objects, [](int id) {
        // Ids without an object are passed over.
        const xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id);
        return object && object->GetType() == TCADObjectType::FrontPicture;
    });
}

std::unique_ptr<xReconstruction> xSmileDesignReconstruction::Open(const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts) {
        const auto own = std::make_shared<SmileDesign>();
        own->step = LipLine;
        own->jaw = host->jaw;
        // A host without a scan still gets its design, just without an entry for the model.
        if (const MeshPtr scan = host->Shared(Roles::Model)) own->meshes[{Roles::Model, 0}] = scan;
        start.push_back(own);
    }
    std::unique_ptr<xReconstruction> guest = std::make_unique<xSmileDesignReconstruction>();
    guest->SetId(xDocument::GetInstance()->GetFirstAvailableReconstructionId());
    guest->Begin(start);
    return guest;
}

void xSmileDesignReconstruction::Register() {
    DocumentClasses::RegisterReconstruction(Element, [] { return std::make_unique<xSmileDesignReconstruction>(); });
}

const xSmileDesignReconstruction* xSmileDesignReconstruction::FindFor(int picture) {
    const xDocument* const document = xDocument::GetInstance();
    const auto* const active =
        document ? dynamic_cast<const xReconstruction*>(document->GetActiveReconstruction()) : nullptr;
    const xSmileDesignReconstruction* found = nullptr;
    for (const xSmileDesignReconstruction* const one : All()) {
        // Held in a local so that the iterator into its lips stays valid through the checks below.
        const SmileDesign smile = one->GetSmile();
        // A lip line counts from three points on.
        const auto lips = smile.lips.find(picture);
        const xVisualObject* const own = one->Find({Roles::Model, 0});
        // The history keeps those of deleted workflows, without their objects.
        if (!own || lips == smile.lips.end() || lips->second.size() < 3) continue;
        // A match in the active reconstruction ends the search. Otherwise the loop runs on and the
        // last match, the one created latest, is returned, or null if there was none.
        found = one;
        if (active && active->ContainsObject(own->GetId())) break;
    }
    return found;
}

Status xSmileDesignReconstruction::ChangeSmile(const QString& what, const std::function<void(SmileDesign&)>& change) {
    // The smile belongs to the patient and not to a jaw, so with two jaws only the first design
    // carries it.
    const int first = Take().front().jaw;
    return Change(what, {[=](SmileDesign& design, Job&) -> Status {
                      if (design.jaw == first) change(design);
                      return {};
                  }});
}

Status xSmileDesignReconstruction::SetLipLine(int picture, const std::vector<ml::vec3f>& line) {
    return ChangeSmile(QObject::tr("Lip Line"), [=](SmileDesign& design) {
        // An empty line removes the entry, after which FindFor no longer finds this smile by that
        // picture.
        if (line.empty())
            design.lips.erase(picture);
        else
            design.lips[picture] = line;
    });
}

Status xSmileDesignReconstruction::SetGuides(const QString& what, int picture,
                                             const std::vector<xSmileDesignHelperPrimitive>& guides) {
    return ChangeSmile(what, [=](SmileDesign& design) {
        design.picture = picture;
        // Assigns only the vector that guides derives from, so whatever else guides holds stays.
        // The new list replaces the old one, also when the picture changes.
        static_cast<std::vector<xSmileDesignHelperPrimitive>&>(design.guides) = guides;
    });
}
