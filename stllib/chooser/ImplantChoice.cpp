/*
 * Turns a full choice into names alone and keeps those names in the settings from one session to
 * the next. One table, ForEachName, pairs keys with fields for both reading and writing, so a new
 * field needs a row there and a line in namesOf.
 */
#include "stllib/chooser/ImplantChoice.h"

#include "foundation/settings/xIni.h"

namespace stllib {

namespace {

const char kGroup[] = "STLLibraryLastSelected";

/// Each name with its key.
template <class Names, class F>
void ForEachName(Names& names, F&& each) {
    // Keys and fields differ in name: ImplantName holds the size and Model the analog. A changed
    // key would no longer find what is stored under the old one.
    each("ImplantManufacturer", names.manufacturer);
    each("ImplantModel", names.model);
    each("ImplantName", names.size);
    each("Sleeve", names.sleeve);
    each("PrimaryAbutmentManufacturer", names.abutmentManufacturer);
    each("PrimaryAbutmentModel", names.abutmentModel);
    each("PrimaryAbutmentImplant", names.abutmentSize);
    each("PrimaryScanAbutment", names.scanAbutment);
    each("SecondaryAbutment", names.secondaryAbutment);
    each("SecondaryScanAbutment", names.secondaryScanAbutment);
    each("Model", names.analog);
}

template <class Record>
QString NameOf(const std::optional<Record>& record) {
    return record ? record->name : QString();
}

}  // namespace

ChoiceNames namesOf(const ImplantChoice& choice) {
    ChoiceNames names;
    names.manufacturer = choice.implant.manufacturer.name;
    names.model = choice.implant.model.name;
    names.size = choice.implant.implant.name;
    // name steps in only for a sleeve without an originalName.
    if (choice.sleeve)
        names.sleeve = choice.sleeve->originalName.isEmpty() ? choice.sleeve->name : choice.sleeve->originalName;
    if (choice.abutment) {
        names.abutmentManufacturer = choice.abutment->manufacturer.name;
        names.abutmentModel = choice.abutment->model.name;
        names.abutmentSize = choice.abutment->abutment.name;
    }
    names.scanAbutment = NameOf(choice.scanAbutment);
    names.secondaryAbutment = NameOf(choice.secondaryAbutment);
    names.secondaryScanAbutment = NameOf(choice.secondaryScanAbutment);
    names.analog = NameOf(choice.analog);
    return names;
}

std::optional<ChoiceNames> readLastChoice() {
    ChoiceNames names;
    ForEachName(names, [](const char* key, QString& name) { name = ReadStringSetting(kGroup, key, {}); });
    // The size decides: without one the other names are dropped and the caller gets none.
    return names.size.isEmpty() ? std::nullopt : std::optional(names);
}

// Empty names are passed on too; skipping them would leave the previous choice's sleeve or
// abutment under its key.
void writeLastChoice(const ChoiceNames& names) {
    ForEachName(names, [](const char* key, const QString& name) { WriteStringSetting(kGroup, key, name); });
}

}  // namespace stllib
