#pragma once

#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/reconstructions/models/ModelBuilderDesign.h"

/// What the acts of the model builder make its models from.
namespace modelparts {

/// The scan that the model is made of.
xPolyData* Surface(const ModelBuilderDesign& design);
/// A line for the user about what can't be made.
void Note(ModelBuilderDesign& design, const QString& what, const Failure& failure);

/// Of an implant that gets no hole.
extern const char* const NoAnalog;

/// Bodies that the model leaves free.
struct Cut {
    QString name;
    MeshPtr body;
    bool isPin = false, isThrough = false;
    float wall = 0;  ///< around it in a hollow model; 0: as thick as the shell
};
std::vector<xModelBuilder::Extrusion> Extrusions(const std::vector<Cut>& cuts);

/// The channel that leads to the tooth's analog from below, as long as that is high. Null without one.
xPolyDataPtr MakeBottomAccess(const ModelBuilderDesign& design, int tooth);
/// The holes for the analogs. Implants without one are noted.
std::vector<Cut> MakeAnalogHoles(ModelBuilderDesign& design);
/// Crowns of other designs, larger by their offset.
Result<std::vector<Cut>> MakeStampOuts(ModelBuilderDesign& design, Job& job);

/// Computed once for the same scan and settings.
Result<std::shared_ptr<const xModelBuilder::ModelBase>> GetBase(const ModelBuilderDesign& design,
                                                                const std::vector<Cut>& cuts, Job& job);
/// The finished model. Cuts that it can't do without are noted and left out; they leave the list.
Result<MeshPtr> GetModel(ModelBuilderDesign& design, const xModelBuilder::ModelBase& base, std::vector<Cut>& cuts,
                         Job& job);

}  // namespace modelparts
