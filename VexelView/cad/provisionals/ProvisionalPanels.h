#pragma once

/// The panels of provisionals on planned implants. Their bridges have those of waxups.
void RegisterProvisionalPanels();
