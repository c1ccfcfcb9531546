/*
 * Builds a catalogue of a chosen size in memory, the same for the same arguments. Makers get equal
 * shares of the implants, each share is cut into lines of up to 100, and names and sizes are
 * picked from short tables by index. One counter gives the ids of makers, lines and implants, so
 * none is used twice.
 */
#pragma once

#include "stllib/catalogue/STLCatalogue.h"

/// As many makers and implants as a busy clinic has, without meshes. Diameters, lengths and names are varied.
inline ssc::stlapi::STLCatalogue BigCatalogue(int makers, int implants) {
    using namespace ssc::stlapi;
    static const char* const kNames[] = {"Aldren", "Bonafix", "Cerona", "Dentara", "Evora", "Fixon",  "Gravel",
                                         "Helion", "Ivoris",  "Juno",   "Kestra",  "Lumen", "Medior", "Norden",
                                         "Ossea",  "Primo",   "Quarz",  "Rivo",    "Stema", "Tessa"};
    static const char* const kLines[] = {"Bone Level", "Tissue Level", "Tapered", "Parallel", "Narrow"};
    constexpr double kDiameters[] = {3.0, 3.3, 3.5, 3.75, 4.0, 4.1, 4.2, 4.5, 4.8, 5.0};
    constexpr double kLengths[] = {6, 7, 8, 8.5, 10, 11.5, 12, 13, 14, 16};
    STLCatalogue catalogue;
    Id id = 0;
    for (int m = 0; m < makers; ++m) {
        // From the 21st maker on, the names repeat with Pro added, so they stay distinct up to 40
        // makers.
        const QString name = QStringLiteral("%1%2").arg(kNames[m % 20], m < 20 ? "" : " Pro");
        catalogue.manufacturers.append({++id, name, {}, {}, 0});
        const Id maker = id;
        const int own = implants / makers;
        for (int i = 0; i < own; ++i) {
            // The line is added before its first implant, so last() below is the line the implant
            // belongs to.
            if (i % 100 == 0) {
                STLImplantModel model;
                model.id = ++id;
                model.name = kLines[i / 100 % 5];
                model.pId = maker;
                catalogue.implantModels.append(model);
            }
            STLImplant implant;
            implant.id = ++id;
            implant.pId = catalogue.implantModels.last().id;
            // Lengths change with each implant and diameters every ten, so a full line has each
            // pair once: i = 23 gives 3.5 by 8.5.
            implant.diameter = kDiameters[i / 10 % 10];
            implant.length = kLengths[i % 10];
            implant.name = QStringLiteral("%1x%2").arg(implant.diameter, 0, 'f', 1).arg(implant.length);
            implant.sellingCode = QStringLiteral("%1-%2").arg(name.left(2).toUpper()).arg(1000 + i);
            implant.uuid = QStringLiteral("%1-0000-4000-8000-%2").arg(m, 8, 16, QChar('0')).arg(i, 12, 16, QChar('0'));
            implant.sha256Hash = QString(64, QChar('a' + i % 6));
            implant.stlBoundingBox = {-2, 2, -2, 2, -10, 0};
            implant.stlDataId = implant.id;
            implant.revisionId = 1;
            implant.jsonData = {{"note", "delivered sterile"}, {"surface", "etched"}};
            catalogue.implants.append(implant);
        }
    }
    return catalogue;
}
