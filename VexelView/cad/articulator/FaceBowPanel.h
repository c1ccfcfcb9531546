#pragma once

/// A second button, which opens recorded jaw movements.
void OfferFaceBowPanel();
