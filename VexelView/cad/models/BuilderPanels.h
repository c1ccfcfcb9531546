#pragma once

#include "VexelCAD/tools/models/ClipHandles.h"

class QWidget;
struct ModelBuilderDesign;
template <class D>
class Reconstruction;

/// The panels of the workflow "Model Builder", and what becomes of its models.
void RegisterModelBuilderPanels();

QWidget* MakeStumpDiesPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent);
QWidget* MakeImplantExtrusionsPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent);
QWidget* MakeAnalogsPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent);
QWidget* MakeOcclusorPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent);
/// Of the dies or of the gum, as the tools show them.
std::vector<ClipHandles::Clip> ClipsOf(const ModelBuilderDesign& design, bool ofGum);
/// What couldn't be made for any jaw, a line each.
QString ProblemsOf(const Reconstruction<ModelBuilderDesign>& workflow);
/// Lets the user choose another analog for the tooth's implant.
void ChooseAnalogFor(Reconstruction<ModelBuilderDesign>& workflow, int tooth, QWidget* parent);
