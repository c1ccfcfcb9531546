#pragma once

#include <QPoint>

class QMenu;
class QWidget;
class xReconstructionBase;

/// What the user can do with a whole workflow, beside the place on the screen where he asked for it: what was offered
/// for it, and to export or save all its objects.
void ShowDesignMenu(xReconstructionBase& design, QPoint place, QWidget* parent);

/// Adds the entries of whoever changes workflows.
using AddDesignEntries = void (*)(QMenu& menu, xReconstructionBase& design);
void OfferDesignEntries(AddDesignEntries add);
