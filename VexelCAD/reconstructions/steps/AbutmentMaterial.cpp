#include "VexelCAD/reconstructions/steps/AbutmentMaterial.h"

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"

Act<Design> SetAbutmentMaterial(int tooth, int material) {
    return [=](Design& design, Job&) -> Status {
        const auto found = design.implants.find(tooth);
        if (found == design.implants.end() || !found->second.implant) return {};
        auto own = std::make_shared<xImplantLibraryEntry>(*found->second.implant);
        own->material = material;
        found->second.implant = std::move(own);
        return {};
    };
}
