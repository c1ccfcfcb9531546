#pragma once

#include "stllib/collection/records.h"
#include "stllib/collection/trees.h"
#include "stllib/query/similarSizes.h"

namespace stllib {

/// An implant and all that goes with it, as chosen. Their meshes come from STLLibraryManager::takeMesh by UUID.
struct ImplantChoice {
    ImplantTree implant;
    std::optional<AbutmentTree> abutment;
    std::optional<STLScanAbutment> scanAbutment;
    std::optional<STLSecondaryAbutment> secondaryAbutment;
    std::optional<STLSecondaryScanAbutment> secondaryScanAbutment;
    std::optional<STLSleeve> sleeve;
    std::optional<STLExtrusion> analog;

    ImplantName Name() const {
        return {implant.implant.uuid, implant.manufacturer.name, implant.model.name, implant.implant.name};
    }
};

/// The names of a choice, as plans and settings keep them. Empty for what wasn't chosen.
struct ChoiceNames {
    QString manufacturer, model, size;
    QString sleeve;  ///< "manufacturer__model"
    QString abutmentManufacturer, abutmentModel, abutmentSize;
    QString scanAbutment, secondaryAbutment, secondaryScanAbutment, analog;
};
ChoiceNames namesOf(const ImplantChoice& choice);

/// The choice last applied, from the settings. None before the first.
std::optional<ChoiceNames> readLastChoice();
void writeLastChoice(const ChoiceNames& names);

}  // namespace stllib
