#pragma once

#include "VexelCAD/reconstructions/steps/Implants.h"

class xReconstruction;

/// Whose files other programs shall read.
enum class TTessalyDecodingExportType : int { ThreeShape, Exocad, DWOS };

/// A jaw in which scan bodies stand in place of its coded healing abutments, where the patient is.
struct ConvertedJaw {
    int jaw;
    MeshPtr scan;    ///< as it was
    MeshPtr model;   ///< without the healing abutments
    MeshPtr bodies;  ///< the scan bodies
    QString info;    ///< what was decoded, as text
};

/// Refuses, with the reason, unless all implants that were found were told by coded healing abutments. Where nothing is
/// designed, it is enough in one of two jaws.
Status CanExportTessalyDecoding(const xReconstruction& workflow);
/// Leaves out the other jaw. `clear`: so far around the healing abutments the gum is made anew, in mm.
Result<std::vector<ConvertedJaw>> ConvertDecoding(const std::vector<std::shared_ptr<Design>>& jaws, double clear,
                                                  Job& job);

/// The scan from which a jaw was made: its name, its format and its place.
struct ScanSource {
    QString name, suffix;
    teeth::ToothPose place;  ///< from its file to the patient
};
/// What a jaw is written to: the scan, the model, the scan bodies unless they are part of the model, and the text.
QStringList FilesOf(const ConvertedJaw& jaw, const ScanSource& source, TTessalyDecodingExportType type,
                    const QString& folder);
/// They lie as the scan does in its own file.
Status WriteConverted(const ConvertedJaw& jaw, const ScanSource& source, const QStringList& files);
