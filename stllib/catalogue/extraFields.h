/*
 * Each function hands a record's fields, one after another, to a callable that reads or writes
 * them. The fields differ in type, so `visit` must accept integers, doubles, bools and texts, as a
 * generic lambda does. For sleeves and extrusions the type goes first, and its value after that
 * call decides which keys follow; a reading `visit` must therefore store the value at once.
 */
#pragma once

#include "stllib/catalogue/STLCatalogue.h"

/// The fields that travel in a record's `jsonData`, each with its key. The reader and the writer go through the same
/// list; `visit(key, field)` gets a modifiable field when the record is.
namespace ssc::stlapi {

template <class R, class F>
void VisitHead(R& r, F&& visit) {
    visit(QStringLiteral("color"), r.color);
    visit(QStringLiteral("connector_height"), r.connector_height);
}

// Fits STLImplant and STLPin, which have these four fields in common without a shared base that
// declares them.
template <class R, class F>
void VisitScrew(R& r, F&& visit) {
    visit(QStringLiteral("diameter"), r.diameter);
    visit(QStringLiteral("length"), r.length);
    visit(QStringLiteral("connection_sides"), r.connection_sides);
    visit(QStringLiteral("non_symmetric"), r.non_symmetric);
}

template <class R, class F>
void VisitAbutment(R& r, F&& visit) {
    visit(QStringLiteral("angle"), r.angle);
    visit(QStringLiteral("diameter"), r.diameter);
    visit(QStringLiteral("collar_height"), r.collar_height);
    visit(QStringLiteral("rotation_z"), r.rotation_z);
}

// The inverse mesh's fields of STLSleeve aren't in this list, so a new way of storing them has to
// be found elsewhere than here.
template <class R, class F>
void VisitSleeve(R& r, F&& visit) {
    visit(QStringLiteral("type"), r.type);
    // A type other than 1 or 0 gets neither group, only the fields after the branches.
    if (r.type == 1) {
        visit(QStringLiteral("dextsleeve"), r.dextsleeve);
        visit(QStringLiteral("dintsleeve"), r.dintsleeve);
        visit(QStringLiteral("lslsleeve"), r.lslsleeve);
        visit(QStringLiteral("cylinder_hexagonguide"), r.cylinder_hexagonguide);
        visit(QStringLiteral("lip_heightguide"), r.lip_heightguide);
        visit(QStringLiteral("cut_sizeguide"), r.cut_sizeguide);
        visit(QStringLiteral("double_cutguide"), r.double_cutguide);
        visit(QStringLiteral("rotation_cutguide"), r.rotation_cutguide);
        visit(QStringLiteral("lock_sleeve_distance"), r.lock_sleeve_distance);
        visit(QStringLiteral("rotation_allguide"), r.rotation_allguide);
        visit(QStringLiteral("reductionsystemsleeve"), r.reductionsystemsleeve);
    } else if (r.type == 0) {
        // A pin's sleeve keeps its sizes in the same fields as a guide sleeve but under other
        // keys: `dextsleevepin` fills dextsleeve, for instance.
        visit(QStringLiteral("dextsleevepin"), r.dextsleeve);
        visit(QStringLiteral("dintsleevepin"), r.dintsleeve);
        visit(QStringLiteral("lslsleevepin"), r.lslsleeve);
        visit(QStringLiteral("lpinsleeve"), r.lpinsleeve);
        visit(QStringLiteral("dlipsleevepin"), r.hexagon_diameterguide);
        visit(QStringLiteral("llipsleevepin"), r.lip_heightguide);
    }
    // For a pin's sleeve this field was already visited as `dlipsleevepin`. It goes through
    // `visit` under both keys, and when reading, the later assignment stands.
    visit(QStringLiteral("hexagon_diameterguide"), r.hexagon_diameterguide);
    visit(QStringLiteral("hslsleeve"), r.hslsleeve);
    visit(QStringLiteral("custom_sleeve_support"), r.custom_sleeve_support);
    visit(QStringLiteral("original_name"), r.original_name);
    visit(QStringLiteral("manufacturer_name"), r.manufacturer_name);
    visit(QStringLiteral("model_name"), r.model_name);
    visit(QStringLiteral("drill_lenght_sizes"), r.drill_lenght_sizes);
    visit(QStringLiteral("stl_negative_file_guid"), r.stl_negative_file_guid);
}

template <class R, class F>
void VisitExtrusion(R& r, F&& visit) {
    // The key is `type`, although the field is called modelType.
    visit(QStringLiteral("type"), r.modelType);
    if (r.modelType == 1) {
        visit(QStringLiteral("l1model"), r.l1model);
        visit(QStringLiteral("l2model"), r.l2model);
        visit(QStringLiteral("d1model"), r.d1model);
        visit(QStringLiteral("d2model"), r.d2model);
        visit(QStringLiteral("cutsizemodel"), r.cutsizemodel);
        visit(QStringLiteral("rotation_cutmodel"), r.rotation_cutmodel);
        visit(QStringLiteral("doublecutmodel"), r.doublecutmodel);
    } else if (r.modelType == 0) {
        visit(QStringLiteral("dmodelpin"), r.dmodelpin);
        // The one size that both kinds share, under the same key.
        visit(QStringLiteral("d1model"), r.d1model);
    }
    // In STLExtrusion this field starts at 5.0 and bottomextrusionrmodel at 0.8, so a `visit` that
    // skips absent keys leaves those values and not 0.
    visit(QStringLiteral("supportrmodel"), r.supportrmodel);
    visit(QStringLiteral("support_lenght"), r.support_lenght);
    visit(QStringLiteral("base_lenght"), r.base_lenght);
    visit(QStringLiteral("bottomextrusionrmodel"), r.bottomextrusionrmodel);
}

}  // namespace ssc::stlapi
