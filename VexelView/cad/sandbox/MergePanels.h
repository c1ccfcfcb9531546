#pragma once

class QWidget;
class TMainForm;

/// Simple bodies, which are laid onto others and united.
QWidget* MakePrimitivesPanel(TMainForm& form, QWidget* parent);
/// Several teeth become one object.
QWidget* MakeMergeTeethPanel(QWidget* parent);
/// Crowns from scans become whole teeth with the roots that a CT shows.
QWidget* MakeCrownRootPanel(QWidget* parent);
/// Bodies that are drawn into the slices of the CT.
QWidget* MakeContouringPanel(QWidget* parent);
