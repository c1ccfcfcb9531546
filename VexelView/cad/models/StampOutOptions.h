#pragma once

class QWidget;
struct ModelBuilderDesign;
template <class D>
class Reconstruction;

/// Whether the project has finished crowns that can be cut out of the models.
bool HasRestorations(const Reconstruction<ModelBuilderDesign>& workflow);
/// Asks whether that is to be done, and how much larger they are cut.
void ShowStampOutOptions(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent);
