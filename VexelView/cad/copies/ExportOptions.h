#pragma once

class xReconstruction;

/// Whether the workflow makes a prosthesis that the patient has anew.
bool IsCopy(const xReconstruction& workflow);

/// What is sent of a copy once all of it is made: the bar, what goes over it, or both.
void OfferExportOptions();
