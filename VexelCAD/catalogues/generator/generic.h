#pragma once

class QString;

/// Each writes into a folder of its own, below the named one, and says whether that worked.
bool WriteConnectorSections(const QString& folder);
bool WriteParts(const QString& folder);
bool WriteArticulators(const QString& folder);
