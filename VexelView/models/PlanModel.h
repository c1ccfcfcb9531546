#pragma once

#include <QStringList>
#include <memory>
#include <vector>

#include "VexelCAD/library/models/xModelBuilder.h"

class TSurface;
class TItem3DCollection;
class TMainForm;
class TPin;
class TRawData;

/// Between the plan and the engine that makes printable models.
namespace planmodel {

/// The implants and pins of the plan.
std::vector<TPin*> Analogs(const TMainForm& form);
/// Whether the library tells what a model leaves free for it.
bool HasAnalog(const TPin& pin);
/// What the model leaves free for one of them, in patient millimetres. Null when its record has no extent.
struct Analog {
    xPolyDataPtr Body;
    xModelBuilder::Extrusion Extrusion;
    ml::vec3d Platform;
};
std::unique_ptr<Analog> AnalogOf(TPin& pin, const TRawData& volume);

/// "Model" for the first one of the plan. Further ones are told apart by their teeth.
QString FindFreeName(const TMainForm& form, const QStringList& teeth);
/// Puts the model into the plan as "Model". Further ones are told apart by the teeth of their implants. Null when the
/// plan can't take it.
TSurface* Add(TMainForm& form, xPolyData& model, const TSurface& scan, const std::vector<TPin*>& analogs);

}  // namespace planmodel
