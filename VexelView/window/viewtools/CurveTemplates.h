#pragma once

class QMenu;
class TMainForm;

/// Entries with which the panoramic curve becomes the standard shape of a jaw, or takes that shape, and others that
/// change its size. They show while it is drawn.
void AddCurveTemplates(QMenu& menu, TMainForm& form);
