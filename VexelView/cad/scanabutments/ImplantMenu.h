#pragma once

class QMenu;
class xVisualObject;

/// For the menu of an implant, or of what a crown on it ends with: ways back to where these are changed. Crowns keep
/// their shapes.
void AddImplantEntries(QMenu& menu, const xVisualObject& object);
