#pragma once

class QWidget;
struct ModelBuilderDesign;
template <class D>
class Reconstruction;

/// The panels of the workflow "Model Builder", and what becomes of its models.
void RegisterModelBuilderPanels();

QWidget* MakeStumpDiesPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent);
QWidget* MakeAnalogsPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent);
QWidget* MakeOcclusorPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent);
/// Lets the user choose another analog for the tooth's implant.
void ChooseAnalogFor(Reconstruction<ModelBuilderDesign>& workflow, int tooth, QWidget* parent);
