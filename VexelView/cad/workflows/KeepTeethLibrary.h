#pragma once

class xReconstruction;

/// A workflow keeps to the library that its teeth come from, whatever other ones were worked with meanwhile. To be
/// called whenever one is opened or has changed. Where its library is missing, the usual one takes its place.
void KeepTeethLibrary(const xReconstruction& workflow);
