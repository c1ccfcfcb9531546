/*
 * Loads the models of implant and pin analogs from ini files into two lists. For each kind the
 * constructor parses the standard file, then the user's, and merges them in that order. The parse
 * functions are static and keep nothing, so they also serve for a single file.
 */
#include "stllib/legacy/TModelDb.h"

#include <QSettings>
#include <cmath>

#include "stllib/legacy/iniGroup.h"

namespace stllib {

TModelDb::TModelDb(const QString& folder) : folder(folder) {
    // The order decides which values win when both files have a name, so the standard file has to
    // stay first.
    for (const char* file : {"models.imp", "models_custom.imp"})
        merge(implantModels, parseImplantModels(QStringLiteral("%1/%2").arg(folder, file)));
    for (const char* file : {"models.pin", "models_custom.pin"})
        merge(pinModels, parsePinModels(QStringLiteral("%1/%2").arg(folder, file)));
}

std::vector<TModelInfo> TModelDb::parseImplantModels(const QString& path) {
    return ReadGroups<TModelInfo>(path, [](const IniGroup& ini) {
        TModelInfo model;
        model.name = ini.Name();
        model.supportLength = 30;
        model.d1 = ini.Number("d1Model");
        model.d2 = ini.Number("d2Model");
        model.l1 = ini.Number("l1Model");
        model.l2 = ini.Number("l2Model");
        // The second argument stands in when the group lacks the key.
        model.supportR = ini.Number("supportRModel", 6.2);
        model.cutSize = ini.Number("cutSizeModel");
        const QVariant doubleCut = ini.Value("doubleCutModel");
        // The flag may be a number or the word \"true\", for which toInt gives 0, so both are
        // asked. It is stored as the sign of the cut: 1.5 becomes -1.5, and abs keeps a negative
        // measure negative.
        if (doubleCut.toInt() != 0 || doubleCut.toString() == "true") model.cutSize = -std::abs(model.cutSize);
        model.bottomExtrusionR = ini.Number("bottomExtrusionRModel", 2.2);
        model.baseLength = 40;
        model.rotationCut = ini.Number("rotation_cutModel");
        model.stlFileGuid = ini.Text("stl_file_guid");
        return model;
    });
}

std::vector<TModelInfo> TModelDb::parsePinModels(const QString& path) {
    return ReadGroups<TModelInfo>(path, [](const IniGroup& ini) {
        // Pins have fewer measures; the fields not set here keep the defaults of TModelInfo.
        TModelInfo model;
        model.name = ini.Name();
        model.d1 = ini.Number("d1Model");
        model.bottomExtrusionR = ini.Number("dModelPin");
        model.baseLength = 40;
        model.stlFileGuid = ini.Text("stl_file_guid");
        return model;
    });
}

void TModelDb::merge(std::vector<TModelInfo>& target, const std::vector<TModelInfo>& source) {
    MergeByName(target, source, &TModelInfo::name);
}

}  // namespace stllib
