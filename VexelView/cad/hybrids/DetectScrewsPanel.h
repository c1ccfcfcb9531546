#pragma once

/// Beside the ways to the screws of what is made over a scanned structure: the scan shows the openings.
void OfferDetectionOfScrews();
