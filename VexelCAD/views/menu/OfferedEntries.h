#pragma once

class QMenu;
class xVisualObject;

/// What OfferObjectEntries has got, also for those who show it elsewhere than in the object's menu.
void AddOfferedEntries(QMenu& menu, const xVisualObject& object);
